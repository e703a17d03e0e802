/*
 * Drives the tag selector and the dialog behind it through the DOM, and checks what
 * `selectedChange` reports. `show` opens the dialog while the company's tags are still being
 * requested, then answers the request, so the tests start with the list loaded. The array it
 * returns keeps filling afterwards, which lets a test compare the reports before and after "Done".
 */
import { TestBed } from '@angular/core/testing';
import { ModalService } from '../../../core/modal/modal.service';
import { isTemporaryId } from '../../../core/records';
import type { TagModel } from '../../../company/models/tag.model';
import {
  button,
  endDialogs,
  press,
  showControl,
  startDialogs,
  ticked,
} from '../select/dialogs.testing';
import { lines, open, pass, searchFor, shown, tap } from '../select/select.testing';
import { SelectorTagComponent } from './selector-tag.component';

/**
 * The server's `tag_id` and `text` arrive in the dialog as `id` and `name`, so Hedge has id 2 and
 * Permit id 3.
 */
const tags = ['Storm', 'Hedge', 'Permit'].map((text, index) => ({ tag_id: index + 1, text }));
const storm = { id: 1, name: 'Storm' };

/** Opens the dialog, and loads the company's tags afterwards. */
async function show(inputs: object): Promise<TagModel[][]> {
  const { answer } = await startDialogs();
  const reports: TagModel[][] = [];
  const field = await showControl(SelectorTagComponent, inputs);
  field.selectedChange.subscribe((chosen) => reports.push(chosen));
  await open();
  expect(document.querySelector('.select-lines .loading')).not.toBeNull();
  await answer('/tags', { data: { tags } });
  return reports;
}

afterEach(endDialogs);

it('reports the choice of both tabs with "Done", and nothing when it is left another way', async () => {
  // The frozen input makes a change of the given array in place throw.
  const reports = await show({ selected: Object.freeze([storm]) });
  expect([lines(), ticked()]).toEqual([['Storm', 'Hedge', 'Permit'], ['Storm']]);
  await tap('Hedge');
  TestBed.inject(ModalService).destroy();
  await open();
  expect([reports, ticked()]).toEqual([[], ['Storm']]);

  await tap('Permit');
  await tap('Hedge');
  await press('c.selected 3');
  await tap('Storm');
  await press('c.done');
  // Choosing Permit and Hedge gives 1, 3, 2; taking Storm away leaves 3, 2, in the order of choice
  // and not of the list.
  expect(reports).toMatchObject([[{ id: 3 }, { id: 2 }]]);
  expect(shown()).toEqual(['PermitHedge']);

  await press('c.clear');
  expect([reports[1], shown()]).toEqual([[], ['c.notSelected']]);
});

it('makes a tag of a new name, and chooses the one whose name exists', async () => {
  const reports = await show({ selected: [storm] });
  // The first name is stored with single spaces. "hedge" finds id 2, "STORM" is already chosen and
  // must not be toggled off, "oak wilt" finds the tag just made, and blanks make nothing.
  for (const name of [' Oak  wilt ', 'hedge', 'STORM', 'oak wilt', '  ']) {
    await searchFor(name);
    await press('c.create');
  }
  await press('c.done');
  expect(reports[0].map(({ id, name }) => [isTemporaryId(id) || id, name])).toEqual([
    [1, 'Storm'],
    [true, 'Oak wilt'],
    [2, 'Hedge'],
  ]);
});

it('knows a tag that was made here once the company has it', async () => {
  // The temporary id can't equal the server's id 2, so the match rests on the name.
  await show({ selected: [{ id: Date.now(), name: 'Hedge' }] });
  expect(ticked()).toEqual(['Hedge']);
});

it('knows and takes away the tags of a record that waits, of which only the names are known', async () => {
  const reports = await show({ selected: ['Hedge', 'Storm'].map((name) => ({ id: 0, name })) });
  expect(ticked()).toEqual(['Storm', 'Hedge']);
  await tap('Hedge');
  await press('c.done');
  expect(reports).toMatchObject([[{ name: 'Storm' }]]);
});

it('makes none where that is not allowed, not by Enter either', async () => {
  const reports = await show({ allowCreate: false });
  await searchFor('Oak');
  document
    .querySelector('#selectSearch')!
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  await pass();
  expect(button('c.create')).toBeUndefined();
  await press('c.done');
  expect(reports).toEqual([[]]);
});
