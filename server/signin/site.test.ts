/*
 * Starts a server of its own for each test and asks it over HTTP, as the app does. One test
 * collects page addresses from the app's configuration and fetches them; the other posts requests
 * for a company ID and then reads the outbox.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'node:test';
import { start } from '../testing.ts';

test('no page that the app leads to is missing', async () => {
  const { get } = await start();
  const settings = readFileSync(new URL('../../angular.json', import.meta.url), 'utf8');
  const addresses = [...settings.matchAll(/http:\/\/localhost:3000\/(site\/[^'"]*)/g)];
  // there is no video, and the app does without
  const pages = addresses.map(([, path = '']) => path).filter((path) => !path.endsWith('.mp4'));
  // Without this count the loop below would pass on an empty list, should the pattern match
  // nothing in the settings.
  assert.ok(pages.length >= 2);
  for (const path of pages) assert.equal((await get(path)).status, 200, path);
});

test('who asks for a company ID is heard, once the answer can reach them', async () => {
  const { post, outbox } = await start();
  const request = { name: 'Ana Reis', phone: '+351912345678', email: 'ana@example.com' };
  // One member is blanked per round, so each refusal is owed to that member alone.
  for (const missing of ['name', 'phone', 'email']) {
    const { status, body } = await post('site/pipedrive-app', { ...request, [missing]: '' });
    assert.deepEqual([status, typeof body.message], [400, 'string'], missing);
  }
  assert.equal((await post('site/pipedrive-app', request)).status, 200);
  const [message, ...others] = await outbox();
  assert.match(message?.text ?? '', /\+351912345678/);
  assert.equal(others.length, 0);
});
