/*
 * Checks what stays in the editor once the sent text has arrived: the rest keeps its markup, and a
 * changed beginning keeps everything.
 */
import { typedSince } from './typed-since';

it.each([
  ['Yes', 'Yes', ''],
  ['Yes. Go on', 'Yes', '. Go on'],
  ['Yes go on', 'Yes&nbsp;', 'go on'],
  ['Yes<br>go on', 'Yes', 'go on'],
  ['a <strong>big oak</strong>', 'a <strong>big</strong>', '<strong>oak</strong>'],
  ['a<br>b<br>a', 'a<br>b', 'a'],
  ['Yess, go on', 'Yes.', 'Yess, go on'],
  ['Go', 'Go on', 'Go'],
])('of %j, after %j has arrived, %j stays', (box, sent, rest) => {
  expect(typedSince(box, sent)).toBe(rest);
});
