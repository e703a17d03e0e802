import type { Person } from '../../../../server/signin/records';
import type { Formatters } from './formatters.service';
import type { Raw } from './raw';

/** A person of the company, with the forms of their name that screens show. */
export interface PersonModel {
  _id?: number | null;
  firstName: string;
  lastName: string;
  initials: string;
  fullName: string;
  color?: string | null;
}

export function personModel(
  _id: number | null | undefined,
  firstName: string,
  lastName: string,
): PersonModel {
  return {
    _id,
    firstName,
    lastName,
    initials: firstName.charAt(0) + lastName.charAt(0),
    fullName: [firstName, lastName].filter(Boolean).join(' '),
  };
}

/** Reads the estimator of a lead or an estimate. Without one, the model has the text "not assigned" as its name. */
export function estimatorModel(
  raw: Raw<Person> | null | undefined,
  models: Formatters,
): PersonModel {
  return personModel(raw?.id || null, raw?.firstname || models.notAssigned(), raw?.lastname || '');
}
