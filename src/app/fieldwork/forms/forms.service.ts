import { computed, inject, Service, signal } from '@angular/core';
import type { FormDescriptor, FormServiceConfig } from '../../../../server/fieldwork/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import { allForms, ClockKind, isOwed } from './company-forms';

/** The two forms that a company may ask for with each job. */
export type JobForm = Pick<FormDescriptor, 'form_id' | 'mandatory'>;
export type EventForms = Partial<Record<'safety' | 'finish', JobForm>>;

const EVENT_FORMS = 'event_forms';
const SKIPPED = 'skippedForms';

/** The company's forms: which there are, which the user owes, and their definitions. */
@Service()
export class FormsService {
  private readonly ask = inject(AskService);
  private readonly company = inject(ConfigService);
  private readonly store = inject(DataStoreService);

  readonly config = signal<FormServiceConfig | null>(null);
  /** Known from the last list of jobs on, also without network. */
  readonly eventForms = signal<EventForms>({});
  /** Ids of the forms that the user has passed over. */
  private readonly skipped = signal<string[]>([]);
  private loading?: Promise<void>;

  readonly all = computed(() => allForms(this.config()));

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        this.config.set(null);
        this.eventForms.set({});
        this.skipped.set([]);
      });
    void this.store.getJsonAsync<EventForms>(EVENT_FORMS).then((kept) => {
      if (kept && !this.eventForms().safety && !this.eventForms().finish) this.eventForms.set(kept);
    });
    void this.store.getJsonAsync<string[]>(SKIPPED).then((kept) => {
      if (Array.isArray(kept)) this.skipped.update((ids) => [...new Set([...kept, ...ids])]);
    });
  }

  /** Asks which forms there are. Always ends; without an answer, what the device knows stays. */
  load(): Promise<void> {
    if (!this.company.formio_enabled()) return Promise.resolve();
    return (this.loading ??= this.fetch().finally(() => (this.loading = undefined)));
  }

  /** Those that are asked for when the user clocks in or out. */
  clockForms(kind: ClockKind): FormDescriptor[] {
    const forms = this.config()?.forms.clock ?? [];
    return forms.filter((form) => form.used_as === kind && isOwed(form, this.skipped()));
  }

  setEventForms(descriptors: FormDescriptor[]): void {
    const find = (kind: 'safety' | 'finish'): JobForm | undefined => {
      const found = descriptors.find(({ used_as }) => used_as === kind);
      return found && { form_id: found.form_id, mandatory: found.mandatory };
    };
    this.eventForms.set({ safety: find('safety'), finish: find('finish') });
    void this.store.setJson(EVENT_FORMS, this.eventForms());
  }

  private async fetch(): Promise<void> {
    const { reply } = await this.ask.get('/formio_config');
    const config = reply as FormServiceConfig | undefined;
    if (config?.projectUrl) this.config.set(config);
  }
}
