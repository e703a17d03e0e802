/*
 * Reads one set of answers with the words of the definition they were filled in with, against
 * three current definitions: none, a smaller one and the same one.
 */
import type { FormComponent } from '../../../../server/fieldwork/records';
import { earlierAnswers, wordsOf } from './earlier-answers';

const field = (type: string, key: string, label: string, more = {}): FormComponent => ({
  ...{ type, key, label, input: true },
  ...more,
});
const values = [
  { label: 'Left leg', value: 'leg' },
  { label: 'Arm', value: 'arm' },
];
const name = field('textfield', 'name', 'Name');
/**
 * The button gets no entry in the words, so its answer `submit: true` is never listed.
 */
const then = [
  {
    ...{ type: 'columns', key: 'columns', input: false },
    columns: [
      { components: [name] },
      { components: [field('select', 'where', 'Where', { data: { values } })] },
    ],
  },
  field('selectboxes', 'hurt', 'Hurt', { values }),
  field('datagrid', 'crew', 'Crew', {
    components: [name, field('signature', 'sign', 'Signature')],
  }),
  field('button', 'submit', 'Submit'),
];
const sign = 'data:image/png;base64,AA';
const answers = {
  ...{ name: 'Ann', where: 'arm', hurt: { leg: true, arm: false }, submit: true },
  crew: [{ name: 'Bo', sign }],
};

// Fields are matched by key alone, so keeping `name` drops both Ann and Bo, who is in a row of the
// crew.
it.each([
  ['is gone', undefined, ['Name: Ann', 'Where: Arm', 'Hurt: Left leg', 'Name: Bo', 'Signature: 1']],
  ['asks less', { components: [name] }, ['Where: Arm', 'Hurt: Left leg', 'Signature: 1']],
  ['is the same', { components: then }, []],
])('the answers of a form that %s can be read', (_, now, read) => {
  const found = earlierAnswers(answers, wordsOf({ components: then }), now);
  // An answer with pictures has an empty text, so their number is compared: one signature gives
  // "Signature: 1".
  expect(found.map(({ label, text, pictures }) => `${label}: ${text || pictures.length}`)).toEqual(
    read,
  );
});
