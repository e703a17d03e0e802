import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { areIdsEqual } from '../../core/records';
import type { NavigationInfo } from './navigation-info';

const KEY = 'navigation_info';

/** Keeps on the device what the last save has made, for the screen that follows a save. */
@Service()
export class LastSaveService {
  private readonly store = inject(DataStoreService);

  read(): Promise<NavigationInfo | null> {
    return this.store.getJsonAsync<NavigationInfo>(KEY);
  }

  async keep(info: NavigationInfo): Promise<void> {
    await this.store.setJson(KEY, info);
  }

  /** Adds the invoice that was made of a work order, if the last save has made that work order. */
  async addInvoice(workorderId: number, invoice_id: number): Promise<void> {
    const info = await this.read();
    if (areIdsEqual(info?.workorder_id, workorderId)) await this.keep({ ...info!, invoice_id });
  }
}
