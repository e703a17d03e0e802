/** The tables of the company's forms, and of the filled forms on the form service. */
import { type Row, type Store, table } from '../../core/store.ts';
import type { FormDefinition, FormDescriptor, FormRef } from '../records.ts';

/** A form, with a row for each user who has to fill it. */
export interface CompanyForm extends Row {
  descriptor: FormDescriptor;
  /** Id of the user who has to fill the form; null for everybody. */
  user: number | null;
  definition: Omit<FormDefinition, '_id' | 'settings'>;
}
export interface FilledForm extends Row {
  /** Id of the filled form on the form service. */
  key: string;
  form: string;
  data: Record<string, unknown>;
  created: string;
  modified: string;
}

export const companyForms = table<CompanyForm>('forms');
export const filledForms = table<FilledForm>('filled_forms', { indexes: ['key'] });

export const formOf = (store: Store, formId: string): CompanyForm | undefined =>
  store.list(companyForms).find(({ descriptor }) => descriptor.form_id === formId);

export const filledFormOf = (store: Store, ref: FormRef): FilledForm | undefined =>
  store.find(filledForms, { key: ref.submission_id, form: ref.form_id });
