import type { ServiceModel } from '../../signin/models/service.model';
import { round } from '../pricing/line-price';

/**
 * The lines that a new bundle gets. Work is priced one piece at a time, so a service that the bundle holds three times
 * becomes three lines.
 */
export function linesOfNewBundle(items: ServiceModel[]): ServiceModel[] {
  const lines = items.flatMap((item) => {
    const quantity = Number(item.quantity);
    if (item.type !== 'service' || !Number.isInteger(quantity) || quantity < 2) return item;
    const one = { ...item, quantity: 1, price: (item.price ?? 0) / quantity };
    return Array.from({ length: quantity }, () => one);
  });
  return lines.sort((a, b) => Number(a.serviceId) - Number(b.serviceId));
}

/**
 * Gives a bundle another quantity, in place. Its services are done that many times, and its products keep their quantity
 * for one bundle, which is their `oldQuantity`.
 */
export function setBundleQuantity(bundle: ServiceModel, quantity: number): void {
  const before = bundle.quantity || 1;
  bundle.quantity = quantity;
  for (const line of bundle.items ?? []) {
    if (line.type === 'service') {
      line.quantity = quantity;
      line.price = (line.cost ?? 0) * quantity;
    } else {
      line.oldQuantity ||= (line.quantity ?? 0) / before;
      line.quantity = round(quantity * line.oldQuantity);
    }
  }
}
