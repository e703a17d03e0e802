import { inject, Service, signal } from '@angular/core';
import { DataStoreService } from '../data-store.service';
import { UiService } from '../ui/ui.service';
import { isRightToLeft, Language, languageOfDevice, languages, languageTags } from './language';
import { TextsService } from './texts.service';

/** The language of the app: on the page, in its texts, and on the device for the next start. */
@Service()
export class LanguageService {
  private readonly store = inject(DataStoreService);
  private readonly texts = inject(TextsService);
  private readonly ui = inject(UiService);

  readonly lang = signal(languageOfDevice());
  readonly languages = languages;
  /** Resolves when the app uses the language that the user has chosen. */
  readonly restored: Promise<void>;

  constructor() {
    const first = this.lang();
    this.restored = this.store.get('lang').then(async (kept) => {
      if (this.lang() === first) await this.set((kept as Language) || first);
    });
  }

  async set(language: Language): Promise<void> {
    this.lang.set(language);
    void this.store.set('lang', language);
    await this.texts.use(language);
    if (this.lang() !== language) return void this.texts.use(this.lang()); // switched again meanwhile
    this.ui.translating.set(true);
    setTimeout(() => this.ui.translating.set(false), 10);
    const isRtl = isRightToLeft(language);
    document.body.classList.toggle('rtl', isRtl);
    document.documentElement.dir = isRtl ? 'rtl' : 'ltr';
    document.documentElement.lang = languageTags[language];
  }
}
