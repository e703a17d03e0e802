import { effect, inject, Service, untracked } from '@angular/core';
import {
  type Event,
  NavigationCancel,
  NavigationCancellationCode,
  NavigationEnd,
  NavigationError,
  NavigationSkipped,
  Router,
} from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { whenUserPauses } from '../../core/idle';
import { rememberScreen } from '../../core/over-restart';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { reloadIfReachable } from '../../core/reload';
import { hasBegunWork } from '../../core/unsaved';
import { ALL_RECORDS, OWN_RECORDS } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { isBusy } from '../resume';

/** Key under which the device stores the right with which its records were loaded. */
const KEY = 'records_access';

const CLIENTS = /^(client_details|tree_inventory_)\d+$|^clientDocuments$|^docs_.+_clients$/;
const SALES =
  /^(lead|estimate|workorder|invoice|project)_\d+$|^(lead|formattedLead)Documents$|^docs_.+_leads$/;
const SEARCHES = /^global_search/;
/** The pins of the maps, which are loaded anew. */
const PINS = /^(Lead|Workorder)Map$/;

/** What a cached record may hold, and what says whose it is. */
interface Cached {
  _id?: number;
  estimatorId?: number;
  estimator?: { _id?: number };
  client?: Cached;
  lead?: Cached;
  estimate?: Cached;
  workorder?: Cached;
  invoices?: Cached[];
}

/** Whether the server lacks the record, or one that was made from it. */
const isUnsent = (record: Cached) => {
  const { client, lead, estimate, workorder, invoices = [] } = record;
  const all = [record, client, lead, estimate, workorder, ...invoices];
  return all.some((one) => isTemporaryId(one?._id));
};

const isOf = (user: unknown, { estimatorId, estimator, lead }: Cached): boolean =>
  [estimatorId, estimator?._id].some((id) => areIdsEqual(id, user)) || (!!lead && isOf(user, lead));

const OVERTAKEN = NavigationCancellationCode.SupersededByNewNavigation;

const isEnd = (event: Event): boolean =>
  [NavigationEnd, NavigationCancel, NavigationError, NavigationSkipped].some(
    (one) => event instanceof one,
  );

const rankOf = (access: number) => [0, OWN_RECORDS, ALL_RECORDS].indexOf(access);

/**
 * Removes clients and sales from the device when the office takes away the right to see them, or the role of an
 * estimator, who alone can use that right. Then the app restarts, as its services hold them too. What waits to be sent
 * stays.
 */
@Service()
export class WithdrawnRecords {
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);
  private readonly users = inject(UserService);

  /** The right as this page knows it: when another tab has removed the records, this one still shows them. */
  private known?: number;

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => (this.known = undefined));
    effect(() => {
      const access = this.users.currentUserCRMAccessPermission;
      const { isEstimator } = this.users.user();
      if (access !== null) untracked(() => void this.follow(isEstimator ? access : 0));
    });
    effect(() => {
      const { authorized, isFieldworker } = this.users.user();
      const isOpen = () => this.router.url.startsWith('/fieldworker');
      if (authorized && !isFieldworker) untracked(() => isOpen() && void this.askGuards());
    });
  }

  private async follow(access: number): Promise<void> {
    const { known } = this;
    if (access === known) return;
    const isStart = known === undefined;
    this.known = access;
    const kept = await this.store.getJson<number>(KEY);
    // a former removal may still wait for the user
    const isLess = [known, kept].some((before) => rankOf(before ?? access) > rankOf(access));
    if (isLess && !isStart) await this.leave(access);
    // the right may have gone while the first screen opened
    else if (isLess && !access) await this.askGuards();
    if (access !== this.known) return;
    const hasRemoved = isLess && (await this.remove(access));
    // Until the restart, this page may store again what it has in memory. So the next start looks once more.
    const isOver = isStart || !hasRemoved;
    if (isOver && !(await this.store.setJson(KEY, access))) return;
    if (hasRemoved) await reloadIfReachable(rememberScreen);
  }

  /** Leaves a screen that the user may no longer see, and waits until a restart interrupts nothing. */
  private async leave(access: number): Promise<void> {
    if (!access) await this.askGuards();
    const left = this.router.events.pipe(filter((event) => event instanceof NavigationEnd));
    await whenUserPauses();
    while (isBusy() || hasBegunWork()) {
      await firstValueFrom(left);
      await whenUserPauses();
    }
  }

  /** Lets the guards of the open screen decide again. Who wants to save something first stays there. */
  private async askGuards(): Promise<void> {
    const { router } = this;
    const ended$ = router.events.pipe(filter((event) => isEnd(event)));
    while (router.currentNavigation()) await firstValueFrom(ended$);
    let isOvertaken = false;
    const watch = ended$.subscribe((event) => {
      isOvertaken = event instanceof NavigationCancel && event.code === OVERTAKEN;
    });
    await router.navigateByUrl(router.url, { onSameUrlNavigation: 'reload' });
    watch.unsubscribe();
    // the screen has put its tab into the address meanwhile, for which the guards aren't asked
    if (isOvertaken) await this.askGuards();
  }

  /** Removes what this right doesn't include. Resolves to whether there was anything. */
  private async remove(access: number): Promise<boolean> {
    const user = this.users.UserId();
    let hasRemoved = false;
    for (const key of await this.store.keys('')) {
      if (PINS.test(key) || (!access && SEARCHES.test(key))) {
        hasRemoved = true;
        await this.store.remove(key);
      }
      const isOfClient = CLIENTS.test(key);
      if (!isOfClient && !SALES.test(key)) continue;
      const stays = (record: Cached) =>
        isUnsent(record) || (access === OWN_RECORDS && (isOfClient || isOf(user, record)));
      const stored = await this.store.getJson<Cached | Cached[]>(key);
      const all = [stored ?? []].flat();
      const left = all.filter(stays);
      if (left.length === all.length) continue;
      hasRemoved = true;
      if (left.length) await this.store.setJson(key, left);
      else await this.store.remove(key);
    }
    return hasRemoved;
  }
}
