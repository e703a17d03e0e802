import { signal } from '@angular/core';
import type Inputmask from 'inputmask';

/** Options of the mask library: `mask` (one, or a list of alternatives), `regex`, `alias`, `definitions`, … */
export type MaskOptions = Readonly<Record<string, unknown>>;

export const maskLibrary = signal<typeof Inputmask | undefined>(undefined);

/** Loads the mask library. Until then, a masked field accepts any text. */
export async function loadMaskLibrary(): Promise<void> {
  try {
    maskLibrary.set((await import('inputmask')).default);
  } catch (error) {
    console.error(error);
  }
}
