import { keyOf, rowOf, UNKNOWN } from '../calls';
import { correctionUrl } from '../forms/form-submission';
import { isNewTask, isProjectSave, Payload, savePath } from '../queue/offline-request';
import { SyncEndpoints } from '../queue/sync-endpoints';
import { TREE_SAVE } from '../queue/temporary-ids';
import type { Entry } from '../queue/waiting-work';

const FORMS = { safety: 'b.preJobSafe', finish: 'b.jobFinish', other: 'x.form' };

/** Members of a body with texts by which the user recognises the entry. */
const TELLING = [
  ...['new_client_name', 'client_name', 'cc_name', 'new_client_lead', 'lead_body'],
  ...['description', 'subject', 'message', 'note', 'team_note', 'full_address'],
  ...['ev_description', 'repair_description', 'injury'],
  ...['estimate_crew_notes', 'estimate_office_notes'],
];

const withoutTags = (text: unknown) =>
  String(text)
    .replace(/<[^>]*>/g, ' ')
    .trim();

/** All texts that the user has typed into an entry. If its record is gone, no screen shows them. */
export const typedIn = ({ body }: Entry): string =>
  [...new Set([...TELLING, 'cc_phone', 'cc_email'].map((member) => body[member]))]
    .filter((text) => text && typeof text === 'string')
    .map(withoutTags)
    .join('\n');

/** What an entry is about: the key of its kind, some of its own words or its project's number, and its client. */
export function labelOf({ list, item, path, body, note }: Entry, client = '') {
  const withClient = (name: string) =>
    name.includes(client) ? name : [name, client].filter(Boolean).join(' · ');
  if (list === 'formSubmitted')
    return { kind: FORMS[item.kind], icon: 'clipboard', name: withClient(item.title ?? '') };
  const [kind, icon] = rowOf(path).label ?? UNKNOWN.label;
  // the body of a change has only what is new: the rest is as the user saw it
  const said: Payload = { ...note.seen?.at(-1), ...body };
  const words = TELLING.map((member) => said[member]).find(
    (text) => text && typeof text === 'string',
  );
  const project = /^\d{1,11}$/.test(String(body.lead_id)) ? body.lead_id : '';
  const recipients = isMessage(path) ? [body.to ?? body.number].flat() : [];
  const tree = said.ti_tree_number && `Tree #${said.ti_tree_number}`;
  const description = [recipients.join(', '), tree ?? words ?? project].filter(Boolean).join(' · ');
  const name = list === 'uploadRequests' ? item.files[0].name : description;
  return {
    kind,
    icon,
    name: withClient(withoutTags(name).replace(/^(.{80}).+/su, '$1…')),
  };
}

/** Whether a call is about the hours or the expenses of a member of a crew. */
export const isOfMember = (path: string) =>
  ['/payroll/setTeamMemberTime', '/payroll/delTeamMemberTime', '/jobs/save_expenses/:expense'].some(
    (key) => key === keyOf(path),
  );

/** Whether a call is a message to a client. It may go to the wrong one, so the user can take it back while it waits. */
export const isMessage = (path: string) =>
  ['/templates/sendEmail', '/templates/sendSms'].includes(path);

/** Whether an entry is a client's signature. If the sum has changed since, the user can't decide for the client. */
export const isSignature = ({ path }: Entry) => path === '/estimates/confirm';

/** Whether an entry is a new task that the server can't have yet, so that the user can still change and delete it. */
export const isUnsentTask = (entry: Entry): entry is Entry<'requests'> =>
  entry.list === 'requests' && isNewTask(entry.item) && !entry.note.isTried;

/** Address of the screen that shows what a refused entry holds, to be corrected, or signed anew. */
export function addressOf(entry: Entry): string | undefined {
  const { list, item, path, body, note } = entry;
  if (list === 'formSubmitted') return correctionUrl({ item, note });
  if (isSignature(entry) && !note.isVoid) return note.seen?.[0].address as string | undefined;
  if (path === TREE_SAVE)
    return `/estimator/tree_inventory_scheme/${body.ti_tis_id}?clientId=${body.ti_client_id}&tree=${body.ti_id ?? body.tmp_ti_id}`;
  if (isUnsentTask(entry)) return `/estimator/task/edit/${-note.at}`;
  if (path === SyncEndpoints.clients.create) return `/estimator/client/profile/${body.client_id}`;
  if (path === SyncEndpoints.lead.create)
    return `/estimator/client/project/lead/${body.tmp_lead_id}`;
  if (!isProjectSave(path)) return undefined;
  const type = (['workorder', 'invoice'] as const).find((type) => savePath(type) === path);
  const { client_id, lead_id, tmp_lead_id, estimate_id } = body;
  const query = new URLSearchParams({
    type: type ?? 'estimate',
    client_id: `${client_id}`,
    lead_id: `${lead_id || tmp_lead_id}`,
    ...(!!estimate_id && { estimate_id: `${estimate_id}` }),
  });
  return `/estimator/estimate/create?${query}`;
}
