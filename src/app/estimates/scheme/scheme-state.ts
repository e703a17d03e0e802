import type { SerializedCanvas } from '../../core/media-file';
import { isRecord } from '../../core/records';
import { digest } from '../../core/digest';
import type { Payload } from '../../offline/queue/offline-request';
import { serverPathOf } from '../../offline/queue/save-body';
import { isScheme } from '../../company/models/estimate.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';

/** Key under which `ImageBackupService` holds the `SchemeState` that the server doesn't have yet. */
export const schemeHold = (leadId: number) => `${leadId}_scheme`;

/** The server's path of the picture with the drawing; "" while only the device has it. */
export const schemePath = ({ result }: SchemeState) => serverPathOf(result);

/** Server paths of the scheme's pictures: the present ones, and those that the estimate was opened with. */
export function schemeFiles({ scheme, files = [] }: Pick<WorkingEstimate, 'scheme' | 'files'>) {
  const addresses = [scheme.result, scheme.originalUrl, ...files.map(({ file }) => file)];
  return [...new Set(addresses.map(serverPathOf).filter(isScheme))];
}

/** A digest that tells the server's version of a scheme from another; "" for none. */
export const schemeMark = ({
  original,
  elements,
}: Pick<SchemeState, 'original' | 'elements'> = {}) =>
  original ? digest(`${serverPathOf(original)} ${elements || ''}`) : '';

/** Whether a save brings a drawing that the server lacks. The drawing replaces what the server has by then. */
export const bringsDrawing = ({ presave_scheme: scheme }: Payload) =>
  isRecord(scheme) && String(scheme.result).startsWith('data:');

/** The version of the scheme that the user saw when they drew, for a save that brings the drawing. */
export const schemeSeen = ({ result, seen }: SchemeState): Payload | undefined =>
  result?.startsWith('data:') && seen !== undefined ? { scheme_seen: seen } : undefined;

/** Reads a drawing in any stored form: a record, its JSON text, even encoded twice, or a mere list of objects. */
export function deserializeOrInitElements(elements: unknown): SerializedCanvas {
  const canvas = parsed(elements);
  if (Array.isArray(canvas)) return { objects: { objects: canvas } };
  const isCanvas =
    isRecord(canvas) && isRecord(canvas.objects) && Array.isArray(canvas.objects.objects);
  return isCanvas ? (canvas as SerializedCanvas) : { objects: { objects: [] } };
}

/** Whether the scheme was made on the company's web pages. These keep it as HTML, which can't be drawn on here. */
export function isMadeOnWeb(elements: unknown): boolean {
  const canvas = parsed(elements);
  return isRecord(canvas) && 'html' in canvas;
}

function parsed(elements: unknown): unknown {
  let value = elements;
  try {
    for (let turn = 0; turn < 2 && typeof value === 'string'; turn++) value = JSON.parse(value);
  } catch {
    return undefined;
  }
  return value;
}

/** Converts the scheme to the server's format, for a draft or a save. */
export function prepeareSchemeForServer({ original, originalUrl, result, elements }: SchemeState) {
  return {
    original: originalUrl || original,
    result,
    elements: JSON.stringify(deserializeOrInitElements(elements)),
  };
}

/**
 * The fields of an estimate's save that are about its scheme. Pictures that the server lacks travel as data URLs, and
 * those that the user has removed are listed.
 */
export function schemeForBackend({
  scheme,
  filesToRemoveOnEstUpdate: removed,
}: Pick<WorkingEstimate, 'scheme' | 'filesToRemoveOnEstUpdate'>) {
  const path = schemePath(scheme);
  return {
    ...(scheme.result && { presave_scheme: prepeareSchemeForServer(scheme) }),
    ...(path && { estimate_scheme_source: `${path}?${Date.now()}` }),
    ...(removed?.length && { removed_images: removed }),
  };
}

/** The position at which the map of the scheme opens: the job, else the office, else Toronto. */
export function schemePosition(
  lead: Pick<LeadModel, 'latitude' | 'longitude'> | undefined,
  office: { lat?: unknown; lon?: unknown },
) {
  const places = [
    { lat: Number(lead?.latitude), lng: Number(lead?.longitude) },
    { lat: Number(office.lat), lng: Number(office.lon) },
  ];
  return places.find(({ lat, lng }) => lat && lng) ?? { lat: 43.65, lng: -79.38 };
}
