/*
 * Checks the rules that the line editor applies to plain data: completing an opened line,
 * quantities in a bundle, add-ons, tools and the search for classes. The objects carry just the
 * fields that a case needs and are cast to the models, so no Angular setup is involved. Several
 * rules change their argument in place, which is why the expectations read the same object after
 * the call.
 */
import type { ClassModel } from '../../company/configuration.model';
import type { ServiceModel } from '../../company/models/service.model';
import { changeAddon, chooseAddon, newAddon, setAddonUnits } from './calculator/addons';
import { classLines, findClasses } from './class/class-tree';
import { toggleTool } from './equipment/equipment';
import { completeLine, setProductQuantity } from './line-rules';

const lineWith = (fields: object) => fields as unknown as ServiceModel;

describe('a line that is opened', () => {
  const truck = { _id: 12, name: 'Chip truck', perHourPrice: 40 };
  // Knows crews 1 and 2 and vehicle 12. It compares ids strictly, so an id that is still text,
  // such as "12", has to be converted before the lookup.
  const catalogue = {
    crew: (id: number) => ([1, 2].includes(id) ? ({ _id: id } as never) : undefined),
    machines: { getVehicle: (id: number) => (id === 12 ? truck : {}), getTrailer: () => ({}) },
  };

  // Crew 7 is unknown and drops out, while a repeated crew stays twice. Crews that the line
  // already has win over the defaults, and a saved line, here with `_id` 5, gets no defaults at
  // all.
  it.each([
    [{ defaultCrews: '["2","7"]' }, [2]],
    [{ defaultCrews: '[null]' }, []],
    [{ defaultCrews: 'no list' }, []],
    [{ defaultCrews: [1, 1] }, [1, 1]],
    [{ defaultCrews: [1], crewIds: [2] }, [2]],
    [{ defaultCrews: [1], _id: 5 }, []],
  ])('%o works with the crews %o', (fields, crews) => {
    const line = lineWith({ crewIds: [], ...fields });
    completeLine(line, catalogue);
    expect(line.crewIds).toEqual(crews);
  });

  it('gets its older equipment and its add-ons in the present form', () => {
    const older = { transport: { vehicles: { tool_id: '12', option: 'Crane' } } };
    // The amounts arrive as text: 6 at a price of 10 cost 60, and 6 spread over 3 units makes 2
    // for each.
    const addons = [{ qty: '6', price: '10' }];
    const line = lineWith({ _id: 5, equipments: [older], addons, quantity_addons: 3 });
    completeLine(line, catalogue);
    expect(line.equipments[0].vehicle).toEqual({ ...truck, options: ['Crane'] });
    expect(line.addons![0]).toMatchObject({ qty: 6, price: 10, cost: 60, originalQty: 2 });
  });
});

it("a bundle's product remembers how much of it one bundle has", () => {
  const line = lineWith({});
  setProductQuantity(line, 1250, lineWith({ quantity: 5 }));
  expect([line.quantity, line.oldQuantity]).toEqual([1250, 250]);
});

it('add-ons follow their number of units', () => {
  const row = newAddon();
  const line = { addons: [row], quantity_addons: 2 };
  const lime = { id: 4, name: 'Lime', unit: 'kg', price: 10, typeId: 1 };
  // A function, so that each expectation reads the row as it is by then.
  const values = () => [row.qty, row.originalQty, row.price, row.cost];
  chooseAddon(row, line.quantity_addons, { ...lime, type: { id: 1, name: 'Soil' } });
  expect([values(), row.addon]).toEqual([[1, 0.5, 10, 10], lime]);
  changeAddon(row, line.quantity_addons, { qty: 4 });
  // A quantity of 4 for 2 units is 2 for each, so 3 units need 6, at a cost of 60. Going to 0
  // units afterwards leaves the row as it was.
  setAddonUnits(line, 3);
  expect(values()).toEqual([6, 2, 10, 60]);
  setAddonUnits(line, 0);
  expect(values()).toEqual([6, 2, 10, 60]);
  // With no units, the whole quantity counts as the share of one.
  changeAddon(row, 0, { qty: 1000.5 });
  expect(values()).toEqual([1000.5, 1000.5, 10, 10005]);
});

it('a tool is taken along as long as one of its options is chosen', () => {
  const set: { tools?: Record<string, string[]> } = {};
  // Choosing "14 in" a second time takes it off again. Once the last option goes, the tool's key
  // goes too, rather than leaving an empty list.
  for (const option of ['14 in', '20 in', '14 in']) toggleTool(set, 3, option);
  expect(set.tools).toEqual({ 3: ['20 in'] });
  toggleTool(set, 3, '20 in');
  expect(set.tools).toEqual({});
});

describe('the classes', () => {
  const aClass = (text: string, active: 0 | 1, ...children: ClassModel[]) =>
    ({ text, active, children }) as unknown as ClassModel;
  const tree = [
    aClass('Care', 1, aClass('Pruning', 1, aClass('Crown', 1)), aClass('Old pruning', 0)),
    aClass('Former', 0, aClass('Gone', 0)),
    aClass('Removal', 1, aClass('Gone', 0)),
    aClass('Past', 0, aClass('Still sold', 1)),
  ];

  // An inactive class shows only for the sake of an active one below it: "Past" stays because of
  // "Still sold", while "Former" goes. The search ignores case and outer spaces, and levels count
  // from the match, so "Pruning" moves up to level 1.
  it.each([
    ['', ['1 Care', '2 Pruning', '3 Crown', '1 Removal', '1 Past', '2 Still sold']],
    [' PRUN', ['1 Pruning', '2 Crown']],
    ['c', ['1 Care', '1 Crown']],
  ])('show for "%s" %o', (text, lines) => {
    const shown = classLines(findClasses(tree, text)).map(
      (line) => `${line.level} ${line.item.text}`,
    );
    expect(shown).toEqual(lines);
  });
});
