import type { FileRow, Path } from '../../../../server/records';
import type { Raw } from './raw';

/** A file of the company server, as lists and the gallery show it. */
export interface FileModel {
  /** Tells the files on a screen apart. */
  uuid?: string;
  id?: number | null;
  file?: Path | null;
  filepath?: Path | null;
  name?: string | null;
  fileName?: string;
  ext?: string | null;
  /** MIME type */
  type?: string | null;
  /** The client sees it. */
  show_client?: boolean | null;
  projectFileData?: ProjectFileData;
  galleryActions?: GalleryActions;
}

/** What a file belongs to: "lead", "estimate" … */
export interface ProjectFileData {
  entityType: string;
  entityId?: number | string | null;
}

/** What the gallery offers for a file. */
export interface GalleryActions {
  allowDownload: boolean;
  allowEditing: boolean;
  allowHide: boolean;
  allowDelete: boolean;
}

export type RawFile = Raw<FileRow>;
