/*
 * Checks the reading of the card page's messages, with one row for each message and its result.
 */
import { readCardFormMessage } from './card-form-message';

// `cancel` wins over a height in the same message. In a field's list the 7 is dropped, as it isn't
// text.
it.each([
  [
    { pay: true, height: 600, width: 300 },
    { type: 'size', height: 600 },
  ],
  [
    { pay: true, height: '12px' },
    { type: 'size', height: undefined },
  ],
  [{ pay: true, success: true }, { type: 'saved' }],
  [{ pay: true, cancel: true, height: 5 }, { type: 'cancelled' }],
  [{ success: true }, undefined],
  ['success', undefined],
  [{ error: 'Declined' }, { type: 'errors', texts: ['Declined'] }],
  [{}, { type: 'errors', texts: [] }],
  [
    { error: { number: ['Too short', 'Not a number', 7], name: [], code: 'Missing' } },
    { type: 'errors', texts: ['Too short Not a number', 'Missing'] },
  ],
])('reads %j', (data, message) => expect(readCardFormMessage(data)).toEqual(message));
