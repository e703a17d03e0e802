/** Records within records. Those in *.rows.ts stand alone; what a reply hangs on them is said here. */
import { clientRow } from './clients.rows.ts';
import type { Reader } from './domain.ts';
import { leadRow } from './leads.rows.ts';
import type { Client, Lead } from './records.ts';
import { clients, leads, type StoredClient, type StoredLead, tasks } from './tables.ts';
import { taskRow } from './tasks.rows.ts';

/** For lists and maps. */
export function listedLead(reader: Reader, lead: StoredLead): Lead {
  const { store } = reader;
  return { ...leadRow(reader, lead), client: clientRow(store, store.need(clients, lead.client)) };
}

/** With all that follows from it. */
export function wholeLead(reader: Reader, lead: StoredLead): Lead {
  return leadRow(reader, lead);
}

/** With all its projects and tasks, the newest first. */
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
