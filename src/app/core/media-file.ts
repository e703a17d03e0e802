/**
 * A photo, a document or a recording: a `File` that the user picked, with these fields added, or a plain record for a
 * file that lies on the company's server.
 */
export interface MediaFile {
  /** Tells the files on a screen apart. */
  uuid: string;
  name: string;
  /** File extension in lower case, without the point. */
  ext: string;
  /** MIME type. */
  type?: string;
  /** Size of the picked file in bytes. */
  size?: number;
  /** Whether the client may see the file. */
  show_client: boolean;

  /** The server's id of the file. */
  id?: number;
  client_id?: number;
  /** The file's path on the server, which begins with "uploads". */
  filepath?: string;
  /** The full address of a file that belongs to an estimate's line. */
  file?: string;
  /** Whether the file is uploaded already, but its estimate line isn't saved yet. */
  isNew?: boolean;
  createdAt?: string;
  updatedAt?: string;

  /** What the user may do with this file, in place of its list's `galleryActions`. */
  galleryActions?: Partial<GalleryActions>;
  projectFileData?: ProjectFileData;
  libraryFileData?: LibraryFileData;

  fileName?: string;
  /** Address that is shown and uploaded. */
  url?: string;
  editedUrl?: string;
  /** Where the device stores the file: a path, or the object URL of a picture that waits for its upload. */
  storedUrl?: string;
  serverUrl?: string;
  serverType?: string;

  /** Whether the file was picked or taken on this device, and has never been on the server. */
  notDownloaded?: boolean;
  /**
   * Whether the stored original of this picture may still be replaced, as for a new one that hasn't been edited yet.
   */
  allowRewriteOrigin?: boolean;

  // how the image editor left it
  editedOffline?: boolean;
  /** Key under which the edited picture is stored, in place of the editor's own key. */
  backupImagesMapKey?: string;
  objects?: SerializedCanvas;
  paintId?: number | null;
  paintSourcePath?: string;
  paintSourceData?: string;
  /**
   * Identifies the drawing that a stored picture had when the user opened it, so that a colleague's later drawing is
   * noticed.
   */
  seenDrawing?: string;
  /** Rotation in degrees. */
  deg?: number;
  width?: number | null;
  height?: number | null;
  crop?: string[];
  steps?: { url: string; deg: number }[];
}

/** The record that a file belongs to: "lead", "estimate" … */
export interface ProjectFileData {
  entityType: string;
  entityId?: number | string | null;
}

/**
 * Marks a copy of a file from the company's library. It keeps the library's address, and has no `id` until the server
 * has made the copy.
 */
export interface LibraryFileData {
  libraryId: number;
  entity: string;
  entityId?: number;
  /**
   * The request that makes the copy. The mark is an idempotency key: sent again, the request makes no second copy and
   * returns the first.
   */
  call?: { path: string; mark: string };
}

/** What the user may do with a file. */
export interface GalleryActions {
  allowDelete: boolean;
  allowDownload: boolean;
  allowEditing: boolean;
  allowHide: boolean;
}

/** The drawing on a picture. Only a list at `objects.objects` is a drawing: every other form is an empty canvas. */
export interface SerializedCanvas {
  /** Version of the library that made the drawing. */
  version?: string;
  objects?: { version?: string; objects: object[] } | [];
  /** Rotation in degrees; may be negative. */
  deg?: number;
  /** Width in pixels of the canvas that the objects were placed on. */
  width?: number;
  height?: number;
  /** The part of the picture that is left after cropping; all of it when absent. */
  region?: PictureRegion;
  /** Digest of the picture's bytes, where the drawing might otherwise be laid over another picture. */
  madeOn?: string;
}

/** The edges of a part of a picture, as fractions of its sides before it is rotated. */
export interface PictureRegion {
  left: number;
  top: number;
  right: number;
  bottom: number;
}
