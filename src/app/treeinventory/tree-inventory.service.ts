import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type {
  Tree,
  TreeHistoryEntry,
  TreeInventoryData,
  TreeProject,
} from '../../../server/treeinventory/records';
import { AlertService } from '../core/alert/alert.service';
import { asyncUrlToBlob } from '../core/bytes';
import { CoreService } from '../core/core.service';
import type { MediaFile } from '../core/media-file';
import { type ChangeOutcome, ChangesService } from '../offline/changes.service';
import type { Payload } from '../offline/offline-request';
import { MARK } from '../offline/replay/outcome';
import { Answer, AskService } from '../signin/ask.service';
import { projectToDelete } from './shared-trees.service';
import { type ProjectFields, treeFields, type TreeFields } from './tree-payload';

/** A tree that came with a photo taken on this device. One on the server has a `serverUrl`. */
const isNew = (photo: MediaFile) => typeof photo === 'object' && !photo.serverUrl;

/** The trees of a client's grounds, and estimates that are made of them. All of it needs the network, but for deletions. */
@Service()
export class TreeInventoryService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly core = inject(CoreService);
  private readonly translate = inject(TranslateService);

  /** A tree that is dragged twice in a row must end at its last place. */
  private lastSave: Promise<unknown> = Promise.resolve();

  /** A tree that is dragged meanwhile would jump back, so its save is waited for and the server asked again. */
  async fetch(clientId: number): Promise<Answer<TreeInventoryData>> {
    for (;;) {
      const save = this.lastSave;
      await save;
      const answer = await this.ask.get<TreeInventoryData>(`/Treeinventory/fetch/${clientId}`);
      if (save === this.lastSave) return answer;
    }
  }

  /**
   * Saves go one after another. Without new photos the tree keeps those that it has. `seen`: of a tree that is there, as the
   * user has seen it, and as they have sent it since.
   */
  async saveTree(
    tree: TreeFields,
    photos: MediaFile[] = [],
    seen: TreeFields[] = [],
  ): Promise<Answer<Tree>> {
    const before = this.lastSave;
    const save = bytesOfNew(photos).then(async (files) => {
      await before;
      return this.send<TreeFields, Tree>('/treeinventory/save', tree, seen, files, treeForm);
    });
    this.lastSave = save.catch(() => undefined);
    return save;
  }

  /** Asks first. Nothing when the user says no. */
  async deleteTree(tree: Tree): Promise<ChangeOutcome | undefined> {
    const question = this.translate.instant('a.confirmDeletionMarker');
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return undefined;
    const { ti_id } = tree;
    return this.changes.update('/treeinventory/delete', { ti_id }, treeFields(tree) as Payload);
  }

  /** Asks first. Never waits on the device, as it takes the trees along. Nothing when the user says no. */
  async deleteProject(project: TreeProject): Promise<Answer<unknown> | undefined> {
    const question = this.translate.instant('a.confirmDeletion');
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return undefined;
    const { tis_id } = project;
    const seen = [projectToDelete(project)];
    const answer = await this.changes.updateNow('/treeinventory/delete_project', { tis_id }, seen);
    if (answer.failure && answer.failure !== 'left') this.ask.tell(answer);
    return answer;
  }

  /** The id stands beside the reply's `data`. `seen`: of a project that is there, as the user has seen it. */
  async saveProject(
    project: ProjectFields,
    overlay: MediaFile[] = [],
    seen: ProjectFields[] = [],
  ): Promise<Answer<never>> {
    const files = await bytesOfNew(overlay.slice(0, 1));
    return this.send('/treeinventory/save_project', project, seen, files, projectForm);
  }

  /** `lead`: "new", or the id of one without an estimate. `map`: a picture of the trees, or "". */
  createEstimate(
    trees: readonly Tree[],
    lead: number | 'new',
    map: string,
  ): Promise<Answer<{ client_id: number; lead_id: number }>> {
    return this.ask.post('/treeinventory/create_estimate', {
      lead_id: lead,
      screen_map: map,
      ti_ids: `[${trees.map(({ ti_id }) => ti_id).join(', ')}]`,
      ti_tis_id: trees[0].ti_tis_id,
      [MARK]: this.core.UUID(),
    });
  }

  /** The estimates in which a tree stands. */
  async history(tree: number): Promise<Answer<TreeHistoryEntry[]>> {
    const path = '/treeinventory/get_tree_history_data';
    const answer = await this.ask.post<never>(path, { tis_id: tree });
    const { list } = (answer.reply ?? {}) as { list?: TreeHistoryEntry[] };
    return { ...answer, data: answer.failure ? undefined : (list ?? []) };
  }

  /** With what colleagues have made of the record since the user saw it. */
  private send<Fields extends object, T>(
    path: string,
    fields: Fields,
    seen: Fields[],
    files: NewFile[],
    formOf: (fields: Fields, files: NewFile[]) => FormData,
  ): Promise<Answer<T>> {
    const post = (merged: Fields) => {
      const form = formOf(merged, files);
      form.append(MARK, this.core.UUID());
      return this.ask.post<T>(path, form);
    };
    if (!seen.length) return post(fields);
    // a new file is a change too
    const change = { ...fields, files: files.map(({ name }) => name) };
    return this.changes.updateNow(path, change, seen as Payload[], (merged) =>
      post(merged as unknown as Fields),
    );
  }
}

interface NewFile {
  name: string;
  bytes: Blob;
}

const bytesOfNew = (files: MediaFile[]): Promise<NewFile[]> =>
  Promise.all(
    files.filter(isNew).map(async ({ name, editedUrl, url }) => ({
      name,
      bytes: await asyncUrlToBlob(editedUrl || url || ''),
    })),
  );

function treeForm({ work_types, ...tree }: TreeFields, photos: NewFile[]): FormData {
  const form = new FormData();
  work_types.forEach((id, index) => form.append(`work_types[${index}]`, String(id)));
  if (!work_types.length) form.append('work_types', '');
  append(form, { ...tree, ti_map_type: 'map' });
  for (const { name, bytes } of photos)
    form.append('files[]', bytes, Date.now() + (name || '.jpeg'));
  return form;
}

function projectForm({ tis_copy_id, ...project }: ProjectFields, overlay: NewFile[]): FormData {
  const form = new FormData();
  for (const { name, bytes } of overlay) form.append('tis_overlay', bytes, name);
  append(form, { ...project, ...(tis_copy_id && { tis_copy_id, tis_copy: 1 }) });
  return form;
}

function append(form: FormData, fields: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined) form.append(name, String(value ?? ''));
  }
}
