import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { formatDate } from '../../core/dates';
import { clashInMembers, type Read, type SharedRecord } from '../../offline/merge/shared-record';
import type { Clash, MergeShape } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/offline-request';
import { MARK } from '../../offline/replay/outcome';
import type { Call } from '../../offline/temporary-ids';
import { ConfigService } from '../../signin/config.service';
import { pretify } from '../job.model';
import { addonsOf, knownSummary, type StopSummary } from './stop-summary';

const NAMES: Record<string, string> = {
  ev_start_travel: 'f.rideTime',
  ev_start_work: 'f.startWork',
  ev_end_work: 'f.finishWork',
  work_done: 'f.workIsDone',
  addons: 'x.amountUsed',
};

/** Merges summaries of a job that its leader, or one leader after the other, has written on several devices. */
@Service()
export class SharedSummary implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  readonly shape: MergeShape = {
    // the server takes them only in their order
    groups: [['ev_start_travel', 'ev_start_work', 'ev_end_work']],
    texts: ['ev_description'],
    fixed: ['addonNames', MARK],
  };

  async read({ path, body }: Call, read: Read): Promise<Payload | undefined> {
    // `knownSummary` lacks this member, so every summary counts as a change: one that was refused may be sent again as it is
    const { ev_date } = body;
    const id = path.split('/').at(-1);
    const { data } = await read<{ data?: AgendaEntry }>(`/jobs/fetch/${id}/${ev_date}`);
    // without a summary there is nothing to merge: the server may have dated a queued start later
    if (!data?.pdfs?.report) return undefined;
    const job = pretify(data);
    const addonNames = Object.fromEntries(addonsOf(job.services).map((it) => [it.id, it.name]));
    return { ...knownSummary(job), ev_date, addonNames };
  }

  describe(clash: Clash) {
    const names = (clash.theirs?.addonNames ?? {}) as Record<number, string>;
    const textOf = (member: string, value: unknown): string => {
      if (member === 'work_done') return value ? this.translate.instant(`c.${value}`) : '';
      if (member !== 'addons') return formatDate(this.config, String(value ?? ''), 'time');
      const used = (value as StopSummary['addons']).filter((addon) => addon.used);
      return used.map((addon) => `${names[addon.id] ?? ''} ${addon.used}`).join(', ');
    };
    return clashInMembers(clash, (member) => this.translate.instant(NAMES[member]), textOf);
  }
}
