/** Stands in for the map provider's web services. It knows only the invented town. */
import type { Domain } from '../core/domain.ts';
import { company } from '../company/company.ts';
import { distance, house, type Position, type Street, streets, town } from './town.ts';

/** A house, or without a number the whole street. */
interface Place {
  street: Street;
  number?: number;
}

type Query = Record<string, string | undefined>;

/**
 * The keys are the part of the path between `/maps/api/` and `/json`. Failures are told in the
 * `status` member of the body, not by the HTTP status.
 */
const services: Record<string, (query: Query) => object> = {
  geocode({ address, latlng }) {
    // A position takes precedence over an address. One that can't be read ends as ZERO_RESULTS,
    // not as an invalid request.
    if (latlng) return found('results', resultsAt(parsePosition(latlng)));
    if (!address) return { status: 'INVALID_REQUEST' };
    const place = findPlace(address);
    return found('results', place ? [resultOf(place)] : []);
  },

  'place/autocomplete'({ input, components }) {
    if (!input) return { status: 'INVALID_REQUEST' };
    // The filter is compared as a whole, in any case of letters: `country:ca` passes, while a list
    // of several countries gives no suggestions.
    const isHere = !components || components.toUpperCase() === `COUNTRY:${town.countryCode}`;
    return found('predictions', isHere ? predict(input).slice(0, 5).map(predictionOf) : []);
  },

  'place/details'({ place_id = '' }) {
    const place = findPlace(place_id);
    // `findPlace` finds an address anywhere in a text, so the id is built again and compared.
    // `12-millrace-road` passes, but `12 Millrace Road` doesn't.
    const isKnown = place && idOf(place) === place_id;
    return isKnown ? { status: 'OK', result: resultOf(place) } : { status: 'NOT_FOUND' };
  },

  directions({ origin, destination, waypoints = '' }) {
    if (!origin || !destination) return { status: 'INVALID_REQUEST' };
    const named = waypoints.split('|').filter(Boolean);
    // The `optimize:` entry is removed before counting, so index 0 in `waypoint_order` is the
    // first real stop.
    const stops = named.filter((stop) => !stop.startsWith('optimize:')).map(locate);
    const [start, end] = [locate(origin), locate(destination)];
    // A single point that can't be located empties the answer. The lookups by index below rely on
    // this check.
    if (!start || !end || !stops.every((stop) => !!stop)) return found('routes', []);
    const order = named.includes('optimize:true')
      ? bestOrder(start, stops, end)
      : [...stops.keys()];
    const way = [start, ...order.map((index) => stops[index]!), end];
    // Pairs each point with the one before it: two stops make four points and three legs.
    const legs = way.slice(1).map((to, index) => legOf(way[index]!, to));
    return found('routes', [{ waypoint_order: order, legs }]);
  },
};

export const mapsDomain: Domain = {
  routes(app, { store }) {
    for (const [name, answer] of Object.entries(services)) {
      app.get(`/maps/api/${name}/json`, (c) => {
        const query: Query = c.req.query();
        // The keys are looked up on each request, and the service runs only after the key has
        // matched.
        const isAllowed = company(store).gmaps_keys.includes(query.key ?? '');
        return c.json(isAllowed ? answer(query) : { status: 'REQUEST_DENIED' });
      });
    }
  },
};

function found(member: string, list: object[]): object {
  return { status: list.length ? 'OK' : 'ZERO_RESULTS', [member]: list };
}

// ── from a text to a place ──

const abbreviations = new Map(
  Object.entries({
    ave: 'avenue',
    cres: 'crescent',
    ct: 'court',
    dr: 'drive',
    ln: 'lane',
    rd: 'road',
    st: 'street',
  }),
);

function wordsOf(text: string): string[] {
  // Apostrophes go before the split, so that "Cooper's" stays one word, `coopers`, and is found
  // with or without the apostrophe.
  const plain = text.toLowerCase().replace(/['’]/g, '');
  return plain.match(/[\p{L}\p{N}]+/gu) ?? [];
}

const inFull = (word: string) => abbreviations.get(word) ?? word;

/**
 * A whole street counts as number 1 here. A typed 0 isn't replaced by the default and fails.
 */
const exists = ({ street, number = 1 }: Place) => number >= 1 && number <= street.lastNumber;

/** Finds a place by house number and street, wherever they are in the text. */
function findPlace(text: string): Place | undefined {
  const words = wordsOf(text).map(inFull).join(' ');
  return streets
    .flatMap((street) => {
      // The text has its abbreviations written out but the street's name doesn't, so names in
      // `streets` must be spelled in full to be found.
      const name = wordsOf(street.name).join(' ');
      // The number must stand directly before the name and may carry one letter: in `4 12b
      // millrace road` the 4 is passed over and 12 is taken.
      const match = new RegExp(`(?:\\b(\\d+)[a-z]? )?\\b${name}\\b`).exec(words);
      return match ? [{ street, number: match[1] ? Number(match[1]) : undefined }] : [];
    })
    .find(exists);
}

/**
 * Suggests places for an unfinished text: every word after the house number begins a word of the address. Streets that
 * begin with the first word come first.
 */
function predict(input: string): Place[] {
  const words = wordsOf(input);
  if (!words.length) return [];
  // Takes the number off the list, so that only words of the address are left to compare.
  const number = /^\d+$/.test(words[0]!) ? Number(words.shift()) : undefined;
  // When only a number was typed, each street begins with the empty text, and the sort leaves the
  // order of `streets` as it is.
  const begins = ({ street }: Place) => Number(wordsOf(street.name)[0]!.startsWith(words[0] ?? ''));
  return streets
    .map((street) => ({ street, number }))
    .filter(exists)
    .filter((place) => {
      // The formatted address has only the short form of the region, so the full name is added for
      // those who type it.
      const known = wordsOf(`${resultOf(place).formatted_address} ${town.region}`);
      // An abbreviation needn't be a beginning: `ln` matches `lane` only through `inFull`, while
      // `st` matches both `station` and `street`.
      return words.every((word) =>
        known.some((one) => one.startsWith(word) || one === inFull(word)),
      );
    })
    .sort((a, b) => begins(b) - begins(a));
}

// ── from a position to a place ──

/** Metres from a house, and from the town, within which a position belongs to it and to its country. */
const reach = { house: 500, country: 60_000 };

function parsePosition(text: string): Position | undefined {
  // `lat` is still text below, so a latitude of `0` counts as present.
  const [, lat, lng] = /^(-?[\d.]+), ?(-?[\d.]+)$/.exec(text) ?? [];
  return lat ? { lat: Number(lat), lng: Number(lng) } : undefined;
}

function resultsAt(position?: Position): object[] {
  if (!position) return [];
  // Starting at the country's reach makes it the limit: a house 60 km away or further can't become
  // the nearest.
  let nearest: { place?: Place; metres: number } = { metres: reach.country };
  for (const street of streets) {
    for (let number = 1; number <= street.lastNumber; number++) {
      const metres = distance(position, house(number, street.name));
      if (metres < nearest.metres) nearest = { place: { street, number }, metres };
    }
  }
  if (!nearest.place) return [];
  const country = {
    formatted_address: town.country,
    place_id: town.countryCode.toLowerCase(),
    types: ['country'],
    geometry: { location: position },
    address_components: [component('country', town.country, town.countryCode)],
  };
  // A position 3 km from the nearest house gets the country alone, located at the position that
  // was asked for.
  return nearest.metres < reach.house ? [resultOf(nearest.place), country] : [country];
}

// ── how the provider describes a place ──

const lineOf = ({ street, number }: Place) => (number ? `${number} ${street.name}` : street.name);

/**
 * Built with `wordsOf`, so that `findPlace` can read the id back as an address.
 */
const idOf = (place: Place) => wordsOf(lineOf(place)).join('-');

const typesOf = ({ number }: Place) => [number ? 'street_address' : 'route'];

function component(type: string, long_name: string, short_name = long_name) {
  return { long_name, short_name, types: [type] };
}

function resultOf(place: Place) {
  const { street, number } = place;
  // A street without a number is placed at its middle house: number 31 of 61. Rounding up gives 1
  // for a street with one house.
  const { lat, lng, zip } = house(number ?? Math.ceil(street.lastNumber / 2), street.name);
  // The postal code belongs to a single house, so a whole street is described without one.
  const state = number ? `${town.state} ${zip}` : town.state;
  return {
    formatted_address: [lineOf(place), town.name, state, town.country].join(', '),
    place_id: idOf(place),
    types: typesOf(place),
    geometry: { location: { lat, lng } },
    address_components: [
      ...(number ? [component('street_number', String(number))] : []),
      component('route', street.name),
      component('locality', town.name),
      component('administrative_area_level_1', town.region, town.state),
      component('country', town.country, town.countryCode),
      ...(number ? [component('postal_code', zip)] : []),
    ],
  };
}

function predictionOf(place: Place) {
  const area = [town.name, town.state, town.country];
  const terms = [...(place.number ? [String(place.number)] : []), place.street.name, ...area];
  return {
    description: [lineOf(place), ...area].join(', '),
    place_id: idOf(place),
    types: typesOf(place),
    structured_formatting: { main_text: lineOf(place), secondary_text: area.join(', ') },
    terms: terms.map((value) => ({ value })),
  };
}

// ── directions ──

function locate(text: string): Position | undefined {
  // An address is tried first; a text such as `44,-79.5` names no street and is then read as a
  // position.
  const place = findPlace(text);
  return place ? resultOf(place).geometry.location : parsePosition(text);
}

/** Distance and duration of a drive. Roads are 1.3 times the straight line, and are driven at 45 km/h. */
function legOf(from: Position, to: Position) {
  const metres = distance(from, to) * 1.3;
  // 45 km/h are 12.5 m/s: 10 km in a straight line become 13,000 m and 1040 s.
  const seconds = metres / (45 / 3.6);
  return {
    distance: { value: Math.round(metres) },
    duration: { value: Math.round(seconds) },
    duration_in_traffic: { value: Math.round(seconds * 1.2) },
  };
}

/** Finds the shortest way past all stops; with more than eight, the nearest stop is always the next. */
function bestOrder(start: Position, stops: Position[], end: Position): number[] {
  // Returns the best order of the stops that are left, with its length from `from` through to
  // `end`. Each level fixes one stop and leaves the rest to the next call.
  const onward = (from: Position, left: number[]): { order: number[]; metres: number } => {
    if (!left.length) return { order: [], metres: distance(from, end) };
    const metresTo = (index: number) => distance(from, stops[index]!);
    // `reduce` has no initial value and would throw on an empty list; the return above prevents
    // that.
    const nearest = left.reduce((best, one) => (metresTo(one) < metresTo(best) ? one : best));
    // The limit looks at all stops, not at those left, so a long tour keeps to one branch down to
    // its end. Eight stops mean up to 40,320 orders.
    return (
      (stops.length > 8 ? [nearest] : left)
        .map((next) => {
          const others = left.filter((one) => one !== next);
          const { order, metres } = onward(stops[next]!, others);
          return { order: [next, ...order], metres: metresTo(next) + metres };
        })
        // a round is as long backwards: an order that is already the best stays
        .reduce((best, one) => (one.metres < best.metres - 0.01 ? one : best))
    );
  };
  return onward(start, [...stops.keys()]).order;
}
