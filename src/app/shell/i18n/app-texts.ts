/*
 * Bundles the starting texts statically and puts each full language behind an `import()` that runs
 * on demand.
 */
import type { Texts } from '../../core/language/texts.service';
import start from './languages/start.json';

export const appTexts: Texts = {
  start,
  languages: {
    en: () => import('./languages/en.json'),
    sp: () => import('./languages/sp.json'),
    fr: () => import('./languages/fr.json'),
    ar: () => import('./languages/ar.json'),
  },
};
