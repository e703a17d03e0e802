import { areIdsEqual } from '../core/records';
import type { AddressInfo } from '../maps/address.model';
import { changedMembers, mergeThree } from '../offline/merge/three-way';
import { asChange, changeBetween } from '../offline/replay/later-changes';
import { SyncEndpoints } from '../offline/queue/sync-endpoints';
import { withServerIds } from '../offline/queue/temporary-ids';
import { type Entry, isRefused, type Waiting } from '../offline/queue/waiting-work';
import type { LeadModel } from '../company/models/lead.model';
import { clearUndefined } from '../company/models/raw';
import { placeFields, valuesIn } from '../company/models/saved-fields';
import type { LeadFormRecord } from './lead-form.model';
import { changedLead, LeadCompany, placeOf, updatePayload } from './lead-payload';
import { leadShape, shownPayload } from './shown-lead';

export const ASSIGN = '/leads/assign_lead';
export const LEAD_CHANGES: string[] = [SyncEndpoints.lead.update, ASSIGN];

/** What was edited in a queued creation whose lead the server has got already, as an update. It follows the creation. */
function editIn({ path, body, note }: Entry, ids: Waiting['ids']) {
  const [first] = note.seen ?? [];
  const isKnown = path === SyncEndpoints.lead.create && ids[`lead_${body.tmp_lead_id}`];
  const change = isKnown && first && changeBetween(path, first, body);
  if (!change) return undefined;
  return { ...change, note: { seen: note.seen!.map((version) => asChange(path, version)!.body) } };
}

/**
 * An edited lead, with what the same user has changed in another tab since they have `seen` it here. `now`: the lead with
 * those changes. Where both tabs have changed the same value, the edited lead's counts.
 */
export function withOtherEdits(
  lead: LeadFormRecord,
  seen: LeadFormRecord,
  now: LeadFormRecord,
  company: Pick<LeadCompany, 'getReference'>,
): LeadFormRecord {
  const [before, theirs] = [seen, now].map((version) => shownPayload(version, company));
  const mine = { ...before, ...clearUndefined(updatePayload(lead, company)) };
  const { merged } = mergeThree([before], mine, theirs, leadShape);
  const changed = changedMembers(mine, merged, leadShape);
  if (!changed.length) return lead;
  const others = Object.fromEntries(changed.map((name) => [name, merged[name]]));
  const place = clearUndefined(valuesIn(others, placeFields, 'update')) as Partial<AddressInfo>;
  // the form has the address there
  return { ...lead, ...changedLead(others), addressInfo: { ...placeOf(lead), ...place } };
}

type Edit = <T extends LeadModel>(lead: T, record: LeadFormRecord) => T;

/** Returns a function that applies the user's queued changes to a lead. One that has them already stays as it is. */
export function waitingChanges(
  { entries, ids }: Pick<Waiting, 'entries' | 'ids'>,
  company: Pick<LeadCompany, 'getReference'>,
  edited: Edit,
): <T extends LeadModel>(lead: T) => T {
  const changes = entries
    .filter(({ note }) => !isRefused(note))
    .sort((one, other) => one.note.at - other.note.at)
    .flatMap((entry) => (LEAD_CHANGES.includes(entry.path) ? entry : (editIn(entry, ids) ?? [])))
    .map(({ path, body, note }) => ({
      body: withServerIds({ path, body }, ids).body,
      seen: note.seen ?? [],
    }));
  // a cached lead may still have its temporary id
  const idNow = (id: number) => ids[`lead_${id}`] ?? id;
  return (lead) =>
    changes
      .filter(({ body }) => areIdsEqual(body.lead_id, idNow(lead._id)))
      .reduce((now, { body, seen }) => {
        const shown = shownPayload(now, company);
        const saved = Object.fromEntries(Object.keys(body).map((name) => [name, shown[name]]));
        return edited(now, changedLead(mergeThree(seen, body, saved, leadShape).merged));
      }, lead);
}
