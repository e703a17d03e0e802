/** Reports that everybody can send from the field: incidents, and equipment that needs a repair. */
import { forEverybody } from '../core/access.ts';
import { now } from '../core/clock.ts';
import {
  type Actor,
  type CallRequest,
  type Domain,
  existing,
  reading,
  Refusal,
  Reply,
  text,
} from '../core/domain.ts';
import { dayOf, idOf, numberOf } from '../core/fields.ts';
import { searchedText, saying } from '../core/listing.ts';
import type { DateTime, Day } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import { workorderNo } from '../leads/project.ts';
import { bytesOf, kindOf } from '../media/file-kinds.ts';
import { addFile, claimFiles, filesOf, type Owner } from '../media/files.ts';
import { takeFiles } from '../media/sent-files.ts';
import { sendEmail } from '../messaging/outbox.ts';
import { company } from '../company/company.ts';
import { equipment, equipmentRow } from '../workorders/equipment.ts';
import { dayOfEvent } from '../workorders/schedule.rows.ts';
import { events } from '../workorders/tables.ts';
import { isJob, projectOfJob } from './jobs.rows.ts';
import type { IncidentJob, RepairType } from './records.ts';

/**
 * What both kinds of report share: the id of the user who sent it, and when the server stored it.
 */
interface Report extends Row {
  user: number;
  created: DateTime;
}
interface Incident extends Report {
  type: string;
  date: Day;
  time: string;
  /** Id of the job; null if the incident happened elsewhere. */
  job: number | null;
  place: string;
  /** Latitude; 0 if only the address is known. */
  lat: number;
  lng: number;
  injury: string;
  description: string;
  wasKnown: boolean;
  isRecurring: boolean;
}
interface Repair extends Report {
  equipment: number;
  /**
   * Null if the sent id matches none of the repair types.
   */
  type: number | null;
  isEmergency: boolean;
  description: string;
}

const incidents = table<Incident>('incidents');
const repairs = table<Repair>('repairs');

/**
 * Ids are positions counted from 1, so "Tires" at index 3 gets 4. Stored repairs keep only the id:
 * add new types at the end, as an insertion or a new order would change what older repairs mean.
 */
const repairTypes: RepairType[] = [
  'Engine',
  'Hydraulics',
  'Blades and chains',
  'Tires',
  'Other',
].map((repair_type_name, index) => ({ repair_type_id: index + 1, repair_type_name }));

const PAGE = 20;

/**
 * Lists the jobs of a day for all crews, not just the user's own, by start time.
 */
function incidentJobs({ store, params }: CallRequest): IncidentJob[] {
  const date = dayOf(params.date);
  return store
    .list(events)
    .filter(isJob)
    .filter((job) => dayOfEvent(job) === date)
    .sort((one, other) => one.start.localeCompare(other.start))
    .map((job) => {
      const { id, place } = projectOfJob(store, job).lead;
      return {
        id: job.id,
        workorder_no: workorderNo(id),
        lead_address: place.address,
        lead_city: place.city,
      };
    });
}

/** Sends a report to the office by e-mail. */
function tellOffice(
  { store, user }: Actor,
  subject: string,
  { words, photos }: { words: string[]; photos: Owner },
): void {
  // Empty words are dropped, so a missing description leaves no blank line. The photos are counted
  // at this moment, so callers must claim the files first.
  const text = [
    ...words.filter(Boolean),
    `Photos: ${filesOf(store, photos).length}`,
    `Reported by ${user.firstname} ${user.lastname}`,
  ];
  sendEmail(store, company(store).support_email, subject, text.join('\n'));
}

/**
 * Returns the sent value with its narrow type if it equals one of the choices exactly, and refuses
 * with 400 otherwise: "yes" doesn't pass for "Yes".
 */
function oneOf<T extends string>(sent: unknown, choices: readonly T[], what: string): T {
  return existing(
    choices.find((choice) => choice === sent),
    what,
    400,
  );
}

/**
 * Checks all required fields before it adds the row, so a report that lacks one leaves nothing
 * behind.
 */
function reportIncident(request: CallRequest): void {
  const { store, user, body } = request;
  const type = oneOf(body.type, ['Near Miss', 'Incident'], 'type of report');
  const isOnSite = oneOf(body.on_site, ['Yes', 'No'], 'answer') === 'Yes';
  const [date, time] = [dayOf(body.date), text(body.time)];
  // The time needs two digits each: "08:30" and "23:59" pass, "8:30" and "24:00" don't.
  if (!date || !/^([01]\d|2[0-3]):[0-5]\d$/.test(time)) {
    throw new Refusal(400, 'The date or the time is missing');
  }
  // Trimmed first, so that spaces alone count as missing.
  const [place, injury] = [text(body.location).trim(), text(body.injury).trim()];
  if (!place || !injury) throw new Refusal(400, 'Tell where it was, and who or what was hurt');
  const signature = bytesOf(text(body.sign));
  if (kindOf(signature)?.extension !== 'png') throw new Refusal(400, 'The signature is missing');

  // The row comes before its files and the mail, as both need its id for their owner.
  const { id } = store.add(incidents, {
    user: user.id,
    created: now(),
    type,
    date,
    time,
    place,
    injury,
    // the job may have been deleted while the report waited on the device
    job: (isOnSite && store.get(events, idOf(body.job_id))?.id) || null,
    lat: numberOf(body.lat),
    lng: numberOf(body.lon),
    description: text(body.description),
    wasKnown: body.preIdentified_hazard === 'Yes',
    isRecurring: body.recurring === 'Yes',
  });
  const owner = { kind: 'incident', id } as const;
  // Has to happen before tellOffice, which counts the files of this owner.
  claimFiles(request, body.uploads, { owner, client: 0 });
  tellOffice(request, `${type} on ${date} at ${time}`, {
    words: [place, injury, text(body.description)],
    photos: owner,
  });
  // Stored under the same owner, but after the mail, or the signature would be counted as a photo.
  addFile(store, {
    name: 'signature.png',
    bytes: signature,
    uploader: user.id,
    owner,
    ours: true,
  });
}

function equipmentPage({ store, body }: CallRequest): Reply {
  // Undefined if nothing is searched for; then the filter below keeps every row.
  const isAsked = saying<ReturnType<typeof equipmentRow>>(body.query, ({ eq_name, eq_code }) =>
    searchedText(eq_name, eq_code),
  );
  const found = store
    .list(equipment)
    .map(equipmentRow)
    .filter((row) => !isAsked || isAsked(row));
  // A missing page is read as the first one.
  const page = idOf(body.page) || 1;
  // With 34 found, page 2 takes rows 20 to 33 and `last_page` is 2. A page past the end gives an
  // empty list, and a search without a match still has one page.
  return new Reply({
    status: true,
    data: found.slice((page - 1) * PAGE, page * PAGE),
    last_page: Math.max(1, Math.ceil(found.length / PAGE)),
  });
}

/** Stores a request for a repair. Equipment that can't be used is no longer offered to the crews. */
function requestRepair(request: CallRequest): void {
  const { store, user, body } = request;
  // An unknown machine is refused here, before anything is stored.
  const machine = existing(store.get(equipment, idOf(body.eq_id)), 'equipment', 400);
  // a device that was offline may not know the types of repair
  const type = repairTypes.find((one) => one.repair_type_id === idOf(body.repair_type_id));
  // Priority 2 is an emergency; any other value, or none, makes an ordinary repair.
  const isEmergency = idOf(body.repair_priority) === 2;
  const description = text(body.repair_description);
  const { id } = store.add(repairs, {
    user: user.id,
    created: now(),
    equipment: machine.id,
    type: type?.repair_type_id ?? null,
    isEmergency,
    description,
  });
  const owner = { kind: 'repair', id } as const;
  claimFiles(request, body.tmp_files, { owner, client: 0 });
  // Only "on" takes the machine out of use. With any other value the repair is stored and mailed,
  // but the machine stays as it was.
  if (body.eq_repair === 'on') store.change(equipment, machine.id, { inRepair: true });
  // Without a known type the first word is empty, and tellOffice leaves it out.
  tellOffice(request, `${isEmergency ? 'Emergency repair' : 'Repair'}: ${machine.name}`, {
    words: [type?.repair_type_name ?? '', description],
    photos: owner,
  });
}

/**
 * Takes photos ahead of the report, for both kinds. The report then names them in `uploads` or
 * `tmp_files`, and claimFiles gives them their owner.
 */
const preupload = (request: CallRequest) => takeFiles(request, 0);

/**
 * The two calls wrapped in `reading` are sent as POST but change nothing in the store.
 */
export const reportsDomain: Domain = {
  calls: {
    'GET /safety/incident_jobs/:date': forEverybody(incidentJobs),
    'POST /safety/upload': forEverybody(preupload),
    'POST /safety/incident': forEverybody(reportIncident),

    'POST /equipment/ajax_get_equipment': forEverybody(reading(equipmentPage)),
    'POST /equipment/ajax_get_types': forEverybody(reading(() => repairTypes)),
    'POST /equipment/repairs/ajax_file_upload': forEverybody(preupload),
    'POST /equipment/repairs/ajax_create_repair': forEverybody(requestRepair),
  },
};
