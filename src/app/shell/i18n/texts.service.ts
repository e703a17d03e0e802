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
 * The texts of the app. Sign-in's come with the start in every language; all others are loaded with the signed-in
 * frame, in the language in use and in English, which stands in for what a language lacks.
 */
@Service()
export class TextsService {
  private readonly translate = inject(TranslateService);
  private readonly loaded = new Map<string, Promise<boolean>>();
  private whole = false;

  constructor() {
    for (const [code, texts] of Object.entries(start)) this.translate.setTranslation(code, texts);
  }

  /** Switches the language. A code without texts of its own shows English. */
  async use(code: string): Promise<void> {
    if (this.whole) await this.fetch(code);
    this.translate.use(code);
  }

  /** All texts: awaited before the signed-in frame shows. */
  async load(): Promise<void> {
    this.whole = true;
    await Promise.all([this.fetch('en'), this.fetch(this.translate.getCurrentLang() ?? 'en')]);
  }

  /** Every language, so that each can be chosen without network too. */
  async loadAll(): Promise<void> {
    await Promise.all(Object.keys(languages).map((code) => this.canShow(code)));
  }

  /** Whether a language is there, or can be fetched now. */
  async canShow(code: string): Promise<boolean> {
    // what a browser can't fetch now may not be tried again; a phone has it all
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
