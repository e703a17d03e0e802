import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { clashInMembers, Read, SharedRecord } from '../offline/merge/shared-record';
import { type Clash, mergeThree } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import { type Call, serverName } from '../offline/queue/temporary-ids';
import { type Entry, isRefused, type Waiting } from '../offline/queue/waiting-work';
import type { RawWorkorder } from '../company/models/workorder.model';
import { clearUndefined } from '../company/models/raw';

export const NOTES_PATH = '/workorders/update_notes';

export interface WorkorderNotes {
  crewNotes?: string | null;
  officeNotes?: string | null;
}

const MEMBERS = { crewNotes: 'estimate_crew_notes', officeNotes: 'estimate_office_notes' } as const;

/** The request body for changed notes. A note that is undefined isn't sent. */
export const notesBody = (id: number, { crewNotes, officeNotes }: WorkorderNotes): Payload =>
  clearUndefined({ id, [MEMBERS.crewNotes]: crewNotes, [MEMBERS.officeNotes]: officeNotes });

export const notesIn = (body: Payload): WorkorderNotes =>
  clearUndefined({
    crewNotes: body[MEMBERS.crewNotes] as string | undefined,
    officeNotes: body[MEMBERS.officeNotes] as string | undefined,
  });

const SHAPE = { fixed: ['id'], texts: Object.values(MEMBERS) };

/**
 * Adds the user's queued changes to a work order's notes as the server has just given them, so that the user goes on from
 * these. `id` is that of the work order.
 */
export function withQueuedNotes<T extends object>(notes: T, id: number, waiting: Waiting): T {
  const { entries, ids } = waiting;
  const isMeant = ({ path, body, note }: Entry) =>
    path === NOTES_PATH &&
    !isRefused(note) &&
    serverName(`workorder_${body.id}`, ids) === `workorder_${id}`;
  return entries.filter(isMeant).reduce((now: T, { body: { id: _, ...body }, note }) => {
    const saved = Object.fromEntries(Object.keys(body).map((name) => [name, now[name as keyof T]]));
    return { ...now, ...mergeThree(note.seen ?? [], body, saved, SHAPE).merged };
  }, notes);
}

/** Merges changes of a work order's notes, so that the words of all authors are kept. */
@Service()
export class SharedNotes implements SharedRecord {
  private readonly translate = inject(TranslateService);

  readonly kind = 'changes';
  readonly shape = SHAPE;

  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    const { data } = await read<{ data?: RawWorkorder }>(`/workorders/fetch/${body.id}`);
    const { estimate_crew_notes, estimate_office_notes } = data?.estimate ?? {};
    const about = data?.client?.name;
    return data && { estimate_crew_notes, estimate_office_notes, about };
  }

  describe(clash: Clash) {
    return clashInMembers(clash, (member) =>
      this.translate.instant(member === MEMBERS.crewNotes ? 'c.crewNotes' : 'c.officeNotes'),
    );
  }
}
