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
  /** Bytes, as it was picked. */
  size?: number;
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

  /** They take the place of its list's. */
  galleryActions?: Partial<GalleryActions>;
  projectFileData?: ProjectFileData;
  libraryFileData?: LibraryFileData;

  fileName?: string;
  /** What to show and to upload. */
  url?: string;
  editedUrl?: string;
  /** Where the device holds it: a path, or the object URL of a held picture. */
  storedUrl?: string;
  serverUrl?: string;
  serverType?: string;

  /** Picked or taken on this device, and never on the server. */
  notDownloaded?: boolean;
  /** The first version that the device holds of it may still be replaced. */
  allowRewriteOrigin?: boolean;

  // how the image editor left it
  editedOffline?: boolean;
  /** The branch that keeps its edited state, in place of the editor's. */
  backupImagesMapKey?: string;
  objects?: SerializedCanvas;
  paintId?: number | null;
  paintSourcePath?: string;
  paintSourceData?: string;
  /** Of a stored picture that is opened for drawing: tells the drawing that it had by then from others. */
  seenDrawing?: string;
  /** In degrees. */
  deg?: number;
  width?: number | null;
  height?: number | null;
  crop?: string[];
  steps?: { url: string; deg: number }[];
}

/** What a file belongs to: "lead", "estimate" … */
export interface ProjectFileData {
  entityType: string;
  entityId?: number | string | null;
}

/** Marks a copy of a file from the company's library. It keeps the library's address, and has no `id` while it waits. */
export interface LibraryFileData {
  libraryId: number;
  entity: string;
  entityId?: number;
  /** The call that makes the copy. Sent again with its mark, it makes no second one and names the first. */
  call?: { path: string; mark: string };
}

/** What the user may do with a file. */
export interface GalleryActions {
  allowDelete: boolean;
  allowDownload: boolean;
  allowEditing: boolean;
  allowHide: boolean;
}

/** What was drawn on a picture. Only a list at `objects.objects` is a drawing: every other form is an empty canvas. */
export interface SerializedCanvas {
  /** Of the library that drew it. */
  version?: string;
  objects?: { version?: string; objects: object[] } | [];
  /** In degrees; may be negative. */
  deg?: number;
  /** Pixels of the canvas that the objects were placed on. */
  width?: number;
  height?: number;
  /** What is left of the picture after cropping; all of it when absent. */
  region?: PictureRegion;
  /** Digest of the picture's bytes, where the drawing might otherwise be laid over another picture. */
  madeOn?: string;
}

/** In fractions of a picture's sides, before it is turned. */
export interface PictureRegion {
  left: number;
  top: number;
  right: number;
  bottom: number;
}
