/*
 * Checks that the device's language wins over its time zone, except English, which yields to a
 * zone listed with another language.
 */
import { languageOfDevice } from './language';

describe('languageOfDevice', () => {
  it.each([
    ['es-MX', 'America/Toronto', 'sp'],
    ['fr', 'Europe/Madrid', 'fr'],
    ['en-GB', 'Europe/Paris', 'fr'],
    ['de-DE', 'Asia/Dubai', 'ar'],
    ['en-CA', 'America/Toronto', 'en'],
  ])('%s in %s is %s', (tag, zone, language) => {
    expect(languageOfDevice(tag, zone)).toBe(language);
  });
});
