import { writeAmount } from '../../../formengine/controls/money/money-mask';
import type { EquipmentSet, Machine } from '../../../company/models/service-equipment';
import type { ServiceModel } from '../../../company/models/service.model';

const ICONS = { service: 'briefcase', product: 'cart', bundle: 'layout' };

export const iconOf = ({ type }: ServiceModel) => ICONS[type];

/** Translation keys of the remarks below a line's name. */
export const remarksOn = ({ isOptional, optionalType, is_additional_work }: ServiceModel) => [
  ...(isOptional ? [optionalType === 'unselected' ? 'e.optional' : 'e.optionalSelected'] : []),
  ...(is_additional_work ? ['c.additional'] : []),
];

/** Formats a quantity with up to eight decimals, and only those that it has. */
export const writeQuantity = (quantity: unknown, thousands: string) =>
  writeAmount(Number(quantity) || 0, { prefix: '', suffix: '', thousands, isQuantity: true });

/** Describes a set of equipment, such as "Bucket truck (55 ft): Chipper + 20 in". */
export function equipmentText({ vehicle, trailer, tools }: EquipmentSet): string {
  const machine = ({ name, options }: Partial<Machine> = {}) =>
    name && options?.length ? `${name} (${options.join(', ')})` : name;
  const machines = [vehicle, trailer].flatMap((one) => machine(one) || []).join(': ');
  const chosen = Object.values(tools ?? {}).flat();
  return [machines, chosen.join(', ')].filter(Boolean).join(' + ');
}

export function addonsText({ addons }: ServiceModel, thousands: string): string {
  return (addons ?? [])
    .map(({ addon, qty }) => {
      const amount = [writeQuantity(qty, thousands), addon?.unit].filter(Boolean).join(' ');
      return `${addon?.name ?? ''} (${amount})`;
    })
    .join(', ');
}
