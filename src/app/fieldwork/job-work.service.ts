import { inject, Service } from '@angular/core';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { copy } from '../core/records';
import { createMutex } from '../core/mutex';
import { snapshot } from '../offline/queue/offline-request';
import { currentOwner } from '../offline/cache/own-records';
import { IN_PROGRESS, isOutdated, type JobWork } from './job.model';

type ById = Record<number, JobWork | undefined>;

/**
 * Stores what the user has done at jobs without a summary yet. These times exist nowhere else, so they outlast the
 * cached jobs: a sign-out, "Clear cache" and a full device.
 */
@Service()
export class JobWorkService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly turn = createMutex();

  async read(): Promise<ById> {
    return (await this.store.getJsonAsync<ById>(this.key())) ?? {};
  }

  /** Adds to the stored work of a job. */
  async note(id: number, work: JobWork): Promise<void> {
    const news = snapshot(work);
    if (Object.keys(news).length) await this.edit((all) => copy({ [id]: news }, all));
  }

  drop(id: number): Promise<void> {
    return this.edit((all) => void delete all[id]);
  }

  /** Deletes work that the server knows by now. */
  async settle(sent: AgendaEntry[]): Promise<void> {
    const isKnown = (all: ById) => (entry: AgendaEntry) =>
      !!all[entry.id] && isOutdated(all[entry.id]!, entry);
    const hasNewStart = (all: ById) => (entry: AgendaEntry) =>
      !!all[entry.id] && !all[entry.id]!.isStartKnown && Number(entry.event_state) >= IN_PROGRESS;
    const all = await this.read();
    if (sent.some(isKnown(all)) || sent.some(hasNewStart(all))) {
      await this.edit((all) => {
        sent.filter(isKnown(all)).forEach(({ id }) => delete all[id]);
        sent.filter(hasNewStart(all)).forEach(({ id }) => (all[id]!.isStartKnown = true));
      });
    }
  }

  private async edit(change: (all: ById) => void): Promise<void> {
    if (!currentOwner(this.http)) return; // they have left meanwhile
    const key = this.key();
    await this.turn('job_work', async () => {
      const all = (await this.store.getJsonAsync<ById>(key)) ?? {};
      change(all);
      if (Object.keys(all).length) await this.store.setJson(key, all);
      else await this.store.remove(key);
    });
  }

  private key(): string {
    return `job_work ${currentOwner(this.http)}`;
  }
}
