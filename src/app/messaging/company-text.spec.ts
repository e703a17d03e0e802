/*
 * Compares the company's new wording with what the user saw, and merges it into what they have
 * typed, on small letters that differ in one amount, name, link or paragraph.
 */
import { changesSince, withNews } from './company-text';

const letter = (due: string, name = 'Ann') =>
  `<p>Dear ${name},</p>\n<p>Of $ 638.45, <b>${due}</b> is due.</p>\n<p>Kind regards<br />Olivia</p>`;

// "$" is a word of its own and the same on both sides, so only the number after it is reported.
it.each([
  [letter('$ 500.00'), '638.45', '500.00'],
  [letter('$ 638.45', 'Bo'), 'Ann', 'Bo'],
])(
  'notices an amount that the letter also names as its total, and a name',
  (text, mine, theirs) => {
    const seen = { subject: 'Your invoice', text: letter('$ 638.45'), sms: '' };
    const now = { subject: 'Your invoice', text, sms: 'Hi' };
    expect(changesSince(seen, now)).toEqual([{ name: 'md.emailText', mine, theirs }]);
  },
);

it.each([
  [
    'a sentence of the user’s own',
    (text: string) => text.replace('<p>Kind', '<p>See you!</p><p>Kind').replace('<br />', '<br>'),
    /<b>\$ 500.00<\/b> is due.<\/p>\n?<p>See you!/,
  ],
  [
    'what the user has typed in the same paragraph',
    (text: string) => text.replace('is due.', 'is due, please.'),
    /\$ 638.45<\/b> is due, please/,
  ],
])('the company’s new words leave alone %s', (_, typed, result) => {
  // Only the second user typed in the paragraph with the amount, so there 638.45 stays; the first
  // one gets 500.00.
  const before = letter('$ 638.45');
  expect(withNews(typed(before), before, letter('$ 500.00'))).toMatch(result);
});

it('takes a new token in a link for no change', () => {
  const written = (token: string) => {
    const link = `https://pay.example.com/7?token=${token}`;
    return { text: `<p><a href="${link}">Pay online</a></p>`, sms: `Your invoice: ${link}` };
  };
  // The addresses differ, but the words compared contain neither the `href` nor the bare link.
  expect(changesSince(written('a'), written('b'))).toEqual([]);
});
