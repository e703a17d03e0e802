import { inject, Service, signal } from '@angular/core';
import { CoreService } from '../../../core/core.service';
import { DataStoreService } from '../../../core/data-store.service';
import { HttpService } from '../../../core/http.service';
import { currentOwner } from '../../../offline/cache/own-records';
import type { ProjectFilters } from './project-filters';

const FILTERS = 'clientProjectsFilters';

/** The filters of a client's projects. They stay as long as the user is on screens about this client. */
@Service()
export class ProjectFiltersService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);

  private readonly _filters = signal<ProjectFilters | undefined>(undefined);
  /** The present filters; undefined until those of the last start have been read. */
  readonly filters = this._filters.asReadonly();

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => this._filters.set({}));
    void this.read();
  }

  set(filters: ProjectFilters): void {
    this._filters.set(filters);
    void this.store.setJson(FILTERS, { owner: currentOwner(this.http), filters });
  }

  forget(): void {
    this._filters.set({});
    void this.store.remove(FILTERS);
  }

  private async read(): Promise<void> {
    const stored = await this.store.getJson<{ owner: string; filters: ProjectFilters }>(FILTERS);
    const isOwn = stored?.owner === currentOwner(this.http);
    this._filters.update((filters) => filters ?? ((isOwn && stored?.filters) || {}));
  }
}
