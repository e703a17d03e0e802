import type { IncidentJob } from '../../../../server/fieldwork/records';
import type { MediaFile } from '../../core/media-file';
import { readAddress } from '../../formengine/controls/address/address-rules';
import type { AddressInfo } from '../../maps/address.model';

/** Server path for incident reports. */
export const INCIDENT = '/safety/incident';

export type Answer = 'Yes' | 'No';

/** The values of the incident form. */
export interface IncidentForm {
  type: 'Near Miss' | 'Incident';
  on_site: Answer;
  /** The date, as a list with one element. */
  date: string[];
  time: string;
  job_id: number | null;
  /** Place of the incident; a string is the address of the chosen job. */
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

/** Jobs that have a number and an address, by which the user can tell them apart. */
export const usableJobs = (jobs: IncidentJob[]): IncidentJob[] =>
  jobs.filter(({ workorder_no, lead_address }) => workorder_no && lead_address);

/** Chooses a job, whose address becomes the location. Without a job the user types the location. */
export function chooseJob(form: IncidentForm, job?: IncidentJob): void {
  form.job_id = job?.id ?? null;
  if (job) form.location = job.lead_address;
  else if (typeof form.location === 'string') form.location = null;
}

const hasPlace = ({ location }: IncidentForm) => !!readAddress(location).address.trim();

/**
 * Chooses the first job if the incident was on site, unless the user has chosen another or typed a location. If theirs isn't
 * among the jobs any more, they choose anew.
 */
export function chooseFirstJob(form: IncidentForm, jobs: IncidentJob[]): void {
  const isTyped = typeof form.location !== 'string' && hasPlace(form);
  const chosen = form.job_id ? jobs.find(({ id }) => id === form.job_id) : jobs[0];
  if (form.on_site === 'Yes' && !isTyped) chooseJob(form, chosen);
}

export const isIncidentComplete = (form: IncidentForm): boolean =>
  !!form.time && hasPlace(form) && !!form.injury.trim() && !!form.sign;

/** The body of the incident report, without photos. */
export function incidentReport(form: IncidentForm): Record<string, unknown> {
  const { uploads: _, date, job_id, location, ...answers } = form;
  const report = { ...answers, date: date[0], ...(job_id && { job_id }) };
  if (typeof location === 'string') return { ...report, location };
  const { address, city, country, state, zip, latitude, longitude, fullAddress } =
    readAddress(location);
  const place = { address, city, country, state, zip, lat: latitude, lon: longitude };
  return { ...report, ...place, location: fullAddress };
}
