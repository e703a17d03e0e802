import type { Passage } from './road.ts';

type Body = Record<string, unknown>;

/** Matches the stamp of a change, which names the user, the record and the number of the change. */
const STAMP = /^by\w+ (client|lead|estimate|crew|task|job) \d+ #\d+$/;
/** The members of a request that may hold a stamp. */
const STAMPED = [
  ...['client_name', 'lead_body', 'estimate_office_notes', 'team_note', 'description', 'task_desc'],
  'ev_description',
];

/** The stamps of the changes that the server has carried out, in its order. `tags`: the users' tags, by their ids. */
export function acceptedChanges(passages: Passage[], tags: Map<number, string>): string[] {
  const stamps: string[] = [];
  const marks = new Set<unknown>();
  /** The last text that the form service has got for each submission, by the submission's id. */
  const forms = new Map<unknown, string>();
  const lines = new Map<unknown, number>();

  for (const passage of passages) {
    // the server's draft of an estimate holds what isn't saved yet
    if (!passage.body.startsWith('{') || passage.path.includes('Draft')) continue;
    const sent: Body = JSON.parse(passage.body);
    const reply = JSON.parse(passage.reply);
    if (passage.path.startsWith('/forms/')) {
      if (reply._id) forms.set(reply._id, (sent.data as { text: string }).text);
      continue;
    }
    for (const body of acceptedIn(passage.path, sent, reply)) {
      // a repeated mark does nothing
      if (body.request_mark && marks.has(body.request_mark)) continue;
      marks.add(body.request_mark);
      const { submission_id, submissionId = submission_id, job_id } = body;
      // a text that was refused before is taken later, and the next one then follows it in a line of its own
      const texts = STAMPED.map((name) => String(body[name]).split('\n').at(-1)!);
      let stamp = texts.find((text) => STAMP.test(text));
      if (submissionId) stamp = forms.get(submissionId);
      else if (job_id) {
        lines.set(job_id, (lines.get(job_id) ?? 0) + 1);
        stamp = `${tags.get(passage.user)} job ${job_id} #line ${lines.get(job_id)}`;
      }
      if (stamp) stamps.push(stamp);
    }
  }
  // The last edit of a new lead may follow both its creation and the changes that have waited for that. What counts is
  // what the server did last.
  return stamps.filter((stamp, place) => stamps.lastIndexOf(stamp) === place);
}

function acceptedIn(
  path: string,
  body: Body,
  { status, data }: { status: unknown; data: { not_accepted: object } },
): Body[] {
  if (!status || status === 'error') return [];
  if (path !== '/app/sync') return [body];
  const requests = body.requests as { id: number; obj: Body }[];
  return requests
    .filter(({ id }) => !(id in data.not_accepted))
    .map(({ obj }) => obj)
    .reverse();
}
