import { computed, inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { filter, merge } from 'rxjs';
import type { ClientAddress as RawAddress } from '../../../../server/clients/records';
import { CoreService } from '../../core/core.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { TaskService } from '../../estimatorhome/task/task.service';
import { LeadService } from '../../leads/lead.service';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { ReplayService } from '../../offline/replay/replay.service';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { ClientAddress, ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import { UxService } from '../../company/ux.service';
import { ClientService } from '../client.service';
import { ProjectReader } from '../projects/project-reader.service';

/** A project of the client, with the name of its address. */
export type ClientProject = LeadModel & { addressName?: string | null };

/** The client whose profile is open. The record is replaced, never changed in place. */
@Service()
export class ClientProfileService {
  private readonly ask = inject(AskService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly reader = inject(ProjectReader);
  private readonly tasks = inject(TaskService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  /** Id of the client whose profile is open, or 0. */
  readonly clientId = signal(0);
  private readonly _client = signal<ClientModel | undefined>(undefined);
  /** The open client. Undefined while another one is loaded for the first time, or if that fails: see `isMissing`. */
  readonly client = this._client.asReadonly();
  readonly isMissing = signal(false);
  /** The addresses of the client's projects. */
  readonly addresses = signal<ClientAddress[]>([]);

  readonly projects = computed((): ClientProject[] => {
    const names = new Map(
      this.addresses().flatMap(({ name, leads }) => leads.map(({ _id }) => [Number(_id), name])),
    );
    const leads = this.client()?.leads ?? [];
    return leads.map((lead) => ({ ...lead, addressName: names.get(lead._id) }));
  });

  /** The last load; the answer to an earlier one is dropped. */
  private last?: object;
  private isReading = false;
  /** Ends the spinner, which would cover what the user has gone on to. */
  private endSpinner?: () => void;
  /** Changes made since the shown client was requested, for later answers and cached records, which may lack them. */
  private changes: ((client: ClientModel) => ClientModel)[] = [];
  private addressChanges: ((addresses: ClientAddress[]) => ClientAddress[])[] = [];

  constructor() {
    const core = inject(CoreService);
    const replay = inject(ReplayService);
    core.on('logout').subscribe(() => this.close());
    // what waits is sent first, or it would be gone from the screen until "sync" comes
    const isBack$ = core.on('online').pipe(filter((isOnline) => !!isOnline && !replay.unsent()));
    merge(core.on('sync'), isBack$).subscribe(() => this.clientId() && void this.read());
    refreshOnReturn(
      async () => {
        if (this.client() && !this.isReading) await this.read(true);
      },
      { whileOpen: true },
    );
    this.clients.patched$.subscribe(({ id, patched }) => {
      if (areIdsEqual(id, this.clientId())) this.update(patched);
    });
    inject(LeadService).patched$.subscribe(({ id, patched }) => {
      if (!this.clientId()) return;
      this.update((client) => ({
        ...client,
        leads: client.leads?.map((lead) => (areIdsEqual(lead._id, id) ? patched(lead) : lead)),
      }));
    });
  }

  /** Opens a client's profile. False when the client isn't there, or when another one was asked for meanwhile. */
  async open(clientId: number): Promise<boolean> {
    this.close();
    this.clientId.set(clientId);
    this.endSpinner = this.config.addSpinner();
    return !!(await this.read().finally(this.endSpinner));
  }

  /**
   * Loads the open client anew, from the server if it can be asked. What is on the screen stays until the answer is there.
   * After a failure it stays too, and the user is told.
   */
  async load(): Promise<boolean> {
    if (!this.clientId()) return false;
    const isThere = await this.read();
    if (isThere === false && this._client())
      this.ask.tell({ message: this.translate.instant('a.clientInfoNotAvailable') });
    return !!isThere;
  }

  /** Shows a change that has been sent or queued. It is also applied to what a load brings meanwhile. */
  update(changed: (client: ClientModel) => ClientModel): void {
    this.changes.push(changed);
    this._client.update((client) => client && changed(client));
  }

  /** Shows a change of the client's addresses that has been sent or queued, like `update`. */
  updateAddresses(changed: (addresses: ClientAddress[]) => ClientAddress[]): void {
    this.addressChanges.push(changed);
    this.addresses.update(changed);
  }

  /** Closes the profile. Call it when its screen is left. */
  close(): void {
    this.endSpinner?.();
    this.last = undefined;
    this.changes = [];
    this.clientId.set(0);
    this._client.set(undefined);
    this.isMissing.set(false);
    this.addresses.set([]);
  }

  /** Reads the open client. False when they aren't there, undefined when the answer isn't wanted any more. */
  private async read(isLastTry = false): Promise<boolean | undefined> {
    const load = (this.last = {});
    this.isReading = true;
    const clientId = this.clientId();
    const known = this.changes.length;
    this.addressChanges = [];
    this.clients.forgetDetails();
    void this.loadAddresses(clientId, load);
    let found = await this.clients.fetch(clientId, !!this._client());
    const isAnswer = !!found && this.clients.isFromServer(found);
    if (found?.leads) {
      const leads = isAnswer
        ? await this.reader.withWaitingEstimates(found.leads)
        : await this.reader.withStages(found.leads);
      found = { ...found, leads };
    }
    if (found?.tasks) found = { ...found, tasks: await this.tasks.asChanged(found.tasks) };
    if (this.last !== load) return undefined;
    this.isReading = false;
    this.isMissing.set(!found && !this._client());
    if (!found) return false;
    if (isAnswer) this.changes.splice(0, known);
    this._client.set(this.changes.reduce((client, changed) => changed(client), found));
    // a client who was made offline has got the server's id
    if (!areIdsEqual(found._id, clientId)) void this.loadAddresses(found._id, load);
    this.clientId.set(found._id);
    // the cached client may lack what the user has just done, and a single answer is easily lost
    if (!isAnswer && !isLastTry && this.config.online() && !isTemporaryId(found._id))
      void this.read(true);
    return true;
  }

  private async loadAddresses(client_id: number, load: object): Promise<void> {
    if (isTemporaryId(client_id)) return;
    const { failure, reply } = await this.ask.post('/leads/addresses', { client_id });
    if (failure || this.last !== load) return;
    const { addresses } = reply as { addresses?: RawAddress[] };
    const found = (addresses ?? []).map((one) => this.ux.getFormattedClientAddress(one));
    this.addresses.set(this.addressChanges.reduce((all, changed) => changed(all), found));
  }
}
