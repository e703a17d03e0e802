import type { LineAddon } from '../../../../../server/estimates/records';
import type { Addon } from '../../../../../server/company/records';
import type { ServiceModel } from '../../../company/models/service.model';
import { round } from '../../pricing/line-price';

type AddonsLine = Pick<ServiceModel, 'addons' | 'quantity_addons'>;

/** The quantity of an add-on for one of the line's units. Without a number of units, the line is one. */
export const perUnit = (quantity: number, units: number) => quantity / (units || 1);

export const newAddon = (): LineAddon => ({
  id: 0,
  name: '',
  unit: '',
  addon: { id: 0, name: '', unit: '', price: 0, typeId: 0 },
  qty: 0,
  originalQty: 0,
  price: 0,
  cost: 0,
  used: 0,
  updated_at: null,
});

/** Changes an add-on of a line, and its cost with it. */
export function changeAddon(row: LineAddon, units: number, change: Partial<LineAddon>): void {
  Object.assign(row, change);
  if (change.qty !== undefined) row.originalQty = perUnit(row.qty, units);
  updateCost(row);
}

export function chooseAddon(row: LineAddon, units: number, addon: Addon): void {
  const { id, name, unit, typeId } = addon;
  const price = Number(addon.price) || 0;
  changeAddon(row, units, { addon: { id, name, unit, price, typeId }, name, unit, price, qty: 1 });
}

/** Sets the line's number of units, and the quantities of its add-ons with it. With 0 units these stay. */
export function setAddonUnits(line: AddonsLine, units: number): void {
  line.quantity_addons = units;
  if (!units) return;
  for (const row of line.addons ?? []) {
    row.qty = round(units * row.originalQty, 8);
    updateCost(row);
  }
}

function updateCost(row: LineAddon): void {
  const cost = row.qty * row.price;
  if (cost === row.cost) return;
  row.cost = cost;
  row.updated_at = new Date().toISOString();
}
