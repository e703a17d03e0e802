/*
 * Checks the texts that sum up what a work order's lines need: crews, machines, tools and add-ons.
 * The cases cover repeated names, empty ones, and bundles within bundles.
 */
import type { ServiceModel } from '../../../company/models/service.model';
import { addons, equipments, teamRequirements, tools } from './work-needs';

const line = (fields: object) => fields as ServiceModel;
/**
 * Has a crew and an add-on of its own, which must not show up: only the lines within it count.
 */
const bundle = (...items: ServiceModel[]) =>
  line({ items, crews: [{ name: 'Nobody' }], addons: [{ qty: 9, addon: { name: 'None' } }] });

it('names each crew once; a bundle counts by its lines', () => {
  const [climbers, ground] = ['Climbers', 'Ground crew'].map((name) => line({ crews: [{ name }] }));
  // The order is that of the first mention, inner lines included: the ground crew is met first,
  // and the second mention of the climbers adds nothing.
  expect(teamRequirements([bundle(bundle(ground), climbers), climbers])).toBe(
    'Ground crew, Climbers',
  );
  // An empty list of items doesn't make a bundle, so the line's own crews count. The empty name is
  // dropped.
  expect(teamRequirements([line({ items: [], crews: [{ name: 'Climbers' }, { name: '' }] })])).toBe(
    'Climbers',
  );
  expect([teamRequirements(undefined), addons([]), tools([line({})])]).toEqual(['', '', '']);
});

const bucket = { vehicle: { name: 'Bucket truck', options: ['55 ft', '60 ft'] } };
const chipper = { name: 'Chipper', options: [] };
it.each([
  [[bucket, bucket], 'Bucket truck (55 ft OR 60 ft) x2'],
  [
    [{ ...bucket, trailer: chipper }, { trailer: chipper }],
    'Bucket truck (55 ft OR 60 ft) Chipper, Chipper',
  ],
  [[{ vehicle: { name: 'Van', options: 'Rack' } }, { vehicle: { options: ['Crane'] } }], 'Van'],
])('sums up the machines of %j', (sets, text) => {
  // Each set gets a line of its own, so equal sets must be counted across lines.
  const lines = sets.map((set) => line({ equipments: [set] }));
  expect(equipments(lines, ' OR ')).toBe(text);
});

it('counts the chosen tools', () => {
  // '20 in' is there under 3 and 4 of the first set and under 3 of the second, which makes three;
  // the empty text isn't counted.
  const sets = [{ tools: { 3: ['20 in', ''], 4: ['Rope', '20 in'] } }, { tool: { 3: ['20 in'] } }];
  expect(tools([line({ equipments: sets })])).toBe('20 in (x3), Rope');
});

it.each([
  [
    [
      ['Mulch', '2.5'],
      ['Lime', 'some'],
      ['Mulch', 1.5],
    ],
    'Mulch (4 yd)',
  ],
  [
    [
      ['Mulch', 1 / 3],
      ['', 2],
      ['Lime', 10],
    ],
    'Mulch (0.33333333 yd), Lime (10 yd)',
  ],
])('adds up the add-ons %j', (rows, text) => {
  // Quantities may be texts: '2.5' and 1.5 add up to 4, while 'some' is no number and drops the
  // lime. A third is cut to eight decimals.
  const lines = rows.map(([name, qty]) => line({ addons: [{ qty, addon: { name, unit: 'yd' } }] }));
  expect(addons(lines)).toBe(text);
});
