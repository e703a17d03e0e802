import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ProjectDialogsService } from '../../clients/projects/project-dialogs.service';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { briefly } from '../../core/briefly';
import { CoreService } from '../../core/core.service';
import { DateTz, formatDate } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import { questionAbout } from '../../core/text';
import { CleanHtmlPipe } from '../../core/ui/clean-html.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { FormComponent } from '../../formengine/form.component';
import type { FormComponentSpec, Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { settings } from '../../formengine/reactive';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { RawEstimate } from '../../company/models/estimate.model';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { AddedWorkService } from '../added-work.service';
import { EventsService } from '../events.service';
import { COMPLETED, DECLINED, isNew, setStatus } from '../job-items/job-line';
import { FINISHED, type JobRecord } from '../job.model';
import { TrackerService } from '../tracker/tracker.service';
import { JobMenuService } from './job-menu.service';
import { OpenJobService } from './open-job.service';
import {
  isDoubtfulNight,
  isPutOff,
  type KeptUse,
  newValues,
  onItsDay,
  type StopSummary,
  summaryOf,
  type SummaryValues,
  timeFault,
  valuesOf,
} from './stop-summary';
import { UnplannedWorkService } from './unplanned-work.service';

/** The values of the summary's form, as the device stores them until they are sent. */
type Entry = SummaryValues & {
  /** The form's initial values. Where the job has newer ones by now, these replace the stored input. */
  from: SummaryValues;
  used: KeptUse;
};

/** Closes the work on a job: asks for its times, what was done and used, and then offers the next step. */
@Component({
  selector: 'app-job-summary',
  imports: [CleanHtmlPipe, FormComponent, IconComponent, TranslatePipe],
  templateUrl: './job-summary.component.html',
  styleUrls: ['../../formengine/record-form.css', './job-summary.component.css'],
  encapsulation: ViewEncapsulation.None,
})
export class JobSummaryComponent {
  private readonly addedWork = inject(AddedWorkService);
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly dialogs = inject(ProjectDialogsService);
  private readonly events = inject(EventsService);
  private readonly forms = inject(WFormService);
  private readonly router = inject(Router);
  private readonly tracker = inject(TrackerService);
  private readonly translate = inject(TranslateService);
  private readonly unplanned = inject(UnplannedWorkService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);
  protected readonly menu = inject(JobMenuService);
  protected readonly open = inject(OpenJobService);

  readonly data = input.required<JobRecord>();
  readonly reload = output<void>();

  private readonly shownForm = viewChild.required(FormComponent);
  /** Whether the summary is saved or queued. */
  protected readonly workIsDone = signal(false);
  private readonly isSending = signal(false);
  /** The first of today's other jobs that isn't finished. */
  protected readonly nextJob = signal<JobRecord | undefined>(undefined);

  protected readonly form = computed(() => {
    const job = untracked(this.data);
    return {
      config: this.forms.getForm(`summary_${job.id}`, {
        store: true,
        class: 'record-form _inner',
        components: this.components(),
      }),
      entry: this.entryOf(job),
    };
  });

  /**
   * The day that the summary is about, unless that is today. Diego goes on with Monday's job on Tuesday: "Finish work" asks when the
   * work ended on Monday.
   */
  protected readonly earlierDay = computed(() => {
    const job = this.data();
    const begun = isPutOff(job) ? undefined : job.event_report.ev_start_work;
    const day = begun?.slice(0, 10) || job.date;
    const isToday = day === DateTz.getDateInTz(this.config.timezone());
    return isToday ? '' : formatDate(this.config, day, 'date');
  });

  protected readonly canLead = computed(
    () => this.config.online() && this.open.isLeader() && !!this.config.permissions().SCPI,
  );
  protected readonly canInvoice = computed(
    () =>
      this.canLead() &&
      !this.open.hasLostWorkorder() &&
      !!this.config.permissions().ATCPI &&
      this.data().services.some(
        ({ invoice_id, service_status }) =>
          !Number(invoice_id) && Number(service_status) !== DECLINED,
      ),
  );
  protected readonly isClockedIn = this.tracker.trackerState;

  constructor() {
    // the lines that it has completed, or that the crew has added, may have waited
    this.core
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        if (this.workIsDone()) this.reload.emit();
        else void this.open.showSentLines();
      });
  }

  // ── the form ──

  private entryOf(job: JobRecord): Entry & Submission {
    const values = this.knownValues(job);
    const open = this.open;
    return {
      ...values,
      from: values,
      // the lines keep these amounts; the form's copy on the device has them too
      get used() {
        return open.used();
      },
      set used(kept) {
        open.use(job.id, kept);
      },
    };
  }

  private knownValues(job: JobRecord): SummaryValues {
    return untracked(() =>
      valuesOf(job.event_report, {
        isEntered: this.isEntered(job),
        otherStarts: this.open.otherStarts(),
        otherRides: this.open.otherRides(),
        otherEnds: this.open.otherEnds(),
        plannedStart: job.start,
        clockedOutAt: this.tracker.clockedOutAt(),
        clockedInAt: this.tracker.clockedInAt(),
        putOffTo: isPutOff(job) ? job.start : undefined,
        hasNewLine: this.mayComplete() && job.services.some(isNew),
      }),
    );
  }

  /** Whether the leader has entered the job's times before, so that their day is known. */
  private isEntered({ pdfs }: JobRecord): boolean {
    return !!pdfs.report || this.open.hasWaitingSummary();
  }

  protected restored(): void {
    const { entry } = this.form();
    const job = this.data();
    const now = this.knownValues(job);
    const names = Object.keys(now) as (keyof SummaryValues)[];
    const isChanged = names.some((name) => entry.from[name] !== now[name]);
    // the app has ended while it was saved: the server's amounts include the user's
    if (isChanged && names.every((name) => entry[name] === now[name])) this.open.resetUse();
    Object.assign(entry, newValues(entry, entry.from, now, !!job.pdfs.report));
    entry.from = now;
  }

  /** Whether saving the summary will complete the job's lines. */
  private completesLines(): boolean {
    return !this.workIsDone() && !!this.form().entry.workIsDone && this.mayComplete();
  }

  private mayComplete(): boolean {
    return !!this.config.permissions().FWSS;
  }

  /**
   * Takes back "Work is done", which would complete a line that the leader has just set back to "New". The other lines stay
   * completed, as they were shown.
   */
  private untickDone(line: number): void {
    if (!this.completesLines()) return;
    this.form().entry.workIsDone = false;
    this.shownForm().keep();
    void this.open.completeAllBut(line);
  }

  private components(): FormComponentSpec[] {
    const text = (key: string) => (): string => this.translate.instant(key);
    const disabled = () => this.workIsDone();
    const time = (key: string): FormComponentSpec => ({
      name: 'Time',
      key,
      required: true,
      disabled,
      fields: settings({}, { Label: text(`f.${key}`), Fault: text('x.enterTime') }),
    });
    return [
      { class: 'summary-times', components: ['rideTime', 'startWork', 'finishWork'].map(time) },
      {
        name: 'Checkbox',
        key: 'workIsDone',
        disabled,
        fields: settings({}, { Label: text('f.workIsDone') }),
      },
      {
        name: 'EstimateItems',
        key: 'items',
        fields: settings(
          { Services: this.users, isSummary: true, MatchesServices: [] },
          {
            Data: () => ({
              ...this.data(),
              isWorkDone: this.completesLines(),
              onReopened: (line: number) => this.untickDone(line),
            }),
            Items: () => this.data().services,
            Disabled: () => this.isSending() || this.workIsDone(),
            showPrice: this.open.showsPrices,
          },
        ),
      },
      {
        name: 'TextArea',
        key: 'details',
        hidden: disabled,
        fields: settings({}, { Label: text('f.jobReportNote'), Placeholder: text('c.typeHere') }),
      },
      {
        name: 'Users',
        hidden: () => !this.open.needsClasses(),
        fields: this.open.crewSettings,
      },
      {
        hidden: disabled,
        components: [
          {
            name: 'Button',
            key: 'button',
            disabled: () => this.open.lacksClasses(),
            fields: settings({ InnerClass: '_glove' }, { Label: text('c.save') }),
          },
        ],
      },
    ];
  }

  // ── saving ──

  protected async save(): Promise<void> {
    const { config, entry } = this.form();
    // "Work is done" only counts for what the leader has seen
    const added = this.config.online() && (await briefly(this.open.showNewLines()));
    if (added && added.length) {
      this.addedWork.tell('a.addedBeforeSummary', this.data().client.name, added);
      return config.clearSubmition();
    }
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    const seen = this.data();
    const job = this.isEntered(seen) ? seen : onItsDay(seen, entry, now);
    const fault = timeFault(job, entry, now);
    if (fault) {
      this.alert.warning({ text: this.translate.instant(fault), unique: 'job' });
      return config.clearSubmition();
    }
    const summary = summaryOf(job, entry);
    if (!(await this.isSureOfNight(summary))) return config.clearSubmition();
    const { id, services } = job;
    const form = this.shownForm();
    this.isSending.set(true);
    const done = this.completesLines() ? services.filter(isNew).map((line) => line.id) : [];
    const lines = [...services, ...this.open.addedLines()];
    const report = await this.open.stop(summary, done);
    this.isSending.set(false);
    if (!report) return config.clearSubmition();
    this.workIsDone.set(true);
    if (report.work_done !== 'yes') void this.unplanned.tell(job, lines);
    else void this.unplanned.tellNeedless(job);
    const saved = valuesOf(report, { isEntered: true });
    Object.assign(entry, saved, { from: saved });
    form.keep();
    // who went back meanwhile sees the job as it was before
    if (this.destroyRef.destroyed) return this.core.emit('sync', true);
    void this.findNextJob(id);
    if (this.config.online()) this.reload.emit();
  }

  /** Asks whether the work has lasted until the next day, if that may be a mistake. */
  private async isSureOfNight(summary: StopSummary): Promise<boolean> {
    const recorded = this.data().event_report.ev_end_work;
    if (!isDoubtfulNight(summary, this.form().entry.from.finishWork, recorded)) return true;
    const { ev_start_work, ev_end_work } = summary;
    const times = [ev_start_work, ev_end_work].map((time) => formatDate(this.config, time));
    const question: string = this.translate.instant('a.sureWorkedOvernight');
    const text = questionAbout(question, times.join(' - '));
    return this.alert.confirm(text, undefined, undefined, READING_TIME);
  }

  private async findNextJob(id: number): Promise<void> {
    const today = DateTz.getDateInTz(this.config.timezone());
    const jobs = await this.events.loadMany(today, today);
    this.nextJob.set(jobs.find((job) => job.id !== id && job.state !== FINISHED));
  }

  // ── what next: the summary that is saved is no step to go back to ──

  protected async createInvoice(): Promise<void> {
    const { id, estimateId, leadId, services } = this.data();
    const answer = await this.ask.get<RawEstimate>(`/estimates/fetch/${estimateId}`);
    if (answer.failure === 'left' || this.destroyRef.destroyed) return;
    const estimate = answer.data && this.ux.getFormattedEstimate(answer.data);
    const workorderId = Number(answer.data?.workorder_id);
    // the office has deleted it since the job was loaded, whose own answer says so
    if (answer.data && !workorderId) return this.reload.emit();
    if (!estimate?.discount) return this.ask.tell(answer);
    const isOfJob = (lineId?: number) => services.some((line) => areIdsEqual(line.id, lineId));
    this.dialogs.openCreatePartialInvoiceModal({
      leadId,
      workorderId,
      estimate,
      items: (estimate.items ?? []).filter(({ _id }) => isOfJob(_id)),
      onInvoiceCreated: (lineIds, invoice_id, no) => {
        for (const line of services) {
          if (!lineIds.includes(line.id)) continue;
          Object.assign(line, { invoice_id, invoice_no: no ?? '' });
          setStatus(line, COMPLETED);
        }
        this.open.update(id, { services: [...services] });
      },
    });
  }

  protected async openNextJob({ id, date }: JobRecord): Promise<void> {
    await this.router.navigate(['/fieldworker/job', id, date], { replaceUrl: true });
  }

  protected async goToOffice(): Promise<void> {
    const { address, lat, lon } = this.config.office();
    void this.ux.ride(address, lat, lon);
    await this.router.navigateByUrl('/fieldworker/agenda', { replaceUrl: true });
  }

  /** Clocks the user out, on the profile screen, which shows their working time. A form may come first. */
  protected async clockOut(): Promise<void> {
    const stopping = this.tracker.stop(); // stores the time of the tap before that screen loads
    await this.router.navigateByUrl('/profile', { replaceUrl: true });
    await stopping;
  }
}
