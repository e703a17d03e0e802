/*
 * Derives the figures from the team input, so they are recalculated whenever a new team arrives.
 * Edits are not kept here: they go to the schedule service.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { IconComponent } from '../../../core/ui/icon.component';
import { WInputComponent } from '../../../formengine/controls/input/winput.component';
import { ConfigService } from '../../../company/config.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { TeamModel } from '../../../company/models/schedule.model';
import { ScheduleService } from '../schedule.service';
import { calculateTeamStatistics } from '../team-statistics';

/** Shows what a crew earns on the day compared with the estimate, and changes its man-hours and its lock. */
@Component({
  selector: 'crew-figures',
  imports: [IconComponent, MoneyPipe, TranslatePipe, WInputComponent],
  host: { class: 'team-figures' },
  templateUrl: './crew-figures.component.html',
})
export class CrewFiguresComponent {
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  protected readonly config = inject(ConfigService);
  protected readonly schedule = inject(ScheduleService);

  readonly team = input.required<TeamModel>();
  readonly name = input.required<string>();
  readonly leader = input<string | null>();

  protected readonly figures = computed(() => calculateTeamStatistics(this.team()));
  /**
   * True as soon as the two values differ; a team whose start equals its end gives false.
   */
  protected readonly isLong = computed(() => this.team().dateStart !== this.team().dateEnd);

  /**
   * Zero is treated like null and undefined: 7.5 gives "7.5" and the unit, 0 gives the text for a
   * missing value.
   */
  protected hoursOf(hours?: number | null): string {
    const text = (key: string): string => this.translate.instant(key);
    return hours ? `${hours} ${text('w.mhr')}` : text('w.na');
  }

  /**
   * An emptied field counts as 0, since Number('') is 0. For '-3' the service is handed -3, and
   * then the field itself is set to '0'.
   */
  protected changeHours(field: WInputComponent, hours: string): void {
    this.schedule.changeTeamHours(this.team(), Number(hours));
    if (Number(hours) < 0) field.set.set('0');
  }

  protected explain(): void {
    // Must come before the warning, so that it cannot take away the one shown next.
    this.alert.destroy();
    this.alert.warning(this.translate.instant('a.disableEditMhOnCs'));
  }
}
