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
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { fromEvent } from 'rxjs';
import type { FormDefinition, FormDescriptor } from '../../../../server/fieldwork/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { DateTz } from '../../core/dates';
import { APP_LIFE } from '../../core/platform/app-life';
import { IconComponent } from '../../core/ui/icon.component';
import { SafeUrlPipe } from '../../core/ui/safe-url.pipe';
import { ignoreSecondTap } from '../../core/ui/second-tap';
import { withAnswersOfOthers } from '../../offline/forms/shared-answers';
import type { RefusedForm } from '../../offline/forms/form-submissions.service';
import type { Payload } from '../../offline/queue/offline-request';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { EventsService } from '../events.service';
import { dateOf } from '../job.model';
import { type FormVisit, LONGEST_FILLING } from './company-forms';
import { earlierAnswers, wordsOf } from './earlier-answers';
import { playOneAtATime } from './embedded-videos';
import { FormDraftsService } from './form-drafts.service';
import { FormRunService, NAVIGATED_FROM } from './form-run.service';
import { FormSubmitService } from './form-submit.service';
import { FormsService } from './forms.service';
import { FormRendererComponent } from './renderer/form-renderer.component';
import type { HiddenAnswers } from './renderer/hidden-answers';
import { loadRenderer } from './renderer/load-renderer';
import type { OpenRow } from './renderer/open-rows';

/** The definition and the initial data of the form that is shown. A new object restarts the form. */
interface Shown {
  definition: FormDefinition;
  data: Payload;
  openRows?: OpenRow[];
  hidden?: HiddenAnswers;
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
  private readonly drafts = inject(FormDraftsService);
  private readonly forms = inject(FormsService);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly router = inject(Router);
  private readonly runs = inject(FormRunService);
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
  private hidden?: HiddenAnswers;
  /** A newer definition that arrived after the user had begun with the cached one. */
  private newer?: FormDefinition;
  /** The values of the submission that is being changed, as they were at first. */
  private original: Payload = {};
  /** See `QueuedFormSubmission`. */
  private seen?: Payload[];
  /** Whether `sendAgain` was called. Once is enough: a form service may change an answer each time it gets it. */
  private isSentAgain = false;
  private isBusy = false;
  private mark?: string;
  private isQueued = false;
  private endVideos?: () => void;
  private isSent = false;
  /** The form that the user corrects, as the server has refused it after it had waited. */
  private readonly refused = signal<RefusedForm | undefined>(undefined);
  private readonly hasFailed = signal(false);
  /** Whether the user has left the form half filled on another day, and now sees those answers again. */
  protected readonly isFromAnotherDay = signal(false);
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
      !!this.refused() ||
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
  /** Answers of a refused form that the company's form has no field for any more. */
  protected readonly earlier = computed(() => {
    const [refused, shown] = [this.refused(), this.shown()];
    if (!refused || shown === undefined) return [];
    return earlierAnswers(this.original, refused.item.words ?? {}, shown?.definition);
  });

  constructor() {
    const { allow_back } = this.ux;
    effect(() => allow_back.set(!this.isLocked()));
    this.destroyRef.onDestroy(() => {
      allow_back.set(true);
      this.endVideos?.();
    });
    const settle = () => this.renderer()?.settle();
    this.destroyRef.onDestroy(inject(APP_LIFE).onActive((isActive) => isActive || settle()));
    fromEvent(window, 'pagehide')
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        settle();
        this.drafts.writeAtExit();
      });
    effect(() => {
      this.visit();
      untracked(() => void this.open());
    });
  }

  protected async open(): Promise<void> {
    this.shown.set(undefined);
    const refused = await this.submits.refused(this.visit());
    const form = await this.submits.find(this.visit(), refused);
    if (this.destroyRef.destroyed) return;
    this.refused.set(refused);
    this.form.set(form);
    if (!form) return this.leave(await this.origin());
    if (await this.submits.takeUp(form, this.visit())) return this.goOn(form);
    if (!refused && (await this.drafts.read(this.draftId()))?.isQueued) {
      await this.submits.noteSent(form, this.visit());
      await this.drafts.remove(this.draftId());
      // the app has started with it
      if (!this.previous()) return this.goOn(form);
    }

    if (!refused) void this.lookAtJob(form);

    const fetching = this.forms.fetchDefinition(form.form_id);
    const data = await this.firstData(form, fetching);
    if (this.destroyRef.destroyed) return;
    // the app has started with it
    if (this.visit().jobForm && this.hasFailed() && !refused && !this.previous()) {
      return this.leave(await this.jobUrl());
    }
    const kept = await this.forms.keptDefinition(form.form_id);
    // the refusal may concern a field that the cached definition lacks
    const definition = refused ? ((await fetching) ?? kept) : (kept ?? (await fetching));
    const canShow = definition && data && (await hasRenderer());
    if (this.destroyRef.destroyed) return;
    const unsaved = { openRows: this.openRows, hidden: this.hidden };
    this.shown.set(canShow ? { definition: this.prepared(definition), data, ...unsaved } : null);

    const newer = kept && !refused && (await fetching);
    this.renderer()?.settle();
    if (!canShow || !newer || JSON.stringify(newer) === JSON.stringify(kept)) return;
    if (this.typed) this.newer = newer;
    else if (!this.isBusy) this.shown.set({ definition: this.prepared(newer), data, ...unsaved });
  }

  /** Leaves a job's form when the leader's other phone has sent it, unless the user has begun to fill it here. */
  private async lookAtJob(form: FormDescriptor): Promise<void> {
    const { jobForm, jobId, submissionId } = this.visit();
    if (!jobForm || submissionId) return;
    const { data } = await this.events.fetch(jobId!, DateTz.getDateInTz(this.config.timezone()));
    const isOpen = !this.typed && !this.isBusy && !this.destroyRef.destroyed;
    if (isOpen && data?.forms?.[jobForm]) await this.goOn(form);
  }

  protected watchVideos(): void {
    this.endVideos?.();
    this.endVideos = playOneAtATime(this.host);
  }

  protected keepDraft(data: Payload): void {
    this.typed = data;
    this.openRows = this.renderer()?.unsavedRows() ?? this.openRows;
    this.hidden = this.renderer()?.unsentAnswers() ?? this.hidden;
    const { openRows, hidden, mark, isQueued } = this;
    const hasFailed = this.hasFailed();
    const original = this.visit().submissionId || this.refused() ? this.original : undefined;
    if (!this.isSent)
      this.drafts.write(this.draftId(), {
        ...{ data, openRows, hidden, original, hasFailed, mark, isQueued },
      });
  }

  protected async reset({ definition }: Shown): Promise<void> {
    if (this.isBusy) return;
    this.renderer()?.settle();
    const yes = { class: '_danger' };
    if (this.typed && !(await this.alert.confirm(this.text('a.sureClearForm'), yes))) return;
    this.typed = undefined;
    this.isFromAnotherDay.set(false);
    await this.drafts.remove(this.draftId());
    this.shown.set({ definition, data: this.original });
  }

  protected async submit(body: Payload): Promise<void> {
    const form = this.form();
    if (!form || this.isBusy) return;
    this.isBusy = true;
    this.refusal.set('');
    const { jobForm, jobId, submissionId } = this.visit();
    const corrected = this.refused();
    const isNew = jobForm && !submissionId && !corrected;
    const isOld = isNew && (await this.forms.isFilled(jobId!, jobForm));
    if (isOld) return this.goOn(form); // it was sent in another tab
    const earlier = this.mark;
    const mark = (this.mark = this.core.UUID());
    this.keepDraft(body['data'] as Payload);
    const words = { ...corrected?.item.words, ...wordsOf(this.shown()!.definition) };
    const onStored = () => {
      this.isQueued = true;
      this.keepDraft(body['data'] as Payload);
    };
    const tries = { mark, earlier, corrected, onStored };
    // After a refusal the form is sent as the user sees it, as the answers of others may be the reason.
    const seen = corrected || this.hasFailed() ? undefined : this.seen;
    const result = await this.submits.submit(form, this.visit(), { body, words, seen }, tries);
    if (result.joined && !this.isSentAgain && !this.destroyRef.destroyed)
      return this.sendAgain(result.joined);
    this.isSent = result.end === 'taken' || result.end === 'waiting';
    if (this.isSent) await this.drafts.remove(this.draftId());
    else {
      this.mark = undefined;
      this.isQueued = false;
      this.hasFailed.set(true);
      this.keepDraft(body['data'] as Payload);
    }
    // who has gone on to another screen stays there
    if (this.destroyRef.destroyed) return;
    this.renderer()?.submitDone(this.isSent);
    if (this.isSent) return this.goOn(form);
    this.isBusy = false;
    if (result.end === 'refused') this.refusal.set(result.message || this.text('a.somethingWrong'));
    if (corrected) this.refused.set((await this.submits.refused(this.visit())) ?? corrected);
    this.takeNewer();
    if (result.end === 'refused') await this.lookForChanges(form);
  }

  /**
   * Sends the answers that the user's and the office's have become together with all that follows from them, such as a
   * total, which neither of them has seen.
   */
  private async sendAgain(joined: Payload): Promise<void> {
    this.isSentAgain = true;
    this.original = joined;
    this.seen = [joined];
    this.mark = undefined;
    this.isQueued = false;
    this.keepDraft(joined);
    this.isBusy = false;
    await this.renderer()?.submitAnswers(joined);
  }

  /**
   * Looks whether the company has changed the form since it was opened, as the refusal may concern a new question. If it
   * has replaced a job's form, the crew's next try opens the other one.
   */
  private async lookForChanges({ form_id }: FormDescriptor): Promise<void> {
    const now = await this.forms.fetchDefinition(form_id);
    const { jobForm, jobId } = this.visit();
    const job = now || !jobForm ? undefined : await this.events.event(jobId!);
    if (job) await this.events.refresh(dateOf(job), dateOf(job));
    const shown = this.shown()?.definition;
    if (!now || !shown || this.isBusy || this.destroyRef.destroyed) return;
    if (JSON.stringify(now.components) === JSON.stringify(shown.components)) return;
    this.renderer()?.settle();
    this.newer = now;
    this.takeNewer();
  }

  /** Leaves the form without sending it. */
  protected async close(): Promise<void> {
    // while the next form is being opened, another tap would end the series of forms
    if (this.isBusy || this.router.currentNavigation()) return;
    ignoreSecondTap();
    const form = this.form();
    if (!form || this.visit().refusedAt) return this.leave(await this.origin());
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
    await (isPassedOver && !this.refused() ? this.goOn(form) : this.leave(await this.origin()));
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
    if (this.visit().refusedAt) return this.previous() || '/';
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

  private async firstData(
    form: FormDescriptor,
    fetching: Promise<FormDefinition | undefined>,
  ): Promise<Payload | undefined> {
    const { submissionId } = this.visit();
    const refused = this.refused();
    const kept = await this.drafts.read(this.draftId());
    const isClockIn = form.entity === 'clock' && form.used_as === 'in' && !refused;
    const isOld = Date.now() - (kept?.at ?? Date.now()) > LONGEST_FILLING;
    const draft = isClockIn && isOld ? null : kept;
    const dayOf = (at = Date.now()) => new Date(at).toDateString();
    this.isFromAnotherDay.set(!!draft && dayOf(draft.at) !== dayOf());
    this.typed = draft?.data;
    this.openRows = draft?.openRows ?? [];
    this.hidden = draft?.hidden;
    // only if the app has started with this form; otherwise it is a new submission, even if it starts with a draft
    this.mark = this.previous() ? undefined : draft?.mark;
    this.hasFailed.set(!!draft?.hasFailed);
    this.seen = undefined;
    this.isSentAgain = false;
    if (refused) {
      this.refusal.set(refused.note.refusal || this.text('a.somethingWrong'));
      this.original = await this.submits.refusedAnswers(refused);
    } else if (submissionId) {
      const answers = await this.submits.answers(form.form_id, submissionId);
      if (!answers) return undefined;
      this.original = answers.data;
      this.seen = answers.seen;
    }
    // the form may have been left half-way, and changed by somebody else since
    if (draft?.original) {
      const definition = (await this.forms.keptDefinition(form.form_id)) ?? (await fetching);
      const words = refused?.item.words ?? (definition && wordsOf(definition));
      this.typed = withAnswersOfOthers([draft.original], draft.data, this.original, words);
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
    const { newer, typed: data, openRows, hidden } = this;
    if (newer && data) this.shown.set({ definition: this.prepared(newer), data, openRows, hidden });
    this.newer = undefined;
  }

  /** Id of the form's draft. A job's form has a draft for each job, and a form that is changed has one of its own. */
  private draftId(): string {
    const { jobId, submissionId } = this.visit();
    const refused = this.refused();
    if (refused) return `${refused.note.at}`;
    return [this.form()?.form_id, jobId, submissionId].filter(Boolean).join('_');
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
