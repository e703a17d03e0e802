import { NgTemplateOutlet } from '@angular/common';
import {
  afterRenderEffect,
  Component,
  computed,
  contentChild,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  model,
  output,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { NetworkService } from '../../core/network.service';
import { IconComponent } from '../../core/ui/icon.component';
import type { Day } from '../../core/calendar';
import { DatePickerComponent } from '../../formengine/controls/date/date-picker.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { listPlace } from '../../formengine/controls/list/list-place';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import type { MapMarker } from '../map-marker';
import { MapComponent } from '../map/map.component';
import { ListWithMapComponent } from '../split/list-with-map.component';
import { MapSwitchComponent } from '../split/map-switch.component';
import type { AgendaDays } from './agenda-days.store';

export interface AgendaTab {
  id: string;
  /** Key of the tab's text. */
  label: string;
  count: number;
}

/** Zoom steps that leave room around the outermost pins. */
const MARGIN = 0.25;

/** Number of rows that fill the list's room on any screen. */
const LONG_LIST = 20;

/**
 * An agenda: the records of the chosen days in tabs, above the map of their pins. The template `item` inside it draws a
 * card, whose classes are in the style sheet beside this file.
 */
@Component({
  selector: 'agenda-page',
  imports: [
    DatePickerComponent,
    IconComponent,
    ItemDirective,
    ListComponent,
    ListWithMapComponent,
    MapComponent,
    MapSwitchComponent,
    NgTemplateOutlet,
    PullToRefreshDirective,
    TranslatePipe,
  ],
  templateUrl: './agenda-page.component.html',
  styleUrl: './agenda-page.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class AgendaPageComponent<T extends { id: number }> {
  /** Whether there is a network. Without it, days without records may simply never have been loaded. */
  protected readonly online = inject(NetworkService).isOnline;

  readonly days = input.required<AgendaDays<unknown>>();
  /** Records of the open tab. */
  readonly records = input.required<readonly T[]>();
  readonly markers = input.required<readonly MapMarker[]>();
  readonly tabs = input.required<readonly AgendaTab[]>();
  readonly tab = input.required<string>();
  readonly isTodayOnly = input(false);
  /** Whether all records are of other days, such as work begun yesterday. They don't tell what the chosen days have. */
  readonly hasOtherDaysOnly = input(false);
  /** Key under which the device stores the list's height. */
  readonly mapStoredAs = input.required<string>();
  readonly hidesMap = model.required<boolean>();

  readonly tabChange = output<string>();
  readonly datesChange = output<Day[]>();
  readonly markerClick = output<MapMarker>();

  protected readonly card = contentChild(ItemDirective);
  private readonly list = viewChild(ListComponent);
  private readonly wmap = viewChild(MapComponent);

  protected readonly margin = MARGIN;
  protected readonly longList = LONG_LIST;
  /** Disables the list's paging, as the server sends all records at once. */
  protected readonly noLimit = Infinity;
  protected readonly idOf = ({ id }: T) => id;

  /** The chosen days; today until the device's stored choice is read. */
  protected readonly dates = computed(() => {
    const dates = this.days().dates();
    return dates.length ? dates : [this.days().today()];
  });
  /** Whether there are records, but maybe not all of the chosen days. */
  private readonly isPartial = computed(() => this.hasOtherDaysOnly() || !this.days().isKnown());
  private readonly lacksDays = computed(() => !this.days().records().length || this.isPartial());
  protected readonly isLoading = computed(
    () => this.days().loading() && (!this.records().length || this.lacksDays()),
  );
  protected readonly failed = computed(
    () => this.days().failed() || (!this.online() && this.isPartial()),
  );
  /** Whether the tabs show their counts. Without cached records, that needs the server's answer. */
  protected readonly isCounted = computed(
    () => !this.lacksDays() || (this.days().isKnown() && !this.days().loading() && !this.failed()),
  );
  /** Whether there is a map. It stays while other days are being loaded. */
  protected readonly hasMap = linkedSignal<{ has: boolean; isLoading: boolean }, boolean>({
    source: () => ({ has: this.records().length > 0, isLoading: this.days().loading() }),
    computation: ({ has, isLoading }, before) => has || (isLoading && !!before?.value),
  });
  protected readonly place = computed(() =>
    listPlace(this.mapStoredAs(), this.tab(), ...this.days().dates()),
  );
  private readonly pins = computed(() =>
    this.markers()
      .map(({ id }) => id)
      .join(),
  );

  /** Id of the record that the user has chosen on the map. */
  protected readonly framed = signal<number | undefined>(undefined);
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
    // Other pins, such as those of another tab. A refresh that brings none leaves the user's view, and so does a list that
    // is empty only while other days are on their way. A map that is still being made starts over its pins by itself, in the
    // size that it has by then.
    afterRenderEffect(() => {
      this.pins();
      untracked(() => {
        if (this.records().length && this.wmap()?.mapIsReady()) this.showAllPins();
      });
    });
  }

  /** Scrolls to a record's card, and frames it for a while. */
  frame(id: number, milliseconds: number): void {
    const place = this.records().findIndex((record) => record.id === id);
    if (place < 0) return;
    clearTimeout(this.timer);
    this.framed.set(id);
    this.timer = setTimeout(() => this.framed.set(undefined), milliseconds);
    this.list()?.showElement(place);
  }

  protected showAllPins(): void {
    void this.wmap()?.centraliseMap({}, MARGIN);
  }
}
