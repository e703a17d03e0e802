/*
 * Runs the real copy service against a simulated server, whose answers each test gives by path.
 * What counts is the mark in the request body: the same mark means that the server is asked for
 * the same copy again, another mark that it is asked for a new one. The app's online signal and a
 * second start of the app show what survives in storage.
 */
import { TestBed } from '@angular/core/testing';
import { startLists } from '../../offline/lists/lists.testing';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import { CopyService } from './copy.service';

it('a copy whose answer is lost is made once, also when the app ends or the network goes; the next one is another', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  let app = startLists();
  const copy = async (body: object, status: number) => {
    // Not awaited yet, because the request has to be under way before the test can answer it.
    const copied = TestBed.inject(CopyService).copy(body);
    const sent = await app.answer('/estimates/copyFast', { status: status === 200 }, status);
    await copied;
    return (sent as { request_mark: string }).request_mark;
  };
  // Builds a new object each time, so a repeat can only be recognised by its content.
  const invoice = () => ({ estimate_id: 30010, invoice_id: 50017, new_client_id: 10010 });
  const lost = await copy(invoice(), 500);
  app = startLists(); // the app has ended and starts again
  app.online.set(false);
  // This offline try must leave the remembered request in storage, or the next one would get a new
  // mark.
  await TestBed.inject(CopyService).copy(invoice());
  app.online.set(true);
  expect(await copy(invoice(), 200)).toBe(lost);
  const next = await copy(invoice(), 500);
  expect(next).not.toBe(lost);
  // The request before is still unresolved, but another client makes the body differ, so its mark
  // isn't used again.
  expect(await copy({ ...invoice(), new_client_id: 10011 }, 200)).not.toBe(next);
  vi.restoreAllMocks();
});

it('a copy that a colleague has deleted since its answer was lost is made anew', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const app = startLists();
  const path = '/estimates/copyFast';
  const copy = () => TestBed.inject(CopyService).copy({ estimate_id: 30010 });
  const lost = copy();
  const first = await app.answer(path, {}, 500);
  await lost;
  const again = copy();
  expect(await app.answer(path, { status: true, result: { lead_id: 20050 } })).toEqual(first);
  // The repeat names project 20050, which the service then looks up. As it is gone, the service
  // calls itself and sends a third request with a new mark.
  await app.answer('/project/details/20050', { status: false });
  const reply = { status: true, result: { lead_id: 20051 } };
  expect(await app.answer(path, reply)).not.toEqual(first);
  expect(await again).toMatchObject({ reply });
  vi.restoreAllMocks();
});

it('a copy is not made while the server lacks an earlier change of the estimate', async () => {
  const app = startLists();
  app.online.set(false);
  const save = { client_id: 10010, lead_id: 20010, estimate_id: 30010, estimates_service: [] };
  await TestBed.inject(RequestQueueService).storeRequestOffline('/estimates/save', 'post', save);
  app.online.set(true);
  const { message } = await TestBed.inject(CopyService).copy({ estimate_id: 30010 });
  expect(message).toBe('a.earlierWorkFirst');
});

it('a copy that was cancelled before it could be sent is not made', async () => {
  const app = startLists();
  let isOpen = true;
  // The service asks this function only after its first await, so the change on the next line
  // comes in time.
  const copied = TestBed.inject(CopyService).copy({ estimate_id: 30011 }, () => isOpen);
  isOpen = false;
  expect(await copied).toEqual({ failure: 'left' });
  expect(app.told).toEqual([expect.stringContaining('x.notSaved')]);
  app.server.expectNone(({ url }) => url.endsWith('/estimates/copyFast'));
});
