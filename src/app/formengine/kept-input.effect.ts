import {
  ApplicationRef,
  DestroyRef,
  effect,
  type EffectRef,
  ElementRef,
  inject,
  signal,
  untracked,
  type WritableSignal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { OPEN_DIALOG } from '../core/modal/open-dialog';
import { isRecord } from '../core/records';
import { holdRestartWhile, reportBegunWork } from '../core/unsaved';
import { KeptInputService } from '../offline/input/kept-input.service';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';

type Values = Record<string, unknown>;

export interface InputToKeep {
  /**
   * Key under which the input is stored: the form's name, with the id of the record that it changes. Without it,
   * nothing is stored.
   */
  name?(): string | undefined;
  /** The values that the user may change. It is called again when a signal in it changes. */
  values(): Values;
  /** Writes values back into the form: the stored ones, or those from before the user's changes. */
  restore?(values: Values): void;
  /** The record as the user sees it, in a form that changes one. */
  seen?(): unknown;
  /** Whether the form is being sent to the server. */
  isSending?(): boolean;
  /** Names of values that must not be stored on the device, such as a bank account number. */
  secrets?(): string[];
  /** Names of values that come back although the user hasn't changed them: see `keepsInitial` in `FormComponentSpec`. */
  lasting?(): string[];
}

/** What the user has entered into a form, as it is stored. */
export interface Kept {
  values: Values;
  /** Names of the values that the user has changed. */
  changed: string[];
  /** The record as it was when the user began. */
  seen?: unknown;
}

interface Snapshot {
  value: unknown;
  text: string;
}

/** DOM events that precede any change by the user. */
const TOUCHES = ['pointerdown', 'keydown', 'beforeinput', 'input', 'change', 'drop'];

/**
 * Stores what the user enters into a form until it is sent or discarded, and restores it when the form opens again. A
 * dialog asks before it closes with changes. Create it in the injection context of the form's own component.
 */
export class KeptInput {
  private readonly store = inject(KeptInputService);
  private readonly destroyRef = inject(DestroyRef);

  /** Whether the form shows input that was stored before it opened. */
  readonly isRestored = signal(false);
  private readonly dialog = inject(OPEN_DIALOG);
  readonly isInDialog = !!this.dialog;

  /**
   * The values before the user's first change. For an existing record that was restored, they are its current values.
   */
  private before?: Map<string, Snapshot>;
  /** Key under which the current input is stored. It may change, as a component can go on to another record. */
  private name?: string;
  private seenBefore: unknown;
  private hasKept = false;
  /** Whether the last change isn't stored yet, or couldn't be. */
  private isUnkept = false;
  private lastChange = {};
  private following?: EffectRef;
  private readonly injector = inject(ApplicationRef).injector;

  constructor(private readonly input: InputToKeep) {
    const host: HTMLElement = inject(ElementRef).nativeElement;
    for (const touch of TOUCHES) {
      host.addEventListener(touch, () => untracked(() => this.begin()), { capture: true });
    }
    this.destroyRef.onDestroy(() => {
      if (!this.before || this.isSending()) return;
      this.keep();
      this.following?.destroy();
    });

    // a queued form must not be restored and sent again if the app ends before the answer
    inject(WaitingWorkService)
      .changed$.pipe(takeUntilDestroyed())
      .subscribe(() => this.isSending() && this.forget());
    holdRestartWhile(() => this.isUnkept);
    reportBegunWork(() => this.hasChanges());
    const endWatch = this.dialog?.watch({
      hasChanges: () => this.hasChanges(),
      discard: () => this.isSending() || this.end(),
    });
    // a form that was left while it was being sent is ended once the server has accepted it
    this.destroyRef.onDestroy(() => this.isSending() || endWatch?.());
  }

  /** Restores the stored input; without any, the input that is `given`. */
  async open(given?: Kept): Promise<void> {
    const name = this.input.name?.();
    const kept = (name && (await this.store.read<Kept>(name))) || given;
    if (name !== this.input.name?.() || this.destroyRef.destroyed) return;
    if (this.before && name !== this.name) this.leave();
    if (!kept) return;

    // what was typed meanwhile counts
    const typed = this.changed();
    const before = this.begin();
    const own = [...kept.changed, ...(this.input.lasting?.() ?? [])];
    const values = Object.entries(kept.values).filter(([key, value]) => {
      if (typed.includes(key)) return false;
      if (own.includes(key)) return true;
      // of an existing record, unchanged values are shown as they are now; a new record is restored as a whole
      if (kept.seen || !isBlank(before.get(key)?.text)) return false;
      before.set(key, snapshotOf(value));
      return true;
    });
    this.seenBefore = kept.seen;
    this.hasKept = true;
    this.isRestored.set(true);
    this.input.restore?.(Object.fromEntries(values));
  }

  /** Deletes the stored input, after the form was sent or the user has discarded it. */
  end(): void {
    this.forget();
    this.leave();
  }

  /** Discards the stored input, and shows the form as it would be without it. */
  startOver(): void {
    const { before } = this;
    const changed = this.changed();
    this.end();
    this.input.restore?.(Object.fromEntries(changed.map((key) => [key, before?.get(key)?.value])));
  }

  hasChanges(): boolean {
    return untracked(() => !this.isSending() && this.changed().length > 0);
  }

  /** The record as the user saw it when they began, which may have been before a restart. */
  seen<T>(): T {
    return (this.seenBefore ?? this.input.seen?.()) as T;
  }

  /** From now on the record counts as seen as the form shows it now. */
  seeAnew(): void {
    this.seenBefore = undefined;
  }

  /** Takes a value that the form has just changed by itself for one that the user hasn't changed. */
  takeAsGiven(name: string): void {
    this.before?.set(name, snapshotOf(this.input.values()[name]));
  }

  /** Ends the current input without deleting what is stored. */
  private leave(): void {
    this.following?.destroy();
    this.before = this.seenBefore = undefined;
    this.hasKept = this.isUnkept = false;
    this.isRestored.set(false);
  }

  private begin(): Map<string, Snapshot> {
    if (this.before) return this.before;
    this.name = this.input.name?.();
    const values = Object.entries(this.input.values());
    const before = new Map(values.map(([key, value]) => [key, snapshotOf(value)]));
    this.before = before;
    // this effect outlives a form that is left while it is being sent, in case the server refuses it
    const following = (this.following = effect(
      () => {
        const isLeft = this.destroyRef.destroyed;
        // the user may have begun the next record in the same form
        this.keep(isLeft && !this.hasKept);
        if (isLeft && !this.isSending()) following.destroy();
      },
      { injector: this.injector },
    ));
    return before;
  }

  private isSending(): boolean {
    return !!this.before && !!this.input.isSending?.();
  }

  private changed(): string[] {
    const { before } = this;
    if (!before) return [];
    return Object.entries(this.input.values()).flatMap(([key, value]) => {
      const [old, text] = [before.get(key)?.text, textOf(value)];
      return text === old || (isBlank(text) && isBlank(old)) ? [] : key;
    });
  }

  private keep(isForLater = false): void {
    const [name, changed] = [this.input.name?.(), this.changed()];
    if (!name || name !== this.name || this.isSending()) return;
    if (!changed.length) return this.forget();
    const [seen, secrets] = [this.seen(), this.input.secrets?.() ?? []];
    const values = Object.entries(this.input.values()).filter(
      ([key]) => !secrets.includes(key) && (!seen || changed.includes(key)),
    );
    this.hasKept = this.isUnkept = true;
    const change = (this.lastChange = {});
    void this.store
      .keep(name, { values: Object.fromEntries(values), changed, seen } satisfies Kept, isForLater)
      .then((isKept) => {
        if (change === this.lastChange) this.isUnkept = !isKept;
      });
  }

  private forget(): void {
    if (this.hasKept) void this.store.drop(this.name!);
    this.hasKept = this.isUnkept = false;
    this.lastChange = {};
  }
}

/**
 * Like `new KeptInput`, for what isn't a `wnform`, such as a dialog with a few fields of its own. Without a name, it
 * only asks before the dialog closes with changes.
 */
export function keepInput(input: InputToKeep): KeptInput {
  const kept = new KeptInput(input);
  effect(() => untracked(() => void kept.open()));
  return kept;
}

/** The `values` and `restore` of input that is held in signals, by the names under which it is stored. */
export function inSignals(
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- each holds another kind of value
  signals: Record<string, WritableSignal<any>>,
): Pick<InputToKeep, 'values' | 'restore'> {
  return {
    values: () =>
      Object.fromEntries(Object.entries(signals).map(([name, value]) => [name, value()])),
    restore: (values) => {
      for (const [name, value] of Object.entries(values)) signals[name]?.set(value);
    },
  };
}

const snapshotOf = (value: unknown): Snapshot => ({ value: copyOf(value), text: textOf(value) });

/** Copies lists and records, which are changed in place. Picked files aren't copied. */
function copyOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copyOf);
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, copyOf(member)]));
}

/** Converts a value to text, to compare it. Photos are shortened to their end, as this runs at every typed letter. */
const textOf = (value: unknown): string =>
  JSON.stringify(value, (_, it: unknown) =>
    typeof it === 'string' && /^(data|blob):/.test(it) ? it.slice(-100) + it.length : it,
  ) ?? '';

const isBlank = (text = '') => ['', '""', '[]', '{}', '0', 'false', 'null'].includes(text);
