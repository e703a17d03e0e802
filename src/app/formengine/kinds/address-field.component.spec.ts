/*
 * Takes one required address field through its life in a real form: filled from `set`, replaced
 * from outside during an office task, then cleared by the user. The test holds on to `values`, the
 * form's own submission, and compares it with what the inputs show and what `onChange` receives.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { startApp } from '../../signin/session.testing';
import { FormComponent } from '../form.component';
import type { Submission } from '../form.model';
import { WFormService } from '../wform.service';

it('a required address counts until it is cleared, and only the clearing is a change', async () => {
  startApp();
  const [onChange, officeTask] = [vi.fn(), new Subject<boolean>()];
  const values: Submission = {};
  const form = TestBed.inject(WFormService).getForm('site', {
    components: [
      {
        name: 'Address',
        key: 'site',
        required: true,
        set: '1 Elm, Ayr',
        fields: [
          { name: 'onChange', value: onChange },
          { name: 'officeTask', value: officeTask },
        ],
      },
    ],
  });
  await TestBed.inject(WFormService).loadKinds(form.components);
  const fixture = TestBed.createComponent(FormComponent);
  fixture.componentRef.setInput('config', form);
  fixture.componentRef.setInput('submition', values);
  const find = (id: string) => document.getElementById(id) as HTMLInputElement;
  await fixture.whenStable();
  expect(find('googlePlaceInput').value).toBe('1 Elm, Ayr');
  // `set` was written into the submission when the field started, and it has a street.
  expect(form.valid?.()).toBe(true);

  officeTask.next(true);
  values['site'] = { fullAddress: 'The office', address: '12 Millrace Road' };
  await fixture.whenStable();
  expect(find('googlePlaceInput').value).toBe('The office');
  expect(find('addressBoxExpand').disabled).toBe(true);
  // Neither `set`, nor the office task, nor the outside write counts as the user's change.
  expect(onChange).not.toHaveBeenCalled();

  find('googlePlaceInputClear').click();
  // Clearing leaves a record in the submission, so validity has to come from its blank street.
  expect(onChange).toHaveBeenCalledExactlyOnceWith(values['site']);
  expect(form.valid?.()).toBe(false);
});
