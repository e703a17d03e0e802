import { areIdsEqual } from '../core/records';
import type { UserService } from './user.service';

/** The name of a user, also of one who is inactive by now; "" for an unknown id. */
export const userName = ({ users, inactiveUsers }: UserService, id: unknown): string =>
  [...users(), ...inactiveUsers()].find((user) => areIdsEqual(user.id, id))?.name ?? '';
