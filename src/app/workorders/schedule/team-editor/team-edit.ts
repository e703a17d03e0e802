import type { EquipmentModel } from '../../../company/models/equipment.model';
import type { MemberModel } from '../../../company/models/member.model';
import type { TeamItem, TeamModel, TeamTool } from '../../../company/models/schedule.model';

/** A member or machine of the edited crew. `isTaken` means that another crew has got it meanwhile. */
export type EditedItem = TeamItem & { isTaken?: boolean };

/** A crew while it is edited, and who and what may still join it. The functions in this file return new records. */
export interface TeamEdit {
  crewId?: number;
  color: string;
  /** Id of the crew's leader; 0 for none. */
  leaderId: number;
  items: EditedItem[];
  tools: TeamTool[];
  note: string;
  hiddenNote: string;
  freeMembers: MemberModel[];
  freeEquipments: EquipmentModel[];
}

export interface Choice {
  _id: number;
  name: string;
}

export const crewColors = [
  ...['#aeffdd', '#ffea99', '#ffdec7', '#ffd5d2', '#ded6ff'],
  ...['#2cec9b', '#ffd23d', '#ffa261', '#ff6b61', '#947fff'],
  ...['#cce0ff', '#c2efff', '#d6ff99', '#ffcee7', '#dadee6'],
  ...['#579dff', '#4dd2ff', '#99eb22', '#ff5cbf', '#7d8ea9'],
];

const isMember = ({ type }: TeamItem) => type === 'user';

/** Whether a crew has members and none of them leads it, so that nobody can start its jobs. */
export const lacksLeader = ({ leaderId, items = [] }: Pick<TeamModel, 'leaderId' | 'items'>) =>
  !Number(leaderId) && items.some(isMember);

/** Whether two items are the same. Members and equipment are numbered separately, so their types count too. */
const isSame = (one: TeamItem, other: TeamItem) => one._id === other._id && one.type === other.type;

const hasItem = (items: TeamItem[], type: TeamItem['type'], id?: number | null) =>
  items.some((item) => item.type === type && item._id === id);

const nameOf = ({ fullName, name }: MemberModel) => fullName || name || '';

export function editOf(
  team: Partial<TeamModel>,
  free: Pick<TeamEdit, 'freeMembers' | 'freeEquipments'>,
): TeamEdit {
  const { crewId, color, leaderId, items = [], tools = [], note, hiddenNote } = team;
  return {
    crewId: crewId ?? undefined,
    color: color ?? '',
    leaderId: Number(leaderId) || 0,
    items,
    tools,
    note: note ?? '',
    hiddenNote: hiddenNote ?? '',
    // the server still lists as free whom a queued change has added
    freeMembers: free.freeMembers.filter(({ _id }) => !hasItem(items, 'user', _id)),
    freeEquipments: free.freeEquipments.filter(({ _id }) => !hasItem(items, 'equipment', _id)),
  };
}

export function addMember(edit: TeamEdit, member: MemberModel): TeamEdit {
  const item = { _id: member._id!, name: nameOf(member), type: 'user' } as const;
  return {
    ...edit,
    items: [...edit.items, item],
    freeMembers: edit.freeMembers.filter(({ _id }) => _id !== member._id),
  };
}

export function addEquipment(edit: TeamEdit, equipment: EquipmentModel): TeamEdit {
  const item = { _id: equipment._id!, name: equipment.name ?? '', type: 'equipment' } as const;
  return {
    ...edit,
    items: [...edit.items, item],
    freeEquipments: edit.freeEquipments.filter(({ _id }) => _id !== equipment._id),
  };
}

/** Makes somebody the crew's leader, and adds them to the crew if they aren't a member yet. */
export function chooseLeader(edit: TeamEdit, leaderId: number): TeamEdit {
  const isIn = edit.items.some((item) => isMember(item) && item._id === leaderId);
  const member = isIn ? undefined : edit.freeMembers.find(({ _id }) => _id === leaderId);
  return { ...(member ? addMember(edit, member) : edit), leaderId };
}

export const chooseDriver = (edit: TeamEdit, machine: TeamItem, driverId?: number): TeamEdit => ({
  ...edit,
  items: edit.items.map((item) => (isSame(item, machine) ? { ...item, driverId } : item)),
});

/**
 * Removes a member or a machine from the crew. Machines that the member has driven lose their driver. An item that no
 * other crew has can be chosen again.
 */
export function removeItem(edit: TeamEdit, removed: EditedItem): TeamEdit {
  const { _id, name, isTaken } = removed;
  const others = edit.items.filter((item) => !isSame(item, removed));
  const withFirst = <T extends { _id?: number | null }>(list: T[], first: T) =>
    isTaken || !_id || list.some((one) => one._id === _id) ? list : [first, ...list];
  if (!isMember(removed)) {
    const freeEquipments = withFirst(edit.freeEquipments, { _id, name });
    return { ...edit, items: others, freeEquipments };
  }
  return {
    ...edit,
    items: others.map((item) => (item.driverId === _id ? { ...item, driverId: undefined } : item)),
    freeMembers: withFirst(edit.freeMembers, { _id, name, fullName: name }),
  };
}

/** Updates the edited crew after free members and equipment were loaded again. `own` is what the crew had at first. */
export function withFree(
  edit: TeamEdit,
  free: Pick<TeamEdit, 'freeMembers' | 'freeEquipments'>,
  own: TeamItem[],
): TeamEdit {
  const freeOf = (item: TeamItem) => (isMember(item) ? free.freeMembers : free.freeEquipments);
  return {
    ...edit,
    items: edit.items.map((item) => ({
      ...item,
      isTaken:
        !own.some((one) => isSame(one, item)) && !freeOf(item).some(({ _id }) => _id === item._id),
    })),
    freeMembers: free.freeMembers.filter(({ _id }) => !hasItem(edit.items, 'user', _id)),
    freeEquipments: free.freeEquipments.filter(({ _id }) => !hasItem(edit.items, 'equipment', _id)),
  };
}

const membersOf = ({ items }: TeamEdit): Choice[] =>
  items.filter(isMember).map(({ _id, name = '' }) => ({ _id, name }));

/** Adds the current leader or drivers to the choices if they aren't members. */
const withCurrent = (
  choices: Choice[],
  ids: (number | undefined)[],
  name: (id: number) => string,
) => [
  ...choices,
  ...[...new Set(ids)]
    .filter((id) => !!id && !choices.some(({ _id }) => _id === id))
    .map((id) => ({ _id: id!, name: name(id!) })),
];

/** Members who can lead the crew. If it has none yet, free members are offered, and the chosen one joins. */
export function leaderChoices(edit: TeamEdit, name: (id: number) => string): Choice[] {
  const members = membersOf(edit);
  const free = edit.freeMembers.flatMap((member) =>
    member._id ? { _id: member._id, name: nameOf(member) } : [],
  );
  return withCurrent(members.length ? members : free, [edit.leaderId], name);
}

export const driverChoices = (edit: TeamEdit, name: (id: number) => string): Choice[] =>
  withCurrent(
    membersOf(edit),
    edit.items.map(({ driverId }) => driverId),
    name,
  );

/** The initials of the first two words of a name. */
export const initialsOf = (name = ''): string =>
  name
    .split(' ')
    .filter(Boolean)
    .slice(0, 2)
    .map(([first]) => first.toUpperCase())
    .join('');
