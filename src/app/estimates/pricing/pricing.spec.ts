/*
 * Checks the pricing functions on plain objects with fixed rates, without any Angular service.
 * `priceLine` and `sumEstimate` write their results into the object they are given, so each case
 * builds its own outer object, passes it in and then reads it back. Expected results name just the
 * fields a case is about, as `toMatchObject` ignores the others. The trip functions return values,
 * which are compared directly.
 */
import { LARGEST_AMOUNT } from '../../core/money';
import type { ServiceModel } from '../../company/models/service.model';
import type { EstimateTax } from '../working-estimate.model';
import { priceLine, Rates } from './line-price';
import { sumEstimate } from './totals';
import { travelHours, travelTimeOf, usualDeparture } from './travel';

const rates: Rates = {
  overheadRate: () => 12,
  // An id other than 1 or 2 gives undefined, which `priceLine` counts as a rate of 0.
  crew: (id) => ({ 1: { rate: 45 }, 2: { rate: 30 } })[id],
  tools: () => ({ 5: { perHourPrice: 4 } }),
};
const line = (fields: Partial<ServiceModel>) =>
  ({ type: 'service', quantity: 1, markup: 0, crewIds: [], ...fields }) as ServiceModel;

/**
 * Crew 2 stands twice on purpose: a repeated id counts as another person, so wages are 45 + 30 +
 * 30 = 105 an hour.
 */
const work = { time: 8, travelTime: 1, crewIds: [1, 2, 2], markup: 25, price: 2000 };
/**
 * One hour costs 20 for the vehicle, 0 for the trailer without a price, and 4 × 2 for the tool
 * with two options: 28.
 */
const machines = {
  equipments: [
    {
      vehicle: { perHourPrice: 20, options: [] },
      trailer: { options: [] },
      tools: { 5: ['a', 'b'] },
    },
  ],
};
const extras = {
  expenses: [{ title: 'Permit', amount: 50 }],
  areas: [{ measure: 'sq.ft', size: 100, cost: 1.5, points: [] }],
  addons: [{ cost: 85 }] as ServiceModel['addons'],
};

describe('the price of a line', () => {
  it.each([
    // 9 h of three people: overhead 27 × 12 = 324, wages 105 × 9 = 945
    ['hours and crews', work, { manHrs: 27, companyCost: 1269, suggested: 1586.25, mhr: 58.75 }],
    // 28 an hour more
    ['machines', { ...work, ...machines }, { totalForVehicles: 252, companyCost: 1521 }],
    // 50 + 150 + 85 more; the price of a man-hour leaves the expenses out
    ['extras', { ...work, ...extras }, { companyCost: 1554, suggested: 1942.5, mhr: 70.09 }],
    ['no hours', { travelTime: 2, travelLock: true }, { travelTime: 0, mhr: 0, suggested: 0 }],
    ['a markup that is no number', { ...work, markup: NaN }, { markup: 0, suggested: 1269 }],
    ['a service in three pieces', { price: 300, quantity: 3 }, { cost: 100 }],
    ['a product', { type: 'product', cost: 33.33, quantity: 2.5 }, { price: 83.33 }],
    ['hours by mistake', { ...work, time: 9e11 }, { suggested: LARGEST_AMOUNT }],
    ['too many', { type: 'product', cost: 9e11, quantity: 12 }, { price: LARGEST_AMOUNT }],
    ['a bundle', { type: 'bundle', items: [line({ price: 5 }), line({})] }, { price: 5 }],
  ] as const)('%s', (_, fields, result) => {
    const priced = line(fields as Partial<ServiceModel>);
    priceLine(priced, rates);
    expect(priced).toMatchObject(result);
  });

  it('follows the price of a man-hour that the user types', () => {
    const priced = line({ ...work, mhr: 60 });
    priceLine(priced, rates, { isFromRate: true, keepsRate: true });
    // 60 × 27 man-hours is 1620, which is 27.66% above the cost of 1269. The suggested price comes
    // from the unrounded markup; from 27.66 it would be 1620.01.
    expect(priced).toMatchObject({ mhr: 60, markup: 27.66, suggested: 1620 });

    // With no man-hours, the rate would give a markup of -100%, so the typed 10% stays: 285 × 1.1
    // = 313.5.
    const withoutHours = line({ ...extras, mhr: 60, markup: 10 });
    priceLine(withoutHours, rates, { isFromRate: true, keepsRate: true });
    expect(withoutHours).toMatchObject({ mhr: 60, markup: 10, suggested: 313.5 });
  });
});

describe('the sums of an estimate', () => {
  const hst = { name: 'HST', title: 'HST (13%)', value: 13, isInclude: false };
  // The 999 differs from the 150 inside, to show which of them is summed: the totals below expect
  // 150.
  const bundle = line({
    type: 'bundle',
    price: 999,
    items: [line({ price: 150, companyCost: 40 })],
  });
  // With 10% off, 200 becomes 180. Tax falls on the taxable 150 less its share of the discount:
  // 135 × 0.13 = 17.55. Profit is 180 less the costs of 50.
  const mixed = [bundle, line({ price: 50, nonTaxable: true, companyCost: 10 })];
  const percent = { amount: 10, isPercent: true };

  it.each([
    [mixed, percent, hst, { discount: 20, tax: 17.55, totalDue: 197.55, companyProfit: 130 }],
    [mixed, { amount: 20 }, undefined, { discount: 20, tax: undefined, totalDue: 180 }],
    [
      [line({ price: 113 })],
      {},
      { ...hst, isInclude: true },
      { tax: 13, totalDue: 113, companyProfit: 100 },
    ],
    // 113 less 11.30 holds 11.70 of tax
    [
      [line({ price: 113 })],
      percent,
      { ...hst, isInclude: true },
      { tax: 11.7, totalDue: 101.7, companyProfit: 90 },
    ],
    [[line({ price: 50 })], { amount: 80 }, hst, { discount: 50, tax: 0, totalDue: 0 }],
    // half a cent of tax goes up, as on the server, or the rows wouldn't add up
    [[line({ price: 1250.5 })], {}, hst, { tax: 162.57, totalDue: 1413.07 }],
    [[line({ price: 50.3 })], { amount: 50 }, { ...hst, value: 5 }, { tax: 0.02, totalDue: 0.32 }],
    [[], percent, hst, { discount: 0, tax: 0, totalDue: 0, companyProfit: 0 }],
  ])('%#', (items, discount, tax, result) => {
    // The tax is copied because its total is written into it, and the rows share `hst`.
    const estimate = {
      items,
      discount: { amount: 0, isPercent: false, comment: '', total: 0, ...discount },
      tax: tax && ({ ...tax } as EstimateTax),
      calculation: { totalServices: 0, totalDue: 0, companyCost: 0, companyProfit: 0 },
    };
    sumEstimate(estimate as Parameters<typeof sumEstimate>[0]);
    const { companyProfit, totalDue } = estimate.calculation;
    // Totals and profit are rounded to six decimals to drop floating-point residue; discount and
    // tax have to match exactly as they are.
    const sums = {
      ...{ discount: estimate.discount.total, tax: estimate.tax?.total },
      ...{ totalDue: Number(totalDue.toFixed(6)), companyProfit: Number(companyProfit.toFixed(6)) },
    };
    expect(sums).toMatchObject(result);
  });
});

it('charges a line for the trip by its hours', () => {
  const hours = [0, 1, 2, 2.5, 3, 5, 5.5, 9.99, 10, 12.5, 25];
  // For 12.5 hours, 2.25 is the 1.5 of ten hours plus the 0.75 of the remaining 2.5.
  const charged = [0, 0.6, 0.75, 0.75, 1, 1, 1.5, 1.5, 1.5, 2.25, 4];
  expect(hours.map((time) => travelTimeOf(time, 1.5))).toEqual(charged);
  expect(travelTimeOf(8, 0)).toBe(0);
  expect([3600, 6000, 1800].map(travelHours)).toEqual([1, 1.7, 0.5]);
});

it('plans the trip for the next Wednesday morning', () => {
  // January 6, 2030 is a Sunday. Noon on Wednesday the 9th already gives the 16th.
  const days = [6, 7, 8, 9, 10, 11, 12].map((day) => usualDeparture(new Date(2030, 0, day, 12)));
  expect(days.map((day) => day.getDate())).toEqual([9, 9, 9, 16, 16, 16, 16]);
  expect(days[0]).toEqual(new Date(2030, 0, 9, 7, 30));
});
