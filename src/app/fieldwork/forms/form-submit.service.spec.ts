/*
 * Checks the order of the last steps in `noteSent`: a job's form counts as filled only once the
 * job's change has gone through.
 */
import { TestBed } from '@angular/core/testing';
import type { AgendaEntry, FormDescriptor } from '../../../../server/fieldwork/records';
import { JobDocumentsStore } from '../../offline/cache/document-stores';
import { signedIn, startApp, tokenOf } from '../../signin/session.testing';
import { EventsService } from '../events.service';
import { FormSubmitService } from './form-submit.service';
import { FormsService } from './forms.service';

afterEach(() => vi.restoreAllMocks());

it('opens the form of a job again if the app ends before the job has begun', async () => {
  startApp(signedIn(tokenOf(), { id: 7 }));
  const form = { form_id: 'f1', used_as: 'safety', entity: 'event' } as FormDescriptor;
  const forms = TestBed.inject(FormsService);
  forms.setEventForms([form]);
  await TestBed.inject(JobDocumentsStore).mutate({ id: 1, event_state: 0 } as AgendaEntry);
  // A promise that never settles holds `noteSent` at the job's change, as if the app had ended
  // there. This is why the call below isn't awaited.
  const never = new Promise<void>(() => undefined);
  const begin = vi.spyOn(TestBed.inject(EventsService), 'change').mockReturnValue(never);
  const visit = { formId: '', jobForm: 'safety', jobId: 1, submissionId: '' } as const;
  void TestBed.inject(FormSubmitService).noteSent(form, visit);
  // Without this wait, the check below could pass before `noteSent` has even reached the job.
  await expect.poll(() => begin.mock.calls.length).toBe(1);
  expect(await forms.isFilled(1, 'safety')).toBe(false);
});
