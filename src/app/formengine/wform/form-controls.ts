import { signal, untracked } from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import type { Subscription } from 'rxjs';
import { makeReactive } from '../reactive';
import { allEntries, shownEntries } from './wform-rules';
import type { WFormElementSpec } from './wform.model';

/** Followed also where an entry begins without them. */
const LIVE_MEMBERS = [
  'boxclass',
  'canShow',
  'class',
  'clearable',
  'components',
  'disabled',
  'disabledItems',
  'hidden',
  'items',
  'label',
  'labels',
  'max',
  'min',
  'placeholder',
  'readonly',
  'required',
  'requiredIcon',
  'set',
  'title',
  'type',
  'validators',
] as const;

/** What the entries of one name have told their control last; what the screen does to it besides stays. */
interface Link {
  control: AbstractControl;
  /** It wasn't in the group before. */
  isOurs: boolean;
  entries: WFormElementSpec[];
  value: unknown;
  validators: ValidatorFn[];
  isShown: boolean;
  subscription: Subscription;
}

const quietly = { emitEvent: false };

/** Keeps a group of controls and the entries of a form the same, whichever of the two is changed. */
export class FormControls {
  /** Counts up whenever a value or the validity may have changed: the group itself has no signals. */
  readonly revision = signal(0);

  private readonly links = new Map<string, Link>();
  private readonly changes: Subscription;

  constructor(readonly group: FormGroup) {
    this.changes = group.statusChanges.subscribe(() => this.touch());
  }

  /** Brings the controls up to these entries. It reads all that it depends on, so an effect can call it. */
  follow(components: readonly WFormElementSpec[]): void {
    untracked(() => allEntries(components)).forEach((entry) =>
      makeReactive(entry, [...LIVE_MEMBERS, ...(Object.keys(entry) as (keyof WFormElementSpec)[])]),
    );
    const named = allEntries(components).filter(({ input }) => input);
    const shown = new Set(shownEntries(components));
    const names = new Set(named.map(({ input }) => input!));

    for (const name of this.links.keys()) if (!names.has(name)) this.unlink(name);
    for (const name of names) {
      const entries = named.filter(({ input }) => input === name);
      const link = this.links.get(name) ?? this.link(name, entries[0]);
      const { required, validators = [] } = entries[0];
      this.followValue(link, entries);
      this.followRules(
        link,
        required ? [requiredValidator(entries[0]), ...validators] : validators,
        entries.some((entry) => shown.has(entry)),
      );
    }
    this.touch();
  }

  /** The controls keep their values and lose our rules: another form may be drawn over the group. */
  end(): void {
    this.changes.unsubscribe();
    for (const link of this.links.values()) {
      link.subscription.unsubscribe();
      this.followRules(link, [], true);
    }
  }

  private link(name: string, first: WFormElementSpec): Link {
    const given = this.group.controls[name];
    const control = given ?? new FormControl(first.set);
    if (!given) this.group.addControl(name, control, quietly);
    const link: Link = {
      control,
      isOurs: !given,
      entries: [],
      value: given ? given.value : first.set,
      validators: [],
      isShown: true,
      subscription: control.valueChanges.subscribe((value) => {
        if (!isSame(value, link.value)) spread(link, value);
      }),
    };
    this.links.set(name, link);
    return link;
  }

  private unlink(name: string): void {
    const link = this.links.get(name)!;
    link.subscription.unsubscribe();
    this.links.delete(name);
    if (link.isOurs) this.group.removeControl(name, quietly);
    else this.followRules(link, [], true);
  }

  private followValue(link: Link, entries: WFormElementSpec[]): void {
    // a new link has its value already; an entry that replaces another sets its own
    const isNew = !link.entries.length;
    const [changed] = entries.filter(({ set }) => !isSame(set, link.value));
    link.entries = entries;
    if (!changed) return;
    untracked(() => {
      spread(link, isNew ? link.value : changed.set);
      link.control.setValue(link.value ?? null, quietly);
    });
  }

  private followRules(link: Link, validators: ValidatorFn[], isShown: boolean): void {
    const { control, validators: before } = link;
    if (validators.length !== before.length || validators.some((one, at) => one !== before[at])) {
      control.removeValidators(before);
      control.addValidators(validators);
      control.updateValueAndValidity(quietly);
    }
    if (isShown !== link.isShown) control[isShown ? 'enable' : 'disable'](quietly);
    Object.assign(link, { validators, isShown });
  }

  private touch(): void {
    this.revision.update((count) => count + 1);
  }
}

/** A select whose value isn't in its list reads "Not selected", so that value counts as none. */
function requiredValidator({ set, canShow }: WFormElementSpec): ValidatorFn {
  if (!canShow || canShow(set)) return Validators.required;
  return (control) => (canShow(control.value) ? Validators.required(control) : { required: true });
}

/** A control has null where an entry has nothing. */
const isSame = (one: unknown, other: unknown) => Object.is(one ?? null, other ?? null);

function spread(link: Link, value: unknown): void {
  link.value = value;
  for (const entry of link.entries) if (!isSame(entry.set, value)) entry.set = value;
}
