/** The drafts that a new company starts with. */
import { at, now } from '../core/clock.ts';
import type { Body } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { removeDraftOf } from '../leads/removal.ts';
import { leads } from '../leads/tables.ts';
import { addFile } from '../media/files.ts';
import { acting, daysAgo, drawTree, olivia } from '../seeding.ts';
import { items } from '../company/catalogue.ts';
import { lineOf } from './estimates.seed.ts';
import { contentsOf, isBundle } from './lines.changes.ts';
import { drawnScheme } from './scheme.seed.ts';
import { storeScheme } from './scheme.ts';
import { drafts } from './tables.ts';

/**
 * `created` comes from `now()`, so the callers below wrap this in `at` to date a draft in the
 * past.
 */
function addDraft(store: Store, lead: number, lines: Body[], fields: Body = {}): void {
  let tempId = Date.now();
  // The counter is shared with the contents of bundles, so a `tempId` occurs once in a draft,
  // while `serviceIndex` starts at 0 in each list. From 100, the lines X, bundle with Y, and Z get
  // 100, 101, 102 for Y, and 103.
  const numbered = (list: Body[]): Body[] =>
    list.map((line, serviceIndex) => ({
      ...line,
      serviceIndex,
      tempId: tempId++,
      ...(isBundle(line) && { items: numbered(contentsOf(line)) }),
    }));
  store.add(drafts, { lead, fields, lines: numbered(lines), created: now() });
}

export function seedDrafts(store: Store): void {
  const actor = acting(store, olivia);
  const linesFor = (lead: number) =>
    store.need(leads, lead).items.map((id) => lineOf(store, store.need(items, id)));

  at(daysAgo(0, 1), () => addDraft(store, 20071, linesFor(20071)));
  at(daysAgo(2, 3), () =>
    addDraft(store, 20060, linesFor(20060), {
      estimate_crew_notes: 'Park on the lane, not on the grass.',
      estimate_office_notes: 'Wants the work done before the wedding in June.',
      discount: {
        discount_amount: 10,
        discount_percents: 1,
        discount_comment: 'Two trees at once',
      },
    }),
  );

  // one with a scheme and photos
  at(daysAgo(1, 2), () => {
    const lead = store.need(leads, 20066);
    // The scheme is stored first, because the draft below refers to the paths that this returns.
    const { original, result, elements } = storeScheme(actor, lead, drawnScheme());
    const photos = ['deadwood over the path', 'gate'].map((name, index) => {
      const photo = {
        name: `${name}.png`,
        bytes: drawTree(index),
        uploader: olivia,
        client: lead.client,
      };
      // The draft keeps only a description of each photo, so the file has to be in the store
      // before its path and id can be written down. Only the first photo is shown to the client.
      const { id, path, type } = addFile(store, photo);
      const shown = { show_client: index === 0, isNew: true };
      return { id, name: photo.name, filepath: path, file: path, ext: 'png', type, ...shown };
    });
    addDraft(store, lead.id, linesFor(lead.id), {
      pre_uploaded_client_files: photos,
      estimate_pdf_files: [photos[0]!.filepath, result],
      presave_scheme: { original, result, elements },
    });
  });
}

/** Replaces a lead's draft by one with many lines from the whole catalogue. */
export function addLongDraft(store: Store, lead: number, count: number): void {
  // Bundles and items that are switched off are left out, so each line of the long draft is a
  // single item on sale.
  const sold = store.list(items).filter(({ kind, off }) => kind !== 'bundle' && !off);
  // The catalogue is repeated when it is shorter than `count`: with 3 items, 5 lines take the
  // items 0, 1, 2, 0, 1.
  const lines = Array.from({ length: count }, (_, index) =>
    lineOf(store, sold[index % sold.length]!),
  );
  // A lead has one draft at most, so the old one goes before the new one is added.
  removeDraftOf(store, lead);
  addDraft(store, lead, lines);
}
