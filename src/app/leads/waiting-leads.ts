import { areIdsEqual } from '../core/records';
import { mergeThree } from '../offline/merge/three-way';
import { SyncEndpoints } from '../offline/sync-endpoints';
import { withServerIds } from '../offline/temporary-ids';
import { isRefused, type Waiting } from '../offline/waiting-work';
import type { LeadModel } from '../signin/models/lead.model';
import type { LeadFormRecord } from './lead-form.model';
import { changedLead, LeadCompany } from './lead-payload';
import { leadShape, shownPayload } from './shown-lead';

export const ASSIGN = '/leads/assign_lead';
export const LEAD_CHANGES: string[] = [SyncEndpoints.lead.update, ASSIGN];

type Edit = <T extends LeadModel>(lead: T, record: LeadFormRecord) => T;

/** Returns a function that applies the user's queued changes to a lead. One that has them already stays as it is. */
export function waitingChanges(
  { entries, ids }: Pick<Waiting, 'entries' | 'ids'>,
  company: Pick<LeadCompany, 'getReference'>,
  edited: Edit,
): <T extends LeadModel>(lead: T) => T {
  const changes = entries
    .filter(({ path, note }) => LEAD_CHANGES.includes(path) && !isRefused(note))
    .sort((one, other) => one.note.at - other.note.at)
    .map((entry) => ({ body: withServerIds(entry, ids).body, seen: entry.note.seen ?? [] }));
  return (lead) =>
    changes
      .filter(({ body }) => areIdsEqual(body.lead_id, lead._id))
      .reduce((now, { body, seen }) => {
        const shown = shownPayload(now, company);
        const saved = Object.fromEntries(Object.keys(body).map((name) => [name, shown[name]]));
        return edited(now, changedLead(mergeThree(seen, body, saved, leadShape).merged));
      }, lead);
}
