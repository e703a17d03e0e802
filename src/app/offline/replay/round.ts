import { joinKnown, Receipt } from '../queue/receipts';
import { madeBy, namesIn, serverName } from '../queue/temporary-ids';
import type { Entry, KnownId, ServerIds, Waiting } from '../queue/waiting-work';
import { nextSteps, Step } from './order';

/**
 * One pass through a plan. It follows the replay's own receipts, so a step costs the same however many wait. Any other
 * change of the lists needs a new plan, and so a new round.
 */
export class Round {
  readonly ids: ServerIds;
  private readonly known: Map<string, KnownId>;
  private readonly sent = new Set<string>();
  /** The records that the plan speaks of, by the names that the server has for them. */
  private readonly named: Set<string>;
  private place = 0;
  private last: Step[] = [];

  constructor(
    private readonly steps: Step[],
    { ids, known = [] }: Pick<Waiting, 'ids' | 'known'>,
    /** Whether the lists have been edited since the plan was made. */
    readonly isOutdated: () => boolean = () => false,
  ) {
    this.ids = { ...ids };
    this.known = new Map(known.map((it) => [it.name, it]));
    const names = steps.flatMap(({ entry }) => namesIn(entry));
    this.named = new Set(names.map((name) => serverName(name, ids)));
  }

  take(receipts: Receipt[]): void {
    for (const receipt of receipts) {
      if ('mark' in receipt) this.sent.add(receipt.mark);
      else if ('known' in receipt) {
        const known = joinKnown(this.known.get(receipt.known.name), receipt.known);
        this.known.set(known.name, known);
        this.ids[known.name] = known.id;
      }
    }
  }

  hasSent({ note }: Entry): boolean {
    return this.sent.has(note.mark);
  }

  /** The digest of the creation that was sent for this record; "" after more than one version. */
  sentAs(name: string): string | undefined {
    return this.known.get(name)?.sent;
  }

  /** Whether an entry of the plan speaks of this record. */
  hasNamed(name: string): boolean {
    return this.named.has(name);
  }

  /** Steps that go out next. None at the plan's end, and when the last answer has outdated the plan. */
  next(isDue: (step: Step) => boolean): Step[] {
    if (this.last.some((step) => this.hasChangedPlan(step))) return [];
    const mayGo = (step: Step) =>
      step.waitsFor.every((entry) => this.hasSent(entry)) && isDue(step);
    // A step waits only for earlier ones, so one that is passed over stays blocked for this round.
    while (this.place < this.steps.length && !mayGo(this.steps[this.place])) this.place++;
    this.last = nextSteps(this.steps, this.place, mayGo);
    this.place += this.last.length;
    return this.last;
  }

  /**
   * Whether the answer to a step has outdated the plan. Entries that name a new record by the server's id were planned
   * as if it were another record. And where the answer had no id for it, another request may make it now.
   */
  private hasChangedPlan({ entry }: Step): boolean {
    const made = madeBy(entry);
    const isSent = this.hasSent(entry);
    const names = made.filter((it) => isSent || this.ids[it]).map((it) => serverName(it, this.ids));
    const isNamed = names.some((name) => this.named.has(name));
    for (const name of names) this.named.add(name);
    return isNamed;
  }
}
