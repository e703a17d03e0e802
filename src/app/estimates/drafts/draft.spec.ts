import type { WorkingEstimate } from '../working-estimate.model';
import { type Draft, forgetSent, isAhead, newDraft, sharedBefore } from './draft';

const [LINE, OTHER] = [7, 8];
let time = 0;
/**
 * What may happen to the draft's line, and to another one that the user removes again. "gone": the server has no draft any
 * longer, as another device has saved it.
 */
const steps: Record<string, (draft: Draft) => void> = {
  changed: ({ progress }) => (progress.lines[LINE] = { time: ++time }),
  sent: ({ progress }) => {
    progress.lines[LINE].isSent = true;
    progress.seen![LINE] = [{}];
  },
  'other sent': ({ progress }) => {
    progress.lines[OTHER] = { time: ++time, isSent: true };
    progress.seen![OTHER] = [{}];
  },
  'other removed': ({ progress }) => {
    progress.lines[OTHER] = { time: ++time, isRemoved: true };
    progress.removed = [OTHER];
  },
  'removal sent': ({ progress }) => {
    progress.removed = [];
    delete progress.seen![OTHER];
  },
  gone: forgetSent,
};

it.each([
  ['changed', false],
  ['changed, sent', false],
  ['changed, sent, changed', true],
  // what is sent now reaches no draft
  ['changed, sent, gone, sent, gone', false],
  ['changed, sent, changed, gone, sent', true],
  ['changed, sent, gone, sent, changed, gone, sent', true],
  ['changed, sent, other sent, other removed', true],
  ['changed, sent, other sent, other removed, gone', true],
  ['changed, sent, other sent, other removed, removal sent, gone', false],
  // the server has never had that line
  ['changed, sent, other removed', false],
  ['changed, sent, other removed, gone', false],
])('knows whether another device may have saved a draft without its last change: %s', (all, is) => {
  const draft = newDraft('key', { items: [{ tempId: LINE }] } as unknown as WorkingEstimate);
  for (const step of all.split(', ')) steps[step](draft);
  expect(isAhead(draft)).toBe(is);
});

it.each([
  ['changed', false],
  ['changed, sent', true],
  ['changed, sent, changed', false],
  ['changed, sent, gone, sent', true],
  ['changed, sent, gone, changed, sent', false],
])('knows whether another device had a line when it saved the draft: %s', (all, is) => {
  const draft = newDraft('key', { items: [{ tempId: LINE }] } as unknown as WorkingEstimate);
  for (const step of all.split(', ')) steps[step](draft);
  expect(sharedBefore(draft, time + 10 * 60_000).has(LINE)).toBe(is);
  // it may not have heard of what was sent right before
  expect(sharedBefore(draft, time + 1000).has(LINE)).toBe(false);
});
