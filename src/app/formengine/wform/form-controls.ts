import { signal, untracked } from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import type { Subscription } from 'rxjs';
import { makeReactive } from '../reactive';
import { allEntries, shownEntries } from './wform-rules';
import type { WFormElementSpec } from './wform.model';

/** Members of an entry whose changes are followed, even if the entry didn't have them at first. */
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

/**
 * The last values and rules that the entries of a name have given to their control. Other changes by the screen are
 * kept.
 */
interface Link {
  control: AbstractControl;
  /** Whether the control was created by the form, and didn't exist in the group before. */
  isOurs: boolean;
  entries: WFormElementSpec[];
  value: unknown;
  validators: ValidatorFn[];
  isShown: boolean;
  subscription: Subscription;
}

const quietly = { emitEvent: false };

/** Keeps a form group and the entries of a form in sync in both directions. */
export class FormControls {
  /** Increases whenever a value or the validity may have changed, as a form group has no signals. */
  readonly revision = signal(0);

  private readonly links = new Map<string, Link>();
  private readonly changes: Subscription;

  constructor(readonly group: FormGroup) {
    this.changes = group.statusChanges.subscribe(() => this.touch());
  }

  /**
   * Updates the controls to match these entries. It reads all signals that it depends on, so it can be called in an
   * effect.
   */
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

  /**
   * Disconnects the controls, and removes the form's validators. The values stay, as another form may use the group.
   */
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

/**
 * The validator for a required entry. A select's value that isn't in its list reads "Not selected", so it counts as
 * missing.
 */
function requiredValidator({ set, canShow }: WFormElementSpec): ValidatorFn {
  if (!canShow || canShow(set)) return Validators.required;
  return (control) => (canShow(control.value) ? Validators.required(control) : { required: true });
}

/** Whether two values are the same. Undefined equals null, as controls use null for an empty value. */
const isSame = (one: unknown, other: unknown) => Object.is(one ?? null, other ?? null);

function spread(link: Link, value: unknown): void {
  link.value = value;
  for (const entry of link.entries) if (!isSame(entry.set, value)) entry.set = value;
}
