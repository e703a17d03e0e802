import { inject, Service } from '@angular/core';
import { ConfigService } from '../../company/config.service';
import { FormattedLeadDocuments, JobDocumentsStore } from '../cache/document-stores';
import { ClientDetailsCache } from '../cache/client-details-cache.service';
import { ProjectCache } from '../cache/project-cache.service';
import { RecordCache } from '../cache/record-cache.store';
import { SyncEndpoints } from '../queue/sync-endpoints';
import { idOf, kindOf, madeBy, namesIn, serverName } from '../queue/temporary-ids';
import type { Entry } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';

/** A record in a cache that only its own service changes. */
interface OfClient {
  client?: { name?: string | null };
}

/** Finds out whose the user's waiting work is, as far as the device has its records. */
@Service()
export class EntryClients {
  private readonly clients = inject(ClientDetailsCache);
  private readonly projects = inject(ProjectCache);
  private readonly leads = inject(FormattedLeadDocuments);
  private readonly jobs = inject(JobDocumentsStore);
  private readonly work = inject(WaitingWorkService);
  private readonly config = inject(ConfigService);
  private readonly others: Record<string, RecordCache<OfClient> | undefined> = {
    estimate: new RecordCache('estimate', Infinity),
    workorder: new RecordCache('workorder', Infinity),
    invoice: new RecordCache('invoice', Infinity),
  };

  /** Reads the clients' names, by the places of the entries in the queue. */
  async read(): Promise<Map<number, string>> {
    const { entries, ids } = await this.work.readAll();
    const found = new Map<number, string>();
    /** The clients by the names of their records. */
    const known = new Map<string, string>();
    // a job that the office has taken off the plan is only known by what waits for it
    for (const { path, body, note } of this.config.permissions().SCPI ? entries : []) {
      const job = note.job && namesIn({ path, body }).find((name) => kindOf(name) === 'job');
      if (job) known.set(job, note.job!.client);
    }
    for (const entry of [...entries].sort((a, b) => a.note.at - b.note.at)) {
      const own = [...recordsOf(entry), ...madeBy(entry)];
      // a copy may still be cached under its temporary id
      const names = new Set([...own, ...own.map((name) => serverName(name, ids))]);
      if (entry.path === SyncEndpoints.clients.create)
        for (const name of names) known.set(name, String(entry.body.new_client_name));
      const owners = new Set<string>();
      for (const name of names) {
        const client = known.get(name) ?? (await this.clientOf(name));
        if (client) owners.add(client);
      }
      const [client] = owners;
      // a list of jobs may be about several clients
      if (!client || (entry.body.list && owners.size > 1)) continue;
      found.set(entry.note.at, client);
      for (const name of names) if (!known.has(name)) known.set(name, client);
    }
    return found;
  }

  private async clientOf(name: string): Promise<string | null | undefined> {
    const [kind, id] = [kindOf(name), Number(idOf(name))];
    if (kind === 'client') return (await this.clients.get(id))?.name;
    if (kind === 'job')
      return this.config.permissions().SCPI ? (await this.jobs.get(id))?.client_name : undefined;
    if (kind !== 'lead') return (await this.others[kind]?.get(id))?.client?.name;
    return ((await this.projects.get(id)) ?? (await this.leads.get(id)))?.client?.name;
  }
}

/** The names of the records that an entry is about. Whoever has recommended the company isn't one of them. */
function recordsOf({ path, body }: Entry): string[] {
  const { lead_reffered_client: _, reff_id: __, ...own } = body;
  const owner = own.ti_client_id ? [`client_${own.ti_client_id}`] : [];
  return [...namesIn({ path, body: own }), ...owner];
}
