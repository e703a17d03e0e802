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

/** What is read here of a cached estimate, work order or invoice. */
interface OfClient {
  client?: { name?: string | null };
}

/** Finds the clients whom the user's waiting work is about, as far as the device knows them. */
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
    /** The clients by the names of their records, such as "lead_20001". */
    const known = this.clientsOfJobs(entries);
    for (const entry of [...entries].sort((a, b) => a.note.at - b.note.at)) {
      const named = [...recordsOf(entry), ...madeBy(entry)];
      // a record may still be cached under its temporary id
      const records = new Set([...named, ...named.map((name) => serverName(name, ids))]);
      if (entry.path === SyncEndpoints.clients.create)
        for (const record of records) known.set(record, String(entry.body.new_client_name));
      const clients = new Set<string>();
      for (const record of records) {
        const client = known.get(record) ?? (await this.clientOf(record));
        if (client) clients.add(client);
      }
      const [client] = clients;
      // a list of jobs may be about several clients
      if (!client || (entry.body.list && clients.size > 1)) continue;
      found.set(entry.note.at, client);
      for (const record of records) if (!known.has(record)) known.set(record, client);
    }
    return found;
  }

  /**
   * The clients of jobs, from the notes of the entries. Once the office has taken a job off the plan, no cache has its client.
   */
  private clientsOfJobs(entries: Entry[]): Map<string, string> {
    const clients = new Map<string, string>();
    for (const { path, body, note } of this.config.permissions().SCPI ? entries : []) {
      const job = note.job && namesIn({ path, body }).find((name) => kindOf(name) === 'job');
      if (job) clients.set(job, note.job!.client);
    }
    return clients;
  }

  private async clientOf(name: string): Promise<string | null | undefined> {
    const kind = kindOf(name);
    const id = Number(idOf(name));
    if (kind === 'client') return (await this.clients.get(id))?.name;
    if (kind === 'job')
      return this.config.permissions().SCPI ? (await this.jobs.get(id))?.client_name : undefined;
    if (kind !== 'lead') return (await this.others[kind]?.get(id))?.client?.name;
    return ((await this.projects.get(id)) ?? (await this.leads.get(id)))?.client?.name;
  }
}

/** The names of the records that an entry is about. A client who has recommended the company to this one isn't among them. */
function recordsOf({ path, body }: Entry): string[] {
  const { lead_reffered_client: _, reff_id: __, ...own } = body;
  const owner = own.ti_client_id ? [`client_${own.ti_client_id}`] : [];
  return [...namesIn({ path, body: own }), ...owner];
}
