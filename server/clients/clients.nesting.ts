/** A client with the related records that a reply nests in it. Without them, it comes from clients.rows.ts. */
import type { Reader } from '../core/domain.ts';
import { tasks } from '../estimatorhome/tables.ts';
import { taskRow } from '../estimatorhome/tasks.rows.ts';
import { wholeLead } from '../leads/leads.nesting.ts';
import { leads } from '../leads/tables.ts';
import { clientRow } from './clients.rows.ts';
import type { Client } from './records.ts';
import type { StoredClient } from './tables.ts';

/** A client with all their projects and tasks, the newest first. */
export function wholeClient(reader: Reader, client: StoredClient): Client {
  const { store } = reader;
  const own = { client: client.id };
  return {
    ...clientRow(store, client),
    leads: store
      .list(leads, own)
      .reverse()
      .map((lead) => wholeLead(reader, lead)),
    tasks: store
      .list(tasks, own)
      .reverse()
      .map((task) => taskRow(reader, task)),
  };
}
