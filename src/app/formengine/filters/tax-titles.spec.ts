/*
 * Checks that a title is split at its last bracket into name and number, and that any other text
 * gives null.
 */
import { getTaxNameValueFromTitle } from './tax-titles';

it.each([
  ['GST (5%)', 'GST', 5],
  ['QST(9.975%)', 'QST', 9.975],
  ['Sales (county) (8.250%)', 'Sales (county)', 8.25],
  ['No tax (0%)', 'No tax', 0],
  ['GST (5%) old', undefined, undefined],
  ['GST (5)', undefined, undefined],
])('reads the title "%s"', (title, name, value) => {
  expect(getTaxNameValueFromTitle(title)).toEqual(name ? { name, value, title } : null);
});
