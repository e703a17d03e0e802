import { InjectionToken, Type } from '@angular/core';

export interface ModalConfig {
  /** What loads the code of each dialog. */
  modals: Record<string, () => Promise<Type<unknown>>>;
  /** Added to the class of every dialog. */
  class?: string;
  /** Any other field stands in for the option of its name. */
  [option: string]: unknown;
}

export const MODAL_CONFIG = new InjectionToken<ModalConfig>('modalConfig', {
  factory: () => ({ modals: {} }),
});
