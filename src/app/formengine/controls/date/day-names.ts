import { readDate } from '../../../core/dates';
import { type Language, languageTags } from '../../../core/language/language';
import type { Day } from '../../../core/calendar';

/** Returns a function that formats days in the user's language, always with the Gregorian calendar and Latin digits. */
export function dayNames(language: Language, options: Intl.DateTimeFormatOptions) {
  const { format } = new Intl.DateTimeFormat(languageTags[language], {
    calendar: 'gregory',
    numberingSystem: 'latn',
    ...options,
  });
  return (day: Day) => format(readDate(day));
}
