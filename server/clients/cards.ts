/** The payment cards of clients. All of them are invented: see card-page.ts. */
import { forFieldWorkers } from '../core/access.ts';
import { addDays, today } from '../core/clock.ts';
import { type Domain, reading, Refusal } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import type { Card } from './records.ts';
import { cards, type StoredCard, type StoredClient } from './tables.ts';

/**
 * The expiry is kept as a distance from today, so the valid cards stay valid and the expired one
 * stays expired, whenever the server runs.
 */
type InventedCard = Pick<StoredCard, 'type' | 'species' | 'number'> & {
  title: string;
  /** Days from now until the card expires; negative if it has expired. */
  expiresIn: number;
};

/** Number of the card with which every payment is refused. */
export const DECLINING_NUMBER = '0002';

/**
 * `satisfies` checks each card but keeps the literal keys, from which InventedCardName is made.
 */
export const inventedCards = {
  credit: { title: 'Visa credit', type: 'visa', species: 'CREDIT', number: '4242', expiresIn: 800 },
  debit: {
    title: 'Mastercard debit',
    type: 'mastercard',
    species: 'DEBIT',
    number: '5556',
    expiresIn: 500,
  },
  declining: {
    title: 'Visa credit that always declines',
    type: 'visa',
    species: 'CREDIT',
    number: DECLINING_NUMBER,
    expiresIn: 600,
  },
  expired: {
    title: 'Mastercard credit that has expired',
    type: 'mastercard',
    species: 'CREDIT',
    number: '0069',
    expiresIn: -70,
  },
} satisfies Record<string, InventedCard>;

export type InventedCardName = keyof typeof inventedCards;

/**
 * Cuts the date to year and month. Counted from 15 January, -70 days gives November of the year
 * before.
 */
export const expiryOf = ({ expiresIn }: InventedCard): string =>
  addDays(today(), expiresIn).slice(0, 7);

/** Adds an invented card to a client, unless they have it already. */
export function addCard(store: Store, client: StoredClient, name: InventedCardName): StoredCard {
  const card = inventedCards[name];
  const expires = expiryOf(card);
  // Both sides are year-month strings with the year first, so comparing them as text compares them
  // in time. A card that expires this month still passes.
  if (expires < today().slice(0, 7)) throw new Refusal(422, 'This card has expired');
  const { type, species, number } = card;
  // A client's card is recognised by its number. Adding it again returns the stored card, which
  // keeps the expiry and the name from its first time.
  return (
    store.find(cards, { client: client.id, number }) ??
    store.add(cards, { client: client.id, type, species, number, expires, name: client.name })
  );
}

function cardRow({ id, type, species, expires, name, number }: StoredCard): Card {
  // The stored year-month is split into the two fields of a reply; the empty defaults stand in if
  // a part is missing.
  const [expiry_year = '', expiry_month = ''] = expires.split('-');
  return {
    card_id: id,
    card_type: type,
    card_species: species,
    expiry_month,
    expiry_year,
    name,
    number,
  };
}

export const cardsDomain: Domain = {
  calls: {
    'POST /creditcards/get_cards': forFieldWorkers(
      reading(({ store, body }) =>
        store.list(cards, { client: idOf(body.client_id) }).map(cardRow),
      ),
    ),

    'POST /creditcards/delete_card': forFieldWorkers(({ store, body }) => {
      // A card that is gone counts as deleted, so a repeated call doesn't fail.
      const card = store.get(cards, idOf(body.card_id));
      if (!card) return;
      // The card id alone isn't enough: the client sent with it must own the card, or nothing is
      // removed.
      if (card.client !== idOf(body.client_id)) {
        throw new Refusal(200, 'This card belongs to another client');
      }
      store.remove(cards, card.id);
    }),
  },
};
