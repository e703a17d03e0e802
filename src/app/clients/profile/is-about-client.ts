import { areIdsEqual } from '../../core/records';
import type { ClientModel } from '../../company/models/client.model';

/** Whether the screen at an address was about this client: the profile, a project, or a form filled in for them. */
export function isAboutClient(address: string, { _id, leads = [] }: ClientModel): boolean {
  const { pathname, searchParams } = new URL(address, 'http://app');
  const [, , ...path] = pathname.split('/');
  const screen = path.slice(0, 2).join('/');
  if (screen === 'client/project') return leads.some((lead) => areIdsEqual(lead._id, path[3]));
  const id = screen === 'client/profile' || path[0] === 'fill' ? path[2] : undefined;
  const treesOf = path[0] === 'tree_inventory' ? path[1] : undefined;
  return areIdsEqual(id ?? treesOf ?? searchParams.get('client_id'), _id);
}
