import { inject, Service } from '@angular/core';
import { TranslateService, TranslationObject } from '@ngx-translate/core';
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
  private readonly loaded = new Map<string, Promise<void>>();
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

  private fetch(code: string): Promise<void> {
    const known = this.loaded.get(code);
    if (known || !languages[code]) return known ?? Promise.resolve();
    const loading = languages[code]().then(
      (texts) => this.translate.setTranslation(code, texts.default),
      (error) => {
        this.loaded.delete(code); // without network: again next time
        console.error(`Error while loading the texts of ${code}`, error);
      },
    );
    this.loaded.set(code, loading);
    return loading;
  }
}
