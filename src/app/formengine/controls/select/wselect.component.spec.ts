/*
 * Tests the select as a user meets it: taps and keys go in through the page, and the shown texts
 * and emitted values are compared. `show` creates the component and collects what it emits in
 * arrays that keep growing during the test. The timers are fake, so the wait given to `tap`,
 * `give` or `pass` decides whether a result (200 ms) or a search (500 ms) is still pending.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { ConfigService } from '../../../company/config.service';
import { startApp } from '../../../signin/session.testing';
import { countingTitle } from './select-items';
import { lines, open, pass, searchFor, shown, tap } from './select.testing';
import { WSelectComponent } from './wselect.component';

/**
 * The frozen array throws if the select tries to sort or extend it, but the records inside aren't
 * frozen.
 */
const items = Object.freeze([
  { id: 1, name: 'Oak' },
  { id: 2, name: 'Ash' },
  { id: 3, name: 'Elm' },
]);

async function show(inputs: Record<string, unknown>) {
  const fixture = TestBed.createComponent(WSelectComponent);
  const results: unknown[] = [];
  const searches: string[] = [];
  // Subscribed before the inputs are set, so that a value emitted during the first rendering is
  // recorded too.
  fixture.componentInstance.modelChange.subscribe((result) => results.push(result));
  fixture.componentInstance.search.subscribe((text) => searches.push(text));
  const give = (more: Record<string, unknown>, wait?: number) => {
    for (const [name, value] of Object.entries(more)) fixture.componentRef.setInput(name, value);
    return pass(wait);
  };
  await give({ items, ...inputs });
  return { fixture, give, results, searches };
}

function press(key: string): Promise<void> {
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  return pass();
}

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  startApp();
});
// Resetting destroys the component, which clears its pending timers, so the fake timers must still
// be in place.
afterEach(() => {
  TestBed.resetTestingModule();
  vi.useRealTimers();
});

// In [3, 99, 1] the unknown 99 is dropped, while 9 alone leaves nothing and gives the empty title.
// A record that isn't in the list is shown from itself, and `selected` wins over a differing
// `set`.
it.each([
  [{ set: 2 }, 'Ash'],
  [{ set: '2' }, 'Ash'],
  [{ set: [3, 1] }, 'Elm'],
  [{ set: 9 }, 'c.notSelected'],
  [{ set: 0, items: [{ id: 0, name: 'Zero' }] }, 'Zero'],
  [{ set: { id: 9, name: 'Yew' } }, 'Yew'],
  [{ set: 1, selected: items[1] }, 'Ash'],
  [{ set: [3, 99, 1], multiple: true }, 'Elm, Oak'],
  [{ set: [1, 1], multiple: true, placeholderName: 'tree' }, '1 tree is selected'],
  [{ set: 'b', items: ['a', 'b'], name: 'title' }, 'b'],
  [{ set: '3', items: { groups: [{ title: 'All', items }] }, grouped: true }, 'Elm'],
  [{ set: 1, forceName: 'Mine' }, 'Mine'],
])('given %j it shows "%s" and reports nothing', async (inputs, title) => {
  const { results } = await show(inputs);
  // Longer than both delays, so a late report would be caught.
  await pass(1000);
  expect([shown(), results]).toEqual([[title], []]);
});

it('counts in English by the noun, and follows the language', async () => {
  expect([countingTitle(3, 'service'), countingTitle(2, 'class')]).toEqual([
    '3 services are selected',
    '2 classes are selected',
  ]);
  const { give } = await show({ multiple: true, placeholderName: 'tree' });
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('fr', { c: { notSelected: 'Aucun', selected: 'Choisis :' } });
  translate.use('fr');
  await pass();
  expect(shown()).toEqual(['Aucun']);
  await give({ set: [1, 2] });
  expect(shown()).toEqual(['Choisis : 2']);
});

it.each([
  [{}, 'Ash', 2],
  [{ returnType: 'object' }, 'Ash', items[1]],
  [{ items: Object.freeze(['a', 'b']) }, 'b', 'b'],
  [{ allowNotSelected: true, set: 1 }, 'c.notSelected', null],
  [
    { items: [{ id: 1, name: 'ann de vries', type: 'user' }], returnType: 'object' },
    'ann',
    { id: 1, name: 'ann de vries', type: 'user', initials: 'AD' },
  ],
])('with %j a tap on "%s" closes and reports at once', async (inputs, row, result) => {
  const { results } = await show(inputs);
  await open();
  // No time needs to pass: without `multiple`, a choice closes the popup and is emitted without
  // the delay.
  await tap(row, 0);
  expect([results, lines()]).toEqual([[result], []]);
});

it('several taps give one result, and one that is written back late undoes no tap', async () => {
  const { give, results } = await show({ multiple: true });
  await open();
  await tap('Elm');
  // The second tap restarts the delay, and these 200 ms just complete it, giving one result for
  // both.
  await tap('Oak', 200);
  expect(results).toEqual([[3, 1]]);
  await tap('Ash');
  // This echo of [3, 1] arrives when Ash is already chosen. It equals the last reported keys, so
  // the select keeps [3, 1, 2].
  await give({ set: results[0] });
  await tap('#closeSelectBtn', 0);
  await give({ set: results[1] }, 1000);
  expect(results).toEqual([
    [3, 1],
    [3, 1, 2],
  ]);
  // A differing value makes the select forget what it reported, so the [3, 1, 2] that follows is
  // accepted as a new choice.
  await give({ set: [2] });
  await give({ set: [3, 1, 2] });
  expect(shown()).toEqual(['Elm, Oak, Ash']);
});

it('a select that goes takes its popup along, and reports the last tap', async () => {
  const { fixture, results } = await show({ multiple: true, set: [3], returnType: 'object' });
  await open();
  await tap('Oak');
  // Only 20 ms have passed since the tap, so closing emits the pending result. Records come in the
  // order of the list: chosen as 3, 1, reported as Oak, Elm.
  fixture.destroy();
  expect([results, lines()]).toEqual([[[items[0], items[2]]], []]);
});

it('"all" and a tap leave out what can\'t be chosen; "clear" clears several', async () => {
  const inputs = { multiple: true, allowNotSelected: true, clearable: true, disabledItems: ['2'] };
  const { results } = await show(inputs);
  await open();
  await tap('Ash', 200);
  // "Not selected" has an empty key, which is skipped like the disabled Ash, leaving [1, 3].
  await tap('#selectSelectAll');
  await tap('#closeSelectBtn');
  await tap('#clearSelected');
  expect([results, shown(), lines()]).toEqual([[[1, 3], []], ['c.notSelected'], []]);
});

it('"Not selected" is no choice that a filter could clear', async () => {
  await show({ allowNotSelected: true, filtersClearBtn: true, set: '' });
  expect(document.querySelector('[id^=clear]')).toHaveProperty('disabled', true);
});

it('a choice keeps its name through a search, but not when its record leaves the list', async () => {
  const contacts = [{ _id: 1, name: 'Ann' }];
  const inputs = { items: contacts, value: '_id', set: 1, returnType: 'object' };
  const { give } = await show({ ...inputs, disableSearchPipe: true });
  // Here the empty list counts as a search result, so the name comes from the remembered items.
  // Once the select filters by itself, the same empty list means that the record was removed.
  await give({ items: [] });
  expect(shown()).toEqual(['Ann']);
  await give({ disableSearchPipe: false });
  expect(shown()).toEqual(['c.notSelected']);
});

it("a screen's own search hears of the text late, at once on Enter, and of its end", async () => {
  const { results, searches } = await show({ searchable: true, disableSearchPipe: true, set: 1 });
  await open();
  await searchFor('e');
  await searchFor('el');
  expect([searches, lines().length]).toEqual([[], 3]);
  await pass(500);
  await searchFor('elm');
  // Emits without waiting for the delay. It chooses nothing, as `isAnswered` is off and the list
  // may still belong to an older text.
  await press('Enter');
  expect([searches, results]).toEqual([['el', 'elm'], []]);
  await tap('Elm');
  // Reopening empties the search. As "elm" was emitted last, the empty text is emitted too, or the
  // screen's list would stay filtered.
  await open();
  await pass(1000);
  expect(searches).toEqual(['el', 'elm', '']);
});

it('a search that is typed fast into the closed field loses no letter', async () => {
  await show({ searchable: true });
  document.querySelector<HTMLElement>('.select-field')!.focus();
  // The test doesn't wait between the keys. The first opens the popup, and the others, even the
  // space, are appended to the search text by the backdrop until the box exists.
  for (const key of 'el m') {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  }
  const box = await vi.waitUntil(() => document.querySelector<HTMLInputElement>('#selectSearch'));
  await pass();
  expect([box.value, document.activeElement]).toEqual(['el m', box]);
});

it('a search looks into closed groups, and Enter takes the name that begins with it', async () => {
  const groups = [
    Object.freeze({ title: 'Open', expanded: true, items: [{ id: 4, name: 'Hazel' }] }),
    Object.freeze({ title: 'Closed', expanded: false, items }),
  ];
  const { results } = await show({ items: { groups }, grouped: true, searchable: true });
  await open();
  expect(lines()).toEqual(['Open', 'Hazel', 'Closed']);
  await tap('Open');
  expect(lines()).toEqual(['Open', 'Closed']);
  await searchFor('oak ');
  expect(lines()).toEqual(['Closed', 'Oak']);
  // Hazel also contains "el" and comes first, but Elm begins with it, so Enter reports 3.
  await searchFor('el');
  await press('Enter');
  expect(results).toEqual([3]);
});

it('"all" takes only what a search has found, and leaves the rest of the choice', async () => {
  const groups = [{ title: 'Closed', expanded: false, items }];
  const inputs = { items: { groups }, grouped: true, searchable: true, multiple: true, set: [3] };
  const { results } = await show(inputs);
  await open();
  await searchFor('oa');
  await tap('#selectSelectAll', 200);
  expect(results).toEqual([[3, 1]]);
});

// Texts of neighbouring elements join without a space: "12-L", then "Mar 15, 2025, 2:30", then the
// address. The first lead mixes the server's field names with the app's.
it.each([
  [
    'lead',
    { lead_no: '12-L', lead_date_created: '2025-03-15 14:30:00', address: '1 Elm', zip: 'M4B 1B3' },
    '12-LMar 15, 2025, 2:301 Elm, M4B\u00a01B3',
  ],
  ['lead', { no: '13-L' }, '13-L'],
  ['estimate', { no: '12-E', totalDue: 5, lead: { address: '1 Elm' } }, '5.00'],
  ['workorder', { workorder_no: '12-W', lead_address: '1 Elm' }, '12-W1 Elm'],
  [
    'tplAddress',
    { name: 'Ann', address: '1 Elm', contacts: [{ email: 'a@b.c' }] },
    'Ann1 Elma@b.c',
  ],
])('the view "%s" shows %j', async (templateDom, item, text) => {
  await show({ templateDom, items: [item] });
  await open();
  expect(lines()[0]).toContain(text);
});

it('tells that it is loading, that more is coming, and that nothing was found', async () => {
  const status = () => [...document.querySelectorAll('[role=status]')].map((p) => p.textContent);
  const { give } = await show({ loading: true });
  await open();
  expect([status(), lines()]).toEqual([['c.loading'], []]);
  // From here on `loading` is false, so the second status depends on this setting.
  TestBed.inject(ConfigService).selectLoadMore.set(true);
  await give({ loading: false, items: [] });
  expect(status()).toEqual(['c.notFound', 'c.loading']);
});
