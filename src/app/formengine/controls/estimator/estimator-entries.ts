import { PersonModel, personModel } from '../../../signin/models/person.model';
import type { UserModel } from '../../../signin/user.model';

/** A row of the dialog. */
export interface EstimatorEntry {
  /** Null for nobody. */
  id: number | null;
  /** What the row says: the user's name, "Assign to me" or "Unassigned". */
  name: string;
  user?: UserModel;
}

/** How "Unassigned" is reported among several users. */
export interface NotAssigned {
  id: null;
  _id?: undefined;
  name: string;
}

/** The access levels of those who work with everybody's records, and with their own only. */
export const ALL_RECORDS = 1;
const OWN_RECORDS = 2;

/** The users among whom somebody with that access may choose. */
export function usersFor(
  access: number,
  me: UserModel,
  users: UserModel[],
  showAllUsers: boolean,
): UserModel[] {
  if (access === OWN_RECORDS) return [me];
  if (access !== ALL_RECORDS) return [];
  return users.filter((user) => !user.inactive && (showAllUsers || user.isEstimator));
}

export function entryOf(user: UserModel, name = user.name): EstimatorEntry {
  return { id: Number(user.id), name, user };
}

/** As leads and estimates name their estimator: by the first two words. */
export function personOf({ id, name, user }: EstimatorEntry): PersonModel {
  const [firstName, lastName = ''] = (user?.name ?? name).trim().split(/\s+/);
  return personModel(id, firstName, lastName);
}
