import type { Entry } from '../waiting-work';
import { labelOf } from './entry-label';

it.each([
  [
    '/templates/sendEmail',
    { to: ['ann@example.com', 'bo@example.com'], subject: 'Your estimate', body: '<p>Hello</p>' },
    'ann@example.com, bo@example.com · Your estimate',
  ],
  [
    '/templates/sendSms',
    { number: ['7055550100'], message: 'We are on our way' },
    '7055550100 · We are on our way',
  ],
])('what waits by %s tells who gets it', (path, body, name) => {
  const entry = { list: 'post_requests', path, body, item: { url: path }, note: {} };
  expect(labelOf(entry as unknown as Entry)).toMatchObject({ name });
});

it.each([
  ['/jobs/ride/1234567890123', 'b.startTravel'],
  ['/jobs/start/1234567890123', 'f.startWork'],
])('%s is called by its step of the day', (path, kind) => {
  const entry = { list: 'post_requests', path, body: {}, item: { url: path }, note: {} };
  expect(labelOf(entry as unknown as Entry)).toMatchObject({ kind });
});
