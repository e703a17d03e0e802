import type { ServiceModel } from '../../signin/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { isLineSent, newDraft, REMOVED, SENT } from './draft';
import { takeFromServer, takeFromTab } from './merge-drafts';

/** "A b C": a capital for a line that the server has as it is, a small letter for one that was changed since. */
function draftOf(text: string, removed = '') {
  const names = [...text].filter((name) => name !== ' ');
  const items = names.map((name, serviceIndex) => ({ ...lineOf(name), name, serviceIndex }));
  const draft = newDraft('key', { items, clientFiles: [], officeNotes: '' } as never);
  for (const name of names) if (name < 'a') draft.progress.lines[idOf(name)] = SENT;
  for (const name of removed) {
    draft.progress.lines[idOf(name)] = REMOVED;
    draft.progress.removed.push({ tempId: idOf(name), serviceIndex: 0 });
  }
  return draft;
}
const idOf = (name: string) => name.toUpperCase().charCodeAt(0);
const lineOf = (name: string) => ({ tempId: idOf(name), files: [] }) as unknown as ServiceModel;
const textOf = ({ items }: WorkingEstimate) => items.map(({ name }) => name).join(' ');

it.each([
  ['a draft that was begun elsewhere', '', '', 'A B', 'A B'],
  ['changes of both', 'A b c', '', 'A B D', 'A b c D'],
  ['a line that was removed elsewhere', 'A B C', '', 'A C', 'A C'],
  ['… although it was changed here', 'A b C', '', 'A C', 'A b C'],
  ['a line that was removed here', 'A C', 'B', 'A B C', 'A C'],
])('takes from the server %s', (_, own, removed, server, result) => {
  const draft = draftOf(own, removed);
  const before = draft.estimate.items.find(({ name }) => name === 'A');
  takeFromServer(draft, draftOf(server).estimate, {});
  expect(textOf(draft.estimate)).toBe(result);
  // a screen that shows a line goes on with it
  if (before) expect(draft.estimate.items).toContain(before);
  for (const line of draft.estimate.items) expect(isLineSent(draft, line)).toBe(line.name < 'a');
});

it('gives a line without an id one, and has it sent', () => {
  const draft = draftOf('');
  const line = { name: 'A', files: [] } as unknown as ServiceModel;
  takeFromServer(draft, { items: [line] }, {});
  expect([line.tempId, isLineSent(draft, line)]).toEqual([expect.any(Number), false]);
});

it('keeps the fields that are changed here, and those that the server was never told', () => {
  const draft = draftOf('');
  Object.assign(draft.estimate, { officeNotes: 'mine', crewNotes: 'mine', phones: ['1'] });
  draft.progress.fields = { estimate_office_notes: { time: 1, value: 'mine' } };
  const server = { officeNotes: 'theirs', crewNotes: 'theirs', phones: [] };
  takeFromServer(draft, server, { estimate_office_notes: 'theirs', estimate_crew_notes: 'theirs' });
  expect(draft.estimate).toMatchObject({ officeNotes: 'mine', crewNotes: 'theirs', phones: ['1'] });
});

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
  takeFromTab(one, other);
  expect(textOf(one.estimate)).toBe('A b d');
  expect(one.estimate.temporaryId).toBe(7);
  delete other.progress.fields['estimate_office_notes'].value; // it has been sent
  takeFromTab(other, one);
  expect(textOf(other.estimate)).toBe('A b d');
  expect([one, other].map(({ estimate }) => estimate.officeNotes)).toEqual(['2', '2']);
});
