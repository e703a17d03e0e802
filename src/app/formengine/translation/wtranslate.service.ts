import { inject, Service, signal } from '@angular/core';
import { environment } from '../../core/environment';
import { StoreService } from '../../core/store.service';
import type { FormConfig } from '../form.model';
import { allLanguages, Language } from './all-languages';

const ENGLISH: Language = { code: 'en', name: 'English', origin: 'English' };

/** Translations of forms that are stored on the device. They are independent of the app's own texts and language. */
@Service()
export class WTranslateService {
  private readonly store = inject(StoreService);

  /** The languages that this build offers for forms. */
  readonly languages = (environment as { languages?: Language[] }).languages ?? [ENGLISH];
  readonly language = signal(this.languages[0]);
  /** The translated texts by key, for each language code. */
  readonly translates = signal<Record<string, Record<string, string> | undefined>>({});
  readonly words = signal<{ slug: string }[]>([]);

  constructor() {
    this.store.getJson<ReturnType<typeof this.translates>>('translates', (stored) =>
      this.translates.set(stored ?? {}),
    );
    this.store.getJson<{ slug: string }[]>('words', (stored) => this.words.set(stored ?? []));
    this.store.get('language', (stored) => {
      const language = this.languages.find(({ code }) => code === stored);
      if (language) this.language.set(language);
    });
  }

  /**
   * Translates a form's title, and the texts in the settings of its top-level components. The settings' names aren't
   * changed, as fields look them up.
   */
  translateForm(config: FormConfig): void {
    const replace = (record: object, member: string) => {
      const text: unknown = Reflect.get(record, member);
      const translated = typeof text === 'string' && this.find(`Form_${config.formId}.${text}`);
      // does nothing to a setting that follows a signal
      if (translated) Reflect.set(record, member, translated);
    };
    replace(config, 'title');
    for (const { fields } of config.components) fields?.forEach((one) => replace(one, 'value'));
  }

  private find(key: string): string | undefined {
    return this.translates()[this.language().code]?.[key];
  }

  // Part of the service's interface, not used by the app's screens.

  readonly allLanguages = allLanguages;

  /** Translates a key. Without a translation, it returns the part after the key's first ".". */
  translate(key?: string | null): string {
    if (!key?.includes('.')) return key ?? '';
    return this.find(key) || key.slice(key.indexOf('.') + 1);
  }

  set_language(language: Language): void {
    this.language.set(language);
    this.store.set('language', language.code);
  }

  /** Switches to the next language; after the last one, to the first. */
  next_language(): void {
    const at = this.languages.findIndex(({ code }) => code === this.language().code);
    this.set_language(this.languages[(at + 1) % this.languages.length]);
  }
}
