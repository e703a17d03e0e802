/*
 * Shows nothing until the component around it calls open(). A click on a language closes the menu
 * first and then emits the code, but changes no language here. The mark in the menu and the name
 * both follow LanguageService, so they move only once the listener has applied the choice there.
 */
import { Component, computed, inject, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { Language } from '../core/language/language';
import { LanguageService } from '../core/language/language.service';
import { IconComponent } from '../core/ui/icon.component';
import { PopmenuComponent } from '../core/ui/popmenu.component';

/** A menu of the languages, for sign-in and the settings. The component that contains it applies the choice. */
@Component({
  selector: 'app-language-list',
  imports: [IconComponent, PopmenuComponent, TranslatePipe],
  template: `@if (isOpen()) {
    <app-popmenu [label]="'c.language' | translate" (dismiss)="isOpen.set(false)">
      @for (language of languageService.languages; track language.value) {
        @let isActive = language.value === languageService.lang();
        <button
          type="button"
          class="popmenu_item"
          [id]="'loginLanguage' + $index"
          [class._active]="isActive"
          [attr.aria-current]="isActive || null"
          (click)="isOpen.set(false); chosen.emit(language.value)"
        >
          <app-icon [name]="isActive ? 'check-circle' : 'circle'" />
          <bdi [id]="'loginLanguageName' + $index">{{ language.name }}</bdi>
        </button>
      }
    </app-popmenu>
  }`,
})
export class LanguageListComponent {
  /**
   * Emits for the language that is already active too, so a listener must cope with a choice that
   * changes nothing. Dismissing the menu emits nothing.
   */
  readonly chosen = output<Language>();

  protected readonly languageService = inject(LanguageService);
  /**
   * Closing removes the menu from the page, as the template draws it only while this is true.
   */
  protected readonly isOpen = signal(false);

  /** Name of the current language. */
  readonly name = computed(
    () =>
      this.languageService.languages.find(({ value }) => value === this.languageService.lang())
        ?.name,
  );

  open(): void {
    this.isOpen.set(true);
  }
}
