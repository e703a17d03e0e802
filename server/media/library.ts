/** The company's library: leaflets and certificates that are copied to the records of a project. */
import { forFieldWorkers } from '../core/access.ts';
import { type CallRequest, type Domain, existing } from '../core/domain.ts';
import { idOf, listOf } from '../core/fields.ts';
import { drafts, estimates } from '../estimates/tables.ts';
import { leads } from '../leads/tables.ts';
import { realId } from '../offline/temporary-ids.ts';
import { addFile, fileRow, fileRows, files, library, type Owner } from './files.ts';
import { seedLibrary } from './library.seed.ts';
import type { FileRow } from './records.ts';
import { nameOf, projectOf } from './uploads.ts';

/**
 * Kinds of record that can take a copy. Lines and payments own files too, but a path that names
 * one of them is refused.
 */
const stages = ['lead', 'estimate', 'workorder', 'invoice'] as const;

export const libraryDomain: Domain = {
  calls: {
    'GET /files/library': forFieldWorkers(({ store, web }) =>
      fileRows(store, library, web).sort((a, b) => a.name.localeCompare(b.name, 'en')),
    ),

    'POST /files/:file/copy/:stage/:record': forFieldWorkers((request) => {
      const { store, params } = request;
      // Finding the value in the list, instead of just testing it, narrows the free text of the
      // path to one of the four kinds, so that `kind` fits an Owner.
      const kind = existing(
        stages.find((stage) => stage === params.stage),
        'kind of record',
      );
      // A device may know the record by a temporary id only, so the id is resolved before the
      // project is looked up.
      const owner = { kind, id: realId(request, kind, params.record) };
      return copy(request, existing(projectOf(store, owner), nameOf(kind)).client, owner);
    }),

    // Until the lead has an estimate, the copy waits for the save that names it.
    'POST /files/:file/copyDraft/:client_id/:lead_id': forFieldWorkers((request) => {
      const { store, params } = request;
      const named = store.get(leads, idOf(params.lead_id));
      // A lead of another client is refused just like a missing one.
      const lead = existing(named?.client === idOf(params.client_id) ? named : undefined, 'lead');
      const estimate = store.find(estimates, { lead: lead.id });
      const row = copy(request, lead.client, estimate && { kind: 'estimate', id: estimate.id });
      const draft = store.find(drafts, { lead: lead.id });
      if (draft) {
        const { id, name, filepath, url: file, extension: ext, type } = row;
        // The draft's list has its own field names: `url` goes in as `file`, and `extension` as
        // `ext`.
        const added = { id, name, filepath, file, ext, type, show_client: true, isNew: true };
        const uploaded = [...listOf(draft.fields.pre_uploaded_client_files), added];
        const fields = { ...draft.fields, pre_uploaded_client_files: uploaded };
        store.change(drafts, draft.id, { fields });
      }
      return row;
    }),
  },
  seed: seedLibrary,
};

function copy({ store, user, web, params }: CallRequest, client: number, owner?: Owner): FileRow {
  // The id of a project's own file is refused in the same way as an unknown id, so only library
  // files can be copied.
  const named = store.get(files, idOf(params.file));
  const { id, name, path } = existing(
    named?.ownerKind === 'library' ? named : undefined,
    'library file',
  );
  const bytes = store.contents(path)!;
  // The copy is a file of its own with the same bytes; `copyOf` keeps the id of the library file.
  const added = addFile(store, { name, bytes, uploader: user.id, client, owner, copyOf: id });
  return fileRow(added, web);
}
