import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { formatDate } from '../../core/dates';
import type { MemberNames } from '../../offline/merge/asked-members';
import {
  clashInMembers,
  type ClashText,
  type MergedCall,
  type Read,
  type SharedRecord,
} from '../../offline/merge/shared-record';
import { type Clash, type MergeShape, saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { MARK } from '../../offline/replay/outcome';
import { ConfigService } from '../../company/config.service';
import { toArray } from '../../company/models/raw';
import { NEW } from '../job-items/job-line';
import { pretify } from '../job.model';
import {
  addonTitles,
  amountsIn,
  knownSummary,
  placeOf,
  type StopSummary,
  type UsedAddon,
  withOwnUse,
} from './stop-summary';

const NAMES: Record<string, string> = {
  ev_start_travel: 'f.rideTime',
  ev_start_work: 'f.startWork',
  ev_end_work: 'f.finishWork',
  work_done: 'f.workIsDone',
  addons: 'x.amountUsed',
} satisfies MemberNames<SharedSummary, Omit<StopSummary, 'ev_date'>>;

const REPORT = ['ev_start_travel', 'ev_start_work', 'ev_end_work', 'work_done'] as const;

/** The amounts in a version of a summary: those that the server had then, or that the user has sent. */
const usedIn = ({ used, addons }: Payload) => toArray((used ?? addons) as UsedAddon[]);

function isSameUse(version: Payload, now: UsedAddon[]): boolean {
  const amountOf = amountsIn(usedIn(version));
  return now.every((addon) => (amountOf(addon) ?? 0) === addon.used);
}

/** The amounts of a summary. After an earlier merge they lack their lines, and are in the order of the seen ones. */
const enteredIn = ({ addons }: Payload, [seen]: Payload[]): UsedAddon[] =>
  toArray(addons as UsedAddon[]).map((addon, place) => {
    const known = usedIn(seen)[place] as UsedAddon | undefined;
    return { ...addon, line: addon.line ?? (known?.id === addon.id ? known.line : undefined) };
  });

/**
 * The version on which the server's amounts are based, apart from what other crews have used: the one with the same report
 * of this job. Undefined when that comes from another phone.
 */
function baseOf(versions: Payload[], now: Partial<StopSummary>): Payload | undefined {
  const isReported = ({ ev_end_work }: Payload) => !!ev_end_work;
  // without a report of this job, none of the leader's amounts have arrived, even if others have used as many
  if (!isReported(now)) return versions.find((version) => !isReported(version));
  const same = versions.filter((version) =>
    REPORT.every((name) => saysSame(version[name], now[name])),
  );
  // a correction of the amounts alone may have arrived or not
  return same.find((version) => isSameUse(version, now.addons ?? [])) ?? same[0];
}

/** The amounts that the user has entered for lines that are no longer in the job. */
function lostUse(entered: UsedAddon[], now: UsedAddon[], seen: UsedAddon[]): UsedAddon[] {
  const [nowOf, seenOf] = [now, seen].map(amountsIn);
  return entered.filter((addon) => {
    const before = seenOf(addon) ?? 0;
    return nowOf(addon) === undefined && addon.used !== before;
  });
}

const textOfUse = (addons: UsedAddon[], titles: Record<string, string>) =>
  addons.map((addon) => `${titles[placeOf(addon)] ?? ''} ${addon.used}`.trim()).join(', ');

/** Merges summaries of a job that its leader, or one leader after the other, has written on several devices. */
@Service()
export class SharedSummary implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  readonly shape = {
    // the server takes them only in their order
    groups: [['ev_start_travel', 'ev_start_work', 'ev_end_work']],
    texts: ['ev_description'],
    fixed: ['closedLines', 'lost', 'titles', 'used', 'usedByAll', MARK],
  } as const satisfies MergeShape;

  async read(
    { path, body, isTried }: MergedCall,
    read: Read,
    seen: Payload[],
  ): Promise<Payload | undefined> {
    // What the user saw of a summary has no `ev_date` (`knownSummary`). So it counts as changed even if they have changed
    // nothing, and a refused one can be sent again as it is.
    const { ev_date } = body;
    const id = path.split('/').at(-1);
    const { data } = await read<{ data?: AgendaEntry }>(`/jobs/fetch/${id}/${ev_date}`);
    if (!data) return undefined;
    const job = pretify(data);
    const known = knownSummary(job);
    const closedLines = job.services.filter((it) => it.service_status !== NEW).map((it) => it.id);
    const entered = enteredIn(body, seen);
    const base = baseOf(isTried ? [...seen, { ...body, addons: entered }] : seen, known);
    const lost = lostUse(entered, known.addons, usedIn(base ?? seen[0]));
    const titles: Record<string, string> = Object.assign(
      {},
      ...seen.map((version) => version.titles),
      addonTitles(job.services),
    );
    const now: Payload = {
      // without a summary there is nothing to merge: the server may have dated a queued start later
      ...(data.pdfs?.report ? known : body),
      ...{ ev_date, closedLines, titles, used: known.addons, addons: known.addons },
      lost: textOfUse(lost, titles),
      about: [job.client.name, formatDate(this.config, job.date, 'dayMonth')].join(', '),
    };
    // the leader's other phone has written the summary: that may be the same use
    if (!base) return now;
    const usedByAll = withOwnUse(known.addons, entered, usedIn(base));
    return { ...now, addons: body.addons, usedByAll };
  }

  complete(merged: Payload, { used, usedByAll }: Payload): Payload {
    const amountOf = amountsIn((usedByAll ?? merged.addons ?? []) as UsedAddon[]);
    const addons = (used as UsedAddon[]).map((addon) => ({
      id: addon.id,
      used: amountOf(addon) ?? addon.used,
    }));
    return { ...merged, addons };
  }

  /** The office has moved lines to another job, and the leader has entered what was used there. */
  doubts(_merged: Payload, { lost }: Payload): ClashText[] {
    const amounts = lost as string;
    if (!amounts) return [];
    return [
      { name: `${this.translate.instant('a.usedElsewhere')} ${amounts}`, mine: '', theirs: '' },
    ];
  }

  describe(clash: Clash) {
    const titles = (clash.theirs?.titles ?? {}) as Record<string, string>;
    const textOf = (member: string, value: unknown): string => {
      if (member === 'work_done') return value ? this.translate.instant(`c.${value}`) : '';
      if (member !== 'addons') return formatDate(this.config, String(value ?? ''), 'time');
      const used = (value as UsedAddon[]).filter((addon) => addon.used);
      return textOfUse(used, titles);
    };
    return clashInMembers(clash, (member) => this.translate.instant(NAMES[member]), textOf);
  }
}
