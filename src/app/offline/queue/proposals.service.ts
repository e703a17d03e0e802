import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { leftToRight } from '../../core/text';
import { MergeService } from '../merge/merge.service';
import type { MergedCall, Read } from '../merge/shared-record';
import { rowOf } from '../calls';
import { LastingAlertsService } from '../lasting-alerts.service';
import type { Payload } from './offline-request';
import { type Renamed, withFreeValues } from './unique-values';
import { WaitingWorkService } from './waiting-work.service';

/** Key of the alert that names the new numbers. */
const ALERT = 'renamed';

/** Replaces what the app has proposed, such as the number of a new tree, when a colleague has used it meanwhile. */
@Service()
export class ProposalsService {
  private readonly lastingAlerts = inject(LastingAlertsService);
  private readonly merge = inject(MergeService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /**
   * The body of a refused call with the next free value in place of the one that the app has proposed. Queued calls get
   * theirs too (`withFreeValues`), and the user is told. Undefined when the user has typed the value, or the server has
   * refused the call for another reason.
   */
  async renew(
    call: MergedCall,
    mark: string,
    owner?: string,
    read?: Read,
  ): Promise<Payload | undefined> {
    const { unique } = rowOf(call.path);
    const taken = unique && (await this.merge.taken(call, read).catch(() => undefined));
    if (!taken) return undefined;
    let renamed: Renamed[] = [];
    let value: unknown;
    await this.work.edit(
      'post_requests',
      (queued) => {
        const free = withFreeValues(queued, mark, taken);
        renamed = free.renamed;
        const refused = free.queued.find(({ note }) => note?.mark === mark);
        value = renamed.length && refused?.note?.proposed;
        return renamed.length ? free.queued : queued;
      },
      owner,
    );
    if (!value) return undefined;
    this.tell(renamed, !!read);
    return { ...call.body, [unique!.member]: value };
  }

  /** `hasWaited`: the user may have gone on long ago, with the old numbers on the trees. */
  private tell(renamed: Renamed[], hasWaited: boolean): void {
    const unread = this.lastingAlerts.unread(ALERT);
    const told = new Map((unread?.about as Renamed[])?.map((change) => [change.mark, change]));
    for (const change of renamed) {
      const { from } = told.get(change.mark) ?? change;
      told.set(change.mark, { ...change, from });
    }
    const about = [...told.values()];
    const stays = hasWaited || unread?.timeout === 0;
    this.lastingAlerts.show({
      text: `${this.translate.instant('a.numbersTaken')} ${inRuns(about).join(', ')}`,
      unique: ALERT,
      ...(stays ? { timeout: 0, position: 'topCenter' } : { timeout: 5000 }),
      about,
    });
  }
}

const isNext = (value: string, last: string) => Number(value) === Number(last) + 1;

/** The changes as texts. There may be sixty, so numbers in a row have one text: "#15–#74 → #16–#75". */
function inRuns(changes: Renamed[]): string[] {
  const runs: Renamed[][] = [];
  for (const change of changes) {
    const last = runs.at(-1)?.at(-1);
    if (last && isNext(change.from, last.from) && isNext(change.to, last.to))
      runs.at(-1)!.push(change);
    else runs.push([change]);
  }
  return runs.map((run) => {
    const [first, last] = [run[0], run.at(-1)!];
    const [from, to] = (['from', 'to'] as const).map((name) =>
      [...new Set([first[name], last[name]])].map((value) => `#${value}`).join('–'),
    );
    return leftToRight(`${from}\u00a0→\u00a0${to}`);
  });
}
