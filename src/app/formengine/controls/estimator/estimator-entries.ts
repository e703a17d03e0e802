import { PersonModel, personModel } from '../../../company/models/person.model';
import { ALL_RECORDS, OWN_RECORDS, type UserModel } from '../../../signin/user.model';

/** A row in the dialog for choosing an estimator. */
export interface EstimatorEntry {
  /** Id of the user; null for "Unassigned". */
  id: number | null;
  /** Text of the row: the user's name, "Assign to me" or "Unassigned". */
  name: string;
  user?: UserModel;
}

/** The value that stands for "Unassigned" in a list of chosen users. */
export interface NotAssigned {
  id: null;
  _id?: undefined;
  name: string;
}

/** The users who can be chosen by somebody with this access level. */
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

/** Converts a chosen entry to the form in which leads and estimates name their estimator, with the first two words. */
export function personOf({ id, name, user }: EstimatorEntry): PersonModel {
  const [firstName, lastName = ''] = (user?.name ?? name).trim().split(/\s+/);
  return personModel(id, firstName, lastName);
}
