import { computed, effect, inject, Service, signal, untracked } from '@angular/core';
import type {
  FormDefinition,
  FormDescriptor,
  FormServiceConfig,
} from '../../../../server/fieldwork/records';
import type { Day } from '../../../../server/core/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { DateTz } from '../../core/dates';
import { firstScreenShown } from '../../core/first-screen';
import { HttpService } from '../../core/http.service';
import { whenIdle } from '../../core/idle';
import { FormServerService } from '../../offline/forms/form-server.service';
import { currentOwner } from '../../offline/cache/own-records';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import type { ClockKind, FormVisit, JobFormKind } from './company-forms';
import { FormListsService } from './form-lists.service';

/** What the device stores about a job's form. */
export type JobForm = Pick<FormDescriptor, 'form_id' | 'mandatory'>;
export type EventForms = Partial<Record<JobFormKind, JobForm>>;

const EVENT_FORMS = 'event_forms';
/** Storage key for the ids of forms that the user has closed instead of filling them. */
const SKIPPED = 'skippedForms';
/** Storage key for the ids of the forms that were filled on this device, by job. */
const JOB_FORMS = 'jobForms';
/** Number of jobs whose filled forms the device remembers. */
const MOST_JOBS = 200;
/**
 * Storage key for the ids of clock forms that were filled since the user last clocked in or out. The owner follows it, as
 * the tap that the forms belong to outlasts the session too.
 */
const CLOCK_FORMS = 'filledClockForms';
interface FilledToday {
  day: Day;
  ids: string[];
}
const definitionKey = (formId: string) => `form_${formId}`;

/** The company's forms: which exist, which are due, and their definitions. */
@Service()
export class FormsService {
  private readonly ask = inject(AskService);
  private readonly core = inject(CoreService);
  private readonly company = inject(ConfigService);
  private readonly http = inject(HttpService);
  private readonly lists = inject(FormListsService);
  private readonly server = inject(FormServerService);
  private readonly store = inject(DataStoreService);
  private readonly work = inject(WaitingWorkService);
  private readonly users = inject(UserService);

  readonly config = this.server.config;
  /** The forms that the company asks for at each job; known offline too once a list of jobs was loaded. */
  readonly eventForms = signal<EventForms>({});

  /** Forms that don't belong to a job, by category. */
  readonly byCategory = computed(() => (this.isUsed() && this.config()?.forms) || {});
  readonly all = computed(() => Object.values(this.byCategory()).flat());
  private readonly filledClockForms = signal<string[]>([]);
  /** Mandatory forms that the user hasn't filled yet and that block the next clock-in or clock-out. */
  readonly mandatoryForms = computed(() =>
    this.owedClockForms(this.users.isClockedIn() ? 'out' : 'in').filter(
      ({ mandatory }) => mandatory,
    ),
  );
  /** Whether the company uses forms. */
  readonly isUsed = computed(() => this.company.done() && this.company.formio_enabled());

  private readonly restored = this.restore();
  private loading?: Promise<void>;
  /** Ids of the app-start forms that the user has sent in this run; the next run asks for them again. */
  readonly filledAppForms = new Set<string>();
  /** Ids of the form definitions that were loaded in this run of the app. */
  private readonly fetched = new Set<string>();

  constructor() {
    this.core.on('logout').subscribe(() => {
      this.eventForms.set({});
      this.filledClockForms.set([]);
      this.fetched.clear();
      this.filledAppForms.clear();
    });
    effect(() => {
      if (this.isUsed()) untracked(() => void this.readClockForms());
    });
    effect(() => {
      if (this.isUsed() && this.company.online()) untracked(() => void this.load());
    });
    effect(() => {
      const { safety, finish } = this.eventForms();
      const ids = [safety, finish, ...this.all()].flatMap((form) => form?.form_id ?? []);
      if (this.isUsed() && ids.length && this.company.online())
        this.prefetch(ids).catch(() => undefined);
    });
  }

  /** Loads the list of forms. Always settles; without an answer the known list stays. */
  load(): Promise<void> {
    if (!this.isUsed()) return Promise.resolve();
    return (this.loading ??= this.fetch().finally(() => (this.loading = undefined)));
  }

  // ── which form is for what ──

  setEventForms(descriptors: FormDescriptor[]): void {
    const find = (kind: JobFormKind): JobForm | undefined => {
      const found = descriptors.find(({ used_as }) => used_as === kind);
      return found && { form_id: found.form_id, mandatory: found.mandatory };
    };
    this.eventForms.set({ safety: find('safety'), finish: find('finish') });
    void this.store.setJson(EVENT_FORMS, this.eventForms());
  }

  /** Finds the company's form for a URL; undefined when the company has no such form. */
  async find({ jobForm, formId }: FormVisit): Promise<FormDescriptor | undefined> {
    await this.core.onComplete('config');
    if (jobForm) {
      await this.restored;
      const form = this.eventForms()[jobForm];
      return form && { ...form, form_title: '', used_as: jobForm, entity: 'event' };
    }
    const find = () => this.all().find(({ form_id }) => form_id === formId);
    if (!find()) await this.load();
    return find();
  }

  /** Forms that are due when the user clocks in or out. */
  async clockForms(kind: ClockKind): Promise<FormDescriptor[]> {
    await this.readClockForms(); // another tab may have filled some
    const skipped = await this.skipped();
    return this.owedClockForms(kind).filter(
      ({ form_id, mandatory }) => mandatory || !skipped.includes(form_id),
    );
  }

  /** Remembers a filled clock form, so that an interrupted clock-in doesn't ask for it again. */
  async noteClockForm(formId: string): Promise<void> {
    await this.readClockForms();
    this.filledClockForms.update((ids) => [...new Set([...ids, formId])]);
    const filled: FilledToday = { day: this.today(), ids: this.filledClockForms() };
    await this.store.setJson(this.clockFormsKey(), filled);
  }

  /** Makes all clock forms due again, after the user has clocked in or out. */
  async forgetClockForms(): Promise<void> {
    this.filledClockForms.set([]);
    await this.store.remove(this.clockFormsKey());
  }

  /** The form that is due when the user has created an estimate. */
  readonly estimateForm = computed(() => this.all().find(({ used_as }) => used_as === 'created'));

  /** Forms that are due when the app starts. */
  async appForms(): Promise<FormDescriptor[]> {
    const waiting = await this.work.read('formSubmitted').catch(() => []);
    const queued = waiting.map(({ item }) => item._fid);
    const done = [...(await this.skipped()), ...queued, ...this.filledAppForms];
    return this.all().filter(({ entity, form_id }) => entity === 'app' && !done.includes(form_id));
  }

  /** Remembers that the user doesn't want to be asked for an optional form again. */
  async skip(formId: string): Promise<void> {
    await this.store.setJson(SKIPPED, [...new Set([...(await this.skipped()), formId])]);
  }

  /** Whether this form of the job was filled on this device. */
  async isFilled(jobId: number, jobForm: JobFormKind): Promise<boolean> {
    await this.restored;
    const { form_id = '' } = this.eventForms()[jobForm] ?? {};
    return !!(await this.jobForms())[jobId]?.includes(form_id);
  }

  async noteFilled(jobId: number, formId: string): Promise<void> {
    const { [jobId]: known = [], ...others } = await this.jobForms();
    const kept = Object.entries(others).slice(1 - MOST_JOBS);
    const filled = [...new Set([...known, formId])];
    await this.store.setJson(JOB_FORMS, { ...Object.fromEntries(kept), [jobId]: filled });
  }

  /** Lets a job's form be filled again, after the user has given up the one that was queued. */
  async forgetFilled(jobId: number, formId: string): Promise<void> {
    const known = await this.jobForms();
    const filled = (known[jobId] ?? []).filter((id) => id !== formId);
    await this.store.setJson(JOB_FORMS, { ...known, [jobId]: filled });
  }

  // ── definitions ──

  /** Reads a form's definition from the cache, which may be outdated. */
  async keptDefinition(formId: string): Promise<FormDefinition | null> {
    return this.store.getJsonAsync<FormDefinition>(definitionKey(formId));
  }

  /**
   * Loads a form's definition from the form service and caches it for offline use; undefined when it isn't available.
   */
  async fetchDefinition(formId: string): Promise<FormDefinition | undefined> {
    const { data } = await this.server.definition(formId);
    if (!data) return;
    this.fetched.add(formId);
    await this.store.setJson(definitionKey(formId), data);
    return data;
  }

  private async restore(): Promise<void> {
    const kept = await this.store.getJsonAsync<EventForms>(EVENT_FORMS);
    const { safety, finish } = this.eventForms();
    if (kept && !safety && !finish) this.eventForms.set(kept);
  }

  private async readClockForms(): Promise<void> {
    const filled = await this.store.getJsonAsync<FilledToday>(this.clockFormsKey());
    this.filledClockForms.set(filled?.day === this.today() ? filled.ids : []);
  }

  private clockFormsKey(): string {
    return `${CLOCK_FORMS} ${currentOwner(this.http)}`;
  }

  private owedClockForms(kind: ClockKind): FormDescriptor[] {
    return this.all().filter(
      ({ entity, used_as, form_id }) =>
        entity === 'clock' && used_as === kind && !this.filledClockForms().includes(form_id),
    );
  }

  private today(): Day {
    return DateTz.getDateInTz(this.company.timezone());
  }

  private async fetch(): Promise<void> {
    await firstScreenShown();
    const { reply } = await this.ask.get('/formio_config');
    const config = reply as FormServiceConfig | undefined;
    if (config?.projectUrl) this.server.use(config);
  }

  /**
   * Loads the renderer and these definitions, so that the first form opens offline too. Definitions that the device lacks
   * don't wait until it is idle: a crew may lose the network soon after the start, and can't begin a job without its form.
   */
  private async prefetch(formIds: string[]): Promise<void> {
    await firstScreenShown();
    for (const id of formIds) {
      if (!this.fetched.has(id) && !(await this.keptDefinition(id))) await this.fetchDefinition(id);
    }
    await whenIdle();
    const { preload } = await import('./renderer/load-renderer');
    await preload();
    for (const id of formIds) {
      // a definition that fails to load is requested again when the network returns
      if (!this.fetched.has(id)) await this.fetchDefinition(id);
      const definition = await this.keptDefinition(id);
      if (definition) await this.lists.prepare(definition);
    }
  }

  private async skipped(): Promise<string[]> {
    return (await this.store.getJsonAsync<string[]>(SKIPPED)) ?? [];
  }

  private async jobForms(): Promise<Record<number, string[]>> {
    return (await this.store.getJsonAsync<Record<number, string[]>>(JOB_FORMS)) ?? {};
  }
}
