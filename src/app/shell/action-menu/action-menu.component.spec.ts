/*
 * Tests the menu of a record's actions through the page, as a user meets it: its labels, ticks,
 * dates, taps and arrow keys. Each test fills the menu by `open` and reads the rendered rows back
 * from the document. The menu is set on `ConfigService` while the component reads it from
 * `FrameService`, so the tests need both to give the same one.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
import { startApp } from '../../signin/session.testing';
import { ActionMenuComponent } from './action-menu.component';
import { MenuItem } from '../../core/ui/menu-actions';

let config: ConfigService;

beforeEach(() => {
  startApp();
  config = TestBed.inject(ConfigService);
});

/**
 * Each item gets a mock as its `click` unless the test passes its own, which wins because it is
 * spread last. The tick renders the rows before the test reads them.
 */
function open(...items: (Partial<MenuItem> & Pick<MenuItem, 'name'>)[]) {
  TestBed.createComponent(ActionMenuComponent);
  config.menu.set(items.map((item) => ({ click: vi.fn(), ...item })));
  TestBed.tick();
}

const rows = () => [...document.querySelectorAll<HTMLElement>('.popmenu-rows > *')];
/**
 * Runs of white space from the template collapse to one space, so that the texts can be compared
 * exactly.
 */
const texts = () => rows().map((row) => row.textContent.replace(/\s+/g, ' ').trim());

it('names its rows by their actions, with a title only where one belongs', () => {
  open(
    { name: 'edit' },
    { name: 'edit', title: 'Edit team' },
    { name: 'delete', hidden: true },
    { name: 'invoicePDF', title: '00042-I' },
    { name: 'copy', title: 'ignored' },
    { name: 'sendEmail' },
  );
  expect(texts()).toEqual(['b.edit', 'Edit team', 'b.invPDF 00042-I', 'b.copy', 'b.sendEmail']);
  // The label depends on a signal, so the open menu changes its text without being opened again.
  config.isSmsEnabled.set(true);
  TestBed.tick();
  expect(texts().at(-1)).toBe('b.sendEmailSms');
});

it('ticks the chosen option, for the eye and for a screen reader', () => {
  open({ name: 'optMandatory', activeState: true }, { name: 'optSelected', activeState: false });
  expect(
    rows().map((row) => [
      row.querySelector('use')!.getAttribute('href'),
      row.getAttribute('aria-current'),
    ]),
  ).toEqual([
    ['#icon-check-circle', 'true'],
    ['#icon-circle', null],
  ]);
});

// The first item has no due date and gives no row, which is why a single text is expected.
// 2025-07-05 must appear as 05/07/2025, day first.
it('tells an invoice’s dates only when it has both', () => {
  config.dateFormat.set('DD/MM/YYYY');
  open(
    { name: 'invoiceDates', createdDate: '2025-06-01' },
    { name: 'invoiceDates', createdDate: '2025-07-05', dueDate: '2025-08-04' },
  );
  expect(texts()).toEqual([expect.stringMatching(/created.*05\/07\/2025.*due.*04\/08\/2025/)]);
});

it('runs an item once however fast it is tapped, with the focus back on the screen', () => {
  const opener = document.body.appendChild(document.createElement('button'));
  opener.focus();
  const focused: unknown[] = [];
  // Records the focused element at the moment the action runs, which shows that the menu has gone
  // before it.
  open({ name: 'delete', click: () => focused.push(document.activeElement) });
  const [row] = rows();
  // Both clicks go to the same element, although the first one already takes it off the page. One
  // recorded focus proves that the action ran once.
  row.click();
  row.click();
  expect(focused).toEqual([opener]);
  expect(config.menu()).toEqual([]);
  opener.remove();
});

it('shows the menu that an item opens', () => {
  // Passes only because the old menu is emptied before the item runs; emptied afterwards, the new
  // one would be lost.
  open({ name: 'edit', click: () => config.menu.set([{ name: 'copy', click: vi.fn() }]) });
  rows()[0].click();
  TestBed.tick();
  expect(texts()).toEqual(['b.copy']);
});

it('goes round its rows by the arrow keys', () => {
  open({ name: 'edit' }, { name: 'copy' }, { name: 'delete' });
  // Each key goes to the element that has the focus by then. From the first of three rows, up
  // wraps to index 2, down wraps back to 0, and down again reaches 1.
  const reached = ['ArrowUp', 'ArrowDown', 'ArrowDown'].map((key) => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    return rows().indexOf(document.activeElement as HTMLElement);
  });
  expect(reached).toEqual([2, 0, 1]);
});
