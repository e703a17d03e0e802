/**
 * Fetches what screens load on first use, beside the routes and dialogs: without network it must be there, and a browser
 * never tries an import again that has failed.
 */
export async function fetchLazyParts(): Promise<void> {
  new Image().src = 'assets/img/loading.svg';
  await Promise.all([
    import('../../clients/projects/project-menu-entries.service'),
    import('../../clients/projects/project-stages.service'),
    import('../../clients/projects/project.service'),
    import('../../estimates/estimate.service'),
    import('../../fieldwork/events.service'),
    import('../../maps/geocoding.service'),
    import('../../maps/position-reporting.service'),
    import('../../signin/md5'),
    // a name from elsewhere, or another language, needs another part of the font
    ...Array.from(document.fonts, (font) => font.load()),
  ]);
}
