/** The catalogue that a new company starts with. */
import { flag } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { addonTypes, categories, crewTypes, type Item, items, transport } from './catalogue.ts';
import type { Addon } from './records.ts';

/** The fields in which an item differs from a plain one. */
type Rest = Partial<Omit<Item, 'id'>>;

/**
 * Fills the store from the bottom up: crews, equipment and add-ons first, then categories with
 * their items, and bundles last. Later rows refer to earlier ones by the ids that `store.add`
 * returns, so a row must be added before another can name it. Results that nothing refers to
 * aren't kept.
 */
export function seedCatalogue(store: Store): void {
  let place = 0;
  // the app's filters of work orders have these ids and short names built in
  const crew = (
    id: number,
    name: string,
    fullName: string,
    color: string,
    rate: number,
    leader = 0,
  ) => {
    // Counts from 1, so the order of the calls below sets the priority and weight: the climbing
    // crew gets 1, the ground crew 2 and the consulting arborist, the last of them, 13. Moving a
    // call changes these numbers but not the crew's id.
    place++;
    return store.add(crewTypes, {
      id,
      crew_name: name,
      crew_full_name: fullName,
      crew_color: color,
      crew_rate: rate,
      crew_leader: leader,
      crew_priority: place,
      crew_return_priority: place,
      crew_status: 1,
      crew_weight: place,
    }).id;
  };
  // The ids are fixed and don't follow the order of the calls, see above. A new crew needs an id
  // that no other crew here has.
  const climbers = crew(3, 'CL1', 'Climbing crew', '#2f9bd6', 48, 4);
  const ground = crew(18, 'GM', 'Ground crew', '#7a8b2d', 34);
  const bucket = crew(10, 'BM1', 'Bucket crew', '#5aa83a', 44, 6);
  const crane = crew(9, 'BM2', 'Crane crew', '#8a5a2b', 65);
  const stumps = crew(12, 'STU', 'Stump crew', '#d9822b', 38);
  const hedges = crew(1, 'CL0', 'Hedge crew', '#d1549b', 36);
  const health = crew(4, 'TEC', 'Plant health crew', '#7d6bc9', 46);
  const planters = crew(5, 'AC1', 'Planting crew', '#2f8f6b', 36);
  const cabling = crew(6, 'CL2', 'Cabling crew', '#55708f', 50);
  const haulers = crew(14, 'REP', 'Hauling crew', '#9a7b4f', 34);
  const clearing = crew(8, 'AC2', 'Land clearing crew', '#4f6b3a', 42);
  // Its id isn't kept, as no item below is assigned to this crew.
  crew(7, 'CL3', 'Storm crew', '#c0453b', 58);
  const arborist = crew(15, 'ISA', 'Consulting arborist', '#3d5a80', 75);

  // Takes the two flags first and returns a function that adds equipment of that sort. All three
  // sorts share one table and differ only in the flags: neither for a vehicle, one each for a
  // trailer or a tool.
  const machine =
    (trailer: boolean, tool: boolean) =>
    (name: string, perHour: number, ...options: string[]) =>
      store.add(transport, {
        vehicle_name: name,
        vehicle_disabled: 0,
        vehicle_per_hour_price: perHour,
        vehicle_trailer: flag(trailer),
        vehicle_tool: flag(tool),
        vehicle_options: options,
      }).id;
  const vehicle = machine(false, false);
  // Items pick an option by its text, so "55 ft" here must be written the same way in the items'
  // equipment.
  const bucketTruck = vehicle('Bucket truck', 62, '55 ft', '75 ft');
  const chipTruck = vehicle('Chip truck', 38, 'With winch', 'Without winch');
  const craneTruck = vehicle('Crane truck', 140, '20 t', '40 t');
  const sprayTruck = vehicle('Spray truck', 35, '200 gal', '500 gal');
  const loader = vehicle('Mini loader', 45, 'Grapple', 'Bucket');
  // Has no options, which stores an empty list.
  vehicle('Pickup', 18);

  const trailer = machine(true, false);
  const chipper = trailer('Chipper', 40, '12 in', '18 in');
  const dumpTrailer = trailer('Dump trailer', 15, '5 t', '10 t');
  trailer('Log trailer', 22, 'With loader', 'Without loader');

  // The ids of tools become keys of the `tools` objects below, where JavaScript turns the numbers
  // into strings.
  const tool = machine(false, true);
  const saw = tool('Chain saw', 6, '14 in', '20 in', '36 in');
  const rigging = tool('Rigging kit', 9, 'Light', 'Heavy');
  const grinder = tool('Stump grinder', 48, 'Walk-behind', 'Tracked');
  const mats = tool('Ground mats', 4, '10 pieces', '20 pieces');
  const trimmer = tool('Hedge trimmer', 5, 'Hand', 'Pole');
  const sprayer = tool('Sprayer', 7, 'Backpack', 'Hose reel');
  const airSpade = tool('Air spade', 24, 'Trenching', 'Root collar');
  tool('Traffic signs', 3, 'Lane closure', 'Footpath closure');

  // The price is for one unit, and items give the quantity. Steel cabling takes 25 ft of cable at
  // 3.20 and 2 eye bolts at 14, which is 80 + 28 = 108.
  const addon = (type: Addon['type'], name: string, unit: string, price: number) =>
    store.add(addonTypes, { type, name, unit, price }).id;
  const material = { id: 1, name: 'Material' };
  const disposal = { id: 2, name: 'Disposal' };
  const hired = { id: 3, name: 'Hired' };
  const cable = addon(material, 'Steel cable', 'ft', 3.2);
  const eyeBolt = addon(material, 'Eye bolt', 'piece', 14);
  const fertilizer = addon(material, 'Slow-release fertilizer', 'lb', 2.75);
  const brush = addon(disposal, 'Brush at the transfer station', 'load', 95);
  addon(disposal, 'Logs at the transfer station', 'load', 140);
  addon(hired, 'Traffic control', 'day', 680);

  // Fills in each field that an item leaves out. `rest` is spread last and so wins over the
  // defaults. Products get account 4100, services and bundles 4000.
  const add = (kind: Item['kind'], name: string, description: string, rest: Rest) =>
    store.add(items, {
      kind,
      name,
      description,
      category: 0,
      class: 1,
      account: kind === 'product' ? '4100' : '4000',
      price: 0,
      markup: 0,
      hours: 0,
      nonTaxable: false,
      crews: [],
      equipment: [],
      addons: [],
      contents: [],
      favourite: '',
      letters: '',
      off: false,
      ...rest,
    }).id;

  /** Adds a category. `common` are the fields that all its items share. */
  const category = (
    kind: 'service' | 'product',
    name: string,
    common: Rest,
    parent: number | null = null,
  ) => {
    // The parent is stored as an id, so the category above must exist already.
    const { id } = store.add(categories, { kind, name, parent });
    return {
      id,
      // The call inside goes to the outer `add`, as a property's name isn't a variable. Later
      // spreads win: defaults, then the category's common fields, then the item's own. Lists are
      // replaced and not joined, so an item that names `crews` loses those of its category.
      add: (name: string, description: string, rest: Rest = {}) =>
        add(kind, name, description, { category: id, ...common, ...rest }),
    };
  };

  // Items that don't name a crew, such as crown cleaning, get both of these.
  const pruning = category('service', 'Pruning', {
    markup: 45,
    crews: [climbers, ground],
  });
  pruning.add(
    'Crown cleaning',
    'Take out dead, broken and crossing branches over 5 cm. The shape of the crown stays.',
    {
      hours: 3,
      favourite: 'leaf',
      equipment: [
        {
          vehicle: { id: chipTruck, option: 'With winch' },
          trailer: { id: chipper, option: '12 in' },
          tools: { [saw]: ['14 in'], [rigging]: ['Light'] },
        },
      ],
    },
  );
  // Given without hours or price, so both stay 0, while markup and crews still come from the
  // category.
  pruning.add(
    'Crown reduction',
    'Reduce height and spread by up to a quarter, cut back to side branches.',
  );
  pruning.add(
    'Crown thinning',
    'Thin the outer crown evenly by up to a fifth for more light and less wind load.',
  );
  pruning.add(
    'Crown raising',
    'Take off the lowest branches: 2.5 m over a path, 4.5 m over a drive.',
  );
  pruning.add('Deadwood removal', 'Take out dead branches over paths, roofs and seats.', {
    hours: 2,
  });
  // Replaces the category's two crews, so the ground crew isn't assigned here.
  pruning.add(
    'Young tree shaping',
    'Choose one leader and well-spaced branches. Best done every three years.',
    {
      price: 95,
      hours: 0.5,
      crews: [climbers],
    },
  );
  // Equipment may consist of tools alone. Two options in one list mean that either form of the
  // trimmer is named for the job.
  pruning.add('Hedge trimming', 'Trim top and both sides, rake up and take the cuttings away.', {
    hours: 2,
    crews: [hedges],
    equipment: [{ tools: { [trimmer]: ['Hand', 'Pole'] } }],
  });
  pruning.add(
    'Steel cabling',
    'Steel cable in the upper third of the crown, bolted through both stems. Checked once a year.',
    {
      hours: 2.5,
      crews: [cabling],
      addons: [
        { id: cable, quantity: 25 },
        { id: eyeBolt, quantity: 2 },
      ],
    },
  );

  // Has no common crews, so an item here that named none would be left with an empty list.
  const removal = category('service', 'Removal', { markup: 50 });
  // The id is kept for the bundle "Removal with stump".
  const treeRemoval = removal.add(
    'Tree removal',
    'Take the tree down in sections and cut the stump close to the ground. *No free fall* near buildings.',
    {
      hours: 6,
      favourite: 'axe',
      crews: [climbers, ground, bucket],
      equipment: [
        {
          vehicle: { id: bucketTruck, option: '55 ft' },
          trailer: { id: chipper, option: '18 in' },
          tools: { [saw]: ['20 in', '36 in'], [rigging]: ['Heavy'], [mats]: ['10 pieces'] },
        },
      ],
    },
  );
  removal.add('Removal by crane', 'Lift the crown out in large pieces where nothing may fall.', {
    hours: 5,
    crews: [climbers, ground, crane],
    equipment: [{ vehicle: { id: craneTruck, option: '40 t' }, tools: { [saw]: ['36 in'] } }],
  });
  const stormCleanUp = removal.add(
    'Storm damage clean-up',
    'Secure hanging and split wood first, then clear roof, drive and paths.',
    { hours: 4, crews: [climbers, ground] },
  );
  // A vehicle without tools still needs the empty `tools` object, unlike the vehicle and trailer,
  // which may be left out.
  removal.add(
    'Brush clearing',
    'Cut shrubs and saplings up to 10 cm at the ground, chip on site.',
    {
      crews: [clearing],
      equipment: [{ vehicle: { id: loader, option: 'Grapple' }, tools: {} }],
    },
  );
  // Part of three bundles below, so a change of its price or hours here concerns them too.
  const hauling = removal.add('Brush hauling', 'Load all brush and take it away, rake the lawn.', {
    price: 180,
    hours: 1.5,
    favourite: 'truck',
    crews: [haulers],
    equipment: [
      {
        vehicle: { id: chipTruck, option: 'Without winch' },
        trailer: { id: dumpTrailer, option: '5 t' },
        tools: {},
      },
    ],
    addons: [{ id: brush, quantity: 1 }],
  });
  removal.add('Firewood cutting', 'Cut the trunk to 40 cm lengths and stack them on site.', {
    crews: [ground],
  });

  // Placed under "Removal" by its parent id. That link passes on no fields, so the markup of 50
  // has to be given again.
  const stump = category(
    'service',
    'Stumps',
    {
      markup: 50,
      crews: [stumps],
    },
    removal.id,
  );
  const stumpGrinding = stump.add(
    'Stump grinding',
    'Grind the stump to 30 cm below the ground and fill the hole with the chips.',
    {
      price: 220,
      hours: 1,
      favourite: 'stump',
      equipment: [{ tools: { [grinder]: ['Tracked'] } }],
    },
  );
  stump.add('Surface root grinding', 'Grind roots that lift lawn or paving, up to 15 cm deep.', {
    equipment: [{ tools: { [grinder]: ['Walk-behind'] } }],
  });
  // Stored like the others but switched off, so the new company starts with an example of such an
  // item.
  stump.add('Stump digging', 'Dig out the stump with its roots and fill up with topsoil.', {
    off: true,
  });

  // services and products share this name: pickers show one category
  const planting = category('service', 'Planting', {
    markup: 40,
    crews: [planters],
  });
  const treePlanting = planting.add(
    'Tree planting',
    'Dig, plant, stake and water in. The tree itself is extra.',
    {
      price: 160,
      hours: 1.5,
    },
  );
  // Leaves out the price, so it stays 0. Crew and markup come from the category.
  planting.add(
    'Transplanting',
    'Move a tree of up to 8 cm trunk with its root ball, in spring or fall.',
    { hours: 4 },
  );
  planting.add('Summer watering', 'Ten visits from June to September for a newly planted tree.', {
    price: 240,
    hours: 3,
  });

  // Class 4 replaces the default 1 for the services of this category.
  const plantHealth = category('service', 'Plant health', {
    class: 4,
    markup: 60,
    crews: [health],
  });
  // Takes 12 lb of fertilizer at 2.75, which makes 33 for the add-on.
  plantHealth.add(
    'Deep root feeding',
    'Feed and loosen the soil under the crown in a grid of 60 cm.',
    {
      hours: 1.5,
      equipment: [
        { vehicle: { id: sprayTruck, option: '200 gal' }, tools: { [airSpade]: ['Root collar'] } },
      ],
      addons: [{ id: fertilizer, quantity: 12 }],
    },
  );
  plantHealth.add(
    'Ash borer injection',
    'Trunk injection against the emerald ash borer. Lasts two years.',
    { price: 195, hours: 0.75 },
  );
  plantHealth.add(
    'Pest and disease spraying',
    'Two sprays, ten days apart. Keep pets inside until the leaves are dry.',
    {
      hours: 1,
      equipment: [{ tools: { [sprayer]: ['Hose reel'] } }],
    },
  );
  // The one item here that is free of tax. It also replaces the health crew with the consulting
  // arborist but keeps the category's class and markup.
  plantHealth.add(
    'Tree report for a permit',
    'Measured, photographed and rated by a certified arborist, as the town asks for it.',
    {
      price: 350,
      hours: 2,
      crews: [arborist],
      nonTaxable: true,
    },
  );

  // A second category with this name but of the other kind. Its products have no crews, and their
  // ids go into the bundle "New maple".
  const plants = category('product', 'Planting', { class: 5, markup: 30 });
  const maple = plants.add('Red maple, 2 m', 'Balled and burlapped, from a nursery nearby.', {
    price: 189,
  });
  plants.add('White spruce, 1.5 m', 'In a pot, well rooted.', { price: 125 });
  plants.add('Serviceberry, 1.2 m', 'White flowers in May, berries for the birds in June.', {
    price: 98,
  });
  const stake = plants.add('Stake with ties', 'Two stakes and soft ties, off again after a year.', {
    price: 24.5,
  });
  const bag = plants.add('Watering bag', 'Holds 75 l and empties within a day.', { price: 32 });

  const wood = category('product', 'Mulch and wood', {
    class: 5,
    markup: 25,
  });
  const mulch = wood.add('Bark mulch', 'A bag of 60 l covers about 10 sq.f.', {
    price: 9.5,
    favourite: 'cart',
  });
  wood.add('Cedar mulch', 'A cubic yard, loose.', { price: 62 });
  wood.add('Firewood', 'A face cord of maple and ash, seasoned for a year.', { price: 160 });
  // Switched off like stump digging, so both kinds of items have such a case.
  wood.add('Wood chips', 'A truckload, fresh from the chipper.', { price: 80, off: true });

  // Passes no category, so bundles keep the default 0. Without `rest`, spreading undefined adds
  // nothing.
  const bundle = (name: string, description: string, contents: Item['contents'], rest?: Rest) =>
    add('bundle', name, description, { contents, ...rest });
  // For contents that a bundle holds once. Larger quantities are written out.
  const one = (id: number) => ({ id, quantity: 1 });
  // The only item here that sets `letters`, together with the favourite "first-letters".
  bundle(
    'Storm set',
    'Everything after a storm: made safe, cleared and taken away.',
    [one(stormCleanUp), one(hauling)],
    { favourite: 'first-letters', letters: 'St' },
  );
  bundle('Removal with stump', 'Nothing is left of the tree.', [
    one(treeRemoval),
    one(stumpGrinding),
    one(hauling),
  ]);
  // Mixes services and products. The price fields add up to 160 + 189 + 24.50 + 32 + 3 * 9.50 =
  // 434, while the bundle's own price stays 0.
  bundle('New maple', 'A young maple, planted, staked and mulched.', [
    one(treePlanting),
    one(maple),
    one(stake),
    one(bag),
    { id: mulch, quantity: 3 },
  ]);
  // Twelve bags of mulch at 9.50 make 114, next to 180 for the hauling.
  bundle('Bed clean-up', 'Brush out, fresh mulch in.', [one(hauling), { id: mulch, quantity: 12 }]);
}
