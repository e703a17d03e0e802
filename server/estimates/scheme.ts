/** The property scheme: a picture of the client's property that users draw on, one for each lead. */
import { forFieldWorkers } from '../core/access.ts';
import {
  type Actor,
  type Body,
  type Domain,
  existing,
  reading,
  Refusal,
  text,
} from '../core/domain.ts';
import { idOf, isGiven, isOn, listOf, objectOf } from '../core/fields.ts';
import type { Path } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { removeSchemeOf } from '../leads/removal.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { bytesOf, kindOf } from '../media/file-kinds.ts';
import { addFile, fileAt, filesOf, pathOf, removeFile, type StoredFile } from '../media/files.ts';
import { realId } from '../offline/temporary-ids.ts';
import { estimates, schemes, type StoredScheme } from './tables.ts';

export const schemeDomain: Domain = {
  calls: {
    'POST /estimates/presave_scheme': forFieldWorkers((request) => {
      const { store, body } = request;
      // the id is sent as JSON, so a text has quotes
      const id = realId(request, 'lead', text(body.lead_id).replaceAll('"', ''));
      const lead = existing(store.get(leads, id), 'lead');
      if (isOn(body.source)) {
        const original = addPicture(request, lead, body.image);
        return { path: setScheme(store, lead, { original, result: '', elements: '' }).original };
      }
      const elements = text(body.elements);
      const result = isGiven(body.image) ? pictureAt(request, lead, body.image) : undefined;
      const scheme = setScheme(store, lead, { result, elements });
      return { path: existing(scheme.result || scheme.original || undefined, 'scheme') };
    }),

    'POST /estimates/scheme': forFieldWorkers(
      reading(({ store, body }) => {
        const scheme = store.find(schemes, { lead: idOf(body.lead_id) });
        const { original, elements } = existing(
          scheme?.original ? scheme : undefined,
          'scheme',
          200,
        );
        return { original, elements };
      }),
    ),
  },
};

/** Returns whether a file is a picture of this lead's scheme, including the estimate's copy. */
export const isSchemeOf =
  (store: Store, lead: number) =>
  ({ ownerKind, ownerId, path }: StoredFile): boolean =>
    ownerKind === 'scheme'
      ? ownerId === lead
      : ownerKind === 'estimate' &&
        path.includes('scheme') &&
        store.get(estimates, ownerId ?? 0)?.lead === lead;

function setScheme(
  store: Store,
  { id: lead }: StoredLead,
  change: Partial<Omit<StoredScheme, 'id' | 'lead'>>,
): StoredScheme {
  const blank = { lead, original: '', result: '', elements: '' } as const;
  const scheme = store.find(schemes, { lead }) ?? store.add(schemes, blank);
  return store.change(schemes, scheme.id, change);
}

/** Stores a picture under a new path, so that no device shows an older one from its cache. */
function addPicture({ store, user }: Actor, lead: StoredLead, dataUrl: unknown): Path {
  const bytes = bytesOf(text(dataUrl));
  const kind = kindOf(bytes);
  if (!kind?.type.startsWith('image/')) throw new Refusal(422, 'The picture cannot be read');
  return addFile(store, {
    name: `${lead.id}_scheme.${kind.extension}`,
    bytes,
    uploader: user.id,
    client: lead.client,
    owner: { kind: 'scheme', id: lead.id },
    ours: true,
  }).path;
}

const isDataUrl = (image: unknown) => text(image).startsWith('data:');

/** The path of a picture. A data URL is stored as a file; a URL must be that of one of the scheme's pictures. */
function pictureAt(actor: Actor, lead: StoredLead, image: unknown): Path {
  if (isDataUrl(image)) return addPicture(actor, lead, image);
  return existing(namedPicture(actor, lead, image), 'scheme').path;
}

function namedPicture(actor: Actor, lead: StoredLead, named: unknown): StoredFile | undefined {
  const file = fileAt(actor, named);
  return file && isSchemeOf(actor.store, lead.id)(file) ? file : undefined;
}

/** Stores a scheme that was drawn offline, whose pictures are sent as data URLs. */
export function storeScheme(actor: Actor, lead: StoredLead, sent: Body): StoredScheme {
  const { original, result, elements } = sent;
  return setScheme(actor.store, lead, {
    ...(isDataUrl(original) && { original: addPicture(actor, lead, original) }),
    result: addPicture(actor, lead, result),
    elements: typeof elements === 'object' ? JSON.stringify(elements) : text(elements),
  });
}

/** Stores a copy of the scheme's picture with the estimate, and replaces an earlier copy. */
export function saveScheme(actor: Actor, lead: StoredLead, estimate: number, body: Body): void {
  const { store, user } = actor;
  const sent = objectOf(body.presave_scheme);
  const own = { kind: 'estimate', id: estimate } as const;
  const before = filesOf(store, own).filter(isSchemeOf(store, lead.id));
  if (!isGiven(sent.result)) {
    // by now the file itself may be gone
    const removed = listOf(body.removed_images).map(pathOf);
    if (removed.some((path) => path.includes('scheme'))) removeSchemeOf(store, lead.id);
    return;
  }

  const scheme = isDataUrl(sent.result)
    ? storeScheme(actor, lead, sent)
    : store.find(schemes, { lead: lead.id });
  const picture = namedPicture(actor, lead, isDataUrl(sent.result) ? scheme?.result : sent.result);
  if (!picture || before.some(({ id }) => id === picture.id)) return;

  const { name, path } = picture;
  const bytes = store.contents(path)!;
  const details = { name, bytes, uploader: user.id, client: lead.client };
  addFile(store, { ...details, owner: own, ours: true });
  const isUsed = (file: StoredFile) => [scheme?.original, scheme?.result].includes(file.path);
  const drawn = filesOf(store, { kind: 'scheme', id: lead.id }).filter((file) => !isUsed(file));
  for (const file of [...before, ...drawn]) removeFile(store, file);
}
