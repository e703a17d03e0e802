/** Which forms the company asks its crews to fill. */
import type { Store } from '../../core/store.ts';
import type { FormDescriptor } from '../records.ts';

/** The forms that come with each job; the company has none yet. */
export const jobForms = (_store: Store): FormDescriptor[] => [];
