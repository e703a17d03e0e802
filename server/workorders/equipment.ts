/** The machines, vehicles and tools that the company owns, and that its crews use. */
import { flag } from '../core/domain.ts';
import { type Row, type Store, table } from '../core/store.ts';
import type { EquipmentItem } from './records.ts';

/**
 * A row of the table. Code, color and group id aren't stored: equipmentRow derives them from the
 * group and the number.
 */
interface StoredEquipment extends Row {
  name: string;
  /**
   * Has to equal a name in `groups`, because equipmentRow takes prefix and color from there and
   * throws when no group matches.
   */
  group: string;
  /** Number of the item within its group. */
  number: number;
  /** Whether it is chosen among a crew's tools, not among its machines. */
  tool: boolean;
  inRepair: boolean;
}

export const equipment = table<StoredEquipment>('equipment', { firstId: 501 });

/**
 * The order counts: equipmentRow sends index + 1 as group_id, so inserting or moving a group
 * changes the ids in replies.
 */
const groups = [
  { name: 'Trucks', prefix: 'TR', color: '#2f6db5', tools: false },
  { name: 'Trailers', prefix: 'TL', color: '#b8912f', tools: false },
  { name: 'Machines', prefix: 'MA', color: '#c7672c', tools: false },
  { name: 'Tools', prefix: 'TO', color: '#5f7a1f', tools: true },
];

export function equipmentRow({
  id,
  name,
  group,
  number,
  tool,
  inRepair,
}: StoredEquipment): EquipmentItem {
  // Example: "Trailers" has index 1, so number 3 gets the code "TL-03" and group_id 2. A number
  // above 99 keeps all its digits.
  const index = groups.findIndex((one) => one.name === group);
  const { prefix, color } = groups[index]!;
  // No time of creation is stored, so each item and its group get this fixed one.
  const added = '2023-04-03 09:00:00';
  return {
    eq_id: id,
    eq_name: name,
    eq_code: `${prefix}-${String(number).padStart(2, '0')}`,
    eq_code_num: number,
    eq_prefix: prefix,
    eq_color: color,
    eq_cost: 0,
    eq_counter_type: 1,
    eq_counter_type_str: 'Hours',
    eq_description: '',
    eq_photo_url: '',
    eq_url: '',
    eq_created_at: added,
    eq_repair: flag(inRepair),
    eq_schedule: 1,
    eq_schedule_tool: flag(tool),
    trashed: 0,
    user_id: 0,
    group_id: index + 1,
    group: {
      group_id: index + 1,
      group_name: group,
      group_prefix: prefix,
      group_color: color,
      group_url: '',
      group_created_at: added,
    },
  };
}

/**
 * Names by group; each group in `groups` needs a key here. The place in a list gives the number:
 * "Chipper 2" is the second trailer, so its code becomes "TL-02". The seed of the schedule finds
 * items by their exact names, so a name that it uses has to change in both places.
 */
const owned: Record<string, string[]> = {
  Trucks: [
    ...['Bucket truck 1', 'Bucket truck 2', 'Chip truck 1', 'Chip truck 2', 'Crane truck'],
    ...['Spray truck', 'Pickup 1', 'Pickup 2', 'Pickup 3'],
  ],
  Trailers: [
    ...['Chipper 1', 'Chipper 2', 'Chipper 3', 'Dump trailer 1', 'Dump trailer 2', 'Log trailer'],
  ],
  Machines: [
    ...['Mini loader 1', 'Mini loader 2', 'Stump grinder 1', 'Stump grinder 2', 'Tracked lift'],
  ],
  Tools: [
    ...['Climbing kit 1', 'Climbing kit 2', 'Climbing kit 3', 'Rigging kit 1', 'Rigging kit 2'],
    ...['Chain saw 14 in', 'Chain saw 20 in', 'Chain saw 36 in', 'Pole saw', 'Hedge trimmer 1'],
    ...['Hedge trimmer 2', 'Sprayer', 'Air spade', 'Ground mats'],
  ],
};

/**
 * Adds rows without looking for existing ones, so a second call would add every item again.
 */
export function seedEquipment(store: Store): void {
  for (const { name: group, tools } of groups) {
    owned[group]!.forEach((name, index) =>
      store.add(equipment, {
        name,
        group,
        number: index + 1,
        tool: tools,
        inRepair: name === 'Chipper 2',
      }),
    );
  }
}
