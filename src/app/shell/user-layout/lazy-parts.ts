import { cardPictures } from '../../clients/cards/card-picture';
import { fetchFlags } from '../../formengine/controls/country/flag';

/** A browser shows a picture again without network as long as something on the page still holds it. */
const pictures = new Map<string, HTMLImageElement>();

/** The guest screens come back after a sign-out. */
const drawings = ['loading', 'logo', 'logo-wide', 'heart'].map((name) => `assets/img/${name}.svg`);

/** The drawings that the style sheets of the page name. */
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
 * Fetches what screens load on first use, beside the routes and dialogs: without network it must be there, and a browser
 * never tries an import again that has failed.
 */
export async function fetchLazyParts(): Promise<void> {
  for (const path of [...drawings, ...cardPictures, ...sheetPictures()]) {
    const picture = pictures.get(path) ?? new Image();
    if (!picture.naturalWidth) picture.src = path;
    pictures.set(path, picture);
  }
  await Promise.all([
    fetchFlags(),
    import('../../clients/projects/project-menu-entries.service'),
    import('../../clients/projects/project-stages.service'),
    import('../../clients/projects/project.service'),
    import('../../estimates/estimate.service'),
    import('../../fieldwork/events.service'),
    import('../../maps/geocoding.service'),
    import('../../maps/position-reporting.service'),
    import('../../media/capture/camera-panel.component'),
    import('../../signin/md5'),
    // a name from elsewhere, or another language, needs another part of the font
    ...Array.from(document.fonts, (font) => font.load()),
  ]);
}
