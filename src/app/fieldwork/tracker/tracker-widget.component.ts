import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, skip } from 'rxjs';
import { parseDate } from '../../core/dates';
import { PlatformService } from '../../core/platform.service';
import { IconComponent } from '../../core/ui/icon.component';
import { ignoreSecondTap } from '../../core/ui/second-tap';
import { GpsService } from '../../maps/gps.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { TrackerService } from './tracker.service';

/** Seconds of work that fill the ring. */
const FULL_DAY = 8 * 3600;

/** Clocks the user in and out, and shows today's running time and the times of the selected day. */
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
  private readonly gps = inject(GpsService);
  private readonly permissions = toSignal(this.gps.devicePermits$);

  protected readonly time = this.tracker.getTimeTracked('hh:mm:ss');
  protected readonly part = computed(() =>
    Math.ceil((this.tracker.timeTracked() / FULL_DAY) * 100),
  );
  protected readonly weekday = computed(() =>
    parseDate(this.tracker.selectedDay()).toLocaleDateString(this.tracker.lang(), {
      weekday: 'long',
    }),
  );
  /**
   * Whether the clock button is inactive. It isn't disabled, as it would lose the focus. While known data is loaded anew, as
   * when the network comes or goes, a tap counts: the user may put the phone away at once.
   */
  protected readonly waits = computed(
    () => this.tracker.isUnknown() || this.tracker.isDisabled() || this.tracker.lacksPosition(),
  );
  /** Whether to warn that the location is missing, once the device has reported its permissions. */
  protected readonly showsWarning = computed(
    () => this.tracker.lacksPosition() && !!this.permissions(),
  );

  constructor() {
    void this.gps.requestPermission();
    // the user may come back from the phone's settings
    inject(PlatformService)
      .isAppActive$.pipe(skip(1), filter(Boolean), takeUntilDestroyed())
      .subscribe(() => void this.gps.checkPermissions());
  }

  protected askForLocation(): void {
    void this.gps.requestPermission();
  }

  protected toggle(): void {
    if (this.waits()) return;
    ignoreSecondTap();
    void (this.tracker.trackerState() ? this.tracker.stop() : this.tracker.start());
  }
}
