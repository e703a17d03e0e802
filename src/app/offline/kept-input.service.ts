import { inject, Service } from '@angular/core';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { currentOwner } from './own-records';

/**
 * Keeps what a user types into a form, a note or a letter on the device, until it is sent or thrown away on purpose.
 * Only the same user gets it back. `form` names the form and, where there are several, the record.
 */
@Service()
export class KeptInputService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);

  /** Gives false when the device is full. */
  keep(form: string, input: unknown): Promise<boolean> {
    return this.store.setJson(this.keyOf(form), input);
  }

  async read<T>(form: string): Promise<T | undefined> {
    return (await this.store.getJsonAsync<T>(this.keyOf(form))) ?? undefined;
  }

  drop(form: string): Promise<boolean> {
    return this.store.remove(this.keyOf(form));
  }

  private keyOf(form: string): string {
    return `local_form_${form} ${currentOwner(this.http)}`.trim();
  }
}
