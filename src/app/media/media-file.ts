/**
 * A photo, a document or a recording: a picked file of the web view with these fields on it, or a plain record for a
 * file that lies on the company's server.
 */
export interface MediaFile {
  /** Tells the files on a screen apart. */
  uuid: string;
  name: string;
  /** Lower case, without the point. */
  ext: string;
  /** MIME type. */
  type?: string;
  /** Whether the client may see it. */
  show_client: boolean;

  /** The server's id. */
  id?: number;
  client_id?: number;
  /** The server's path, begins with "uploads". */
  filepath?: string;
  /** The full address of a line's file. */
  file?: string;
  /** Uploaded, but its line isn't saved yet. */
  isNew?: boolean;
  createdAt?: string;
  updatedAt?: string;

  fileName?: string;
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
