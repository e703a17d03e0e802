/*
 * Explains the letters that stand for an e-mail's state in a list's row, by showing each entry of
 * `emailStates` with its letter, name and translated description. Screen readers skip the letter,
 * as the name follows it.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { emailStates, letterOf } from '../email-states';

/** Dialog that explains the states of an e-mail. */
@Component({
  selector: 'app-last-email',
  imports: [TranslatePipe],
  template: `
    <h2 class="modal-head">{{ 'e.lastEmailModalTitle' | translate }}</h2>
    <div class="modal-scroll" tabindex="0">
      @for (state of states; track state) {
        <p>
          <span class="badge {{ state.tone }}" dir="ltr" aria-hidden="true">{{
            letterOf(state)
          }}</span>
          &ngsp;<b>{{ state.name }}</b> - {{ state.description | translate }}
        </p>
      }
    </div>
    <div class="modal-footer">
      <button type="button" class="btn _light" (click)="close()()">
        {{ 'c.close' | translate }}
      </button>
    </div>
  `,
})
export class LastEmailModalComponent {
  /**
   * The input holds a function, so the template needs two calls: `close()` reads it, and the
   * second pair of parentheses runs it.
   */
  readonly close = input.required<() => void>();
  protected readonly states = emailStates;
  protected readonly letterOf = letterOf;
}
