import { inject, Service } from '@angular/core';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { currentOwner } from '../offline/own-records';

/** What a form leaves when the user looks at a PDF or goes to make a client, for the screen that comes again. */
export type CreationDraft = 'clientCreation' | 'leadCreation' | 'task';

/** Each user has drafts of their own; a sign-out removes them. */
@Service()
export class CreationDraftsService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);

  keep(name: CreationDraft, record: object): void {
    void this.store.setJson(this.keyOf(name), record);
  }

  read<T>(name: CreationDraft): Promise<T | null> {
    return this.store.getJsonAsync<T>(this.keyOf(name));
  }

  remove(...names: CreationDraft[]): void {
    void this.store.removeMany(names.map((name) => this.keyOf(name)));
  }

  private keyOf(name: CreationDraft): string {
    return `${name} ${currentOwner(this.http)}`;
  }
}
