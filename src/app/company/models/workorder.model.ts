import type { Path } from '../../../../server/core/records';
import type { Person } from '../../../../server/signin/records';
import type { Workorder, WorkorderSchedule } from '../../../../server/workorders/records';
import type { ClientModel } from './client.model';
import type { CrewModel } from './crew.model';
import type { EstimateModel } from './estimate.model';
import type { Formatters } from './formatters.service';
import type { LeadModel } from './lead.model';
import { PersonModel, personModel } from './person.model';
import { isFlagSet, toArray, parseList, Raw, Renamed, renameFields, toMinute } from './raw';
import type { ServiceModel } from './service.model';

const workorderNames = {
  no: 'workorder_no',
  workorderNo: 'workorder_no',
  dateCreated: 'date_created',
  daysFromCreation: 'days_from_creation',
  address: 'address',
  city: 'city',
  state: 'state',
  leadId: 'lead_id',
} as const;

const memberNames = {
  _id: 'id',
  firstName: 'firstname',
  lastName: 'lastname',
  initials: 'initials',
} as const;

/** A work order: sold work, from the signed estimate to the last job. */
export interface WorkorderModel extends Renamed<Workorder, typeof workorderNames> {
  _id: number;
  statusId: number;
  status: { woStatusId?: number | string | null; woStatusName?: string | null };
  crewNotes?: string | null;
  officeNotes?: string | null;
  /** Whether a form must be filled in before the work starts; `requireFinishForm` says so for its end. */
  requireStartForm: boolean;
  requireFinishForm: boolean;
  files?: Path[] | WorkorderFile[] | null;
  /** The files that the client sees. */
  workorderPdfFiles?: Path[];
  schedules?: WorkorderScheduleModel[];
  estimator?: PersonModel;
  client?: Partial<ClientModel>;
  lead?: LeadModel;
  estimate?: EstimateModel;
  totalDue?: number;
  teamRequirements?: TeamRequirement[];
}

/** Lists the crews that the work needs, each with its number of people. */
export const crewsNeeded = ({ teamRequirements = [] }: Pick<WorkorderModel, 'teamRequirements'>) =>
  teamRequirements.map(({ name, value }) => `${name} (${value})`).join(', ');

export interface WorkorderFile {
  file: Path;
  show_client: boolean;
}

/** A crew's scheduled time on a work order. */
export interface WorkorderScheduleModel {
  _id: number;
  /** Start of the time as "YYYY-MM-DD HH:mm", in the company's zone. */
  startDate?: string;
  endDate?: string;
  price: number;
  team: { members: Renamed<Person, typeof memberNames>[]; equipments: string[] };
}

/** A kind of crew, and how many lines of an estimate need it. */
export interface TeamRequirement {
  name: string;
  value: number;
}

/** A work order as the server sends it. In some replies `status` is only the status's name. */
export type RawWorkorder = Omit<Raw<Workorder>, 'status' | 'wo_pdf_files'> & {
  wo_status?: number | string | null;
  status?: string | Raw<Workorder['status']> | null;
  wo_pdf_files?: string | Path[] | null;
};

export function getFormattedWorkorder(raw: RawWorkorder, models: Formatters): WorkorderModel {
  const status = typeof raw.status === 'string' ? { wo_status_name: raw.status } : raw.status;
  const statusId = raw.wo_status_id ?? status?.wo_status_id ?? raw.wo_status;
  const notes = raw.estimate ?? raw;
  const shown = raw.wo_pdf_files ? parseList<Path>(raw.wo_pdf_files) : undefined;
  const estimate = models.getFormattedEstimate(raw.estimate);
  return {
    _id: Number(raw.id),
    ...renameFields(raw, workorderNames),
    statusId: Number(statusId),
    status: { woStatusId: statusId, woStatusName: status?.wo_status_name },
    crewNotes: notes.estimate_crew_notes,
    officeNotes: notes.estimate_office_notes,
    requireStartForm: isFlagSet(raw.require_start_form),
    requireFinishForm: isFlagSet(raw.require_finish_form),
    files:
      shown && raw.files_array?.length
        ? raw.files_array.map((file) => ({ file, show_client: shown.includes(file) }))
        : raw.files_array,
    workorderPdfFiles: shown,
    schedules: raw.schedules?.map(getFormattedSchedule),
    estimator: 'estimator' in raw ? estimatorOf(raw.estimator ?? '') : undefined,
    totalDue: raw.total_due ? Number(raw.total_due) : undefined,
    client:
      models.getFormattedClient(raw.client) ?? (raw.client_id ? { _id: raw.client_id } : undefined),
    lead: models.getFormattedLead(raw.estimate?.lead),
    estimate,
    teamRequirements: estimate && getTeamRequirement({ estimate }),
  };
}

/**
 * Counts the lines of an estimate for each kind of crew, in the order in which the lines name them. A bundle counts by
 * its lines.
 */
export function getTeamRequirement({
  estimate,
}: Pick<WorkorderModel, 'estimate'>): TeamRequirement[] {
  const crewsOf = (line: ServiceModel): CrewModel[] => line.items?.flatMap(crewsOf) ?? line.crews;
  const counts = new Map<string, number>();
  for (const { name } of estimate?.items?.flatMap(crewsOf) ?? []) {
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  return [...counts].map(([name, value]) => ({ name, value }));
}

function getFormattedSchedule(raw: Raw<WorkorderSchedule>): WorkorderScheduleModel {
  const { schedule_teams_members_user: members, schedule_teams_equipments: equipments } =
    raw.team ?? {};
  return {
    _id: Number(raw.id),
    startDate: toMinute(raw.event_date_time),
    endDate: toMinute(raw.event_end_date_time),
    price: Number(raw.event_price),
    team: {
      members: toArray(members).map((member) => renameFields(member, memberNames)),
      equipments: toArray(equipments).map(({ eq_name }) => eq_name ?? ''),
    },
  };
}

function estimatorOf(fullName: string): PersonModel {
  const [first, second] = fullName.trim().split(/\s+/);
  return personModel(undefined, first || 'Not', second || 'assigned');
}
