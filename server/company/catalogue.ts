/** The catalogue: what the company sells, and the crews and machines that it works with. */
import { forEverybody } from '../core/access.ts';
import { type Domain, textFlag } from '../core/domain.ts';
import type { Flag } from '../core/records.ts';
import { type Row, type Store, table } from '../core/store.ts';
import type { LineAddon } from '../estimates/records.ts';
import { cents } from '../estimates/sums.ts';
import type { Addon, CatalogueItem, CategoryNode, Crew, TransportRow } from './records.ts';

interface Category extends Row {
  name: string;
  kind: 'service' | 'product';
  /** Id of the category that contains this one. */
  parent: number | null;
}

/** A service, a product, or a bundle of both. */
export interface Item extends Row {
  kind: 'service' | 'product' | 'bundle';
  name: string;
  description: string;
  category: number;
  class: number;
  account: string;
  /** Price of one piece; 0 when it is priced on site. A bundle costs what its contents do. */
  price: number;
  markup: number;
  hours: number;
  nonTaxable: boolean;
  crews: number[];
  equipment: {
    vehicle?: Choice;
    trailer?: Choice;
    /** Chosen options by the tool's id. */
    tools: Record<number, string[]>;
  }[];
  addons: Amount[];
  /** The items in a bundle; other items have none. */
  contents: Amount[];
  /** Icon under which the item is offered with one tap, or ""; "first-letters" shows `letters` in its place. */
  favourite: string;
  letters: string;
  /** Whether the item is no longer sold. It is still on older estimates. */
  off: boolean;
}
interface Choice {
  id: number;
  option: string;
}
interface Amount {
  id: number;
  quantity: number;
}

export const crewTypes = table<Row & Omit<Crew, 'crew_id'>>('crew_types');
/** The company's vehicles, trailers and tools. */
export const transport = table<Row & Omit<TransportRow, 'vehicle_id'>>('transport');
export const addonTypes = table<Row & Omit<Addon, 'typeId'>>('addon_types');
export const categories = table<Category>('categories');
export const items = table<Item>('items', { firstId: 101 });

export const transportRow = ({
  id,
  ...machine
}: Row & Omit<TransportRow, 'vehicle_id'>): TransportRow => ({
  vehicle_id: id,
  ...machine,
});

export const crewRow = ({ id, ...crew }: Row & Omit<Crew, 'crew_id'>): Crew => ({
  crew_id: id,
  ...crew,
});

const addonRow = (addon: Omit<Addon, 'typeId'>): Addon => ({ ...addon, typeId: addon.type.id });

export const addons = (store: Store): Addon[] => store.list(addonTypes).map(addonRow);

function lineAddon(store: Store, { id, quantity }: Amount): LineAddon[] {
  const found = store.get(addonTypes, id);
  if (!found) return [];
  const { type: _, ...addon } = addonRow(found);
  return [
    {
      id,
      addon,
      name: addon.name,
      unit: addon.unit,
      qty: quantity,
      originalQty: quantity,
      price: addon.price,
      cost: cents(addon.price * quantity),
      used: 0,
      updated_at: null,
    },
  ];
}

/** Converts an item into the record that the server sends; `quantity` is how many of it a bundle contains. */
export function catalogueItem(store: Store, item: Item, quantity = 1): CatalogueItem {
  const contents = item.contents.flatMap(({ id, quantity }) => {
    const found = store.get(items, id);
    return found ? catalogueItem(store, found, quantity) : [];
  });
  const isBundle = item.kind === 'bundle';
  const price = isBundle
    ? cents(contents.reduce((sum, one) => sum + one.service_price, 0))
    : item.price;

  return {
    service_id: item.id,
    service_name: item.name,
    service_description: item.description,
    is_product: textFlag(item.kind === 'product'),
    is_bundle: textFlag(isBundle),
    cost: price,
    service_price: cents(price * quantity),
    quantity,
    service_markup: item.markup,
    service_markup_rate: item.markup,
    service_overhead_rate: 0, // the company's
    service_time: item.hours,
    service_travel_time: 0, // told by the way to the client
    category_id: item.category,
    service_class_id: item.class,
    accounting_code: item.account,
    non_taxable: item.nonTaxable,
    service_parent_id: null,
    service_priority: 0,
    service_status: 0,
    service_default_crews: item.crews,
    crews: item.crews.flatMap((id) => store.get(crewTypes, id) ?? []).map(crewRow),
    service_attachments: JSON.stringify(item.equipment.map(attachment)),
    addons: item.addons.flatMap((amount) => lineAddon(store, amount)),
    service_is_collapsed: '0',
    service_is_favourite: textFlag(!!item.favourite),
    service_favourite_icon: item.favourite,
    favouriteShortcut: item.letters,
    service_integration_id: null,
    service_last_integration_sync_result: null,
    service_last_integration_time_log: null,
    ...(isBundle && { bundle_records: contents }),
    ...(item.off && { _disabled: 1 }),
  };
}

/**
 * Converts one set of machines into the record that the server sends, which has a vehicle and a trailer even where
 * there is none.
 */
function attachment({ vehicle, trailer, tools }: Item['equipment'][number]) {
  const choice = ({ id, option }: Choice = { id: 0, option: '' }) => ({ tool_id: id, option });
  return { tool: tools, transport: { vehicles: choice(vehicle), trailers: choice(trailer) } };
}

/** Lists the items that are offered with one tap. They contain a bundle's items as JSON text. */
export function favourites(store: Store): CatalogueItem[] {
  return store
    .list(items, { off: false })
    .filter(({ favourite }) => favourite)
    .map((item) => catalogueItem(store, item))
    .map(({ bundle_records, ...item }) => ({
      ...item,
      ...(bundle_records && { bundle_records: JSON.stringify(bundle_records) }),
    }));
}

/** The categories of services or of products, with their items. */
function tree(store: Store, kind: Category['kind'], parent: number | null = null): CategoryNode[] {
  return store.list(categories, { kind, parent }).map(({ id, name }) => ({
    text: name,
    children: [
      ...tree(store, kind, id),
      ...store.list(items, { category: id }).map((item) => catalogueItem(store, item)),
    ],
  }));
}

export const catalogueDomain: Domain = {
  calls: {
    'GET /estimates/items': forEverybody(({ store }) => {
      const sold = (kind: Item['kind']) =>
        store.list(items, { kind, off: false }).map((item) => catalogueItem(store, item));
      const machines = (vehicle_trailer: Flag, vehicle_tool: Flag): TransportRow[] =>
        store.list(transport, { vehicle_trailer, vehicle_tool }).map(transportRow);
      return {
        services: sold('service'),
        products: sold('product'),
        bundles: sold('bundle'),
        crew: store.list(crewTypes).map(crewRow),
        tools: machines(0, 1),
        transport: { vehicles: machines(0, 0), trailers: machines(1, 0) },
      };
    }),
    'GET /estimates/allCategoriesWithItems': forEverybody(({ store }) => ({
      categoriesWithServices: tree(store, 'service'),
      categoriesWithProducts: tree(store, 'product'),
      bundles: store.list(items, { kind: 'bundle' }).map((item) => catalogueItem(store, item)),
    })),
  },
};
