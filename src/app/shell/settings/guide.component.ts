/*
 * Shows one guide as a card with its title, text and, if it has any, sketched steps. The parent
 * supplies the guide, whose texts are translation keys. The button for the phone's settings
 * appears only for guides with `opensSettings`.
 */
import {
  afterNextRender,
  Component,
  ElementRef,
  inject,
  input,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { SettingsService } from '../../core/settings.service';
import { UxService } from '../../company/ux.service';
import { GuideStepsComponent } from './guide-steps.component';
import type { Guide } from './guides';

/** Explains one of the settings. */
@Component({
  selector: 'app-guide',
  imports: [GuideStepsComponent, TranslatePipe],
  template: `<div class="scroll-box">
    <div class="pad guide">
      <section class="card">
        <h2 #title class="card-head" tabindex="-1">{{ guide().title | translate }}</h2>
        <div class="card-in">
          <p>{{ guide().text | translate }}</p>
          @if (guide().steps; as steps) {
            <app-guide-steps [steps]="steps" />
          }
        </div>
      </section>
      <div class="guide-acts">
        <button type="button" class="btn _light" (click)="ux.historyBack()">
          {{ 'c.back' | translate }}
        </button>
        @if (guide().opensSettings) {
          <button type="button" class="btn" (click)="system.openSettings()">
            {{ 'st.openSettings' | translate }}
          </button>
        }
      </div>
    </div>
  </div>`,
  styleUrl: './guide.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class GuideComponent {
  protected readonly system = inject(SettingsService);
  protected readonly ux = inject(UxService);

  readonly guide = input.required<Guide>();

  private readonly title = viewChild.required<ElementRef<HTMLElement>>('title');

  /**
   * Moves the focus to the heading once, when it exists in the page. The heading needs its
   * `tabindex="-1"` to accept focus from code. A later change of `guide` does not move the focus
   * again.
   */
  constructor() {
    afterNextRender(() => this.title().nativeElement.focus());
  }
}
