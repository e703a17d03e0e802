import {
  Component,
  computed,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import type { IncidentJob } from '../../../../server/fieldwork/records';
import { DateTz } from '../../core/dates';
import { NetworkService } from '../../core/network.service';
import { FrameService } from '../../core/frame.service';
import { FormComponent } from '../../formengine/form.component';
import type { Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { ConfigService } from '../../company/config.service';
import {
  chooseFirstJob,
  chooseJob,
  INCIDENT,
  incidentReport,
  startIncident,
  usableJobs,
} from './incident';
import { incidentFields } from './incident-form';
import { ReportScreenBase } from './report-screen.base';

/** The form in which a user reports a near miss or an incident. */
@Component({
  selector: 'incident-form',
  imports: [FormComponent],
  template: `
    @if (shown(); as shown) {
      <!-- What is typed while the report is being sent wouldn't go with it. -->
      <wnform
        [config]="shown.config"
        [submition]="shown.values"
        [inert]="shown.config.isSubmitted"
        (ready)="begin()"
        (wSubmit)="save()"
      />
    } @else {
      <div class="loading"></div>
    }
  `,
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class IncidentFormComponent extends ReportScreenBase {
  private readonly config = inject(ConfigService);
  private readonly forms = inject(WFormService);

  private readonly jobs = signal<IncidentJob[]>([]);
  /** Whether the form has a date, for which the jobs can be loaded. */
  protected readonly isReady = signal(false);

  /** The form; undefined until the company's time zone is known. */
  protected readonly shown = computed(() =>
    this.config.done() ? untracked(() => this.build()) : undefined,
  );

  constructor() {
    super();
    inject(FrameService).pageTitle.set(this.translate.instant('s.incidentForm'));
    const { isOnline } = inject(NetworkService);
    effect(() => {
      if (!this.isReady()) return;
      // also when the network is back
      isOnline();
      untracked(() => this.jobs().length || void this.getJobs());
    });
  }

  /** Called with the form's first values, and again when the user starts over, which may change the date. */
  protected begin(): void {
    this.jobs.set([]);
    if (this.isReady()) void this.getJobs();
    this.isReady.set(true);
  }

  /** Loads the jobs of the chosen date, and selects the first one. */
  protected async getJobs(): Promise<void> {
    const form = this.shown()!.form;
    const [date] = form.date;
    const jobs = usableJobs(await this.lists.jobs(date));
    // an earlier answer for this date may have been chosen from
    const isNeeded = date === form.date[0] && !this.jobs().length;
    // without network the device may not know the jobs of that date, and then a chosen one stays
    if (isNeeded && jobs.length) this.offer(jobs);
  }

  private offer(jobs: IncidentJob[]): void {
    this.jobs.set(jobs);
    chooseFirstJob(this.shown()!.form, jobs);
  }

  protected save(): Promise<void> {
    const { form, config } = this.shown()!;
    const report = { body: incidentReport(form), photos: form.uploads };
    return this.send(config, { path: INCIDENT, ...report }, 'a.reportSent');
  }

  private build() {
    const clock = DateTz.getDateTimeInTz(this.config.timezone());
    const form = startIncident(clock.slice(0, 10), clock.slice(11, 16));
    const config = this.forms.getForm(
      'incident',
      incidentFields({
        form,
        jobs: this.jobs,
        text: (key) => this.translate.instant(key),
        chooseDate: () => {
          this.offer([]); // those of the other date
          void this.getJobs();
        },
        chooseSite: () =>
          form.on_site === 'Yes' ? chooseFirstJob(form, this.jobs()) : chooseJob(form),
        chooseJob: (id) =>
          chooseJob(
            form,
            this.jobs().find((job) => job.id === id),
          ),
      }),
    );
    return { form, config, values: form as unknown as Submission };
  }
}
