import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  output,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ClientInfoComponent } from '../../clients/client-card/client-info.component';
import { writeQuantity } from '../../clients/projects/lines/line-texts';
import type { Day } from '../../../../server/core/records';
import type { AlertOptions } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import type { DialogOptions } from '../../core/modal/dialog-options';
import { ModalService } from '../../core/modal/modal.service';
import { convertAddress } from '../../core/text';
import { CleanHtmlPipe } from '../../core/ui/clean-html.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { ignoreSecondTap } from '../../core/ui/second-tap';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { FormComponent } from '../../formengine/form.component';
import { WFormService } from '../../formengine/wform.service';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { pathOnServer } from '../../media/gallery/gallery-item';
import { PhotosComponent } from '../../media/photos/photos.component';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { ClientModel } from '../../company/models/client.model';
import { UxService } from '../../company/ux.service';
import { EstimateItemsComponent } from '../job-items/estimate-items.component';
import { JobStateComponent } from '../job-state.component';
import { IN_PROGRESS, type JobRecord, lastDayOf, ON_MY_WAY, type StepTime } from '../job.model';
import { TrackerService } from '../tracker/tracker.service';
import { JobMenuService } from './job-menu.service';
import { filesOfNoLine, hoursOf, totalOf } from './job-sums';
import { OpenJobService } from './open-job.service';
import { TimePipe } from './time.pipe';

/** Shows a job to its crew, with the next step for the leader at the bottom. */
@Component({
  selector: 'app-job-profile',
  imports: [
    CleanHtmlPipe,
    ClientInfoComponent,
    DateFormatPipe,
    EstimateItemsComponent,
    FormComponent,
    IconComponent,
    IncompleteDirective,
    JobStateComponent,
    MoneyPipe,
    PhotosComponent,
    PullToRefreshDirective,
    TimePipe,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './job-profile.component.html',
  styleUrl: './job-profile.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class JobProfileComponent {
  private readonly alert = inject(AlertService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);
  private readonly menu = inject(JobMenuService);
  protected readonly open = inject(OpenJobService);

  readonly data = input.required<JobRecord>();
  /** The date in the job's URL. */
  readonly date = input.required<string>();
  readonly showWorkMap = input(false);
  /** Looks whether the crew can still go on from what is shown. It is told what the office has changed. */
  readonly canGoOn = input.required<() => Promise<boolean>>();
  readonly reload = output<void>();
  readonly toggleMap = output<void>();

  private readonly crew = viewChild<ElementRef<HTMLElement>>('crew');
  private readonly today = inject(TrackerService).date;
  private readonly jobOfToday = computed(() => this.date() === this.today());
  protected readonly menuItems = computed(() =>
    this.menu.items(this.data(), this.date(), this.jobOfToday()),
  );
  protected readonly hasMenu = computed(() => this.menuItems().some(({ hidden }) => !hidden));
  protected readonly client = computed(() => {
    const { client, client_type, name, email, phone } = this.data();
    const primaryContact = { name, email, phone };
    return {
      type: client_type,
      name: client.name,
      primaryContact,
    } as Partial<ClientModel> as ClientModel;
  });
  protected readonly place = computed(() => {
    const { street, ...others } = this.data().address;
    return { address: street, ...others };
  });
  /** Whether the crew sees what the job is about. A company may hide that until the work has begun. */
  protected readonly showsWork = computed(
    () => this.config.display_job_information() || this.data().state >= IN_PROGRESS,
  );
  protected readonly files = computed(() => filesOfNoLine(this.data()), { equal: isSameList });
  protected readonly uploadRequest = computed((): UploadRequest => ({
    filesAttachedAlias: 'files',
    requestUrl: '/jobs/upload',
    requestPayload: { id: this.data().id },
    parseFilesSeparately: true,
  }));
  protected readonly lines = computed(() => [...this.data().services, ...this.open.addedLines()]);
  protected readonly total = computed(() => totalOf(this.lines()));
  protected readonly times = computed(() => [
    { label: 'f.serviceTime', hours: hoursOf(this.lines(), 'service_time') },
    { label: 'f.travelTime', hours: hoursOf(this.lines(), 'service_travel_time') },
  ]);
  protected readonly crewForm = inject(WFormService).getForm('jobCrew', {
    record: null,
    components: [{ name: 'Users', fields: this.open.crewSettings }],
  });

  // ── the next step ──

  /**
   * Whether the leader can start the job: on the days for which it is planned (see `lastDayOf`), or on any later one if the
   * crew has set out, as it may have come after midnight or been called away.
   */
  protected readonly canStart = computed(() => this.canStartOn(this.today()));
  /**
   * Whether the leader can finish the job, on any day: work may last past midnight, be forgotten, or have been moved.
   */
  protected readonly canFinish = computed(
    () => this.open.isLeader() && this.data().state === IN_PROGRESS,
  );
  protected readonly isOnWay = computed(() => this.data().state === ON_MY_WAY);
  private question?: AlertOptions;
  /** The dialog of the message that the crew is on its way. */
  private message?: DialogOptions;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.question?.close?.();
      // the office has taken the job off the crew meanwhile
      this.message?.close?.();
      void this.forgetTap();
    });
    afterNextRender(() => void this.takeUp());
  }

  private canStartOn(day: Day): boolean {
    const { date, end, state } = this.data();
    if (!this.open.isLeader() || state > ON_MY_WAY) return false;
    return date <= day && (state === ON_MY_WAY || day <= lastDayOf(end));
  }

  protected quantity(amount: number): string {
    return writeQuantity(amount, this.config.currency().separator);
  }

  protected refreshCached({ files }: PhotosComponent): void {
    void this.open.refreshCached(files().map(pathOnServer));
  }

  protected openMenu(): void {
    const { client, workorder } = this.data();
    const name = this.config.permissions().SCPI ? client.name : '';
    this.config.openMenu(this.menuItems(), name, workorder.no);
  }

  protected showCrew(): void {
    this.crew()?.nativeElement.scrollIntoView({ block: 'center', behavior: 'smooth' });
  }

  protected showAddress(): void {
    const { address, latitude, longitude } = this.data();
    const { street, city, state, zip } = address;
    this.config.contactAddress(street, city, state, zip, latitude, longitude);
  }

  /** Takes the crew's next step with the time of the tap, which is stored first. */
  protected async take(step: StepTime): Promise<void> {
    ignoreSecondTap();
    const storing = this.open.noteTime(step);
    // a browser opens the way only right after the tap
    if (step === 'ev_start_travel' && !this.canTellClient()) return this.ride();
    await storing;
    await this.goOn(step);
  }

  /** Goes on with the tap after which the app has ended, also on another day. */
  private async takeUp(): Promise<void> {
    const step = await this.open.findTap();
    if (!step) return;
    const day = (this.open.job()!.event_report[step] ?? '').slice(0, 10);
    const isDue = step === 'ev_end_work' ? this.canFinish() : this.canStartOn(day);
    await (isDue ? this.goOn(step, day < this.today()) : this.forgetTap());
  }

  private forgetTap(): Promise<void> {
    return this.open.forgetTap(this.data().id);
  }

  private async goOn(step: StepTime, isLate = false): Promise<void> {
    if (!(await this.canGoOn()())) return this.forgetTap();
    // a late answer would send a crew that has begun its work back on its way
    this.question?.close?.();
    switch (step) {
      case 'ev_start_travel':
        if (isLate) return this.open.ride(); // nobody waits for the crew any more
        return this.canTellClient() ? this.askToTellClient() : this.ride();
      case 'ev_start_work':
        return this.open.formFor('safety') ? this.fill('job') : this.open.start();
      case 'ev_end_work':
        if (this.open.formFor('finish')) return this.fill('finish');
        await this.router.navigate(['/fieldworker/job', this.data().id, this.date(), 'summary']);
    }
  }

  /** Whether a message that the crew is on its way is allowed, and would come in time. */
  private canTellClient(): boolean {
    return !!this.config.permissions().SCPI && this.config.online();
  }

  /** Asks whether to tell the client that the crew is on its way. The ride begins with the answer. */
  private askToTellClient(): void {
    this.alert.destroy();
    const text = (key: string): string => this.translate.instant(key);
    this.question = {
      type: 'question',
      text: text('a.notifyClientOnWay'),
      unique: 'ride',
      timeout: 0,
      buttons: [
        { text: text('c.yes'), callback: () => this.notifyClient() },
        { text: text('c.no'), class: '_light', callback: () => this.ride() },
      ],
      // the ride may still begin from the dialog of the message
      onClose: () => void (this.modal.opened.size || this.forgetTap()),
    };
    void this.alert.show(this.question);
  }

  private async notifyClient(): Promise<void> {
    const job = this.data();
    const { email, phone } = job.projectContact;
    const ids = this.config.emailTemplates().flatMap((one) => (one.systemLabel ? [] : one._id));
    const message: DialogOptions = (this.message = {
      component: 'email',
      templates: { ids, sms: ['crews_on_the_way_sms'] },
      mail: {
        ...this.menu.mailOf(job),
        entityId: String(job.estimateId),
        emails: [email || job.email],
        phones: [phone || job.phone],
      },
      ride: () => this.ride(),
      onClose: () => void this.forgetTap(),
    });
    this.modal.open(message);
    // while the question stood on the screen, the office may have given the job to another crew
    if (!(await this.canGoOn()())) message.close?.();
  }

  private ride(): void {
    const { address, latitude, longitude } = this.data();
    const { street, city, state, zip } = address;
    void this.open.ride();
    void this.ux.ride(convertAddress(street, city, state, zip), latitude, longitude);
  }

  private async fill(form: 'job' | 'finish'): Promise<void> {
    const { id, clientId } = this.data();
    await this.store.setJson('navigatedFrom', this.router.url);
    await this.router.navigate(['/form', form, id, clientId]);
  }
}

const isSameList = (one: string[], other: string[]) =>
  one.length === other.length && one.every((file, i) => file === other[i]);
