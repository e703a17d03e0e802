import { cents, LARGEST_AMOUNT } from '../../core/money';
import type { EquipmentItem } from '../../core/transport.service';
import type { EquipmentSet } from '../../company/models/service-equipment';
import type { ServiceModel } from '../../company/models/service.model';

/** The company's rates, by which lines are priced. */
export interface Rates {
  /** The overhead for each man-hour. */
  overheadRate(): number;
  crew(id: number): { rate: number } | undefined;
  tools(): Record<string, Pick<EquipmentItem, 'perHourPrice'>>;
}

export interface PriceOptions {
  /** Whether the user types the price of a man-hour, so that the markup follows it. */
  isFromRate?: boolean;
  /** Whether the price of a man-hour stays as the user types it. */
  keepsRate?: boolean;
}

/** Limits an amount, so that it can still be read when the user has mistyped a number. */
const limited = (value: number) => Math.max(-LARGEST_AMOUNT, Math.min(value, LARGEST_AMOUNT));

/** Rounds to a number of decimals, with a half going away from zero. */
export const round = (value: number, decimals = 2) => Number(limited(value).toFixed(decimals));

const numberOf = (value: unknown) => Number(value) || 0;
const finite = (value: number) => (Number.isFinite(value) ? value : 0);

export const sum = <T>(list: T[] | undefined, amount: (one: T) => unknown) =>
  (list ?? []).reduce((total, one) => total + numberOf(amount(one)), 0);

/**
 * Computes the line's costs, its suggested price and the price of a man-hour, in place. The price of a product follows its
 * quantity, and that of a bundle its lines.
 */
export function priceLine(line: ServiceModel, rates: Rates, options: PriceOptions = {}): void {
  const time = numberOf(line.time);
  const travelTime = time ? numberOf(line.travelTime) : 0;
  const hrs = time + travelTime;
  const overheadRate = line.overheadRate || rates.overheadRate();
  const manHrs = hrs * (line.crewIds?.length || 1);

  const totalForAreas = limited(
    sum(line.areas, ({ cost, size }) => numberOf(cost) * numberOf(size)),
  );
  const totalForAddons = sum(line.addons, ({ cost }) => cost);
  const totalForCrews = sum(line.crewIds, (id) => rates.crew(id)?.rate);
  const totalForVehicles = sum(line.equipments, (set) => hourlyRate(set, rates.tools())) * hrs;
  const totalExpense = sum(line.expenses, ({ amount }) => amount);
  const companyCost =
    totalExpense +
    overheadRate * manHrs +
    totalForCrews * hrs +
    totalForVehicles +
    totalForAddons +
    totalForAreas;

  const rateMarkup = ((numberOf(line.mhr) * manHrs - companyCost) / companyCost) * 100;
  // without hours, the price of a man-hour says nothing about the markup
  const markup = finite(options.isFromRate && manHrs ? rateMarkup : numberOf(line.markup));
  const suggested = round(companyCost + (markup / 100) * companyCost);
  const mhr = options.keepsRate ? numberOf(line.mhr) : finite((suggested - totalExpense) / manHrs);

  Object.assign(line, {
    time: round(time),
    travelTime: round(travelTime),
    hrs: round(hrs),
    manHrs: round(manHrs),
    overheadRate: round(overheadRate),
    markup: round(markup),
    mhr: round(mhr),
    suggested,
    totalForCrews: round(totalForCrews),
    totalForVehicles: round(totalForVehicles),
    totalForAreas,
    totalForAddons,
    totalExpense,
    companyCost: round(companyCost),
  });

  if (line.type === 'service') {
    const [price, quantity] = [numberOf(line.price), line.quantity || 1];
    // a price that was rounded no longer tells exactly what one costs
    if (cents(numberOf(line.cost) * quantity) !== price) line.cost = price / quantity;
  }
  if (line.type === 'product') {
    line.price = cents(limited(numberOf(line.quantity) * numberOf(line.cost)));
  }
  if (line.type === 'bundle') line.price = cents(sum(line.items, ({ price }) => price));
}

/** The price of a set of equipment for one hour. A tool costs its price once for each of its chosen options. */
function hourlyRate({ tools, vehicle, trailer }: EquipmentSet, prices: ReturnType<Rates['tools']>) {
  const forTools = sum(
    Object.entries(tools ?? {}),
    ([id, options]) => numberOf(prices[id]?.perHourPrice) * options.length,
  );
  return forTools + numberOf(vehicle?.perHourPrice) + numberOf(trailer?.perHourPrice);
}
