import {
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  model,
  output,
  signal,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { firstFrameShown } from '../../../core/first-frame';
import { IconComponent } from '../../../core/ui/icon.component';
import { JobStateComponent } from '../../../fieldwork/job-state.component';
import { ConfigService } from '../../../company/config.service';
import { SCHEDULE_STEP } from '../../../company/configuration.model';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ScheduleEventModel, TeamModel } from '../../../company/models/schedule.model';
import { workOf } from '../event-work';
import {
  clockAt,
  clockOf,
  fillFakeEvents,
  minutesOf,
  moveEvent,
  resizeEvent,
  sideBySide,
  Span,
  spanOf,
} from '../schedule-times';
import { ScheduleService } from '../schedule.service';
import { eventColours } from './event-colours';
import { EventGestures, Part } from './event-gestures';

/** Height in steps up to which an event has room for only one line of text. */
const LOW = 2;
/** Height of a line of text in steps, and that of an event's padding. */
const LINE = 0.95;
const PADDING = 0.7;

/** The free step or event that the user has tapped. */
export type Opened = Partial<Pick<ScheduleEventModel, '_id' | 'startDate' | 'workorderId'>>;

interface Pulled {
  id: number;
  part: Part;
  steps: number;
}

/** Shows a crew's day: its events at their times, and the free steps between them. */
@Component({
  selector: 'crew-column',
  imports: [IconComponent, JobStateComponent, MoneyPipe, TranslatePipe],
  host: { class: 'plan-team', '[class._disabled]': 'team().isClosed', '(click)': 'open($event)' },
  templateUrl: './crew-column.component.html',
})
export class CrewColumnComponent {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly router = inject(Router);
  private readonly schedule = inject(ScheduleService);
  private readonly translate = inject(TranslateService);

  readonly team = input.required<TeamModel>();
  /** The part of the day that the grid shows, in minutes since midnight. */
  readonly hours = input.required<Span>();
  /** Formats a time of day as the company writes it. */
  readonly label = input.required<(clock: string) => string>();
  /** Id of the event that can be moved and resized. */
  readonly selected = model<number>();
  readonly opened = output<Opened>();

  private readonly isDayShown = firstFrameShown();
  /** The crew's events when the user pressed one, until they release it. */
  private readonly pressed = signal<ScheduleEventModel[] | undefined>(undefined);
  private readonly pulled = signal<Pulled | undefined>(undefined);

  /**
   * The crew's events. They stay the same while the user holds one, even if the day is reloaded: a drag counts from where they
   * saw it. They also stay the same when only the crew's figures change.
   */
  private readonly booked = computed(() => this.pressed() ?? this.team().events);

  /** The events as they would be if the user dropped the dragged one now. */
  private readonly events = computed(() => {
    const events = this.booked();
    const pulled = this.pulled();
    const event = pulled && events.find(({ _id }) => _id === pulled.id);
    // back at its place, also one that lies off the steps or outside the day
    if (!event || !pulled.steps) return events;
    const { start, end } = spanOf(event);
    const { part } = pulled;
    const clock = clockAt(
      Math.max(0, (part === 'end' ? end : start) + pulled.steps * SCHEDULE_STEP),
    );
    const steps = this.config.timeSteps();
    if (part === 'all') return moveEvent(events, event, clock, steps);
    const resized = resizeEvent(events, event, part, clock, steps);
    return events.map((one) => (one === event ? resized : one));
  });

  protected readonly boxes = computed(() => {
    const from = this.hours().start;
    const events = this.events();
    const placed = sideBySide(events);
    // while one passes another, their elements keep their order: to move them would cost frames
    placed.sort((one, other) => events.indexOf(one.event) - events.indexOf(other.event));
    return placed.map(({ event, start, end, lane, lanes }) => {
      const { workorder, client } = event;
      const { fill, text } = eventColours(event.color ?? undefined);
      const label = this.label();
      const work = workOf(event);
      const steps = (end - start) / SCHEDULE_STEP;
      const isLow = steps <= LOW;
      const lines = {
        deleted: !workorder,
        time: true,
        client,
        address: work.address,
        price: event.price,
        no: workorder,
        crews: event.crewNames,
        machines: event.equipmentNames,
      };
      return {
        event,
        fill,
        text,
        lane,
        lanes,
        ...work,
        // what has no room would only cost time
        lines: Object.entries(lines)
          .flatMap(([name, isThere]) => (isThere ? name : []))
          .slice(0, isLow ? LOW : Math.floor((steps - PADDING) / LINE)),
        at: (start - from) / SCHEDULE_STEP,
        steps,
        isLow,
        times: `${label(clockOf(event.startDate))} - ${label(clockOf(event.endDate))}`,
        client: client && `/estimator/client/profile/${client._id}?tab=1`,
        workorder: workorder && `/estimator/client/project/workorder/${workorder.lead?._id}`,
      };
    });
  });

  private readonly isClosed = computed(() => !!this.team().isClosed);
  /** The free steps, which can be tapped. They are invisible, so they are created after the first frame. */
  protected readonly slots = computed(() => {
    if (this.isClosed() || !this.isDayShown()) return [];
    const from = this.hours().start;
    return fillFakeEvents(this.booked(), this.config.timeSteps(), this.schedule.date()).flatMap(
      (slot) => {
        if (!('fake' in slot)) return [];
        const clock = clockOf(slot.startDate);
        return { slot, at: (minutesOf(clock) - from) / SCHEDULE_STEP, time: this.label()(clock) };
      },
    );
  });

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const gestures = new EventGestures(host, {
      canChange: () => !this.team().isClosed,
      selected: () => this.selected(),
      select: (event) => this.selected.set(event),
      press: () => this.pressed.set(this.team().events),
      pull: (id, part, steps) => this.pulled.set({ id, part, steps }),
      release: (isDone) => this.release(isDone),
      refuse: () => this.alert.info(this.translate.instant('a.jobToOtherCrew')),
    });
    inject(DestroyRef).onDestroy(() => gestures.end());
  }

  /** Opens the event whose box was clicked; a key on its button makes a click too. */
  protected open(click: Event): void {
    const box = (click.target as HTMLElement).closest<HTMLElement>('.event');
    const event = this.events().find(({ _id }) => String(_id) === box?.dataset['id']);
    if (event) this.opened.emit(event);
  }

  protected go(click: MouseEvent, address: string): void {
    click.stopPropagation();
    if (click.ctrlKey || click.metaKey || click.shiftKey) return; // another tab or window
    click.preventDefault();
    void this.router.navigateByUrl(address);
  }

  private release(isDone: boolean): void {
    const [pulled, events, seen] = [this.pulled(), this.events(), this.booked()];
    this.pulled.set(undefined);
    this.pressed.set(undefined);
    if (!pulled) return;
    if (pulled.part === 'all') this.selected.set(undefined);
    if (!isDone) return;
    if (pulled.part === 'all') void this.schedule.updateEvents(events, seen);
    else this.schedule.updateEventsSoon(events, seen);
  }
}
