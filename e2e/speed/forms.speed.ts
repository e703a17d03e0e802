import type { FormComponent } from '../../server/fieldwork/records.ts';
import { signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, phoneClock, record } from './benchmark.ts';

/** Fields of the kinds that forms mostly have; every fifth has a condition, and every fifth a calculated value. */
const fields = Array.from({ length: 50 }, (_, index): FormComponent => {
  const values = [1, 2, 3, 4, 5].map((value) => ({ label: `Choice ${value}`, value: `${value}` }));
  const kinds = [
    { type: 'textfield', customConditional: `show = data.field3 !== "${index}"` },
    { type: 'select', data: { values } },
    { type: 'number', calculateValue: `value = ${index} + (data.field1 || 0)` },
    { type: 'radio', values },
    { type: 'datetime', format: 'yyyy-MM-dd', enableTime: false },
  ];
  const kind = kinds[index % kinds.length]!;
  return { key: `field${index}`, label: `Question ${index}`, input: true, ...kind };
});

test('a stored form of 50 fields', async ({ page }) => {
  await page.route(/\/forms\/form\/\w+$/, (route) =>
    route.fulfill({
      headers: { 'access-control-allow-origin': '*' },
      json: { _id: 'x', title: 'Long', display: 'form', components: fields },
    }),
  );
  await signIn(page, 'diego.ramos');
  await page.goto('/forms');
  await otherScreensLoaded(page);
  const row = page.getByText('Equipment handover');
  await row.waitFor();
  const busy = await phoneClock(page);
  const start = await busy();
  // The page itself watches for the last value: a search for the field by the test would count as the form's own time.
  await row.evaluate(async (row: HTMLElement) => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    const field = () => document.querySelector<HTMLInputElement>('[name="data[field42]"]');
    row.click();
    while (field()?.value !== '42') await nextFrame();
    await nextFrame(); // the one before has drawn it
  });
  const end = await busy();
  record('A stored form of 50 fields, ready', end - start, { atMost: 1000, unit: 'ms' });
});
