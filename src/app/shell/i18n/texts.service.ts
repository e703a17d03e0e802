import { inject, Service } from '@angular/core';
import { TranslateService, TranslationObject } from '@ngx-translate/core';
import { isNative } from '../../core/platform/platform';
import start from './languages/start.json';

const languages: Record<string, () => Promise<{ default: TranslationObject }>> = {
  en: () => import('./languages/en.json'),
  sp: () => import('./languages/sp.json'),
  fr: () => import('./languages/fr.json'),
  ar: () => import('./languages/ar.json'),
};

/**
 * Loads the app's texts. Those of the sign-in screens are part of the main bundle in every language. All others are
 * loaded with the first screen for signed-in users, in the current language and in English as a fallback.
 */
@Service()
export class TextsService {
  private readonly translate = inject(TranslateService);
  private readonly loaded = new Map<string, Promise<boolean>>();
  private whole = false;

  constructor() {
    for (const [code, texts] of Object.entries(start)) this.translate.setTranslation(code, texts);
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
    await Promise.all(Object.keys(languages).map((code) => this.canShow(code)));
  }

  /** Whether the texts of a language are loaded, or can be loaded now. */
  async canShow(code: string): Promise<boolean> {
    // browsers may not repeat a failed import; on a phone all languages are included
    if (isNative || navigator.onLine || !languages[code]) return this.fetch(code);
    return this.loaded.get(code) ?? false;
  }

  private async fetch(code: string): Promise<boolean> {
    const known = this.loaded.get(code);
    if (known || !languages[code]) return known ?? true;
    const loading = languages[code]().then(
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
