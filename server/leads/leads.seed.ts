/** The leads that a new company starts with: 47 from the last months, then 25 of the last weeks. */
import { nameAddress, noteAddress } from '../clients/addresses.ts';
import { clients, type StoredClient } from '../clients/tables.ts';
import { at } from '../core/clock.ts';
import type { Store } from '../core/store.ts';
import { streets } from '../maps/town.ts';
import {
  acting,
  addPhoto,
  daysAgo,
  ines,
  itemNamed,
  marcus,
  olivia,
  placeAt,
  sana,
} from '../seeding.ts';
import { tagsFor } from '../company/tags.ts';
import { tax } from '../company/taxes.ts';
import { addLead, type LeadDetails, setLeadStatus } from './leads.changes.ts';

// prettier-ignore
const wishes: [description: string, items: string[], tags?: string[]][] = [
  ['Dead limbs in the maples over the footpath.', ['Deadwood removal', 'Brush hauling']],
  ['Old oak in the back garden, last pruned eight years ago.\nOne stem has a crack at the fork.\nPlease ring before you come.', ['Crown cleaning', 'Steel cabling'], ['Heritage tree']],
  ['Dead ash beside the garage. Wants it gone, stump too.', ['Removal with stump'], ['Stump']],
  ['Spruce leans towards the house since the last storm.', ['Tree removal', 'Stump grinding', 'Firewood cutting'], ['Storm']],
  ['Cedar hedge on three sides, about 40 m, has grown too tall.', ['Hedge trimming', 'Cedar mulch'], ['Hedge']],
  ['Would like a shade tree for the front lawn.', ['New maple', 'Summer watering']],
  ['Willow has dropped a limb across the drive.', ['Storm set'], ['Storm']],
  ['Branches touch the roof and the service line.', ['Crown reduction', 'Crown raising'], ['Power line']],
  ['Two ash trees still look healthy. Can they be saved?', ['Ash borer injection', 'Deep root feeding']],
  ['Needs a report for the town before the linden may come down.', ['Tree report for a permit', 'Tree removal'], ['Permit']],
  ['Three stumps left by the previous owner.', ['Stump grinding', 'Bark mulch'], ['Stump']],
  ['Large poplar between two houses, no room to fell it.', ['Removal by crane', 'Brush hauling'], ['Narrow gate']],
  ['The garden gets no light any more under the Norway maple.', ['Crown thinning']],
];

/**
 * Dealt out in turn by the lead's index, so Olivia gets three leads of every five unless a special
 * says otherwise.
 */
const estimators = [olivia, marcus, olivia, sana, olivia];
/**
 * Ids of statuses. `setLeadStatus` throws for an id that the company doesn't have, and the seeding
 * would stop there.
 */
const [followUp, noGo] = [2, 4];

/** Indexes of the clients who have further leads. The town, with index 0, has four projects. */
const returning = [
  0, 1, 10, 29, 0, 3, 7, 18, 2, 12, 0, 14, 8, 22, 5, 24, 16, 4, 20, 9, 35, 6, 27, 13, 1,
];

/**
 * `status` and `photos` aren't details that `addLead` takes. They are split off below and applied
 * once the lead exists.
 */
type Special = LeadDetails & { status?: number; photos?: string[] };

/**
 * Goes through the clients in order, one lead for each but the last, and then through `returning`
 * for the further leads. The position in this joined list decides everything else: the wish, the
 * estimator, the age and the special. With 47 first leads, the further ones have the indexes 47 to
 * 71.
 */
export function seedLeads(store: Store): void {
  const book = store.list(clients);
  const referral = (source: number, who: object = {}) => ({
    referral: { source, client: null, user: null, other: '', ...who },
  });
  // The keys are positions in `owners`, not ids of leads or clients. Adding a client or reordering
  // `returning` moves them to other leads. For example, 57 is `returning[10]`, which is 0, the
  // town; its place would be wrong for another client.
  const specials: Record<number, Special> = {
    1: { photos: ['oak from the house', 'crack at the fork'], ...referral(1) },
    2: referral(2, { client: book[1]?.id }),
    4: { estimator: ines },
    6: { estimator: ines, call: 1 },
    9: referral(3, { user: 4 }),
    13: referral(4, { other: 'Saw our truck next door' }),
    22: { status: noGo, reason: 4 },
    47: { place: placeAt('30 Pavilion Way', 'Millrace Park, by the bandstand') },
    48: { status: noGo, reason: 1 },
    50: { status: followUp, priority: 'Priority' },
    51: { place: placeAt('30 Pavilion Way', 'Millrace Park, along the water') },
    52: { status: followUp, photos: ['spruce'] },
    53: { tax: tax('GST', 5) },
    54: { status: noGo, reason: 2 },
    55: { status: followUp, call: 2, ...referral(1) },
    57: { place: placeAt('300 Station Road', 'Station forecourt'), priority: 'Priority' },
    59: { status: followUp },
    60: { estimator: null },
    62: { status: noGo, reason: 3 },
    64: { estimator: null, ...referral(2, { client: book[2]?.id }) },
    66: { priority: 'Priority', photos: ['limbs over the path'] },
    69: { estimator: null },
    71: { priority: 'Emergency', call: 1, estimator: olivia, photos: ['willow', 'drive'] },
  };

  // the last client has no lead
  const owners = [...book.slice(0, -1), ...returning.map((place) => book[place]!)];
  owners.forEach((client, index) => {
    // The wishes repeat after 13 leads: index 71 gets the one with index 6, the willow.
    const [description, asked, tags] = wishes[index % wishes.length]!;
    const { status, photos = [], ...special } = specials[index] ?? {};
    // Ages fall with the index, so the leads are added from the oldest to the newest. The first 47
    // are 200 to 16 days old, four days apart; the others go from 15 days (24 × 0.6, rounded up)
    // down to 0.
    const age = index < 47 ? 200 - index * 4 : Math.ceil((71 - index) * 0.6);
    // `addLead` takes the creation time from the clock, so the lead is made inside this call. Its
    // status and photos belong here too, or they would get another time than the lead.
    at(daysAgo(age, index), () => {
      const actor = acting(store, olivia);
      // `special` is spread last, so it also wins with null: an `estimator` of null leaves the
      // lead unassigned.
      const lead = addLead(actor, client, {
        description,
        items: asked.map((name) => itemNamed(store, name).id),
        tags: tagsFor(store, tags),
        estimator: estimators[index % estimators.length],
        ...special,
      });
      // Only the first round meets each client once. The later leads of `returning` must not
      // replace a client's first lead.
      if (index < 47) store.change(clients, client.id, { firstLead: lead.id });
      // `addLead` gives each lead the default status and no reason, even if the details contain
      // one. Both are set here, in a second step.
      if (status) setLeadStatus(actor, lead, status, { reason: special.reason ?? 0 });
      for (const name of photos) addPhoto(actor, { kind: 'lead', id: lead.id }, client.id, name);
    });
  });

  const [town, margaret] = book as [StoredClient, StoredClient];
  const park = noteAddress(store, town.id, placeAt('30 Pavilion Way'), true);
  nameAddress(store, park.id, 'Millrace Park');
  // her lead there was moved to her own garden
  noteAddress(store, margaret.id, placeAt('12 Weir Street'), true);
}

/** Adds new leads of the last 60 days, for trying out the app with a large company. */
export function addManyLeads(store: Store, count: number, client?: StoredClient): void {
  // Unlike `seedLeads`, this leaves the clients' `firstLead` as it is. With `client`, all the
  // leads go to that one; otherwise the clients take turns.
  const actor = acting(store, olivia);
  const book = client ? [client] : store.list(clients);
  for (let index = 0; index < count; index++) {
    const [description, asked, tags] = wishes[index % wishes.length]!;
    const street = streets[index % streets.length]!;
    // The street changes with each lead, and the house number goes up after each round of streets,
    // starting again at 1 after the last number. With 10 streets, index 25 is number 3 in the
    // street with index 5, if that street is long enough.
    const number = 1 + (Math.floor(index / streets.length) % street.lastNumber);
    const place = placeAt(`${number} ${street.name}`);
    // Spreads the leads evenly from 60 days ago to at least one day ago: of 120, the first is 60
    // days old and the last 60 − 59 = 1. Of seven leads, one is an emergency and two have
    // priority; for the other four the lookup gives undefined, and `addLead` makes them "Regular".
    // Every tenth lead gets the coordinates 0, 0 in place of those of its address.
    at(daysAgo(60 - Math.floor((index / count) * 60), index), () =>
      addLead(actor, book[index % book.length]!, {
        description,
        items: asked.map((name) => itemNamed(store, name).id),
        tags: tagsFor(store, tags),
        estimator: [olivia, marcus, sana][index % 3],
        priority: (['Emergency', 'Priority', 'Priority'] as const)[index % 7],
        place: index % 10 === 9 ? { ...place, lat: 0, lng: 0 } : place,
      }),
    );
  }
}
