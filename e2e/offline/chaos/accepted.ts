import type { Passage } from './road.ts';

interface Change {
  stamp?: string;
  lead_body?: string;
  estimate_office_notes?: string;
  team_note?: string;
  request_mark?: string;
}

/** The stamps of the changes that the server has carried out, in its order. A repeated mark does nothing. */
export function acceptedChanges(passages: Passage[]): string[] {
  const marks = new Set<string>();
  return (
    passages
      .filter(({ body }) =>
        /"(stamp|lead_body|estimate_office_notes|client_name|team_note)"/.test(body),
      )
      .flatMap(acceptedIn)
      .filter(({ request_mark: mark }) => !mark || (!marks.has(mark) && marks.add(mark)))
      .flatMap(
        ({ stamp, lead_body, estimate_office_notes, team_note }) =>
          stamp ?? lead_body ?? estimate_office_notes ?? team_note ?? [],
      )
      // The last edit of a new lead may follow both its creation and the changes that have waited for that. What counts is
      // what the server did last.
      .filter((stamp, place, all) => all.lastIndexOf(stamp) === place)
  );
}

function acceptedIn({ path, body, reply }: Passage): Change[] {
  const { status, data } = JSON.parse(reply);
  if (!status || status === 'error') return [];
  // a new name tells the changes of a client apart
  if (path.startsWith('/app/clients/update/')) {
    const { client_name, request_mark } = JSON.parse(body);
    return [{ stamp: client_name, request_mark }];
  }
  if (path !== '/app/sync') return [JSON.parse(body)];
  const requests: { id: number; obj: Change }[] = JSON.parse(body).requests;
  return requests
    .filter(({ id }) => !(id in data.not_accepted))
    .map(({ obj }) => obj)
    .reverse();
}
