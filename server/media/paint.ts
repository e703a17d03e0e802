/** Pictures with drawings. An edited picture keeps its address; the original and the drawing are stored beside it. */
import { forFieldWorkers } from '../core/access.ts';
import { now } from '../core/clock.ts';
import { type Domain, existing, reading, Refusal, sentFiles, text } from '../core/domain.ts';
import { kindOf } from './file-kinds.ts';
import { addFile, fileAt, files } from './files.ts';
import { checkSize } from './sent-files.ts';

/**
 * The default lets a missing file or an unrecognised content count as "not a picture".
 */
const isPicture = (type = '') => type.startsWith('image/');

export const paintDomain: Domain = {
  calls: {
    'POST /paint/source': forFieldWorkers(
      reading(({ store, user, body }) => {
        const named = fileAt({ store, user }, body.file);
        const file = existing(isPicture(named?.type) ? named : undefined, 'picture');
        // Null until the first edit, which makes the fields below null as well.
        const { paint } = file;
        return {
          paint_id: paint && file.id,
          paint_path: file.path,
          paint_source_path: paint && paint.source,
          paint_source_data: paint && paint.canvas,
          created_at: paint && file.created_at,
          updated_at: paint && file.updated_at,
        };
      }),
    ),

    'POST /paint/save': forFieldWorkers(({ store, user, body }) => {
      const [edited] = sentFiles(body);
      // The type comes from the content, whatever name or type the device sent.
      const type = edited && kindOf(edited.bytes)?.type;
      if (!edited || !isPicture(type)) throw new Refusal(422, 'The edited picture is missing');
      checkSize(store, edited);
      const file =
        fileAt({ store, user }, body.file_url) ?? addFile(store, { ...edited, uploader: user.id });
      if (!isPicture(file.type)) throw new Refusal(422, 'Only pictures can be edited');

      // The first edit turns `a/oak.jpg` into `a/source/oak.jpg`; later edits reuse the stored
      // path.
      const source = file.paint?.source ?? file.path.replace(/[^/]*$/, 'source/$&');
      // Must run before the next line overwrites the picture, and only on the first edit: a second
      // run would replace the original with an edited picture.
      if (!file.paint) store.setContents(source, store.contents(file.path)!);
      store.setContents(file.path, edited.bytes);
      // A form sends a missing value as the word "undefined" or "null". Such a save keeps the
      // former drawing.
      const objects = text(body.objects).replace(/^(undefined|null)$/, '');
      const canvas = objects || (file.paint?.canvas ?? null);
      // The edited picture may have another format than the first, so the type is renewed while
      // the path stays.
      store.change(files, file.id, { type, paint: { source, canvas }, updated_at: now() });
      return { filepath: file.path, paint_path: file.path, paint_id: file.id };
    }),
  },
};
