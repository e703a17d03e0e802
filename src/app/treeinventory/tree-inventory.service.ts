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
import { MARK } from '../offline/replay/outcome';
import { Answer, AskService } from '../signin/ask.service';

/** What is saved of a tree. A new one has no `ti_id`. */
export type TreeFields = Pick<
  Tree,
  | 'ti_lat'
  | 'ti_lng'
  | 'ti_client_id'
  | 'ti_tis_id'
  | 'ti_tree_number'
  | 'ti_tree_type'
  | 'ti_tree_priority'
  | 'ti_size'
  | 'ti_remark'
  | 'ti_cost'
  | 'ti_stump_cost'
  | 'work_types'
> & { ti_id?: number };

/** What is saved of a project. A new one has no `tis_id`; a copy names its source. */
export type ProjectFields = Omit<TreeProject, 'tis_id' | 'tis_overlay_path' | 'points'> & {
  full_address: string;
  tis_id?: number;
  tis_copy_id?: number;
};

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

  /** Saves go one after another. Without new photos the tree keeps those that it has. */
  async saveTree(tree: TreeFields, photos: MediaFile[] = []): Promise<Answer<Tree>> {
    const before = this.lastSave;
    const save = this.treeForm(tree, photos.filter(isNew)).then(async (form) => {
      await before;
      return this.ask.post<Tree>('/treeinventory/save', form);
    });
    this.lastSave = save.catch(() => undefined);
    return save;
  }

  /** Asks first. Nothing when the user says no. */
  async deleteTree(ti_id: number): Promise<ChangeOutcome | undefined> {
    const question = this.translate.instant('a.confirmDeletionMarker');
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return undefined;
    return this.changes.send('/treeinventory/delete', { ti_id });
  }

  /** The id stands beside the reply's `data`. */
  async saveProject(
    { tis_copy_id, ...project }: ProjectFields,
    [overlay]: MediaFile[] = [],
  ): Promise<Answer<never>> {
    const form = new FormData();
    if (overlay && isNew(overlay)) {
      form.append('tis_overlay', await bytesOf(overlay), overlay.name);
    }
    append(form, { ...project, ...(tis_copy_id && { tis_copy_id, tis_copy: 1 }) });
    append(form, { [MARK]: this.core.UUID() });
    return this.ask.post('/treeinventory/save_project', form);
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

  private async treeForm({ work_types, ...tree }: TreeFields, photos: MediaFile[]) {
    const form = new FormData();
    work_types.forEach(({ tiwt_work_type_id }, index) =>
      form.append(`work_types[${index}]`, String(tiwt_work_type_id)),
    );
    if (!work_types.length) form.append('work_types', '');
    append(form, { ...tree, ti_map_type: 'map', [MARK]: this.core.UUID() });
    for (const photo of photos) {
      form.append('files[]', await bytesOf(photo), Date.now() + (photo.name || '.jpeg'));
    }
    return form;
  }
}

const bytesOf = ({ editedUrl, url }: MediaFile) => asyncUrlToBlob(editedUrl || url || '');

function append(form: FormData, fields: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined) form.append(name, String(value ?? ''));
  }
}
