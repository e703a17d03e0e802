/*
 * Draws a notice from the settings `tasks`, `loading` and `online`, and writes nothing into the
 * submission. While loading online it shows only the progress line. Otherwise the times appear as
 * soon as there are tasks, and offline a note about the last synchronization stands above them.
 * Offline and still loading, the note stands alone.
 */
import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { DateInput } from '../../core/dates';
import { IconComponent } from '../../core/ui/icon.component';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { ControlKind } from './control-kind';

/**
 * Shows when the assignee has other tasks on the chosen day. The setting `innerClass` marks a conflict with the chosen
 * time.
 */
@Component({
  selector: 'form-busy-times',
  imports: [DateFormatPipe, IconComponent, TranslatePipe],
  template: `
    @if (setting('loading') && setting('online')) {
      <p class="loading _row" role="status">{{ 't.synchronizingData' | translate }}</p>
    }
    @if (!setting('online') && tasks().length) {
      <p class="help">
        <app-icon name="alert-circle" />{{ 't.lastOnlineSynchronization' | translate }}
      </p>
    }
    @if (tasks().length && !setting('loading')) {
      <p class="busy-times" role="status" [class.fault]="setting('innerClass')">
        @if (setting('innerClass')) {
          <app-icon name="alert-triangle" />
        }
        {{ 't.busyTime' | translate }}
        @for (task of tasks(); track $index) {
          <bdi class="num"
            >{{ task.start | dateFormat: 'time' }}-{{ task.end | dateFormat: 'time' }}</bdi
          >
        }
      </p>
    }
  `,
})
export class BusyTimesField extends ControlKind {
  /**
   * Read from the settings at each call. A missing or null list becomes an empty one, so the
   * template can ask for its length before any tasks arrive.
   */
  protected tasks(): { start: DateInput; end: DateInput }[] {
    return this.setting('tasks') ?? [];
  }
}
