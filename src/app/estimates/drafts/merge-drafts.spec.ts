/*
 * Checks how two versions of a draft are merged, and what a saved estimate takes over from a
 * draft. Letters stand for lines: `draftOf` turns a string into lines with their change times, and
 * `textOf` turns the merged list back into letters. `takeFromTab` changes its first argument in
 * place, so the second merge of the first test starts from the result of the first.
 */
import type { ServiceModel } from '../../company/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { newDraft } from './draft';
import { addDrafted, leftTax, takeFromTab } from './merge-drafts';

/** Makes a draft from "A b C": a capital for a line that the server has, a small letter for one changed since. */
function draftOf(text: string, removed = '') {
  const names = [...text].filter((name) => name !== ' ');
  const items = names.map((name, serviceIndex) => ({ ...lineOf(name), name, serviceIndex }));
  const draft = newDraft('key', { items, clientFiles: [], officeNotes: '' } as never);
  for (const name of names) {
    // The later time wins a merge, so `b` at 150 stays against `B` at 100. Both are the same line,
    // as `idOf` gives 66 for either.
    draft.progress.lines[idOf(name)] = name < 'a' ? { time: 100, isSent: true } : { time: 150 };
  }
  for (const name of removed) {
    // A removal outweighs even a later change: `C` removed at 100 takes away `c` changed at 150.
    draft.progress.lines[idOf(name)] = { time: 100, isRemoved: true };
    draft.progress.removed.push(idOf(name));
  }
  return draft;
}
const idOf = (name: string) => name.toUpperCase().charCodeAt(0);
const lineOf = (name: string) => ({ tempId: idOf(name), files: [] }) as unknown as ServiceModel;
const textOf = ({ items }: WorkingEstimate) => items.map(({ name }) => name).join(' ');

it('joins the changes of two tabs', () => {
  const [one, other] = [draftOf('A b c', 'E'), draftOf('A B d E', 'C')];
  for (const [draft, time] of [
    [one, 1],
    [other, 2],
  ] as const) {
    draft.estimate.officeNotes = `${time}`;
    draft.progress.fields['estimate_office_notes'] = { time, value: `${time}` };
  }
  other.estimate.temporaryId = 7;
  // one has seen an earlier price of a line, and the other has sent the last one since
  Object.assign(one.estimate.items[0], { price: 180 });
  Object.assign(other.estimate.items[0], { price: 90 });
  other.progress.lines[idOf('A')].time = 200;
  // the other tab's version lacks something, and has to be written again
  expect(takeFromTab(one, other)).toBe(true);
  // `d` is new to this tab and comes over, while `E` stays out because this tab has removed it.
  expect(textOf(one.estimate)).toBe('A b d');
  expect(one.estimate.temporaryId).toBe(7);
  delete other.progress.fields['estimate_office_notes'].value; // it has been sent
  expect(takeFromTab(other, one)).toBe(false);
  expect(textOf(other.estimate)).toBe('A b d');
  for (const { estimate } of [one, other]) {
    expect(estimate).toMatchObject({ officeNotes: '2', items: [{ price: 90 }, {}, {}] });
  }
});

// In the last two rows all drafted lines are known already. Only `isRefused` then lets the notes
// and the file through.
it.each([
  ['lines, notes and files', 'A B', 'C D', 'A B C D', true],
  ['what both have drafted together', 'A B', 'B C', 'A B C', true],
  ['nothing of a draft that was saved', 'A B C', 'B C', 'A B C', false],
  ['new files of a draft that was refused', 'A B', 'A B', 'A B', true, true],
])('adds to a saved estimate %s', (_, saved, drafted, result, isAdded, isRefused = false) => {
  const [estimate, draft] = [saved, drafted].map((text) => draftOf(text).estimate);
  const file = { filepath: 'uploads/a.png', projectFileData: { entityType: 'estimate' } };
  // `addDrafted` reads `scheme.result` once it has something to add, so the estimate needs an
  // object there.
  Object.assign(estimate, { crewNotes: 'Gate code 12', scheme: {} });
  Object.assign(draft, { crewNotes: 'Beware of the dog', clientFiles: [file] });
  expect(addDrafted(estimate, draft as never, { isRefused })).toBe(isAdded);
  expect(textOf(estimate)).toBe(result);
  const crewNotes = isAdded ? 'Gate code 12\nBeware of the dog' : 'Gate code 12';
  expect(estimate).toMatchObject({ crewNotes, clientFiles: isAdded ? [file] : [] });
});

it("names a draft's tax that the saved estimate lacks, unless it only stood in for the local one", () => {
  const tax = { name: 'HST', value: 13, title: 'HST (13%)', isInclude: false };
  const saved = { tax: { ...tax, value: 4 } } as WorkingEstimate;
  // 13 differs from 4, so the draft's own record comes back, not a copy.
  expect(leftTax(saved, { tax })).toBe(tax);
  expect(leftTax(saved, { tax: { ...tax, isAssumed: true } })).toBeUndefined();
});
