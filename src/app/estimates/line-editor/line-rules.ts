import type { CrewModel } from '../../company/models/crew.model';
import { parseList } from '../../company/models/raw';
import {
  type Attachment,
  attachedEquipment,
  type EquipmentSet,
  type TransportLookup,
} from '../../company/models/service-equipment';
import type { ServiceModel } from '../../company/models/service.model';
import { perUnit } from './calculator/addons';

interface Catalogue {
  crew(id: number): CrewModel | undefined;
  machines: TransportLookup;
}

/** Fills in, in place, what a line may lack that wasn't made in this editor. */
export function completeLine(line: ServiceModel, { crew, machines }: Catalogue): void {
  if (!line._id && !line.crewIds?.length) {
    const ids = parseList(line.defaultCrews).map(Number);
    line.crewIds = ids.filter((id) => crew(id));
    // who takes them off the line won't find them there again
    delete line.defaultCrews;
  }
  for (const set of line.equipments ?? []) renewEquipment(set, machines);
  for (const addon of line.addons ?? []) {
    addon.price = Number(addon.price) || 0;
    addon.qty = Number(addon.qty) || 0;
    addon.cost = addon.qty * addon.price;
    addon.originalQty ??= perUnit(addon.qty, line.quantity_addons);
  }
}

/** Converts the equipment of an older record, which is named as in an item of the catalogue. */
function renewEquipment(set: EquipmentSet & Attachment, machines: TransportLookup): void {
  if (set.tools || set.vehicle || set.trailer || !(set.tool || set.transport)) return;
  Object.assign(set, attachedEquipment(set, machines));
  delete set.tool;
  delete set.transport;
}

/** Sets the quantity of a product. In a bundle, the line remembers how much of it one bundle has. */
export function setProductQuantity(
  line: ServiceModel,
  quantity: number,
  bundle?: ServiceModel,
): void {
  line.quantity = quantity;
  line.oldQuantity = quantity / (bundle?.quantity || 1);
}
