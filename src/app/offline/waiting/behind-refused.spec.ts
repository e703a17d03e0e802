/*
 * Checks which waiting entries are lost when a refused one is given up, and which only wait for
 * it. The entries are built by hand, with their place in the queue as both id and time, and go
 * straight to behindRefused and lostWith with no server ids known. What decides is whether the
 * refused work would have made a record that the later entry needs.
 */
import type { Payload } from '../queue/offline-request';
import type { Entry } from '../queue/waiting-work';
import { behindRefused, lostWith } from './behind-refused';

const [C, L, E] = [1709629200001, 1709629200002, 1709629200003];
const save = { client_id: C, tmp_lead_id: L, tmpEstId: E };

const entry = (list: string, path: string, body: Payload, at: number, refusal?: string) =>
  ({
    ...{ list, path, body, item: { id: at, url: `https://oak.example/app${path}`, obj: body } },
    note: { at, mark: `${at}`, refusal },
  }) as unknown as Entry;

it.each([
  ['a new client: the estimate', '/clients/create', { client_id: C, tmp_lead_id: L }, [1]],
  ['a change of a client whom the server has: nothing', '/clients/update/7', { client_id: 7 }, []],
])('gives up with %s', (_, path, body, lost) => {
  const refused = entry('requests', path, body, 0, 'No');
  // In the first case the estimate names the client and lead by the temporary ids of the refused
  // creation, so it is lost. In the second it names client 7 and lead 8, which don't depend on the
  // refused change.
  const later = body.client_id === C ? save : { client_id: 7, lead_id: 8, tmpEstId: E };
  const entries = [refused, entry('requests', '/estimates/save', later, 1)];
  expect(lostWith([refused], { entries, ids: {} }).map(({ note }) => note.at)).toEqual(lost);
});

it('gives up no message with a later change of its estimate', () => {
  const message = entry(
    'requests',
    '/templates/sendEmail',
    { app_data: { mail: { entityId: 9 } } },
    0,
  );
  message.note.seen = [{ text: 'It costs 801.74' }];
  const body = { client_id: 7, lead_id: 8, estimate_id: 9, tmpEstId: E };
  const refused = entry('requests', '/estimates/save', body, 1, 'No');
  const waiting = { entries: [message, refused], ids: {} };
  expect([...behindRefused(waiting)]).toEqual([[message, refused]]);
  // The message has place 0 and the refused save place 1. A message counts as lost only if its
  // place is the greater, so this one just waits.
  expect(lostWith([refused], waiting)).toEqual([]);
});
