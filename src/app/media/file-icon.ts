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

/** The drawing that stands for a file of this kind. */
export const fileIcon = (kind: FileKind) => icons[kind] ?? 'file';
