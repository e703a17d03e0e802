import type { FileKind } from '../core/files';

const icons: Partial<Record<FileKind, string>> = {
  image: 'image',
  pdf: 'pdf',
  audio: 'headphones',
  video: 'play',
  document: 'text',
  text: 'text',
  spreadsheet: 'bar-chart',
};

/** Name of the icon for a kind of file. */
export const fileIcon = (kind: FileKind) => icons[kind] ?? 'file';
