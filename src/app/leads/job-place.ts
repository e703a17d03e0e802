import type { AgendaEntry } from '../../../server/fieldwork/records';
import type { Payload } from '../offline/queue/offline-request';
import { SyncEndpoints } from '../offline/queue/sync-endpoints';
import { serverName } from '../offline/queue/temporary-ids';
import { type Entry, isRefused, type Waiting } from '../offline/queue/waiting-work';

type JobPlace = Pick<
  AgendaEntry,
  'lead_address' | 'lead_city' | 'lead_state' | 'lead_zip' | 'latitude' | 'longitude'
>;

/** The place of a lead's jobs after a change of the lead (`body`). Without a position, they are found by their address. */
export const jobPlaceIn = (body: Payload): JobPlace => {
  const { lead_address, lead_city, lead_state, lead_zip } = body as unknown as JobPlace;
  const [latitude, longitude] = [body.latitude, body.longitude].map(
    (degrees) => Number(degrees) || 0,
  );
  return { lead_address, lead_city, lead_state, lead_zip, latitude, longitude };
};

/** Adds the address to which the user has corrected a job's lead, if that still waits to be sent. */
export function withQueuedPlace(job: AgendaEntry, { entries, ids }: Waiting): AgendaEntry {
  const isMeant = ({ path, body, note }: Entry) =>
    path === SyncEndpoints.lead.update &&
    !!body.lead_address &&
    !isRefused(note) &&
    serverName(`lead_${body.lead_id}`, ids) === `lead_${job.lead_id}`;
  const correction = entries.filter(isMeant).at(-1);
  return correction ? { ...job, ...jobPlaceIn(correction.body) } : job;
}
