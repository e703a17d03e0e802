import type { InputSignalWithTransform, Type } from '@angular/core';

/** The dialogs that open by a key, as `shell/dialog-registry.ts` declares them. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface Dialogs {}

/** The settings that every dialog accepts. */
export interface DialogSettings {
  class?: string;
  size?: string;
  /** Whether the dialog has a close icon; true by default. */
  closable?: boolean;
  /** Milliseconds after which the dialog closes itself. */
  timeout?: number;
  /** Milliseconds before the dialog shows. */
  timestart?: number;
  onOpen?: () => void;
  onClickOutside?: () => void;
  onClose?: () => void;
  /** The dialog's id. `ModalService` sets this and the next three fields. */
  id?: number;
  close?: () => void;
  /** Closes the dialog, but asks first if the user has changed something in it. */
  leave?: () => void | Promise<void>;
  /** Closes the dialog without asking: what the user has entered stays on the device. */
  drop?: () => void;
}

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- it matches inputs of any type
type ValueOf<Input> = Input extends InputSignalWithTransform<any, infer Value> ? Value : never;

/** The inputs that a dialog's class declares. */
type DialogInputs<Dialog> = {
  [Name in keyof Dialog as [ValueOf<Dialog[Name]>] extends [never] ? never : Name]?: ValueOf<
    Dialog[Name]
  >;
};

/** A dialog's class with the options that it declares. */
export type DialogClassOptions<Dialog> = DialogSettings & {
  component: Type<Dialog>;
} & DialogInputs<Dialog>;

type RegisteredOptions = {
  [Key in keyof Dialogs]: DialogSettings & { component: Key } & DialogInputs<Dialogs[Key]>;
}[keyof Dialogs];

export type DialogKey = keyof Dialogs;

/** A dialog's key with the options that it declares. */
export type DialogOptions = RegisteredOptions;
