/*
 * Checks which menu entries and remarks a line gets from its fields, and how a bundle's change of
 * state reaches its lines. The first test opens the real menu and reads it back from the config
 * service; the second calls `setLineState` directly.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
import type { ServiceModel } from '../../company/models/service.model';
import { signedIn, startApp } from '../../signin/session.testing';
import { LineMenuService } from './line-menu.service';
import { remarksOn, setLineState } from './line-states';

const states = 'optMandatory optSelected optUnselected';

// Menu names are expected in the order in which they appear. The `parentIndex` of 0 matters: it is
// falsy, yet means a line of the first bundle.
it.each<[string, Partial<ServiceModel>, menu: string, remarks: string]>([
  ['a new service', {}, `${states} edit copy noTax delete`, 'e.mandatory'],
  [
    'an option without tax',
    { isOptional: true, optionalType: 'unselected', nonTaxable: true },
    `${states} edit copy withTax delete`,
    'e.nonTaxable e.optional',
  ],
  [
    'a crew’s bundle',
    { type: 'bundle', isOptional: true, is_additional_work: true },
    `${states} copy showInPDF delete`,
    'e.hideInPDF e.optionalSelected c.additional',
  ],
  ['a line of a bundle', { parentIndex: 0 }, 'edit copy noTax delete', 'e.taxable'],
  ['an invoiced line', { invoiceId: 4 }, 'edit copy', 'e.mandatory'],
  ['a saved line in closed books', { _id: 7 }, 'edit copy', 'e.mandatory'],
  [
    'a saved bundle in closed books',
    { _id: 7, type: 'bundle', isViewInPdf: true },
    'copy hideInPDF',
    'e.showInPDF e.mandatory',
  ],
])('%s has its menu and its remarks', (_, fields, menu, remarks) => {
  startApp(signedIn());
  const line = { type: 'service', ...fields } as ServiceModel;
  // Closed books apply to every row, but settle only lines with an `_id`; the invoiced line is
  // settled by its invoice.
  const saved = { areLocked: false, showPrice: true, isFinancialLocked: true };
  TestBed.inject(LineMenuService).open(line, saved);
  const shown = TestBed.inject(ConfigService)
    .menu()
    .filter(({ hidden }) => !hidden);
  expect(shown.map(({ name }) => name).join(' ')).toBe(menu);
  expect(remarksOn(line).join(' ')).toBe(remarks);
});

it('opens the lines of a declined bundle with it, but not one that was declined alone', () => {
  // Ids start at 1, because `setLineState` takes a line without a truthy `_id` as unsaved.
  const bundle = (...states: number[]) =>
    ({
      statusId: 1,
      items: states.map((statusId, _id) => ({ _id: _id + 1, statusId })),
    }) as ServiceModel;
  const declined = bundle(1, 1);
  // This line has no `_id`, so its status of 0 doesn't stop the two saved ones from being opened.
  declined.items!.push({ statusId: 0 } as ServiceModel); // added in the editor
  setLineState(declined, 'optMandatory');
  // One saved line isn't declined here, so the other was declined by itself and keeps its 1.
  const open = bundle(0, 1);
  setLineState(open, 'optSelected');
  const statesOf = ({ statusId, items = [] }: ServiceModel) => [
    statusId,
    ...items.map((it) => it.statusId),
  ];
  expect([declined, open].map(statesOf)).toEqual([
    [0, 0, 0, 0],
    [0, 0, 1],
  ]);
});
