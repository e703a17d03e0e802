import {
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  linkedSignal,
  untracked,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import type { Day } from '../../core/calendar';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { AgendaDays, type ChosenDays, daysToOpen } from '../../maps/agenda/agenda-days.store';
import { AgendaPageComponent } from '../../maps/agenda/agenda-page.component';
import type { MapMarker } from '../../maps/map-marker';
import { MapService } from '../../maps/map.service';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { UxService } from '../../company/ux.service';
import { EventsService } from '../events.service';
import { FINISHED, IN_PROGRESS, type JobRecord } from '../job.model';
import { JobStateComponent } from '../job-state.component';
import { addDays } from '../tracker/tracker.model';
import { AgendaFieldworkerService } from './agenda-fieldworker.service';
import { type PlacePin, placeMarker } from './agenda-pins';
import { StaticObjectService } from './static-object.service';

const STATE = 'fwagenda';

const TO_DO = '1';
const DONE = '2';

interface AgendaState extends ChosenDays {
  /** The open tab: 1 lists the jobs to do, 2 the finished ones. */
  tab: number;
}

/** Milliseconds for which a job stays framed in the list after a tap on its pin. */
const FRAMED_FOR = 2000;

/** Days after today whose jobs are on the device: from a Friday until Monday. */
const DAYS_AHEAD = 3;

/** The crew's jobs of a day or of several, above their map. */
@Component({
  selector: 'fieldworker-agenda',
  imports: [
    AgendaPageComponent,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    JobStateComponent,
    RouterLink,
    ViewAddressComponent,
  ],
  templateUrl: './fieldworker-agenda.screen.html',
})
export class FieldworkerAgendaComponent {
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(EventsService);
  private readonly maps = inject(MapService);
  private readonly pins = inject(AgendaFieldworkerService);
  private readonly places = inject(StaticObjectService);
  private readonly store = inject(DataStoreService);
  protected readonly config = inject(ConfigService);
  protected readonly ux = inject(UxService);
  private readonly page = viewChild.required<AgendaPageComponent<JobRecord>>(AgendaPageComponent);

  protected readonly inProgress = IN_PROGRESS;
  protected readonly isTodayOnly = computed(() => !!this.config.permissions().RVCRO);

  protected readonly agenda = new AgendaDays<JobRecord>({
    stored: (from, to) => this.stored(from, to),
    load: async (from, to) => {
      const first = from === this.agenda.today() ? addDays(from, -1) : from;
      if (!(await this.events.refresh(first, to))) return undefined;
      if (this.hasToday(from, to)) {
        await this.events.refreshBegun(from, to);
        void this.loadAround();
      }
      return this.stored(from, to);
    },
  });
  protected readonly hasOtherDaysOnly = computed(() => {
    const [from, to = from] = this.agenda.dates();
    return this.agenda.records().every(({ date }) => date < from || date > to);
  });
  /** The open tab. On a new morning nothing is finished yet, also if the agenda has stayed open over night. */
  protected readonly tab = linkedSignal({
    source: () => this.agenda.chosen().date,
    computation: () => TO_DO,
  });
  private readonly ofTabs = computed((): Record<string, JobRecord[]> => {
    const isDone = ({ state }: JobRecord) => state === FINISHED;
    const all = this.agenda.records();
    return { [TO_DO]: all.filter((job) => !isDone(job)), [DONE]: all.filter(isDone) };
  });
  protected readonly jobs = computed(() => this.ofTabs()[this.tab()]);
  protected readonly tabs = computed(() => [
    { id: TO_DO, label: 'f.toDo', count: this.ofTabs()[TO_DO].length },
    { id: DONE, label: 'f.finished', count: this.ofTabs()[DONE].length },
  ]);
  protected readonly markers = computed((): MapMarker[] => {
    const isDone = this.tab() === DONE;
    const jobs = this.pins
      .allMarkers()
      .filter(({ metaData }) => (metaData.state === FINISHED) === isDone);
    const places = this.places.objects().flatMap((place) => placeMarker(place) ?? []);
    const office = this.pins.officeMarker();
    return [...jobs, ...places, ...(office ? [office] : [])];
  });

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('f.agenda'));
    this.places.load();
    void this.open();
    this.agenda.pinWith(this.pins, (job) => this.pins.addEvent(job));
    // the office may restrict the user to today while other days are shown
    effect(() => {
      if (!this.isTodayOnly()) return;
      untracked(() => {
        const today = this.agenda.today();
        if (this.agenda.dates().some((day) => day !== today)) void this.agenda.choose([today]);
      });
    });
    // the job that was chosen last is framed again when its list is shown again
    const hasJobs = computed(() => this.jobs().length > 0);
    afterRenderEffect(() => {
      const chosen = this.maps.currentEventIndex();
      this.tab();
      if (!hasJobs()) return;
      untracked(() => {
        const job = this.jobs().find(({ index }) => index === chosen);
        if (job) this.page().frame(job.id, FRAMED_FOR);
      });
    });
  }

  /**
   * Keeps the plan of the next days on the device: the crew may set out from a yard without network. What was left unfinished in the
   * last week shows when the agenda is loaded again.
   */
  private async loadAround(): Promise<void> {
    const today = this.agenda.today();
    if (!this.isTodayOnly())
      await this.events.refresh(addDays(today, 1), addDays(today, DAYS_AHEAD));
    await this.events.lookBack(today);
  }

  private hasToday(from: Day, to: Day): boolean {
    const today = this.agenda.today();
    return from <= today && today <= to;
  }

  /** Jobs on the device for these days. Today's include work that lasts past midnight, or that the office has moved. */
  private async stored(from: Day, to: Day): Promise<JobRecord[]> {
    const begun = this.hasToday(from, to) ? await this.events.begun(from, to) : [];
    return [...begun, ...(await this.events.stored(from, to))].map((job, index) => ({
      ...job,
      index,
    }));
  }

  protected changeTab(tab: string): void {
    this.tab.set(tab);
    this.keep();
  }

  protected dateChanged(dates: Day[]): void {
    if (!dates.length) return;
    // its place means another job now
    this.maps.changeEventIndex(NaN);
    void this.agenda.choose(dates);
    this.keep();
  }

  protected showAddress({ address, latitude, longitude }: JobRecord): void {
    const { street, city, state, zip } = address;
    this.config.contactAddress(street, city, state, zip, latitude, longitude);
  }

  /** Shows the address of the tapped pin. The office's pin has nothing more to show. */
  protected handleMarkerClick({ id, metaData }: MapMarker<Partial<PlacePin>>): void {
    if (!metaData || id === 'office') return;
    const { metaAddress, metaCity, metaState, metaZip, metaLat, metaLon } = metaData;
    const { metaName, metaDescription, metaSnippet } = metaData;
    this.config.contactAddress(
      ...([metaAddress, metaCity, metaState, metaZip, metaLat, metaLon] as const),
      ...([metaName, metaDescription] as const),
    );
    this.maps.changeEventIndex(Number(metaSnippet));
  }

  private async open(): Promise<void> {
    const [kept] = await Promise.all([
      this.store.getJsonAsync<AgendaState>(STATE),
      this.core.onComplete('config'),
    ]);
    if (this.destroyRef.destroyed) return;
    const today = this.agenda.today();
    void this.agenda.choose(this.isTodayOnly() ? [today] : daysToOpen(kept, today));
    if (kept?.date === today && String(kept.tab) === DONE) this.tab.set(DONE);
  }

  private keep(): void {
    const state: AgendaState = { ...this.agenda.chosen(), tab: Number(this.tab()) };
    void this.store.setJson(STATE, state);
  }
}
