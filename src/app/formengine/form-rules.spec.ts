/*
 * Checks the form rules on plain objects, without drawing anything: when a field counts as
 * missing, which component a key finds, when Enter may submit and what enters the stored copy.
 * Most cases vary the one required field `name`, or a button.
 */
import type { FormComponentSpec, FormConfig } from './form.model';
import { canSubmit, findComponent, isInvalid, storedValues } from './form-rules';

const name: FormComponentSpec = { name: 'Text', key: 'name', required: true };

describe('isInvalid', () => {
  // A value is judged by its truthiness, so the number 0 is missing while "0" and an empty list
  // are not. A rule of the component's own replaces that check: 'Ann' can be refused and ''
  // allowed.
  it.each<[string, FormComponentSpec, unknown, boolean]>([
    ['empty', name, '', true],
    ['the number 0', name, 0, true],
    ['the text "0"', name, '0', false],
    ['an empty list', name, [], false],
    ['not required', { ...name, required: false }, '', false],
    ['without a key', { ...name, key: undefined }, '', false],
    ['refused by its own rule', { ...name, valid: () => false }, 'Ann', true],
    ['allowed by its own rule', { ...name, valid: () => true }, '', false],
    ['in a group', { components: [{ components: [name] }] }, '', true],
    ['hidden', { ...name, hidden: true }, '', false],
    ['in a hidden group', { hidden: () => true, components: [name] }, '', false],
    ['in a group that only could be hidden', { hidden: () => false, components: [name] }, '', true],
  ])('%s', (_, component, value, expected) => {
    expect(isInvalid(component, { name: value })).toBe(expected);
  });
});

it('a component is found by its key, those of a list before those inside them', () => {
  const nested = { key: 'name' };
  // The nested component stands first and has the same key, but the one on the outer level wins.
  expect(findComponent([{ components: [nested] }, name], 'name')).toBe(name);
  expect(findComponent([{}, { components: [{ components: [nested] }] }], 'name')).toBe(nested);
  expect(findComponent([name], 'phone')).toBeNull();
});

describe('canSubmit: Enter does what a button would do', () => {
  const button: FormComponentSpec = { name: 'Button' };
  // A button with `onClick` doesn't submit. Next to a disabled button it therefore can't make
  // Enter work.
  const other = { name: 'Button', fields: [{ name: 'onClick', value: () => undefined }] };
  // A default button ignores `submitDisabled`, though not its own `disabled`.
  const first = { name: 'Button', fields: [{ name: 'defaultButton', value: true }] };
  // A hidden button doesn't count at all. With none left, `submitDisabled` alone decides, which is
  // why "disabled and hidden" allows the submit.
  it.each<[string, FormConfig, boolean]>([
    ['enabled', { components: [name, { components: [button] }] }, true],
    ['disabled', { components: [{ ...button, disabled: () => true }, other] }, false],
    ['disabled and hidden', { components: [{ ...button, disabled: true, hidden: true }] }, true],
    ['while files upload', { components: [button], submitDisabled: () => true }, false],
    ['a default button while files upload', { components: [first], submitDisabled: true }, true],
    ['no button, while files upload', { components: [name], submitDisabled: true }, false],
  ])('%s', (_, config, expected) => expect(canSubmit(config)).toBe(expected));
});

it('what must not be stored stays out of the copy, wherever it stands', () => {
  // `password` sits inside a group and `code` at the top, and both have to go. `since` disappears
  // because JSON has no undefined.
  const secret = { key: 'password', store: false };
  const values = { name: 'Ann', password: 'secret', code: '123456', since: undefined };
  expect(
    storedValues([name, { components: [secret] }, { key: 'code', store: false }], values),
  ).toBe('{"name":"Ann"}');
});
