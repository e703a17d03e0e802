/*
 * Checks the pure editing functions on two small crews, one empty and one with everybody and
 * everything in it. Each function returns a new record, so the tests share these crews and chain
 * the results. A member and a machine share id 7 on purpose, to show that items are told apart by
 * type as well.
 */
import {
  addEquipment,
  addMember,
  chooseDriver,
  chooseLeader,
  driverChoices,
  editOf,
  leaderChoices,
  removeItem,
  TeamEdit,
  withFree,
} from './team-edit';

const ann = { _id: 7, fullName: 'Ann Lee' };
const bo = { _id: 8, fullName: 'Bo Cruz' };
/** A machine with the same id as a member. */
const truck = { _id: 7, name: 'Truck' };
const chipper = { _id: 9, name: 'Chipper' };
const nobody = () => 'Former colleague';
const names = (list: { name?: string | null }[]) => list.map(({ name }) => name);

const empty = editOf({}, { freeMembers: [ann, bo], freeEquipments: [truck, chipper] });
/**
 * Equipment joins first, so the items are Truck, Chipper, Ann Lee and Bo Cruz, and both free lists
 * end up empty.
 */
const full = [ann, bo].reduce(addMember, [truck, chipper].reduce(addEquipment, empty));
const itemOf = ({ items }: TeamEdit, name: string) => items.find((item) => item.name === name)!;

it('offers as leaders the members, or whoever is free, and always the present one', () => {
  expect(names(leaderChoices(empty, nobody))).toEqual(['Ann Lee', 'Bo Cruz']);
  const led = chooseLeader(empty, 8);
  expect([names(led.items), led.freeMembers, led.leaderId]).toEqual([['Bo Cruz'], [ann], 8]);
  expect(names(leaderChoices(led, nobody))).toEqual(['Bo Cruz']);
  expect(names(leaderChoices({ ...led, leaderId: 3 }, nobody))).toEqual([
    ...['Bo Cruz', 'Former colleague'],
  ]);
  // Choosing 0 changes only the leader's id; Bo stays in the crew.
  expect(chooseLeader(led, 0)).toEqual({ ...led, leaderId: 0 });
});

it('leaves without a driver what a removed member has driven, and nothing else', () => {
  let edit = chooseDriver(full, itemOf(full, 'Truck'), 7);
  edit = chooseDriver(edit, itemOf(edit, 'Chipper'), 7);
  expect(removeItem(edit, itemOf(edit, 'Truck')).freeEquipments).toEqual([truck]);
  expect(names(driverChoices(edit, nobody))).toEqual(['Ann Lee', 'Bo Cruz']);
  // Removing Ann clears driver 7 from both machines, while the truck, also number 7, stays.
  edit = removeItem(edit, itemOf(edit, 'Ann Lee'));
  expect(edit.items.map(({ name, driverId }) => [name, driverId])).toEqual([
    ['Truck', undefined],
    ['Chipper', undefined],
    ['Bo Cruz', undefined],
  ]);
  expect(edit.freeMembers.map(({ _id }) => _id)).toEqual([7]);
});

it('does not offer again whom another crew has taken meanwhile', () => {
  // Bo belonged to the crew at first and the truck is listed as free, so both can be chosen again.
  // Ann and the chipper are neither, so they count as taken.
  const own = [itemOf(full, 'Bo Cruz')];
  let edit = withFree(full, { freeMembers: [], freeEquipments: [truck] }, own);
  for (const name of ['Ann Lee', 'Bo Cruz', 'Truck', 'Chipper']) {
    edit = removeItem(edit, itemOf(edit, name));
  }
  expect(edit.items).toEqual([]);
  expect(names(edit.freeMembers)).toEqual(['Bo Cruz']);
  expect(names(edit.freeEquipments)).toEqual(['Truck']);
});
