import {
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { FormDefinition, FormDescriptor } from '../../../../server/fieldwork/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { DateTz } from '../../core/dates';
import { HttpService } from '../../core/http.service';
import { IconComponent } from '../../core/ui/icon.component';
import { SafeUrlPipe } from '../../core/ui/safe-url.pipe';
import type { SubmissionEnd } from '../../offline/forms/form-submission';
import { FormServerService } from '../../offline/forms/form-server.service';
import type { Payload } from '../../offline/offline-request';
import { currentOwner } from '../../offline/own-records';
import { ConfigService } from '../../signin/config.service';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../signin/ux.service';
import { EventsService } from '../events.service';
import { dateOf } from '../job.model';
import type { FormVisit } from './company-forms';
import { playOneAtATime } from './embedded-videos';
import { FormRunService, NAVIGATED_FROM } from './form-run.service';
import { FormSubmitService } from './form-submit.service';
import { FormsService } from './forms.service';
import { FormRendererComponent } from './renderer/form-renderer.component';
import { loadRenderer } from './renderer/load-renderer';
import type { OpenRow } from './renderer/open-rows';

/** The definition and the initial data of the form that is shown. A new object restarts the form. */
interface Shown {
  definition: FormDefinition;
  data: Payload;
  openRows?: OpenRow[];
}

/** What the device stores of a form until it is sent. */
interface Draft {
  data: Payload;
  openRows?: OpenRow[];
  /**
   * Whether the form was refused or couldn't be stored. The user may then leave even a mandatory form, also after a
   * restart.
   */
  hasFailed?: boolean;
  /** Id of the attempt to send under way. After a restart, it prevents a second submission of the same form. */
  mark?: string;
}

/** Shows one company form: loads its definition, submits it, and goes on to what follows. */
@Component({
  selector: 'form-fill',
  imports: [FormRendererComponent, IconComponent, SafeUrlPipe, TranslatePipe],
  templateUrl: './form-fill.component.html',
  styleUrl: './form-fill.component.css',
  encapsulation: ViewEncapsulation.None,
  host: { class: 'company-form', '[class._mandatory]': 'isLocked()' },
})
export class FormFillComponent {
  private readonly alert = inject(AlertService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(EventsService);
  private readonly http = inject(HttpService);
  private readonly forms = inject(FormsService);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly router = inject(Router);
  private readonly runs = inject(FormRunService);
  private readonly server = inject(FormServerService);
  private readonly store = inject(DataStoreService);
  private readonly submits = inject(FormSubmitService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);

  readonly visit = input.required<FormVisit>();
  /** URL of the screen before this one in the history. */
  readonly previous = input<string>();

  private readonly form = signal<FormDescriptor | undefined>(undefined);
  /** The form that is shown; undefined while it is loading, null when it isn't available. */
  protected readonly shown = signal<Shown | null | undefined>(undefined);
  private readonly renderer = viewChild(FormRendererComponent);

  /** What the user has typed so far. */
  private typed?: Payload;
  private openRows: OpenRow[] = [];
  /** A newer definition that arrived after the user had begun with the cached one. */
  private newer?: FormDefinition;
  /** The values of the submission that is being changed, as they were at first. */
  private original: Payload = {};
  private isBusy = false;
  private mark?: string;
  private endVideos?: () => void;
  private isSent = false;
  /** Whether the user corrects a form that the server has refused. */
  private readonly isCorrection = signal(false);
  private readonly hasFailed = signal(false);
  /** Why the server refused the form. */
  protected readonly refusal = signal('');

  protected readonly title = computed(() => {
    const { jobForm } = this.visit();
    if (!jobForm) return this.form()?.form_title ?? '';
    return this.translate.instant(jobForm === 'safety' ? 'b.preJobSafe' : 'b.jobFinish');
  });
  /** Whether the user may leave the form: it is optional, can't be shown or sent, or was submitted before. */
  protected readonly canClose = computed(
    () =>
      !this.form()?.mandatory ||
      !!this.visit().submissionId ||
      this.isCorrection() ||
      this.shown() === null ||
      this.hasFailed(),
  );
  /** Whether the phone's back button and the back swipe are disabled, too. */
  protected readonly isLocked = computed(() => !!this.visit().jobForm && !this.canClose());
  /** URL of the PDF that the form is designed after. It is only shown; the fields are filled in separately. */
  protected readonly pdf = computed(() => {
    const { display, settings } = this.shown()?.definition ?? {};
    const [address, service] = [settings?.pdf?.src, this.forms.config()?.projectUrl];
    const isOurs = !!address && !!service && address.startsWith(`${service}/`);
    return display === 'pdf' && isOurs && this.config.online() ? address : undefined;
  });
  protected readonly showsPdf = signal(true);

  constructor() {
    const { allow_back } = this.ux;
    effect(() => allow_back.set(!this.isLocked()));
    this.destroyRef.onDestroy(() => {
      allow_back.set(true);
      this.endVideos?.();
    });
    effect(() => {
      this.visit();
      untracked(() => void this.open());
    });
  }

  protected async open(): Promise<void> {
    this.shown.set(undefined);
    const form = await this.forms.find(this.visit());
    if (this.destroyRef.destroyed) return;
    this.form.set(form);
    if (!form) return this.leave(await this.origin());
    if (await this.submits.takeUp(form, this.visit())) return this.goOn(form);

    const fetching = this.forms.fetchDefinition(form.form_id);
    const data = await this.firstData(form);
    if (this.destroyRef.destroyed) return;
    // the app has started with it
    if (this.visit().jobForm && this.hasFailed() && !this.previous()) {
      return this.leave(await this.jobUrl());
    }
    const kept = await this.forms.keptDefinition(form.form_id);
    const definition = kept ?? (await fetching);
    const canShow = definition && data && (await hasRenderer());
    if (this.destroyRef.destroyed) return;
    const { openRows } = this;
    this.shown.set(canShow ? { definition: this.prepared(definition), data, openRows } : null);

    const newer = kept && (await fetching);
    if (!canShow || !newer || JSON.stringify(newer) === JSON.stringify(kept)) return;
    if (this.typed) this.newer = newer;
    else if (!this.isBusy) this.shown.set({ definition: this.prepared(newer), data, openRows });
  }

  protected watchVideos(): void {
    this.endVideos?.();
    this.endVideos = playOneAtATime(this.host);
  }

  protected keepDraft(data: Payload): void {
    this.typed = data;
    this.openRows = this.renderer()?.unsavedRows() ?? this.openRows;
    const { openRows, mark } = this;
    const draft: Draft = { data, openRows, hasFailed: this.hasFailed(), mark };
    if (!this.isSent) void this.store.setJson(this.draftKey(), draft);
  }

  protected async reset({ definition }: Shown): Promise<void> {
    if (this.isBusy) return;
    const yes = { class: '_danger' };
    if (this.typed && !(await this.alert.confirm(this.text('a.sureClearForm'), yes))) return;
    this.typed = undefined;
    await this.store.remove(this.draftKey());
    this.shown.set({ definition, data: this.original });
  }

  protected async submit(body: Payload): Promise<void> {
    const form = this.form();
    if (!form || this.isBusy) return;
    this.isBusy = true;
    this.refusal.set('');
    const { jobForm, jobId, submissionId } = this.visit();
    const isNew = jobForm && !submissionId && !this.isCorrection();
    const isOld = isNew && (await this.forms.isFilled(jobId!, jobForm));
    if (isOld) return this.goOn(form); // it was sent in another tab
    const cutOff = this.mark;
    this.mark = this.core.UUID();
    this.keepDraft(body['data'] as Payload);
    const result = await this.submits.submit(form, this.visit(), body, this.mark, cutOff);
    this.isSent = result.end === 'taken' || result.end === 'waiting';
    if (this.isSent) await this.store.remove(this.draftKey());
    // who has gone on to another screen stays there
    if (this.destroyRef.destroyed) return;
    this.renderer()?.submitDone(this.isSent);
    if (this.isSent) return this.goOn(form);
    this.isBusy = false;
    this.mark = undefined;
    this.hasFailed.set(true);
    this.keepDraft(body['data'] as Payload);
    if (result.end === 'refused') this.refusal.set(this.reasonOf(result));
    this.takeNewer();
  }

  /** Leaves the form without sending it. */
  protected async close(): Promise<void> {
    if (this.isBusy) return;
    const form = this.form();
    if (!form) return this.leave(await this.origin());
    const isAsked = !form.mandatory && (form.entity === 'clock' || form.entity === 'app');
    // one that couldn't be shown is asked for again
    if (isAsked && this.shown() !== null) await this.forms.skip(form.form_id);
    const { jobForm, submissionId } = this.visit();
    if (!jobForm) {
      this.mark = undefined;
      this.hasFailed.set(false); // a mandatory form is mandatory again the next time
      if (this.typed) this.keepDraft(this.typed);
      return this.goOn(form);
    }
    // the summary finishes the job on its own
    const isPassedOver = jobForm === 'finish' && !form.mandatory && !submissionId;
    await (isPassedOver && !this.isCorrection()
      ? this.goOn(form)
      : this.leave(await this.origin()));
  }

  private async goOn(form: FormDescriptor): Promise<void> {
    const { jobForm, submissionId } = this.visit();
    if (jobForm) {
      const isFinished = jobForm === 'finish' && !submissionId;
      return this.leave((await this.jobUrl()) + (isFinished ? '/summary' : ''));
    }
    if (form.entity === 'general') return this.leave('/forms');
    await this.runs.goOn(form.form_id, async () => this.leave(await this.origin()));
  }

  private async leave(url: string): Promise<void> {
    if (url === this.previous()) await this.ux.stepBack();
    else await this.router.navigateByUrl(url, { replaceUrl: true });
  }

  /** URL of the screen from which the user opened the form. */
  private async origin(): Promise<string> {
    const from = await this.store.getJsonAsync<string>(NAVIGATED_FROM);
    return from || (this.visit().jobForm ? this.jobUrl() : '/');
  }

  private async jobUrl(): Promise<string> {
    const { jobId } = this.visit();
    const job = await this.events.event(jobId!);
    const date = (job && dateOf(job)) || DateTz.getDateInTz(this.config.timezone());
    return `/fieldworker/job/${jobId}/${date}`;
  }

  // ── the form's content ──

  private async firstData(form: FormDescriptor): Promise<Payload | undefined> {
    const { submissionId } = this.visit();
    const refused = await this.submits.refused(form, this.visit());
    this.isCorrection.set(!!refused);
    const draft = await this.store.getJsonAsync<Draft>(this.draftKey());
    this.typed = draft?.data;
    this.openRows = draft?.openRows ?? [];
    // only if the app has started with this form; otherwise it is a new submission, even if it starts with a draft
    this.mark = this.previous() ? undefined : draft?.mark;
    this.hasFailed.set(!!draft?.hasFailed);
    if (refused) this.original = refused;
    else if (submissionId) {
      const { data } = await this.server.submission(form.form_id, submissionId);
      if (!data) return undefined;
      this.original = data.data;
    }
    return this.typed ?? this.original;
  }

  /** Adds the values that the form's author may refer to. */
  private prepared(definition: FormDefinition): FormDefinition {
    const { jobId, clientId, submissionId } = this.visit();
    const named = this.forms.config()?.formProperties;
    const own = {
      baseUrl: this.config.url(),
      user_id: this.users.user().id,
      ...(jobId && { client_id: clientId, event_id: jobId }),
      ...(submissionId && { editSubmission: true }),
    };
    return { ...definition, properties: { ...definition.properties, ...own, ...named } };
  }

  /** Switches to the newer definition, as the refusal may concern a field that the cached definition lacks. */
  private takeNewer(): void {
    const { newer, typed, openRows } = this;
    if (newer && typed)
      this.shown.set({ definition: this.prepared(newer), data: typed, openRows });
    this.newer = undefined;
  }

  private reasonOf({ labels = [], message }: SubmissionEnd): string {
    if (labels.length) return `${this.text('a.formIsInvalid').trim()} ${labels.join(', ')}`;
    return message || this.text('a.somethingWrong');
  }

  /** Storage key of the form's draft. A job's form has a draft for each job. */
  private draftKey(): string {
    const { jobId } = this.visit();
    const job = jobId ? `_${jobId}` : '';
    return `form.data${this.form()?.form_id}${job} ${currentOwner(this.http)}`;
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/** Whether the renderer's libraries could be loaded; without network they may be missing. */
const hasRenderer = () =>
  loadRenderer().then(
    () => true,
    () => false,
  );
