/*
 * Checks the rules that tie a job to the location, when a report counts as complete, and what its
 * body contains. The cases start from `written`, a complete form with a typed place, and change
 * just the fields they are about.
 */
import type { IncidentJob } from '../../../../server/fieldwork/records';
import { readAddress } from '../../formengine/controls/address/address-rules';
import {
  chooseFirstJob,
  chooseJob,
  type IncidentForm,
  incidentReport,
  isIncidentComplete,
  startIncident,
  usableJobs,
} from './incident';

const job: IncidentJob = {
  ...{
    id: 1766750000001,
    workorder_no: '20029-W',
    lead_address: '61 Elm Street',
    lead_city: 'Ayr',
  },
};
/**
 * An address object marks a place as typed, whereas a plain string stands for the address of a
 * job.
 */
const typed = readAddress({ address: '5 Oak Lane', city: 'Ayr', state: 'ON', latitude: 43 });

/**
 * `more` is spread last, so it can override any value, including the typed location.
 */
const written = (more: Partial<IncidentForm> = {}): IncidentForm => ({
  ...startIncident('2026-03-05', '09:07'),
  ...{ injury: 'A cut', sign: 'data:image/png;base64,AA', location: typed },
  ...more,
});

it('only jobs that can be told apart are offered', () => {
  const nameless = { ...job, workorder_no: '' };
  expect(usableJobs([nameless, job, { ...job, lead_address: '' }])).toEqual([job]);
});

it('a job gives its address, and takes it along; a typed place stays', () => {
  const form = written({ location: null });
  chooseJob(form, job);
  expect([form.job_id, form.location]).toEqual([job.id, '61 Elm Street']);
  // Without a job, a string location is cleared along with the id, since it belonged to that job.
  chooseJob(form);
  expect([form.job_id, form.location]).toEqual([null, null]);
  chooseFirstJob(form, [job]);
  expect(form.job_id).toBe(job.id);
  // The chosen id isn't 5, so the lookup finds nothing and both values are cleared. Job 5 isn't
  // silently put in its place.
  chooseFirstJob(form, [{ ...job, id: 5 }]);
  expect([form.job_id, form.location]).toEqual([null, null]);
  form.location = typed;
  // The typed object survives, because only strings are cleared. It then keeps `chooseFirstJob`
  // from selecting a job, although the incident was on site.
  chooseJob(form);
  chooseFirstJob(form, [job]);
  expect([form.job_id, form.location]).toEqual([null, typed]);
});

it.each<[Partial<IncidentForm>, boolean]>([
  [{}, true],
  [{ location: '61 Elm Street' }, true],
  [{ location: readAddress() }, false],
  [{ location: null }, false],
  [{ injury: ' ' }, false],
  [{ sign: '' }, false],
  [{ time: '' }, false],
])('a report with %j can be sent: %s', (more, isComplete) => {
  expect(isIncidentComplete(written(more))).toBe(isComplete);
});

it('a typed place is sent in parts, the address of a job alone', () => {
  const elsewhere = incidentReport(written({ on_site: 'No' }));
  expect(elsewhere).toMatchObject({
    ...{ date: '2026-03-05', time: '09:07', type: 'Near Miss', recurring: 'Yes' },
    ...{ location: typed.fullAddress, address: '5 Oak Lane', city: 'Ayr', state: 'ON' },
  });
  const ofJob = incidentReport(written({ job_id: job.id, location: job.lead_address }));
  expect(ofJob).toMatchObject({ job_id: job.id, location: '61 Elm Street' });
  // A null `job_id` is left out of the body rather than sent as null, and photos travel
  // separately. A string location returns early, before any address parts are added.
  for (const name of ['job_id', 'uploads']) expect(elsewhere).not.toHaveProperty(name);
  for (const name of ['address', 'lat', 'uploads']) expect(ofJob).not.toHaveProperty(name);
});
