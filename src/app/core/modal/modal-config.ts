import { InjectionToken, Type } from '@angular/core';

export interface ModalConfig {
  /** Functions that load the dialogs' code, by their keys. */
  modals: Record<string, () => Promise<Type<unknown>>>;
  /** CSS class that is added to every dialog. */
  class?: string;
  /** Any other field is the default of the `ModalOptions` field with its name. */
  [option: string]: unknown;
}

/** The app's dialogs. `shell/dialog-registry.ts` fills them in: sign-in opens none, and loads faster without them. */
export const appDialogs: ModalConfig['modals'] = {};

export const MODAL_CONFIG = new InjectionToken<ModalConfig>('modalConfig', {
  factory: () => ({ modals: {} }),
});
