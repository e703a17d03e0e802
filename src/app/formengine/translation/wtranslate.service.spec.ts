/*
 * Checks the translation of single keys and of whole forms against a small English table, which is
 * stored before each test. A test that needs another language or list sets it before it injects
 * the service, as the service is expected to start from them.
 */
import { TestBed } from '@angular/core/testing';
import { environment } from '../../core/environment';
import { StoreService } from '../../core/store.service';
import { WFormService } from '../wform.service';
import { reactiveSetting } from '../reactive';
import { allLanguages } from './all-languages';
import { WTranslateService } from './wtranslate.service';

const english = { 'Form_lead.Lead': 'Prospect', 'Form_lead.City': 'Town', 'Form_lead.Label': 'X' };

beforeEach(() => {
  localStorage.clear();
  TestBed.inject(StoreService).setJson('translates', { en: { ...english, 'a.b': '', plain: 'X' } });
});
// The environment object is shared by the tests and isn't reset with the `TestBed`.
afterEach(() => Reflect.deleteProperty(environment, 'languages'));

// A key without a usable text reads as its part after the first dot, so the empty text of `a.b`
// gives `b`. A key without a dot reads as itself, even though `plain` has a stored text.
it.each([
  [null, ''],
  ['plain', 'plain'],
  ['a.b', 'b'],
  ['Form_lead.Lead', 'Prospect'],
  ['Form_lead.c.notSelected', 'c.notSelected'],
])('%s reads "%s"', (key, text) => {
  expect(TestBed.inject(WTranslateService).translate(key)).toBe(text);
});

it('starts in the stored language, and goes round those of the build', async () => {
  const languages = allLanguages.filter(({ code }) => ['en', 'fr'].includes(code));
  Object.assign(environment, { languages });
  const store = TestBed.inject(StoreService);
  store.set('language', 'fr');
  const service = TestBed.inject(WTranslateService);
  expect(service.language()).toEqual({ code: 'fr', name: 'French', origin: 'Français' });
  expect(service.translate('Form_lead.Lead')).toBe('Lead');
  service.next_language();
  expect(service.translate('Form_lead.Lead')).toBe('Prospect');
  expect(await store.getAsync('language')).toBe('en');
});

it('a form with a title is translated at its top level, and one without is not', async () => {
  // Each call makes new objects, as a form's fields are translated in place.
  const field = () => ({
    fields: [{ name: 'Label', value: 'City' }, reactiveSetting('Placeholder', () => 'City')],
  });
  const [top, nested, untitled] = [field(), field(), field()];
  const forms = TestBed.inject(WFormService);
  forms.getForm('lead', { components: [untitled] });
  const form = forms.getForm('lead', {
    title: 'Lead',
    components: [top, { components: [nested] }],
  });
  // The title may change only after `getForm` has returned.
  await vi.waitUntil(() => form.title === 'Prospect');
  expect(top.fields[0]).toEqual({ name: 'Label', value: 'Town' });
  // `City` has a translation, so an unchanged value shows that the field was left alone.
  expect([nested.fields[0].value, untitled.fields[0].value]).toEqual(['City', 'City']);
});
