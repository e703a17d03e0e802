import { signal } from '@angular/core';
import type Inputmask from 'inputmask';

/** The library's own options: `mask` (one, or a list of alternatives), `regex`, `alias`, `definitions`, … */
export type MaskOptions = Readonly<Record<string, unknown>>;

export const maskLibrary = signal<typeof Inputmask | undefined>(undefined);

/** Until it is there, a masked field takes any text. */
export async function loadMaskLibrary(): Promise<void> {
  try {
    maskLibrary.set((await import('inputmask')).default);
  } catch (error) {
    console.error(error);
  }
}
