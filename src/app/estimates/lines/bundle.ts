import { cents } from '../../core/money';
import type { ServiceModel } from '../../company/models/service.model';
import { round } from '../pricing/line-price';

/**
 * The lines that a new bundle gets. Work is priced one piece at a time, so a service that the bundle holds three times
 * becomes three lines, which share its price to the cent.
 */
export function linesOfNewBundle(items: ServiceModel[]): ServiceModel[] {
  const lines = items.flatMap((item) => {
    const quantity = Number(item.quantity);
    if (item.type !== 'service' || !Number.isInteger(quantity) || quantity < 2) return item;
    const priceOf = (pieces: number) => cents(((item.price ?? 0) * pieces) / quantity);
    return Array.from({ length: quantity }, (_, before) => ({
      ...item,
      quantity: 1,
      price: cents(priceOf(before + 1) - priceOf(before)),
    }));
  });
  return lines.sort((a, b) => Number(a.serviceId) - Number(b.serviceId));
}

/**
 * Gives a bundle another quantity, in place, and changes each of its lines in proportion. A service takes the bundle's
 * quantity; of a product, `oldQuantity` is what one bundle has. Neither that nor the cost of a piece is rounded, so
 * that any quantity can be taken back.
 */
export function setBundleQuantity(bundle: ServiceModel, quantity: number): void {
  const before = bundle.quantity || 1;
  bundle.quantity = quantity;
  for (const line of bundle.items ?? []) {
    if (line.type === 'service') {
      // what was added later was priced for all that the bundle had then
      const cost = line.quantity === before ? line.cost : (line.price ?? 0) / before;
      Object.assign(line, { quantity, cost, price: cents((cost ?? 0) * quantity) });
    } else {
      const { quantity: all = 0, oldQuantity = 0 } = line;
      const one = round(oldQuantity * before) === all ? oldQuantity : all / before;
      Object.assign(line, { quantity: round(one * quantity), oldQuantity: one });
    }
  }
}
