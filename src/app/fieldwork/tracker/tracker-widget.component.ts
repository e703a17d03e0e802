import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { parseDate } from '../../core/dates';
import { IconComponent } from '../../core/ui/icon.component';
import { DateFormatPipe } from '../../signin/format/date-format.pipe';
import { TrackerService } from './tracker.service';

/** Seconds of work that close the ring. */
const FULL_DAY = 8 * 3600;

/** Clocking in and out, today's running time, and the figures of the selected day. */
@Component({
  selector: 'app-tracker',
  imports: [DateFormatPipe, IconComponent, TranslatePipe],
  templateUrl: './tracker-widget.component.html',
  host: { class: 'card clock' },
  styleUrl: './tracker-widget.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class TrackerWidgetComponent {
  protected readonly tracker = inject(TrackerService);

  protected readonly time = this.tracker.getTimeTracked('hh:mm:ss');
  protected readonly part = computed(() =>
    Math.ceil((this.tracker.timeTracked() / FULL_DAY) * 100),
  );
  protected readonly weekday = computed(() =>
    parseDate(this.tracker.selectedDay()).toLocaleDateString(this.tracker.lang(), {
      weekday: 'long',
    }),
  );
  /** The button keeps the focus meanwhile, which a disabled one would lose. */
  protected readonly waits = computed(() => this.tracker.isLoading() || this.tracker.isDisabled());

  protected toggle(): void {
    if (this.waits()) return;
    void (this.tracker.trackerState() ? this.tracker.stop() : this.tracker.start());
  }
}
