import type { MediaFile } from '../../core/media-file';

/** The backup key of pictures for a chat message: the editor stores no state for them. */
export const CHAT_ATTACHMENT = 'chatAttachment';

/** Keeps pictures on the device while they are in the editor, in case the app ends. */
export interface PictureKeeper {
  /** Whether the pictures come from the device, so that the user would lose earlier work by leaving. */
  isRestored: boolean;
  /** Called after each change, with records of all pictures. Their `objects` are what is drawn on them by now. */
  keep(pictures: MediaFile[]): void;
  /** Called when the user leaves the editor without saving. */
  giveUp(): void;
}

/** Options of the image editor. When the user leaves it without saving, the records in `images` stay as they were. */
export interface ImageEditorOptions {
  images: MediaFile[];
  /** Whether the editor's own chooser takes several pictures at once. */
  multiple: boolean;
  /**
   * Called when the user has saved. `editedUrl` is the picture as it looks now, and `objects` is the drawing over
   * `url`. A single picture comes as a plain copy; several, and those of a chat, come as the given records.
   */
  onUpload: (edited: MediaFile[]) => void;
  /** Called after `onUpload`, and only when the backup key contains "scheme". */
  onCloseBtn?: () => void;
  backupImagesMapKey?: string;
  keeper?: PictureKeeper;
}
