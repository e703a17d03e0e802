/*
 * Links a button and the list of languages in the template alone: a click opens the list through
 * its reference, the button's label reads the current name from it, and a choice goes straight to
 * `ConfigService`. The component keeps no state of its own.
 */
import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../company/config.service';
import { LanguageListComponent } from '../language-list.component';

/** A globe button that opens the list of languages. */
@Component({
  selector: 'app-language-switch',
  imports: [IconComponent, LanguageListComponent, TranslatePipe],
  template: `
    <button
      type="button"
      class="ibtn"
      id="loginShowLngSelect"
      aria-haspopup="dialog"
      [attr.aria-label]="('c.language' | translate) + ': ' + list.name()"
      (click)="list.open()"
    >
      <app-icon name="language" />
    </button>
    <app-language-list #list (chosen)="config.set($event)" />
  `,
})
export class LanguageSwitchComponent {
  /**
   * Not private, because the template calls `config.set`.
   */
  protected readonly config = inject(ConfigService);
}
