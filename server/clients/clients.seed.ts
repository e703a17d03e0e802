/** The clients that a new company starts with. */
import { at } from '../core/clock.ts';
import { plain } from '../../src/app/core/text.ts';
import type { Store } from '../core/store.ts';
import { streets } from '../maps/town.ts';
import { daysAgo, placeAt } from '../seeding.ts';
import { tagsFor } from '../company/tags.ts';
import { tax } from '../company/taxes.ts';
import { addCard, type InventedCardName } from './cards.ts';
import { addClient, type ClientDetails } from './clients.changes.ts';
import { addContact } from './contacts.ts';

/**
 * What sets a client of the book apart from a plain one. The members picked from ClientDetails go
 * to addClient as they are; seedClients turns the others into tags, a place, contacts and cards.
 */
interface Special extends Pick<ClientDetails, 'type' | 'brand' | 'tax'> {
  tags?: string[];
  info?: string;
  /** Contacts, each as "Name, title". Without any, the client is their own contact. */
  people?: string[];
  /**
   * Takes the place of the address made from the name, for every contact of the client. An empty
   * text means no e-mail address, while leaving it out means a made one.
   */
  email?: string;
  /**
   * Goes only to the phone of the first contact.
   */
  extension?: string;
  /**
   * Sets the latitude and longitude to 0, as for an address that was not found on the map.
   */
  noPosition?: boolean;
  cards?: InventedCardName[];
}

/**
 * The result can be spread into a larger entry, as for the farm and the parish. Members written
 * after the spread win, so tags given there would replace "Commercial" and not join it.
 */
const commercial = (...people: string[]): Special => ({ type: 2, tags: ['Commercial'], people });

/** `leads.seed.ts` counts on the number and order of these clients: one more shifts its leads. */
// prettier-ignore
const book: [name: string, address: string, special?: Special][] = [
  ['Town of Fernhollow', '600 Main Street', { type: 3, brand: 2, tags: ['Permit', 'Repeat client'], extension: '204',
    people: ['Priya Raman, Parks supervisor', 'Gordon Teale, Roads foreman', 'Mei Tanaka, Accounts payable', 'Luc Fortier, Town forester', 'Abena Osei, Clerk'] }],
  ['Margaret Whitlock', '61 Larkspur Crescent', { tags: ['Repeat client', 'Heritage tree'], info: 'Side gate, code 1952', cards: ['credit', 'debit'] }],
  ['Daniel Okonkwo', '214 Maple Avenue', { cards: ['declining'] }],
  ["O'Neill & Daughters <Garden Centre>", '22 Nursery Lane', commercial("Siobhan O'Neill, Owner", "Maeve O'Neill, Yard manager")],
  ['Hélène Bélanger', '88 Willow Bend', { tags: ['Hedge'] }],
  ['ليلى حداد', '305 Elm Street', { email: 'layla.haddad@example.com' }],
  ['Walter Brandt', '1420 Old Ferry Road', { email: '', brand: 3, tags: ['Pays by cheque'] }],
  ['Chapel Street Public School', '740 Chapel Street', { type: 3, tags: ['School'], tax: tax('GST', 5), people: ['Nadia Petrenko, Principal', 'Sam Whiteduck, Caretaker'] }],
  ['Jin-woo Park', '47 Heron Crescent', { tags: ['Dog in the yard'] }],
  ['Rosa Álvarez', '132 Birch Avenue'],
  ['Heron Court Condominiums', '120 Heron Crescent', commercial('Victor Ionescu, Property manager')],
  ['Ahmed Farouk', '19 Tamarack Court'],
  ['Eleanor Finch', '75 Cedar Ridge Drive', { tags: ['Heritage tree'] }],
  ['Tobias Lindqvist', '402 Foundry Street', { tags: ['Narrow gate'], info: 'The gate is 80 cm wide' }],
  ['Sugarbush Maple Farm', '1310 Sugarbush Line', { ...commercial('Réjean Côté, Owner'), noPosition: true, info: 'Second lane after the red barn' }],
  ['Anita Deshmukh', '166 Hawthorn Drive'],
  ['Colin MacRae', '28 Weir Street', { people: ['Colin MacRae', 'Fiona MacRae'] }],
  ['Yuki Nakamura', '351 School Street', { brand: 2 }],
  ['The Millrace Inn', '210 Millrace Road', commercial('Bruno Costa, Innkeeper')],
  ['Grace Adeyemi', '93 Orchard Street'],
  ['Piotr Zielinski', '515 Station Road', { tags: ['Power line'] }],
  ['Fatima Rahimi', '12 Market Lane'],
  ['Douglas Pruitt', '640 Quarry Hill Road', { tags: ['Pays by cheque'] }],
  ['Linh Tran', '277 Ropewalk Avenue'],
  ["St. Brendan's Parish", '420 Chapel Street', { ...commercial('Father Emeka Obi, Pastor'), tax: tax('No tax', 0) }],
  ['Isabel Moreira', '140 Larkspur Crescent'],
  ['Henrik Dahl', "33 Cooper's Lane"],
  ['Naomi Feldman', '468 Maple Avenue', { brand: 2 }],
  ['Ravi Subramanian', '201 Cedar Ridge Drive'],
  ['Fernhollow Golf Club', '880 Concession Road', commercial('Karen Boyle, Greenkeeper', 'Omar Siddiqui, General manager')],
  ['Beatrice Lavoie', '54 Elm Street'],
  ['Kwame Mensah', '389 Birch Avenue'],
  ['Ingrid Sorensen', '17 Pavilion Way'],
  ['Mateo Rossi', '118 Foundry Street', { tags: ['Dog in the yard'] }],
  ['Joan Kettle', '29 Willow Bend'],
  ['Orchard Street Dental', '560 Orchard Street', commercial('Dr. Leila Karimi')],
  ['Sergei Volkov', '72 Hawthorn Drive'],
  ['Amara Diallo', '96 School Street'],
  ['Thomas Greenhalgh', '1045 Main Street', { tags: ['Power line'] }],
  ['Wei Zhang', '8 Tamarack Court'],
  ['Carmen Ortega', '183 Station Road'],
  ['Nikos Papadakis', '490 Ropewalk Avenue'],
  ['Ruth Abernathy', '2210 Old Ferry Road'],
  ['Emre Yilmaz', '431 Elm Street'],
  ['Ropewalk Housing Co-op', '60 Ropewalk Avenue', commercial('Tanya Bouchard, Coordinator')],
  ['Sofia Marinescu', '101 Heron Crescent'],
  ['Jamal Carter', '37 Maple Avenue'],
  ['Astrid Nyberg', '245 Hawthorn Drive'],
];

/**
 * Dots and apostrophes are dropped before spaces become dots, so "Dr." adds no second dot. Arabic
 * letters don't pass the pattern either, and the client with such a name has an address written
 * out in the book.
 */
const emailOf = (name: string) =>
  `${plain(name)
    .replace(/[^a-z -]/g, '')
    .replaceAll(' ', '.')}@example.com`;

export function seedClients(store: Store): void {
  // Counts the further contacts of all clients together, not per client, so that no two of them
  // share a phone number.
  let others = 0;
  // The rest in details is type, brand and tax. The dates run forward with the index: the first
  // client is 200 days old and the last of the 48, with index 47, is 200 - 188 = 12 days old. An
  // index above 50 would give a negative number of days.
  book.forEach(([name, address, special = {}], index) => {
    const {
      tags,
      info,
      people = [name],
      email,
      extension,
      noPosition,
      cards,
      ...details
    } = special;
    // The zeros must come after placeAt, whose coordinates they overwrite.
    const place = { ...placeAt(address, info), ...(noPosition && { lat: 0, lng: 0 }) };
    // each client was added before their first lead
    const client = at(daysAgo(200 - index * 4, index), () =>
      addClient(store, { ...details, name, place, tags: tagsFor(store, tags) }),
    );
    // The order matters: addContact makes the first person the primary contact. Their phone
    // follows from the index, so index 3 has 7055550133, which the test of the search looks for.
    // Further people get 2495550110 and up. Without ", " in the entry, the title is empty.
    people.forEach((person, rank) => {
      const [name = '', title = ''] = person.split(', ');
      const phone = rank ? `24955501${10 + others++}` : `70555501${30 + index}`;
      addContact(store, client.id, {
        title,
        name,
        email: email ?? emailOf(name),
        phone: extension && !rank ? `${phone}#${extension}` : phone,
      });
    });
    for (const card of cards ?? []) addCard(store, client, card);
  });
}

/** Adds clients without leads, for trying out the app with a large company. Their names combine those of the seed. */
export function addManyClients(store: Store, count: number): void {
  // Only names of exactly two words can be taken apart into a first and a last one. In this book
  // that leaves the people and drops the organisations, whose names are longer.
  const people = book.map(([name]) => name.split(' ')).filter(({ length }) => length === 2);
  for (let index = 0; index < count; index++) {
    const [first] = people[index % people.length]!;
    // The last name moves on only after a full round of first names. With the 38 people of the
    // book, index 0 to 37 share one last name, index 38 starts the next, and names repeat from
    // index 1444 on.
    const [, last] = people[Math.floor(index / people.length) % people.length]!;
    const street = streets[index % streets.length]!;
    // House numbers rise by one after each round of the streets and start again at 1 after the
    // street's last number.
    const number = 1 + (Math.floor(index / streets.length) % street.lastNumber);
    const name = `${first} ${last}`;
    const client = addClient(store, { name, place: placeAt(`${number} ${street.name}`) });
    // The id keeps each e-mail address distinct. The phone holds the index: 0 gives 2005550100 and
    // 123 gives 2015550123. It stays at ten digits up to index 79999.
    addContact(store, client.id, {
      title: '',
      name,
      email: `client${client.id}@example.com`,
      phone: `${200 + Math.floor(index / 100)}55501${`${index % 100}`.padStart(2, '0')}`,
    });
  }
}
