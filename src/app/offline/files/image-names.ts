/** What an image may be known by. */
export interface NamedImage {
  uuid?: string;
  id?: number | string | null;
  fileName?: string;
  file?: string;
  name?: string;
}

export const withoutQuery = (name: string) => name.split('?')[0];

/** Names of the images, each once and without its query. */
export function createNamesArrFromImages(images: NamedImage[]): string[] {
  const names = images.map(({ fileName, name }) => withoutQuery(fileName || name || ''));
  return [...new Set(names.filter(Boolean))];
}

/** Whether two records are of the same image. The most reliable member that both have decides. */
export function imagesAreEqual(a: NamedImage, b: NamedImage): boolean {
  if (a.uuid && b.uuid) return a.uuid === b.uuid;
  if (a.id && b.id) return String(a.id) === String(b.id);
  const member = (['fileName', 'file'] as const).find((name) => a[name] && b[name]) ?? 'name';
  return (a[member] ?? '').toLowerCase() === (b[member] ?? '').toLowerCase();
}
