import type { IncidentJob } from '../../../../server/fieldwork/records';
import type { MediaFile } from '../../core/media-file';
import { readAddress } from '../../formengine/controls/address/address-rules';
import type { AddressInfo } from '../../maps/address.model';

/** Where the report goes. */
export const INCIDENT = '/safety/incident';

export type Answer = 'Yes' | 'No';

/** What is asked about an incident. */
export interface IncidentForm {
  type: 'Near Miss' | 'Incident';
  on_site: Answer;
  /** A list of one. */
  date: string[];
  time: string;
  job_id: number | null;
  /** A text is the address of the chosen job. */
  location: AddressInfo | string | null;
  injury: string;
  description: string;
  preIdentified_hazard: Answer;
  recurring: Answer;
  uploads: MediaFile[];
  sign: string;
}

export const startIncident = (date: string, time: string): IncidentForm => ({
  type: 'Near Miss',
  on_site: 'Yes',
  date: [date],
  time,
  job_id: null,
  location: null,
  injury: '',
  description: '',
  preIdentified_hazard: 'Yes',
  recurring: 'Yes',
  uploads: [],
  sign: '',
});

/** Those that the user can tell apart. */
export const usableJobs = (jobs: IncidentJob[]): IncidentJob[] =>
  jobs.filter(({ workorder_no, lead_address }) => workorder_no && lead_address);

/** The job gives the place. Without a job the user types it; what a former job gave goes. */
export function chooseJob(form: IncidentForm, job?: IncidentJob): void {
  form.job_id = job?.id ?? null;
  if (job) form.location = job.lead_address;
  else if (typeof form.location === 'string') form.location = null;
}

const hasPlace = ({ location }: IncidentForm) => !!readAddress(location).address.trim();

/** On a site the first job is chosen, but another choice and a place that the user has typed stay. */
export function chooseFirstJob(form: IncidentForm, jobs: IncidentJob[]): void {
  const isTyped = typeof form.location !== 'string' && hasPlace(form);
  const chosen = jobs.find(({ id }) => id === form.job_id) ?? jobs[0];
  if (form.on_site === 'Yes' && !isTyped) chooseJob(form, chosen);
}

export const isIncidentComplete = (form: IncidentForm): boolean =>
  !!form.time && hasPlace(form) && !!form.injury.trim() && !!form.sign;

/** The report as it is sent, without its photos. */
export function incidentReport(form: IncidentForm): Record<string, unknown> {
  const { uploads: _, date, job_id, location, ...answers } = form;
  const report = { ...answers, date: date[0], ...(job_id && { job_id }) };
  if (typeof location === 'string') return { ...report, location };
  const { address, city, country, state, zip, latitude, longitude, fullAddress } =
    readAddress(location);
  const place = { address, city, country, state, zip, lat: latitude, lon: longitude };
  return { ...report, ...place, location: fullAddress };
}
