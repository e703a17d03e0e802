/*
 * Takes a card through its life on a started test server: shown, refused, added and deleted. Two
 * clients are used, one whose seeded cards must stay untouched and one who begins without any, so
 * that a card which lands on or leaves the wrong client shows up in the counts.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { start } from '../testing.ts';
import type { Card } from './records.ts';

test('a card is added on its page, refused when it has expired, and deleted by its client alone', async () => {
  const server = await start();
  const token = await server.tokenOf('olivia.hart');
  const olivia = await server.as('olivia.hart');
  const [client, other] = [10002, 10010];
  const cardsOf = (client_id: number): Promise<Card[]> =>
    olivia.data('/creditcards/get_cards', { client_id });
  const address = `app/creditcards/get_card_form/${other}?authorization=${token}`;

  const seeded = await cardsOf(client);
  assert.deepEqual(
    seeded.map(({ card_species, number }) => [card_species, number]),
    [
      ['CREDIT', '4242'],
      ['DEBIT', '5556'],
    ],
  );

  const page = await server.get(address);
  assert.match(page.body, /A card for Rosa Álvarez/);
  assert.equal(page.headers['content-security-policy'], undefined);
  // Cutting off the query removes the token, and the refusal must not give away the client's name.
  const stranger = await server.get(address.replace(/\?.*/, ''));
  assert.equal(stranger.status, 401);
  assert.doesNotMatch(stranger.body, /Rosa/);

  const expired = await server.post(address, { card: 'expired' });
  assert.deepEqual([expired.status, expired.body.message], [422, 'This card has expired']);
  // A double tap on Save must leave one card, which the empty rest below proves.
  for (let tap = 0; tap < 2; tap++) await server.post(address, { card: 'credit' });
  const [added, ...more] = await cardsOf(other);
  assert.deepEqual([added?.number, more], ['4242', []]);

  const card_id = added?.card_id;
  // The refusal arrives with HTTP status 200, so only the status in the body tells that it failed.
  const wrong = await olivia.post('/creditcards/delete_card', { client_id: client, card_id });
  assert.deepEqual([wrong.status, wrong.body.status], [200, false]);
  // Deleting a card that is already gone succeeds too.
  for (let tap = 0; tap < 2; tap++) {
    await olivia.data('/creditcards/delete_card', { client_id: other, card_id });
  }
  assert.deepEqual(await cardsOf(other), []);
  assert.equal((await cardsOf(client)).length, 2);
});
