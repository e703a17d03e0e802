/*
 * Checks the messenger's rows on a small list that includes a text and an image as latest
 * messages. The cases cover search and numbering, a new message put into one row, and the form in
 * which its time is shown.
 */
import type { ChatUserRow } from '../../../../server/messaging/records';
import { userRow } from '../../signin/session.testing';
import { messengerRows, timeMode, withMessage } from './messenger-rows';

const photo = 'https://oak.example/uploads/chat/0/7-key/Oak in *May*.jpg';
const sent = '2025-03-19 07:30:00';
const users: ChatUserRow[] = [
  userRow(1, { firstname: 'Anna', lastname: 'Smith' }),
  { ...userRow(2, { firstname: 'José' }), message: 'Ask Joanna', type: 'text', sent },
  { ...userRow(3), message: photo, type: 'image', sent },
];

// `ann` finds user 2 by the text "Ask Joanna", while `jpg` finds nobody, since the address of a
// file isn't searched.
it.each([
  ['', false, [1, 2, 3]],
  ['ann', false, [1, 2]],
  ['anna SMITH', false, [1]],
  ['jose', false, [2]],
  ['jpg', false, []],
  ['', true, [2, 3]],
  ['ann', true, [2]],
])('finds by "%s", only unread: %s', (search, isUnreadOnly, found) => {
  const counts = new Map([
    [2, 1],
    [3, 4],
  ]);
  const rows = messengerRows(users, counts, { search, isUnreadOnly });
  expect(rows.map(({ id }) => id)).toEqual(found);
  // Rows are numbered after filtering: users 2 and 3 alone get 0 and 1.
  expect(rows.map(({ index }) => index)).toEqual(found.map((_, index) => index));
});

// Only an address below the company's `uploads/chat/` makes a file; the same path on another host
// stays text.
it.each([
  [photo, 'image'],
  [photo.replace('jpg', 'pdf'), 'pdf'],
  ['See you at the *oak*.png', 'text'],
  [photo.replace('oak.example', 'elsewhere.example'), 'text'],
])('takes the new message %s for %s', (message, type) => {
  const [anna, , other] = withMessage(
    users,
    { from: '1', message },
    { sent, companyUrl: 'https://oak.example/' },
  );
  expect([anna, other]).toEqual([{ ...users[0], message, type, sent }, users[2]]);
});

it('shows the time, the day or the date', () => {
  const days = ['2025-03-19', '2025-03-18', '2024-03-19'];
  expect(days.map((day) => timeMode(`${day} 07:30:00`, '2025-03-19'))).toEqual([
    'time',
    'dayMonth',
    'date',
  ]);
});
