/*
 * Drives a NoteDraft through sends whose answer never came. A first `findLost` gives the notes
 * known so far, `change` and `begin` start an attempt, and a later `findLost` brings the notes
 * that have arrived since. If one of them is the attempt, its words leave the draft and only what
 * was typed afterwards stays.
 */
import { FeedNote } from './feed';
import { NoteDraft } from './note-drafts.service';

/**
 * The default author is the user whose id 1 the tests pass to `findLost`. A `date` of 0 lies in
 * 1970, long before any attempt.
 */
const note = (_id: number, text: string, date: number, authorId = 1) =>
  ({ _id, text, authorId, dateTimestamp: new Date(date).toISOString() }) as FeedNote;

// The note is built by a function because the time of the attempt is known only once `begin` has
// run.
it.each<[string, (sentAt: number) => FeedNote, string]>([
  ['with the device’s date', (at) => note(8, 'No answer', at), ' yet'],
  ['with the server’s date, as the device’s clock is ahead', () => note(8, 'No answer', 0), ' yet'],
  ['but not an older one of the same words', () => note(7, 'No answer', 0), 'No answer yet'],
  [
    'nor a later one from another phone',
    (at) => note(8, 'No answer', at + 60_000),
    'No answer yet',
  ],
  ['nor a colleague’s', () => note(8, 'No answer', 0, 2), 'No answer yet'],
])('finds the note whose answer was lost %s', (_, found, left) => {
  const draft = new NoteDraft();
  draft.findLost([note(7, 'No answer', 0)], 1);
  draft.change({ text: 'No answer' });
  const { at } = draft.begin('mark');
  draft.change({ text: 'No answer yet' });
  draft.findLost([found(at)], 1);
  // Trimmed on both sides, so the space before "yet" may stay or go.
  expect(draft.text().trim()).toBe(left.trim());

  // the app has ended since, and the device gives the draft only after the notes have come
  const again = new NoteDraft();
  again.findLost([found(at)], 1);
  // Note 7 was there before the attempt, so `after: 7` rules it out, while note 8 can match.
  again.restore({
    text: 'No answer yet',
    attempt: { text: 'No answer', mark: 'mark', at, after: 7 },
  });
  expect(again.text().trim()).toBe(left.trim());
});

it('has what the user writes before the device gives the draft behind that', () => {
  const draft = new NoteDraft();
  draft.change({ text: 'No answer' });
  draft.restore({ text: 'The crown is thin' });
  expect(draft.text()).toBe('The crown is thin<br>No answer');
});

it('takes the same words for another note once the field has been emptied', () => {
  const draft = new NoteDraft();
  // Trying the same words again keeps the mark "first"; emptying the field ends that attempt, so
  // "another" is taken.
  const marks = ['first', 'again', 'another'].map((mark) => {
    if (mark === 'another') draft.change({ text: '' });
    draft.change({ text: 'No answer' });
    return draft.begin(mark).mark;
  });
  expect(marks).toEqual(['first', 'first', 'another']);
});

it('keeps a note that was lost on its way, though an older one that a filter has hidden has its words', () => {
  const draft = new NoteDraft();
  draft.findLost([], 1, true);
  draft.change({ text: 'No answer' });
  draft.begin('mark');
  draft.findLost([note(7, 'No answer', 0)], 1);
  expect(draft.text()).toBe('No answer');
});
