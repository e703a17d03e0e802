import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ConfigService } from '../../company/config.service';
import { lookOf } from './job-line';

/** Shows a line's status as a ring and a text. A name of the company's own is shown as it is; one that the app knows is translated. */
@Component({
  selector: 'app-line-status',
  imports: [TranslatePipe],
  template: `
    @if (name(); as name) {
      @let key = 'e.' + name.toLowerCase();
      @let word = key | translate;
      <span class="state" [class]="look()?.state">{{ word === key ? name : word }}</span>
    }
  `,
})
export class LineStatusComponent {
  private readonly config = inject(ConfigService);

  readonly status = input.required<number>();

  protected readonly name = computed(() => this.config.estimateServiceStatus(this.status())?.name);
  protected readonly look = computed(() => lookOf(this.status()));
}
