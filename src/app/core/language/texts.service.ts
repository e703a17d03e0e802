import { inject, InjectionToken, Service } from '@angular/core';
import { TranslateService, TranslationObject } from '@ngx-translate/core';
import { isNative } from '../platform/platform';

/** The app's texts by language. */
export interface Texts {
  /** The texts of the sign-in screens. */
  start: Record<string, TranslationObject>;
  /** Functions that load all texts of a language. */
  languages: Record<string, () => Promise<{ default: TranslationObject }>>;
}

/** Gets the app's texts. */
export const TEXTS = new InjectionToken<Texts>('texts', {
  factory: () => ({ start: {}, languages: {} }),
});

/**
 * Loads the app's texts. Those of the sign-in screens are part of the main bundle in every language. All others are
 * loaded with the first screen for signed-in users, in the current language and in English as a fallback.
 */
@Service()
export class TextsService {
  private readonly translate = inject(TranslateService);
  private readonly texts = inject(TEXTS);
  private readonly loaded = new Map<string, Promise<boolean>>();
  private whole = false;

  constructor() {
    for (const [code, texts] of Object.entries(this.texts.start)) {
      this.translate.setTranslation(code, texts);
    }
  }

  /** Switches the language. An unknown code shows English. */
  async use(code: string): Promise<void> {
    if (this.whole) await this.fetch(code);
    this.translate.use(code);
  }

  /** Loads all texts of the current language. The screens for signed-in users wait for it. */
  async load(): Promise<void> {
    this.whole = true;
    await Promise.all([this.fetch('en'), this.fetch(this.translate.getCurrentLang() ?? 'en')]);
  }

  /** Loads every language, so that each can be chosen without network. */
  async loadAll(): Promise<void> {
    await Promise.all(Object.keys(this.texts.languages).map((code) => this.canShow(code)));
  }

  /** Whether the texts of a language are loaded, or can be loaded now. */
  async canShow(code: string): Promise<boolean> {
    // browsers may not repeat a failed import; on a phone all languages are included
    if (isNative || navigator.onLine || !this.texts.languages[code]) return this.fetch(code);
    return this.loaded.get(code) ?? false;
  }

  private async fetch(code: string): Promise<boolean> {
    const known = this.loaded.get(code);
    if (known || !this.texts.languages[code]) return known ?? true;
    const loading = this.texts.languages[code]().then(
      (texts) => {
        this.translate.setTranslation(code, texts.default);
        return true;
      },
      (error) => {
        this.loaded.delete(code); // without network: again next time
        console.error(`Error while loading the texts of ${code}`, error);
        return false;
      },
    );
    this.loaded.set(code, loading);
    return loading;
  }
}
