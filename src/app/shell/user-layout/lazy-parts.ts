import { cardPictures } from '../../clients/cards/card-picture';
import { fetchFlags } from '../../formengine/controls/country/flag';

/** Preloaded pictures by URL. Browsers show a picture without network only while an element still uses it. */
const pictures = new Map<string, HTMLImageElement>();

/** URLs of the drawings on the sign-in screens, which are shown again after a sign-out. */
const drawings = ['loading', 'logo', 'logo-wide', 'heart'].map((name) => `assets/img/${name}.svg`);

/** URLs of the drawings in the page's style sheets. */
const sheetPictures = (): string[] =>
  [...document.styleSheets].flatMap(({ cssRules, href }) =>
    [...cssRules].flatMap(({ cssText }) =>
      Array.from(
        cssText.matchAll(/url\("([^"]+\.svg)"\)/g),
        ([, path]) => new URL(path, href ?? document.baseURI).href,
      ),
    ),
  );

/**
 * Preloads what screens import on first use, besides routes and dialogs, as it must be available without network.
 */
export async function fetchLazyParts(): Promise<void> {
  for (const path of [...drawings, ...cardPictures, ...sheetPictures()]) {
    const picture = pictures.get(path) ?? new Image();
    if (!picture.naturalWidth) picture.src = path;
    pictures.set(path, picture);
  }
  await Promise.all([
    fetchFlags(),
    import('../../clients/moved-projects.service'),
    import('../../clients/moved-tax.service'),
    import('../../clients/planned-visits.service'),
    import('../../clients/projects/project-menu-entries.service'),
    import('../../clients/projects/project-stages.service'),
    import('../../clients/projects/project.service'),
    import('../../estimates/estimate.service'),
    import('../../fieldwork/events.service'),
    import('../../fieldwork/job-estimate-access.service'),
    import('../../formengine/controls/phone/phone-format.service'),
    import('../../maps/geocoding.service'),
    import('../../maps/position-reporting.service'),
    import('../../media/capture/camera-panel.component'),
    import('../../company/estimate-pdf'),
    import('inputmask'),
    // Foreign names and other languages need other parts of the font. One that has failed can't be loaded again.
    ...Array.from(document.fonts, (font) => font.load().catch(() => undefined)),
  ]);
}
