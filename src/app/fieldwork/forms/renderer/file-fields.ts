import { Components } from '@formio/js/form';
import { dataUrlToBlobConversion, readFileAsDataURL } from '../../../core/bytes';
import { LARGEST_PHOTO_SIDE } from '../../../core/files';
import { resizeDataURL } from '../../../offline/files/pictures';

/** The parts of the renderer's file field that are used here. */
interface FileField {
  /** The files that the field has; an empty text at first. */
  dataValue: Iterable<{ originalName?: string }>;
  /** The files that are being read, and those that were refused. */
  filesToSync: { filesToUpload: { originalName: string }[] };
  emit(event: string): void;
}

/** Size in bytes from which on a photo is scaled down. */
const LARGE = 1_000_000;

/** Makes the renderer's file field fit for a phone's camera. */
export function prepareFiles(): void {
  const field = Components.components.file.prototype;
  const { handleFilesToUpload } = field;
  field.handleFilesToUpload = async function (this: FileField, picked: Iterable<File>) {
    this.emit('fileUploadingStart'); // the form can't be sent without them
    try {
      const files = await Promise.all([...picked].map(scaledDown));
      const others = [...this.dataValue, ...this.filesToSync.filesToUpload];
      const names = new Set(others.map(({ originalName }) => originalName));
      await handleFilesToUpload.call(
        this,
        files.map((file) => withOwnName(file, names)),
      );
    } finally {
      this.emit('fileUploadingEnd');
    }
  };
}

/** Scales a large photo down like the app's other photos: a phone hasn't the memory for a list of full-sized ones. */
async function scaledDown(file: File): Promise<File> {
  if (file.type !== 'image/jpeg' || file.size < LARGE) return file;
  try {
    const photo = await resizeDataURL(await readFileAsDataURL(file), LARGEST_PHOTO_SIDE, file.type);
    return new File([dataUrlToBlobConversion(photo)], file.name, { type: file.type });
  } catch {
    return file; // one that the browser can't read is sent as it is
  }
}

/** Numbers a file whose name is taken: an iPhone's camera calls each photo "image.jpg", and the renderer refuses twins. */
function withOwnName(file: File, names: Set<string | undefined>): File {
  const [, base, extension] = /^(.*?)(\.[^.]*)?$/s.exec(file.name)!;
  let name = file.name;
  for (let count = 2; names.has(name); count++) name = `${base} ${count}${extension ?? ''}`;
  names.add(name);
  return name === file.name ? file : new File([file], name, { type: file.type });
}
