/*
 * Tests choosing from the catalogue with the field and its dialog working together, and the dialog
 * alone as an estimate opens it. The catalogue's requests are answered by hand once the dialog is
 * open, so `app` must be started before a test shows anything. The expected lists of reports check
 * the order and number of the changes as well as the final choice.
 */
import type { DialogOptions } from '../../../core/modal/dialog-options';
import {
  button,
  endDialogs,
  openDialogs,
  press,
  showControl,
  showDialog,
  startDialogs,
  ticked,
} from '../select/dialogs.testing';
import { lines, open, searchFor, shown, tap } from '../select/select.testing';
import type { CatalogueType } from './catalogue-choice';
import { SelectServiceComponent } from './select-service.component';

const item = (service_id: number, service_name: string, more = {}) => ({
  service_id,
  service_name,
  ...more,
});
const [thinning, raising, felling] = [item(1, 'Thinning'), item(2, 'Raising'), item(3, 'Felling')];
/**
 * Topping shares its category with an active item, while Digging is alone in its own, so Stumps
 * disappears completely while disabled items are hidden.
 */
const [topping, digging] = [
  item(4, 'Topping', { _disabled: 1 }),
  item(5, 'Digging', { _disabled: 1 }),
];
const set = item(6, 'Storm set', { is_bundle: '1' });
const items = { services: [thinning, raising, felling], bundles: [set] };
const trees = {
  categoriesWithServices: [
    { text: 'Pruning', children: [thinning, { text: 'Crown', children: [raising, topping] }] },
    { text: 'Removal', children: [felling] },
    { text: 'Stumps', children: [digging] },
  ],
  bundles: [set],
};

let app: Awaited<ReturnType<typeof startDialogs>>;

/** Answers the requests for the catalogue, after the dialog was opened. */
async function catalogueComes(): Promise<void> {
  expect(document.querySelector('.select-lines .loading')).not.toBeNull();
  // The answers follow the order of the dialog's requests: it waits for the items before it asks
  // for the categories.
  await app.answer('/estimates/items', { status: true, data: items });
  await app.answer('/estimates/allCategoriesWithItems', { status: true, data: trees });
}

async function show(selected: unknown[] = []) {
  const reports: number[][] = [];
  // The given list is frozen, so code that changed it in place would throw.
  const field = await showControl(SelectServiceComponent, {
    type: 'all',
    showDisableServicesToggle: true,
    selected: Object.freeze(selected),
  });
  field.selectedChange.subscribe((ids) => reports.push(ids));
  await open();
  await catalogueComes();
  return { field, reports };
}

beforeEach(async () => void (app = await startDialogs()));
afterEach(endDialogs);

it('adds and removes whole categories, whose marks follow the choice', async () => {
  const { reports } = await show();
  expect(lines()).toEqual([
    'Pruning',
    'Thinning',
    'Crown',
    'Raising',
    'Removal',
    'Felling',
    'c.bundles',
    'Storm set',
  ]);
  // The bundles category can't be chosen as a whole, so this tap reports nothing and the first
  // report below comes from Pruning.
  await tap('c.bundles');
  await tap('Pruning');
  expect(ticked()).toEqual(['Pruning', 'Thinning', 'Crown', 'Raising']);
  // Removing Crown takes out 2 and leaves 1, so Pruning loses its mark as well.
  await tap('Crown');
  expect(ticked()).toEqual(['Thinning']);
  await press('c.none');
  expect(reports).toEqual([[1, 2], [1], []]);
});

it('searches from the first letter, and "all" adds what is found', async () => {
  // `serviceId` takes precedence over `_id`, so the choice starts as 3, not 900.
  const { reports } = await show([{ serviceId: 3, _id: 900 }]);
  await searchFor('T');
  // Topping contains the letter too, but is disabled and therefore not offered.
  expect(lines()).toEqual(['Thinning', 'Storm set']);
  await press('c.all');
  expect([reports, shown()]).toEqual([[[3, 1, 6]], ['c.selected 3']]);
});

it('keeps a whole category whole when disabled items are shown, and drops them when they are hidden', async () => {
  // Raising is the only active item in Crown, so Crown counts as whole and showing disabled items
  // adds Topping (4). Pruning isn't whole without Thinning, so 1 isn't added.
  const { reports } = await show([2]);
  await press('c.showDisabled');
  await tap('Digging');
  await press('c.hideDisabled');
  expect(reports).toEqual([[2, 4], [2, 4, 5], [2]]);
});

it('shows a chosen item that is disabled or unknown, and keeps it', async () => {
  // The disabled 5 makes the dialog show disabled items from the start; 99 is in no category and
  // gets a placeholder line.
  const { field, reports } = await show([5, 99, 1]);
  const records = vi.fn();
  field.object_selectedChange.subscribe(records);
  await press('c.selected 3');
  expect(ticked()).toEqual(['Digging', '#99', 'Thinning']);
  await tap('Thinning');
  expect(reports).toEqual([[5, 99]]);
  expect(records).toHaveBeenCalledWith([expect.objectContaining({ name: 'Digging' }), undefined]);
});

describe('for an estimate', () => {
  async function showFor(type: CatalogueType, selected: number[] = []) {
    const added: unknown[] = [];
    const addService = (service: { name: string }, opensEditor?: boolean) => {
      added.push([service.name, opensEditor]);
      // Changing the received item reveals whether the catalogue's own item was handed over
      // instead of a copy.
      service.name = 'Changed by the editor';
    };
    const options: DialogOptions = {
      component: 'servicesSelect',
      estimateSelector: true,
      type,
      selected,
      addService,
    };
    await showDialog({ ...options });
    await catalogueComes();
    // Opening again needs no answers, because the catalogue is loaded by then.
    return { added, again: () => showDialog(options) };
  }

  it('a tap hands over a copy of the item and closes', async () => {
    const { added, again } = await showFor('bundles');
    expect(button('c.apply')).toBeUndefined();
    await tap('Storm set');
    expect([added, openDialogs()]).toEqual([[['Storm set', undefined]], 0]);
    await again();
    // The old name shows that the change made in `addService` didn't reach the catalogue.
    expect(lines()).toEqual(['Storm set']);
  });

  it('"Apply" hands over all that is chosen and known', async () => {
    const { added } = await showFor('services', [5, 99]);
    // A category only changes the choice, even in an estimate, so the dialog stays open for
    // "Apply".
    await tap('Removal');
    await press('c.apply');
    // 99 has no item to hand over and is skipped; the others come in the order of choice.
    expect([added, openDialogs()]).toEqual([
      [
        ['Digging', false],
        ['Felling', false],
      ],
      0,
    ]);
  });
});
