/*
 * Turns a raw equipment item into a model by three tables of names: for the item, its group and
 * its assignment to a team. The same tables shape the types. As a last step the empty fields are
 * dropped, so readers have to take a missing field for empty, zero or false.
 */
import type { EquipmentItem } from '../../../../server/workorders/records';
import { isFalsy, Raw, Renamed, renameFields, omitBy } from './raw';

const equipmentNames = {
  name: 'eq_name',
  code: 'eq_code',
  codeNum: 'eq_code_num',
  prefix: 'eq_prefix',
  color: 'eq_color',
  cost: 'eq_cost',
  counterType: 'eq_counter_type',
  counterTypeName: 'eq_counter_type_str',
  description: 'eq_description',
  photoUrl: 'eq_photo_url',
  url: 'eq_url',
  dateCreated: 'eq_created_at',
  isRepair: 'eq_repair',
  isSchedule: 'eq_schedule',
  isScheduleTool: 'eq_schedule_tool',
  isTrashed: 'trashed',
  groupId: 'group_id',
} as const;

const pivotNames = { equipmentId: 'equipment_id', teamId: 'equipment_team_id' } as const;

/**
 * `_id` is the group's own `group_id`, read from the nested record, while `groupId` above comes
 * from the item itself.
 */
const groupNames = {
  _id: 'group_id',
  name: 'group_name',
  prefix: 'group_prefix',
  color: 'group_color',
  url: 'group_url',
  dateCreated: 'group_created_at',
} as const;

/** A machine, vehicle or tool of the company. Fields that are empty, zero or false are left out. */
export interface EquipmentModel extends Renamed<EquipmentItem, typeof equipmentNames> {
  /**
   * Optional because an id of 0 is dropped like other empty values.
   */
  _id?: number;
  userId?: number;
  group?: Renamed<EquipmentItem['group'], typeof groupNames>;
  /** The item's assignment to a team. */
  pivot?: Renamed<NonNullable<EquipmentItem['pivot']>, typeof pivotNames>;
}

export function getFormattedEquipment(raw: Raw<EquipmentItem>): EquipmentModel {
  const equipment: EquipmentModel = {
    _id: Number(raw.eq_id),
    ...renameFields(raw, equipmentNames),
    userId: Number(raw.user_id),
    group: raw.group ? renameFields(raw.group, groupNames) : undefined,
    pivot: raw.pivot ? renameFields(raw.pivot, pivotNames) : undefined,
  };
  // Has to come last, after the conversions: a text "0" in `user_id` is first made the number 0
  // and then left out.
  return omitBy(equipment, isFalsy);
}
