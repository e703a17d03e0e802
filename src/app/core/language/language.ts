import { leftToRight } from '../text';

export type Language = 'en' | 'sp' | 'fr' | 'ar' | 'ca' | 'uk';

/** The languages to choose from. "ca" and "uk" show the English texts. */
export const languages: { value: Language; name: string }[] = [
  { value: 'ca', name: 'English (CA)' },
  { value: 'en', name: 'English (US)' },
  { value: 'uk', name: 'English (UK)' },
  { value: 'sp', name: 'Español' },
  { value: 'fr', name: 'Français' },
  { value: 'ar', name: 'لغة عربية' },
];

/** Language tags for browsers and screen readers. A device starts in its own language if a tag here names no country. */
export const languageTags: Record<Language, string> = {
  ca: 'en-CA',
  en: 'en',
  uk: 'en-GB',
  sp: 'es',
  fr: 'fr',
  ar: 'ar',
};

export const isRightToLeft = (language: Language): boolean => language === 'ar';

/** Keeps the order of a number or an amount within a text of this language. */
export const inOrder = (text: string, language: Language): string =>
  isRightToLeft(language) ? leftToRight(text) : text;

/** The spoken language by its international code, without the country: "es" for "sp". Unknown codes count as English. */
export const spokenIn = (language: string | null | undefined): string =>
  (languageTags[language as Language] ?? 'en').split('-')[0];

const LANGUAGE_OF_ZONE: Record<string, Language> = {
  'Europe/Paris': 'fr',
  'Europe/Madrid': 'sp',
  'Africa/Ceuta': 'sp',
  'Atlantic/Canary': 'sp',
  'Asia/Dubai': 'ar',
};

/** The language to start with: the device's own if the app supports it, otherwise the one of its time zone. */
export function languageOfDevice(
  tag = navigator.language,
  zone = Intl.DateTimeFormat().resolvedOptions().timeZone,
): Language {
  const spoken = languages.find(({ value }) => languageTags[value] === tag.split('-')[0]);
  if (spoken && spoken.value !== 'en') return spoken.value;
  return LANGUAGE_OF_ZONE[zone] ?? 'en';
}
