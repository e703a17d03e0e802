import { effect, inject, Service, untracked } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { whenUserPauses } from '../../core/idle';
import { rememberScreen } from '../../core/over-restart';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { reloadIfReachable } from '../../core/reload';
import { ALL_RECORDS, OWN_RECORDS } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { isBusy } from '../resume';

/** Key under which the device stores the right with which its records were loaded. */
const KEY = 'records_access';

const CLIENTS = /^(client_details|tree_inventory_)\d+$|^clientDocuments$|^docs_.+_clients$/;
const SALES =
  /^(lead|estimate|workorder|invoice|project)_\d+$|^(lead|formattedLead)Documents$|^docs_.+_leads$/;
const SEARCHES = /^global_search/;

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

const rankOf = (access: number) => [0, OWN_RECORDS, ALL_RECORDS].indexOf(access);

/**
 * Removes clients and sales from the device when the office takes away the right to see them. Then the app restarts, as
 * its services hold them too. What waits to be sent stays.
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
      if (access !== null) untracked(() => void this.follow(access));
    });
  }

  private async follow(access: number): Promise<void> {
    const { known } = this;
    if (access === known) return;
    this.known = access;
    const kept = await this.store.getJson<number>(KEY);
    // a former removal may still wait for the user
    const isLess = [known, kept].some((before) => rankOf(before ?? access) > rankOf(access));
    if (isLess) {
      // the guard of the open screen decides again
      void this.router.navigateByUrl(this.router.url, { onSameUrlNavigation: 'reload' });
      const left = this.router.events.pipe(filter((event) => event instanceof NavigationEnd));
      while (isBusy()) await firstValueFrom(left);
      await whenUserPauses();
    }
    if (access !== this.known) return;
    if (isLess) await this.remove(access);
    const isNoted = await this.store.setJson(KEY, access);
    if (isLess && isNoted) await reloadIfReachable(rememberScreen);
  }

  private async remove(access: number): Promise<void> {
    const user = this.users.UserId();
    for (const key of await this.store.keys('')) {
      const isOfClient = CLIENTS.test(key);
      if (!access && SEARCHES.test(key)) await this.store.remove(key);
      if (!isOfClient && !SALES.test(key)) continue;
      const stays = (record: Cached) =>
        isUnsent(record) || (access === OWN_RECORDS && (isOfClient || isOf(user, record)));
      const stored = await this.store.getJson<Cached | Cached[]>(key);
      const left = [stored ?? []].flat().filter(stays);
      if (!left.length) await this.store.remove(key);
      else if (Array.isArray(stored)) await this.store.setJson(key, left);
    }
  }
}
