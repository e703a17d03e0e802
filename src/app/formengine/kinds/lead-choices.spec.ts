/*
 * Tests how a list given by the setting `selected` and a list already in the submission work
 * together, for the catalogue and the tags. A helper draws a form with a single required field and
 * returns the signal behind the setting, so that a test can change it later.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { endDialogs, press, showControl, startDialogs } from '../controls/select/dialogs.testing';
import { pass, shown } from '../controls/select/select.testing';
import { FormComponent } from '../form.component';
import type { Submission } from '../form.model';
import { WFormService } from '../wform.service';
import { reactiveSetting } from '../reactive';

async function show(name: string, given: unknown[] | undefined, submition: Submission) {
  await startDialogs();
  const selected = signal(given);
  const forms = TestBed.inject(WFormService);
  const config = forms.getForm('form', {
    record: null,
    components: [
      { name, key: 'key', required: true, fields: [reactiveSetting('selected', selected)] },
    ],
  });
  // Kinds are imported on demand, so the class is awaited before the form is drawn.
  await forms.loadKinds(config.components);
  await import('../kept-input.effect');
  await showControl(FormComponent, { config, submition });
  await pass();
  return { config, selected };
}

afterEach(endDialogs);

// Given objects are reduced to their ids. An empty stored list counts as not filled and gives way
// to the setting, while a stored 8 and 9 win over a given 4.
it.each([
  [[{ serviceId: 4 }, { serviceId: 5 }], undefined, [4, 5]],
  [[4], [], [4]],
  [[4], [8, 9], [8, 9]],
])('given %j over a submission with %j, it holds and shows %j', async (given, key, held) => {
  const submition = { key };
  await show('LeadProducts', given, submition);
  expect([submition.key, shown()]).toEqual([held, [`c.selected ${held.length}`]]);
});

it('takes tags that the screen gives later; once they are cleared, a required field is not filled', async () => {
  const submition: Submission = {};
  const { config, selected } = await show('Tags', undefined, submition);
  selected.set([{ id: 1, name: 'Storm' }]);
  await pass();
  expect([shown(), config.valid?.()]).toEqual([['Storm'], true]);
  await press('c.clear');
  // The setting itself hasn't changed, so the cleared tag isn't written back.
  expect([submition['key'], config.valid?.()]).toEqual([[], false]);
});
