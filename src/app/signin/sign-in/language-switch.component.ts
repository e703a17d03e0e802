import { Component, computed, ElementRef, inject, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService, Language } from '../config.service';

/** A globe that opens the list of languages. */
@Component({
  selector: 'app-language-switch',
  host: { '(click)': 'closeOnVeil($event.target)' },
  imports: [IconComponent, TranslatePipe],
  template: `
    <button
      type="button"
      class="ibtn"
      id="loginShowLngSelect"
      aria-haspopup="dialog"
      [attr.aria-label]="('c.language' | translate) + ': ' + name()"
      (click)="list.showModal()"
    >
      <app-icon name="language" />
    </button>
    <dialog #list class="popmenu" [attr.aria-label]="'c.language' | translate">
      <div class="modal-content">
        <div class="handle"></div>
        @for (language of languages; track language.value) {
          @let isActive = language.value === lang();
          <button
            type="button"
            class="popmenu_item"
            [id]="'loginLanguage' + $index"
            [class._active]="isActive"
            [attr.aria-current]="isActive || null"
            [dir]="language.value === 'ar' ? 'rtl' : ''"
            (click)="choose(language.value); list.close()"
          >
            <app-icon [name]="isActive ? 'check-circle' : 'circle'" />
            <bdi [id]="'loginLanguageName' + $index">{{ language.name }}</bdi>
          </button>
        }
      </div>
    </dialog>
  `,
})
export class LanguageSwitchComponent {
  private readonly config = inject(ConfigService);

  private readonly list = viewChild.required<ElementRef<HTMLDialogElement>>('list');

  protected readonly languages = this.config.languages;
  protected readonly lang = this.config.lang;
  protected readonly name = computed(
    () => this.languages.find(({ value }) => value === this.lang())?.name,
  );

  /** The dialog itself is the veil behind the list. */
  protected closeOnVeil(target: EventTarget | null): void {
    const list = this.list().nativeElement;
    if (target === list) list.close();
  }

  protected choose(language: Language): void {
    void this.config.set(language);
  }
}
