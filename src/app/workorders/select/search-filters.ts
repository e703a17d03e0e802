import { signal } from '@angular/core';
import type { WorkorderFilters } from '../workorder-filters';

/** The filters with which the user searches for a work order to plan. */
export class SearchFilters {
  readonly now = signal<WorkorderFilters>({});
  /** The filters that the user has left out of the search. They come back when its text is deleted. */
  private leftOut?: WorkorderFilters;

  set(filters: WorkorderFilters): void {
    this.leftOut = undefined;
    this.now.set(filters);
  }

  setText(search: string): void {
    if (this.leftOut && !search) this.set({ ...this.leftOut, search });
    else this.now.update((filters) => ({ ...filters, search }));
  }

  leaveOut(): void {
    this.leftOut = this.now();
    this.now.set({ search: this.now().search });
  }

  /** What is stored for the next time: also the filters that were left out of this search. */
  toStore(): WorkorderFilters {
    return { ...(this.leftOut ?? this.now()), search: this.now().search };
  }
}
