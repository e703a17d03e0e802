import type { FileModel } from '../signin/models/file.model';

/**
 * A photo, a document or a recording: a picked file of the web view with these fields on it, or a plain record for a
 * file that lies on the company's server.
 */
export interface MediaFile extends FileModel {
  uuid: string;
  name: string;
  /** Lower case, without the point. */
  ext: string;
  show_client: boolean;
  /** Uploaded, but what it belongs to isn't saved yet. */
  isNew?: boolean;
  client_id?: number;
  createdAt?: string;
  updatedAt?: string;

  /** What to show and to upload. */
  url?: string;
  editedUrl?: string;
  serverUrl?: string;
  serverType?: string;

  // how the image editor left it
  paintId?: number | null;
  paintSourcePath?: string;
  paintSourceData?: string;
  /** In degrees. */
  deg?: number;
  width?: number | null;
  height?: number | null;
  crop?: string[];
  steps?: { url: string; deg: number }[];
}
