/*
 * Checks the masking of card numbers, then takes one service through loading, deletion, failures
 * and logout. Each step of the second test starts from the cards that the previous one left. A
 * request waits until `answer` replies to its path, so calls are started first and awaited
 * afterwards.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { startLists } from '../../offline/lists/lists.testing';
import { getFormattedCard } from './credit-card';
import { CreditCardService } from './credit-card.service';

const cards = '/creditcards/get_cards';

// Short numbers are padded to four places, and longer masked ones stay as they are.
it.each([
  ['4242', 'XXXX XXXX XXXX 4242'],
  ['xxxx1881', 'XXXX XXXX XXXX 1881'],
  ['42', 'XXXX XXXX XXXX XX42'],
  ['**** **** 4242', '**** **** 4242'],
])('shows a card number sent as "%s" as "%s"', (number, shown) =>
  expect(getFormattedCard({ number }).number).toBe(shown),
);

it('loads and deletes cards, always ends, and keeps them from the next user', async () => {
  localStorage.clear();
  const { answer, told, online } = startLists();
  const service = TestBed.inject(CreditCardService);
  const shown = () => service.cards()[5]?.map(({ _id }) => _id);

  const loaded = service.load(5);
  const data = [
    { card_id: 1, card_species: 'CREDIT' },
    { card_id: 2, card_species: 'DEBIT' },
  ];
  expect(await answer(cards, { status: true, data })).toEqual({ client_id: 5 });
  expect((await loaded).map(({ isDebit }) => isDebit)).toEqual([false, true]);

  const refused = service.delete(5, 1);
  await answer('/creditcards/delete_card', { status: false, message: 'Not now' });
  // `splice(0)` also empties the list of messages, so each check sees only its own.
  expect([await refused, shown(), told.splice(0)]).toEqual([false, [1, 2], ['Not now']]);

  const deleted = service.delete(5, 1);
  await answer('/creditcards/delete_card', { status: true });
  expect(shown()).toEqual([2]);
  // The reload after a deletion fails here, yet the deletion counts and the user isn't told.
  await answer(cards, { message: 'Down' }, 500);
  expect([await deleted, shown(), told.splice(0)]).toEqual([true, [2], []]);

  online.set(false);
  expect([(await service.load(5)).length, told.splice(0)]).toEqual([1, ['a.youOffline']]);
  TestBed.inject(CoreService).emit('logout');
  expect(service.cards()).toEqual({});
});
