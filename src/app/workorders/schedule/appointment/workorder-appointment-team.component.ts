import { Location } from '@angular/common';
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  OnInit,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Params, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ClientInfoComponent } from '../../../clients/client-card/client-info.component';
import { WorkorderJobsComponent } from '../../../clients/projects/workorder-tab/workorder-jobs.component';
import { READING_TIME } from '../../../core/alert/alert.model';
import { AlertService } from '../../../core/alert/alert.service';
import { CoreService } from '../../../core/core.service';
import { DateTz, formatDate } from '../../../core/dates';
import { LocalStorageService } from '../../../core/local-storage.service';
import { questionAbout } from '../../../core/text';
import { IconComponent } from '../../../core/ui/icon.component';
import { WTextareaComponent } from '../../../formengine/controls/textarea/wtextarea.component';
import { PhotosComponent } from '../../../media/photos/photos.component';
import type { ChangeOutcome } from '../../../offline/changes.service';
import { ConfigService } from '../../../company/config.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ScheduleEventModel, TeamModel } from '../../../company/models/schedule.model';
import type { ServiceModel } from '../../../company/models/service.model';
import { crewsNeeded, WorkorderModel } from '../../../company/models/workorder.model';
import { LAST_PAGE_KEY, UserService } from '../../../signin/user.service';
import { UxService } from '../../../company/ux.service';
import { WorkorderService } from '../../workorder.service';
import { changedEvents } from '../event-changes';
import { clockOf, newEventTimes, sortEventsByStartDate } from '../schedule-times';
import { ScheduleService } from '../schedule.service';
import { AppointmentDraftService } from './appointment-draft.service';
import { AppointmentMenuService } from './appointment-menu.service';
import { AppointmentNotesService } from './appointment-notes.service';
import {
  AppointmentRequest,
  BookingStep,
  clashes,
  isNew,
  lacksServices,
  NEW_EVENT,
  nextStep,
  saveFault,
} from './appointment-plan';
import { AppointmentItemsComponent } from './items/appointment-items.component';
import { BookableLine, checkedIds, hoursOf, isServiceSelectable } from './items/booked-lines';
import { SliderComponent } from './slider.component';

const SCHEDULE = '/estimator/schedule';

type EventId = ScheduleEventModel['_id'];

/**
 * Plans the day of a crew: a new event for a work order, or the booked ones, with their times and lines. Nothing is
 * sent before the user saves the day.
 */
@Component({
  selector: 'workorder-appointment-team',
  imports: [
    AppointmentItemsComponent,
    ClientInfoComponent,
    DateFormatPipe,
    IconComponent,
    MoneyPipe,
    PhotosComponent,
    SliderComponent,
    TranslatePipe,
    WorkorderJobsComponent,
    WTextareaComponent,
  ],
  templateUrl: './workorder-appointment-team.component.html',
})
export class WorkorderAppointmentTeamComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly drafts = inject(AppointmentDraftService);
  private readonly location = inject(Location);
  private readonly menus = inject(AppointmentMenuService);
  private readonly notes = inject(AppointmentNotesService);
  private readonly router = inject(Router);
  private readonly schedule = inject(ScheduleService);
  private readonly storage = inject(LocalStorageService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  private readonly workorders = inject(WorkorderService);
  protected readonly config = inject(ConfigService);

  /** The crew. Its events are read once, so that the user's changes stay when the day is reloaded. */
  readonly team = input.required<TeamModel>();
  readonly request = input.required<AppointmentRequest>();

  // ── the day ──

  private date = '';
  private readonly saved = signal<ScheduleEventModel[]>([]);
  /** The other crews' events, as the user has seen them. */
  private others: ScheduleEventModel[] = [];
  /** The crew's events, sorted by start. */
  protected readonly events = signal<ScheduleEventModel[]>([]);
  private readonly selectedId = signal<EventId>(undefined);
  protected readonly selectedEvent = computed(() =>
    this.events().find(({ _id }) => _id === this.selectedId()),
  );
  protected readonly clashing = computed(() => clashes(this.events(), this.saved()));
  /** Ids of the events in the order in which they were added, which decides their colours. */
  private places: EventId[] = [];
  protected readonly colourOf = ({ _id }: ScheduleEventModel): string | undefined =>
    this.schedule.colors[this.places.indexOf(_id)];

  protected readonly saveInProgress = signal(false);
  /** What outlasts the end of the app without the draft while the day is being saved. The draft keeps the rest. */
  private readonly stored = signal<'nothing' | 'new event' | 'all'>('nothing');
  protected readonly isShowCrewLeaderDetails = signal(false);
  /** Whether the draft is being read, or the new event's work order is loading. */
  protected readonly isPreparing = signal(true);
  /** Whether the event or the work order in the URL isn't available. */
  protected readonly isMissing = signal(false);

  protected readonly crew = computed(() => {
    const { crewId, items = [], tools } = this.team();
    return {
      name: crewId ? this.config.crew(crewId).name : '',
      tools: tools.map(({ name }) => name).join(', '),
      items: items.map((item) => ({
        ...item,
        driver: item.type !== 'user' && (this.users.getUser(item.driverId).shortName || '-'),
      })),
    };
  });

  // ── the work orders of the events, by the events' ids ──

  private readonly loaded = signal<Record<number, WorkorderModel | undefined>>({});
  protected readonly workorder = computed(() => this.loaded()[this.selectedEvent()?._id ?? -1]);
  /** Number of work orders that are being loaded. */
  protected readonly loading = signal(0);
  protected readonly appointmentItems = computed(
    (): BookableLine[] => this.workorder()?.estimate?.items ?? [],
  );
  protected readonly booked = computed(
    () => this.saved().find(({ _id }) => _id === this.selectedId())?.servicesId ?? [],
  );
  /** The work order's jobs beside this one: who doesn't see them would send a second crew to the same work. */
  protected readonly otherJobs = computed(() =>
    (this.workorder()?.schedules ?? []).filter(({ _id }) => _id !== this.selectedId()),
  );
  protected readonly allowEdit = computed(() => {
    const event = this.selectedEvent();
    return !!event && isNew(event);
  });
  protected readonly isFinancialLocked = computed(() => {
    const { dateCreated } = this.workorder() ?? {};
    return !!dateCreated && this.config.financialLocked(dateCreated);
  });
  protected readonly summary = computed(() => {
    const workorder = this.workorder()!;
    const { estimate, lead } = workorder;
    const { address, city, zip, additionalInfo } = lead ?? {};
    return {
      crews: crewsNeeded(workorder),
      hours: this.calculateTotalTime(estimate?.items ?? []),
      price: estimate?.calculation.totalServices,
      address: [address, city, zip, additionalInfo].filter(Boolean).join(', '),
    };
  });
  protected readonly files = computed(() => {
    const { estimate } = this.workorder() ?? {};
    const ofLine = ({ files = [], items = [] }: ServiceModel): ServiceModel['files'] => [
      ...files,
      ...(items ?? []).flatMap(ofLine),
    ];
    // copies, as the strip completes its records in place
    return [...(estimate?.files ?? []), ...(estimate?.items ?? []).flatMap(ofLine)].map((file) =>
      typeof file === 'string' ? file : { ...file },
    );
  });

  constructor() {
    this.destroyRef.onDestroy(() => this.notes.saveNow());
    effect(() => this.keepDraft());
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.showBooked());
    effect(() => {
      if (this.config.online()) untracked(() => void this.loadMissing());
    });
  }

  async ngOnInit(): Promise<void> {
    const { _id, events } = this.team();
    this.date = this.schedule.date();
    this.places = events.map(({ _id }) => _id);
    this.others = this.eventsOfOthers();
    const { events: draft, seen } = await this.drafts.read(_id!, this.date, events);
    if (this.destroyRef.destroyed) return;
    const withOwn = (own: ScheduleEventModel[]) =>
      events.map((event) => own.find(({ _id }) => _id === event._id) ?? event);
    this.saved.set(withOwn(seen));
    const own = withOwn(draft);
    this.events.set(sortEventsByStartDate(own));
    this.isPreparing.set(false);
    const { eventId } = this.request();
    const event = own.find((one) => (eventId ? one._id === eventId : this.isRequested(one)));
    // what still waits to be booked can't be changed before the server has it, which may be so by now
    if (event?.isWaiting) return this.showBooked();
    if (event) this.openRequested(event);
    else if (eventId) this.isMissing.set(true);
    else void this.pushNewEvent(draft.find(isNew));
  }

  /**
   * Whether an event is the one that the URL asks to create: the app may have ended after the user had saved it, and
   * before the answer came.
   */
  private isRequested({ workorder, startDate }: ScheduleEventModel): boolean {
    const { workorderId, startTime } = this.request();
    return !!workorderId && workorder?._id === workorderId && clockOf(startDate) === startTime;
  }

  /** Selects the event in the URL, which names it by its id from then on: the user may move it. */
  private openRequested(event: ScheduleEventModel): void {
    this.nameInAddress({ event_id: event._id });
    void this.chooseNewEvent(event);
  }

  /** Shows the server's events in place of those that have waited to be booked, and selects the one in the URL. */
  private async showBooked(): Promise<void> {
    // a newer day of the schedule counts as seen, so it isn't loaded unless it is shown here too
    if (!this.events().some(({ isWaiting }) => isWaiting)) return;
    await this.schedule.refresh();
    if (this.destroyRef.destroyed) return;
    this.showNews();
    const event = this.events().find((one) => this.isRequested(one) && !one.isWaiting);
    if (event && !this.selectedEvent()) this.openRequested(event);
  }

  protected lacksServices(event: ScheduleEventModel): boolean {
    return lacksServices(event, this.saved());
  }

  // ── events ──

  /**
   * Adds the new event, with the draft's times, and with its lines if it is for the same work order. The crew's day has a single
   * draft, which may be that of another booking when the user comes back.
   */
  private async pushNewEvent(found?: ScheduleEventModel): Promise<void> {
    const { workorderId, startTime, services: asked } = this.request();
    const isSame = !!workorderId && found?.workorder?._id === workorderId;
    const isOther = !!workorderId && !!found?.workorder && !isSame;
    const draft = isOther && !this.drafts.isAfterChoice() ? undefined : found;
    const services = (isSame && found.servicesId) || asked;
    this.isPreparing.set(true);
    const workorder = workorderId
      ? await this.fetchWorkorder(workorderId, NEW_EVENT, services)
      : undefined;
    this.isPreparing.set(false);
    if (workorderId && !workorder) return this.isMissing.set(true);
    const [steps, length] = [this.config.timeSteps(), this.config.eventLength()];
    const event: ScheduleEventModel = {
      _id: NEW_EVENT,
      teamId: this.team()._id!,
      ...(draft
        ? { startDate: draft.startDate, endDate: draft.endDate }
        : newEventTimes(this.events(), this.date, steps, length, startTime)),
      servicesId: checkedIds(workorder?.estimate?.items ?? []),
      workorder,
    };
    this.places.push(NEW_EVENT);
    this.events.update((events) => sortEventsByStartDate([...events, event]));
    this.selectedId.set(NEW_EVENT);
  }

  /** Loads a work order that was missing on the device, now that there is a network. */
  private async loadMissing(): Promise<void> {
    if (this.loading()) return;
    const event = this.selectedEvent();
    if (event) return this.chooseNewEvent(event);
    if (!this.isMissing() || this.request().eventId) return;
    this.isMissing.set(false);
    await this.pushNewEvent();
  }

  protected async chooseNewEvent({
    _id,
    workorder,
    servicesId,
  }: ScheduleEventModel): Promise<void> {
    this.selectedId.set(_id);
    if (workorder && !this.loaded()[_id!]) {
      await this.fetchWorkorder(workorder._id, _id!, servicesId ?? []);
    }
  }

  /** Takes an event's new times from the slider, which may not have got the lines that the user has just checked. */
  protected move({ _id: id, startDate, endDate }: ScheduleEventModel): void {
    const event = this.events().find(({ _id }) => _id === id);
    if (event) this.replace({ ...event, startDate, endDate });
  }

  private replace(event: ScheduleEventModel): void {
    this.events.update((events) =>
      sortEventsByStartDate(events.map((other) => (other._id === event._id ? event : other))),
    );
  }

  protected changeServices(ids: number[]): void {
    const event = this.selectedEvent();
    const lines = this.appointmentItems().map(({ _id }) => _id!);
    const before = (event?.servicesId ?? []).filter((id) => lines.includes(id));
    // the list also emits its initial choice
    const isSame = before.length === ids.length && before.every((id) => ids.includes(id));
    if (event && !isSame) this.replace({ ...event, servicesId: ids });
  }

  protected async eventMenu(event: ScheduleEventModel): Promise<void> {
    const { _id: id, workorder, servicesId } = event;
    let loaded = this.loaded()[id!];
    if (workorder && !loaded) {
      this.config.modalSpinner.set(true);
      loaded = await this.fetchWorkorder(workorder._id, id!, servicesId ?? []);
      this.config.modalSpinner.set(false);
      if (this.destroyRef.destroyed) return;
    }
    const save = () => this.savedEvent(id);
    this.menus.eventMenu(event, loaded, save, () => this.delete(id!));
  }

  /**
   * Returns an event once the server has it as the user sees it. If it was changed, they are asked whether to save the
   * day; undefined if they don't want to, or if that fails.
   */
  private async savedEvent(id: EventId): Promise<ScheduleEventModel | undefined> {
    const shown = () => this.events().filter(({ _id }) => _id === id);
    if (changedEvents(shown(), this.saved()).length) {
      const isWanted = await this.alert.confirm(this.translate.instant('a.saveJobFirst'));
      if (!isWanted || (await this.saveTeam(false)) !== 'taken') return undefined;
      this.saved.set(this.events().filter((event) => !isNew(event)));
      await this.schedule.refresh();
      this.showNews();
    }
    const [outcome] = await Promise.all([this.schedule.settle(), this.notes.settle()]);
    return outcome === 'taken' && !this.destroyRef.destroyed ? shown()[0] : undefined;
  }

  private async delete(id: number): Promise<void> {
    if (!(await this.schedule.deleteEvent(id))) return this.showNews();
    const isOther = ({ _id }: ScheduleEventModel) => _id !== id;
    this.saved.update((events) => events.filter(isOther));
    this.events.update((events) => events.filter(isOther));
    if (this.selectedId() === id) this.selectedId.set(undefined);
    if (!this.events().length) await this.leave();
  }

  // ── work orders ──

  private async fetchWorkorder(
    id: number,
    eventId: number,
    services: number[],
  ): Promise<WorkorderModel | undefined> {
    this.loading.update((count) => count + 1);
    const workorder = await this.workorders.fetch(id);
    const typed = workorder && (await this.notes.resume(id));
    this.loading.update((count) => count - 1);
    // after a double tap the work order arrives twice, and the user may have checked lines of the first one
    const known = this.loaded()[eventId];
    if (known || !workorder) return known;
    for (const line of (workorder.estimate?.items ?? []) as BookableLine[]) {
      const canBeChecked = eventId !== NEW_EVENT || isServiceSelectable(line);
      line.checked = canBeChecked && services.includes(line._id!);
    }
    Object.assign(workorder, typed);
    this.loaded.update((all) => ({ ...all, [eventId]: workorder }));
    return workorder;
  }

  private calculateTotalTime(lines: ServiceModel[]): number {
    const hours = lines.map((line) => hoursOf(line, 'time') + hoursOf(line, 'travelTime'));
    return Number(hours.reduce((sum, one) => sum + one, 0).toFixed(2));
  }

  protected openWorkorder({ workorder }: ScheduleEventModel): void {
    void this.workorders.navigateToProfile(workorder!._id, workorder!.lead?._id);
  }

  protected showSelectWorkorder(): void {
    // whoever comes back without a work order still has to choose one
    const state = { ...this.step(), needsWorkorder: true } satisfies BookingStep;
    this.location.replaceState(this.location.path(), '', state);
    const start = clockOf(this.selectedEvent()?.startDate);
    const path = ['/estimator/workorder/select', this.team()._id, this.date, start];
    void this.router.navigate(path, { state: nextStep(this.step()) });
  }

  /** Changes a note, and saves it when the user pauses. It belongs to the work order, so all events of that show it. */
  protected onChangeNote(text: string, field: 'crewNotes' | 'officeNotes'): void {
    const { _id: id, [field]: shown } = this.workorder()!;
    this.loaded.update((all) =>
      Object.fromEntries(
        Object.entries(all).map(([event, one]) => [
          event,
          one?._id === id ? { ...one, [field]: text } : one,
        ]),
      ),
    );
    this.notes.change(id, { [field]: text }, { [field]: shown ?? '' });
  }

  // ── saving ──

  protected async saveTeam(isLeaving = true): Promise<ChangeOutcome> {
    if (this.saveInProgress()) return 'failed';
    const fault = saveFault(this.events(), this.saved(), !this.step().needsWorkorder);
    if (fault) {
      this.alert.destroy();
      this.alert.error(this.translate.instant(fault));
      return 'failed';
    }
    this.saveInProgress.set(true);
    if (!(await this.isSureOfDay())) {
      this.saveInProgress.set(false);
      return 'failed';
    }
    const outcome = (await this.create()) ? await this._saveTeam() : 'failed';
    if (isLeaving && outcome !== 'failed') await this.leave();
    this.stored.set('nothing');
    this.saveInProgress.set(false);
    return outcome;
  }

  /**
   * Asks whether to book a job on a day that is over: the schedule opens on the day that was shown last, and no crew would see the
   * job. The office may also enter work that is done.
   */
  private async isSureOfDay(): Promise<boolean> {
    const isBooking = this.events().some((event) => isNew(event) && event.workorder);
    if (!isBooking || this.date >= DateTz.getDateInTz(this.config.timezone())) return true;
    const question: string = this.translate.instant('a.bookOnPastDay');
    const day = formatDate(this.config, this.date, 'date');
    return this.alert.confirm(questionAbout(question, day), undefined, undefined, READING_TIME);
  }

  /** Saves the new event, which is a normal event from then on. Returns false when the server refuses it. */
  private async create(): Promise<boolean> {
    const event = this.events().find(isNew);
    const { teamId, startDate, endDate, servicesId, workorder } = event ?? {};
    if (!event || !workorder || !servicesId?.length) return true;
    this.nameInAddress({ workorder_id: workorder._id, start_time: clockOf(startDate) });
    const { outcome, id } = await this.schedule.createEvent(
      { teamId: teamId!, startDate: startDate!, endDate: endDate!, servicesId, workorder },
      [...this.saved(), ...this.others],
      () => this.noteStored('new event'),
    );
    if (outcome === 'failed') {
      await Promise.all([this.schedule.refresh(), this.reloadWorkorder(workorder._id, servicesId)]);
      this.showNews();
      return false;
    }
    const booked = id ? [{ ...event, _id: id }] : [];
    const others = this.events().filter((other) => !isNew(other));
    this.saved.update((events) => [...events, ...booked]);
    this.events.set(sortEventsByStartDate([...others, ...booked]));
    this.loaded.update(({ [NEW_EVENT]: loaded, ...all }) => (id ? { ...all, [id]: loaded } : all));
    this.places = this.places.map((one) => (one === NEW_EVENT ? id : one));
    if (this.selectedId() === NEW_EVENT) this.selectedId.set(id);
    if (id && !this.destroyRef.destroyed) this.nameInAddress({ event_id: id });
    return true;
  }

  /** Shows the new event's work order as it is now, as a colleague may have changed the lines that the user has chosen. */
  private async reloadWorkorder(id: number, services: number[]): Promise<void> {
    const shown = this.loaded();
    this.loaded.set({ ...shown, [NEW_EVENT]: undefined });
    const workorder = await this.fetchWorkorder(id, NEW_EVENT, services);
    if (!workorder) return this.loaded.set(shown);
    const servicesId = checkedIds(workorder.estimate?.items ?? []);
    this.events.update((events) =>
      events.map((event) => (isNew(event) ? { ...event, workorder, servicesId } : event)),
    );
  }

  /** Puts what is known of the new event into the URL, so that a reload or a step back doesn't create another. */
  private nameInAddress(event: Params): void {
    const address = this.router.parseUrl(this.location.path());
    Object.assign(address.queryParams, event);
    this.location.replaceState(address.toString(), '', this.location.getState());
    // a phone's app has no address bar that outlasts its end
    this.storage.setUnprefixed(LAST_PAGE_KEY, address.toString());
  }

  private async _saveTeam(): Promise<ChangeOutcome> {
    // with what the user has seen of their work orders' other days
    const changed = changedEvents(this.events(), this.saved()).map((event) => ({
      ...event,
      workorder: this.loaded()[event._id!] ?? event.workorder,
    }));
    const saving = this.schedule.updateEvents(changed, this.saved(), this.date);
    this.noteStored('all'); // from the call on, the schedule keeps these changes itself
    const outcome = await saving;
    if (outcome === 'failed') this.showNews();
    return outcome;
  }

  private eventsOfOthers(): ScheduleEventModel[] {
    const isOther = ({ _id }: TeamModel) => _id !== this.team()._id;
    return this.schedule.teams().flatMap((team) => (isOther(team) ? team.events : []));
  }

  /** Shows what colleagues have changed in the crew's day, except in events that the user has changed too. */
  private showNews(): void {
    const { _id: id } = this.team();
    const team = this.schedule.teams().find(({ _id }) => _id === id);
    if (!team || this.schedule.date() !== this.date) return;
    const own = changedEvents(this.events(), this.saved());
    const isOwn = ({ _id }: ScheduleEventModel) => own.some((event) => event._id === _id);
    const news = team.events.filter((event) => !isOwn(event));
    this.others = this.eventsOfOthers();
    this.places.push(...news.map(({ _id }) => _id).filter((one) => !this.places.includes(one)));
    this.saved.update((events) => [...news, ...events.filter(isOwn)]);
    this.events.update((events) =>
      sortEventsByStartDate([...news, ...own, ...events.filter(isNew)]),
    );
  }

  private noteStored(what: 'new event' | 'all'): void {
    this.stored.set(what);
    // no effect keeps the draft of a screen that the user has left meanwhile
    if (this.destroyRef.destroyed) this.keepDraft();
  }

  private keepDraft(): void {
    const [events, saved] = [this.events(), this.saved()];
    if (this.isPreparing()) return;
    const changed = changedEvents(events, saved);
    // a new event that the queue has is never offered again
    const added = this.stored() === 'nothing' ? events.filter(isNew) : [];
    const draft = {
      events: [...changed, ...added],
      seen: saved.filter(({ _id }) => changed.some((event) => event._id === _id)),
      isBeingSaved: this.stored() === 'new event',
    };
    this.drafts.keep(this.team()._id!, this.date, this.stored() === 'all' ? undefined : draft);
  }

  protected closeComponent(): void {
    this.ux.historyBack();
  }

  /** Returns to the schedule, and removes the booking and the choice of its work order from the browser's history. */
  private async leave(): Promise<void> {
    // who has gone on to another screen stays there
    if (this.destroyRef.destroyed) return;
    const { fromSchedule } = this.step();
    if (fromSchedule) await this.ux.stepBack(fromSchedule);
    await this.router.navigate([SCHEDULE], { replaceUrl: true });
  }

  private step(): BookingStep {
    return this.location.getState() ?? {};
  }
}
