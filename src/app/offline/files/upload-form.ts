import { asyncUrlToBlob } from '../../core/bytes';
import type { MediaFile } from '../../core/media-file';
import type { UploadRequest } from '../queue/sync-endpoints';

/** Form with the payload's fields, and then the files as "alias[0]", "alias[1]" … */
export function createFormData(
  payload: Record<string, unknown>,
  attached?: { alias: string; files: { blob: Blob; name: string }[] },
): FormData {
  const form = new FormData();
  appendFields(form, payload);
  attached?.files.forEach(({ blob, name }, i) =>
    form.append(`${attached.alias}[${i}]`, blob, name),
  );
  return form;
}

/** Body of a call as a form: the members of a list are numbered fields, and an empty list is an empty text. */
export function formOf(body: Record<string, unknown>): FormData {
  const form = new FormData();
  const append = (name: string, value: unknown) => form.append(name, String(value ?? ''));
  for (const [name, value] of Object.entries(body)) {
    if (value === undefined) continue;
    if (!Array.isArray(value) || !value.length) append(name, value);
    else value.forEach((member, place) => append(`${name}[${place}]`, member));
  }
  return form;
}

/** Form that uploads files. `sent`: the files that are in it, in the order of the reply's entries. */
export async function uploadForm(
  files: MediaFile[],
  { parseFilesSeparately, filesAttachedAlias, requestPayload }: UploadRequest,
): Promise<{ form: FormData; sent: MediaFile[] }> {
  const form = new FormData();
  if (!parseFilesSeparately) {
    const [{ url }] = files;
    for (const name of Object.keys(requestPayload)) form.append(name, url ?? '');
    return { form, sent: url ? [files[0]] : [] };
  }

  const sent: MediaFile[] = [];
  for (const [i, file] of files.entries()) {
    if (!file.url) continue;
    try {
      const bytes = await asyncUrlToBlob(file.editedUrl || file.url);
      form.append(`${filesAttachedAlias}[${i}]`, bytes, file.name);
      sent.push(file);
    } catch (error) {
      console.error('Error while dataUrl to blob conversion: ', error);
    }
  }
  appendFields(form, requestPayload);
  return { form, sent };
}

function appendFields(form: FormData, fields: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(fields)) {
    form.append(name, value instanceof Blob ? value : String(value));
  }
}
