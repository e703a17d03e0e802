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
    this.known = new Map(known.map((id) => [id.name, id]));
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

  /** Digest of the creation that was sent to make this record; "" when it was sent in more than one version. */
  sentAs(name: string): string | undefined {
    return this.known.get(name)?.sent;
  }

  /** Whether an entry of the plan speaks of this record. */
  hasNamed(name: string): boolean {
    return this.named.has(name);
  }

  /** Steps that go out next. None at the end of the plan, and when the last answer has outdated it. */
  next(isDue: (step: Step) => boolean): Step[] {
    if (this.last.some((step) => this.hasChangedPlan(step))) return [];
    const mayGo = (step: Step) =>
      step.waitsFor.every((entry) => this.hasSent(entry)) && isDue(step);
    // A step waits only for earlier ones. So a step that can't go now can't go later in this round either.
    while (this.place < this.steps.length && !mayGo(this.steps[this.place])) this.place++;
    this.last = nextSteps(this.steps, this.place, mayGo);
    this.place += this.last.length;
    return this.last;
  }

  /**
   * Whether the answer to a step has outdated the plan. A new lead gets the id 20001, and a change of lead 20001 is
   * queued too: in the plan these are two records, whose work doesn't keep one order. And if the answer has no id for
   * the lead, another request may make it now.
   */
  private hasChangedPlan({ entry }: Step): boolean {
    const isSent = this.hasSent(entry);
    const made = madeBy(entry).filter((name) => isSent || this.ids[name]);
    const names = made.map((name) => serverName(name, this.ids));
    const isNamed = names.some((name) => this.named.has(name));
    for (const name of names) this.named.add(name);
    return isNamed;
  }
}
