import type { EquipmentItem } from '../../../core/transport.service';
import type { EquipmentSet, Machine } from '../../../company/models/service-equipment';

/** Makes a vehicle or trailer of a line from an item of the catalogue, without any options chosen yet. */
export const machineOf = ({ _id, name, perHourPrice }: EquipmentItem): Machine => ({
  _id,
  name,
  perHourPrice,
  options: [],
});

/** Chooses an option of a tool, or takes it back. A tool without a chosen option isn't taken along. */
export function toggleTool(set: EquipmentSet, toolId: number, option: string): void {
  const tools = (set.tools ??= {});
  const chosen = tools[toolId] ?? [];
  tools[toolId] = chosen.includes(option)
    ? chosen.filter((other) => other !== option)
    : [...chosen, option];
  if (!tools[toolId].length) delete tools[toolId];
}
