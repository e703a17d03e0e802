import { inject, Service, signal } from '@angular/core';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';

/** The two forms that a company may ask for with each job. */
export type JobForm = Pick<FormDescriptor, 'form_id' | 'mandatory'>;
export type EventForms = Partial<Record<'safety' | 'finish', JobForm>>;

const KEY = 'event_forms';

/** The company's forms: which there are, which the user owes, and their definitions. */
@Service()
export class FormsService {
  private readonly store = inject(DataStoreService);

  /** Known from the last list of jobs on, also without network. */
  readonly eventForms = signal<EventForms>({});

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.eventForms.set({}));
    void this.store.getJsonAsync<EventForms>(KEY).then((kept) => {
      if (kept && !this.eventForms().safety && !this.eventForms().finish) this.eventForms.set(kept);
    });
  }

  setEventForms(descriptors: FormDescriptor[]): void {
    const find = (kind: 'safety' | 'finish'): JobForm | undefined => {
      const found = descriptors.find(({ used_as }) => used_as === kind);
      return found && { form_id: found.form_id, mandatory: found.mandatory };
    };
    this.eventForms.set({ safety: find('safety'), finish: find('finish') });
    void this.store.setJson(KEY, this.eventForms());
  }
}
