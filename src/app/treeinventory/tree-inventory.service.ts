import { effect, inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type {
  Tree,
  TreeHistoryEntry,
  TreeInventoryData,
  TreeProject,
} from '../../../server/treeinventory/records';
import { readable } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { asyncUrlToBlob, fetchBytes, readFileAsDataURL } from '../core/bytes';
import { CoreService } from '../core/core.service';
import { LocalStorageService } from '../core/local-storage.service';
import type { MediaFile } from '../core/media-file';
import { areIdsEqual, deepEqual, newTemporaryId } from '../core/records';
import { questionAbout } from '../core/text';
import { EstimateState } from '../estimates/estimate-state.service';
import type { CallPath } from '../offline/calls';
import { type ChangeOutcome, ChangesService } from '../offline/changes.service';
import { HeldFilesService } from '../offline/files/held-files.service';
import { formOf } from '../offline/files/upload-form';
import { RecordCache } from '../offline/cache/record-cache.store';
import type { Payload } from '../offline/queue/offline-request';
import { MARK } from '../offline/replay/outcome';
import { ReplayService } from '../offline/replay/replay.service';
import { notKeptText } from '../offline/queue/stored-work';
import { payloadOf, TREE_DELETION, TREE_SAVE } from '../offline/queue/temporary-ids';
import { type Entry, isRefused, revised } from '../offline/queue/waiting-work';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { Answer, AskService, isUnclear } from '../offline/ask.service';
import { projectToDelete } from './shared-trees.service';
import { type ProjectFields, savedTree, type TreeFields, type TreeSave } from './tree-payload';
import {
  isTreeChange,
  makesTreeIn,
  settled,
  type WaitingTree,
  without,
  withoutSigns,
  withSaved,
  withWaitingTrees,
} from './waiting-trees';

/** `isRetry`: an earlier request for the same had no clear answer, so that this may be what that one has created. */
type Creation<T> = Answer<T> & { isRetry: boolean };

interface CreatedEstimate {
  client_id: number;
  lead_id: number;
}

/** Creations without a clear answer: the server may have carried them out. */
interface UnclearCreations {
  /** Their idempotency keys, by their content. */
  marks: Record<string, string>;
  /** The trees of a new lead's estimate that hasn't been open yet, and the lead once it is known. */
  begun?: { trees: number[]; lead?: number };
  /** When this was last changed, in milliseconds. */
  at: number;
}

/** Ids of the trees from which a lead's estimate was made, and of all that their projects had at that time. */
interface EstimatedTrees {
  trees: number[];
  all: number[];
}

/** Storage key of the unclear creations. It goes when the user signs out. */
const UNCLEAR = 'tree_creations';

/** Milliseconds after which the same creation is meant to be another one. */
const REMEMBERED_FOR = 24 * 60 * 60_000;

/** Whether a photo was added on this device. One on the server has a `serverUrl`. */
const isNew = (photo: MediaFile) => typeof photo === 'object' && !photo.serverUrl;

/**
 * The trees on clients' grounds, and estimates for them. Changes of trees can be queued; those of projects need a
 * network.
 */
@Service()
export class TreeInventoryService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly core = inject(CoreService);
  private readonly held = inject(HeldFilesService);
  private readonly opened = inject(EstimateState);
  private readonly replay = inject(ReplayService);
  private readonly storage = inject(LocalStorageService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /** Cache of the tree projects of recently opened clients, by client id. */
  private readonly cache = new RecordCache<{ id: number; data: TreeInventoryData }>(
    'tree_inventory',
    20,
  );
  /** Cache of the pictures that lie over the maps of recently opened projects, as data URLs. */
  private readonly overlays = new RecordCache<{ id: number; address: string; picture: string }>(
    'tree_overlay',
    5,
  );
  /** Cache of the trees from which this device has made the estimates of leads, where lines may have been removed since. */
  private readonly estimated = new RecordCache<{ id: number } & EstimatedTrees>(
    'estimated_trees',
    50,
  );
  /** Object URLs of the queued photos, by their `uuid`s. */
  private readonly pictures = new Map<string, string>();
  /** The device keeps these too, as the app may end before the user tries again. */
  private unclear: UnclearCreations;

  constructor() {
    const kept = this.storage.get<UnclearCreations>(UNCLEAR);
    const none = { marks: {}, at: 0 };
    this.unclear = kept && Date.now() - kept.at < REMEMBERED_FOR ? kept : none;
    this.core.on('logout').subscribe(() => (this.unclear = none));
    effect(() => {
      const { leadId, items = [] } = this.opened.estimate() ?? {};
      // without an answer for its draft, the editor shows it empty
      const isShown = items.length && areIdsEqual(leadId, this.unclear.begun?.lead);
      if (isShown) this.keepUnclear({ begun: undefined });
    });
    this.replay.refusalOver$.subscribe((entry) => {
      if (entry.isTaken && isTreeChange(entry)) void this.keepTaken(entry);
    });
  }

  /** Loads a client's tree projects, and adds queued changes to them. Without an answer, the cached ones are used. */
  async fetch(clientId: number): Promise<Answer<TreeInventoryData>> {
    const before = await this.work.readToShow();
    const answer = await this.ask.get<TreeInventoryData>(`/Treeinventory/fetch/${clientId}`);
    const { data } = answer;
    const copy = isUnclear(answer) && (await this.cache.get(clientId));
    // what was sent meanwhile may have come too late for the answer
    const now = await this.work.readToShow(before);
    const known = data ?? (copy && settled(now.ids)(copy.data));
    if (!known) return answer;
    const shown = withWaitingTrees(known, now);
    const hopeful = { ...now, entries: now.entries.filter(({ note }) => !isRefused(note)) };
    const kept = { id: clientId, data: withoutSigns(withWaitingTrees(known, hopeful)) };
    if (data) await this.cache.put([kept], ({ id }) => id);
    return { ...answer, data: await this.withPictures(shown) };
  }

  /**
   * The projects as the device knows them, with queued changes. They are there at once, however slow the line is.
   * Undefined when the device has none.
   */
  async known(clientId: number): Promise<TreeInventoryData | undefined> {
    const [copy, now] = [await this.cache.get(clientId), await this.work.readToShow()];
    return copy && this.withPictures(withWaitingTrees(settled(now.ids)(copy.data), now));
  }

  /**
   * The picture that lies over a project's map, such as its survey, as a data URL. It stays on the device, as who places trees
   * by it has to go on without network. First comes the device's copy, and then the picture as it is now, if somebody has drawn
   * on it since. `latest` is the address of the user's own edit. Fails when the picture can't be loaded.
   */
  async *overlay(id: number, address: string, latest = address): AsyncGenerator<string> {
    const kept = await this.overlays.get(id);
    const known = kept?.address === address ? kept.picture : undefined;
    if (known) yield known;
    const picture = await readFileAsDataURL(await fetchBytes(latest, 'no-cache'));
    if (picture === known) return;
    void this.overlays.put([{ id, address, picture }], (overlay) => overlay.id);
    yield picture;
  }

  /**
   * Saves a tree; without new photos, it keeps its old ones. `seen` is an existing tree as the user saw it, followed by
   * its versions before changes that the server hasn't answered yet. `onSaved` gets the server's version. `proposed`: the
   * number that the app has proposed for a new tree; if it is taken and the user has left it, the next free one is used.
   * `isWanted`: see `ChangesService.update`.
   */
  async saveTree(
    tree: TreeFields,
    photos: MediaFile[] = [],
    seen: TreeFields[] = [],
    onSaved?: (tree: Tree) => void,
    proposed?: string,
    isWanted?: () => boolean,
  ): Promise<ChangeOutcome> {
    const added = photos.filter(isNew);
    const files = added.map(({ uuid }) => uuid);
    try {
      await this.held.holdWith(TREE_SAVE, added);
    } catch (error) {
      console.error('Error while holding the photos of a tree: ', error);
      this.alert.error(readable(this.translate.instant(notKeptText(error))));
      return 'failed';
    }
    const onTaken = (reply: unknown) => {
      const { data } = reply as { data?: Tree };
      if (!data) return;
      onSaved?.(data);
      void this.changeCached(tree.ti_client_id, withSaved(data));
    };
    const body = { ...tree, ti_map_type: 'map' as const, files };
    const [now, ...earlier] = [...seen].reverse() as Payload[];
    const outcome = now
      ? await this.changes.update(TREE_SAVE, {
          body,
          seen: now,
          earlier: earlier.reverse(),
          onTaken,
          isWanted,
        })
      : await this.changes.send(TREE_SAVE, tree.ti_id ? body : asNew(body), onTaken, undefined, {
          proposed,
          isWanted,
        });
    if (outcome === 'waiting') await this.keepWaiting(tree.ti_client_id);
    else await this.held.drop(files).catch(console.error);
    return outcome;
  }

  /** Deletes a tree after asking the user. Returns undefined if they decline. */
  async deleteTree(tree: Tree): Promise<ChangeOutcome | undefined> {
    const name = `Tree #${tree.ti_tree_number}`;
    const question = questionAbout(this.translate.instant('a.confirmDeletionMarker'), name);
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return undefined;
    return this.removeTree(tree);
  }

  /** Deletes a tree without asking the user. */
  async removeTree(tree: Tree): Promise<ChangeOutcome> {
    const { ti_id, ti_client_id } = tree;
    const outcome = await this.changes.update(TREE_DELETION, {
      body: { ti_id },
      seen: savedTree(tree) as Payload,
    });
    if (outcome !== 'failed') await this.changeCached(ti_client_id, without(ti_id));
    return outcome;
  }

  /** Whether somebody else has deleted a tree, but not its project. */
  async isDeleted({ ti_id, ti_tis_id, ti_client_id }: Tree): Promise<boolean> {
    const path = `/Treeinventory/fetch/${ti_client_id}`;
    const { data, failure } = await this.ask.get<TreeInventoryData>(path);
    const project = data?.client.schemes.find(({ tis_id }) => tis_id === ti_tis_id);
    return !failure && !!project && !project.points.some((tree) => tree.ti_id === ti_id);
  }

  /** Makes a new tree of the change that waits for a deleted one. Returns its temporary id. */
  async addAnew({ ti_id }: Tree): Promise<number | undefined> {
    let added: number | undefined;
    await this.work.edit('post_requests', (queued) =>
      queued.map((entry) => {
        const { ti_id: id, ...body } = payloadOf(entry.item.doc);
        if (entry.item.url !== TREE_SAVE || id !== ti_id) return entry;
        const doc = asNew(body as unknown as TreeSave);
        added = doc.tmp_ti_id;
        const { item, note } = revised(entry, { ...entry.item, doc });
        return { item, note: { ...note, seen: undefined } };
      }),
    );
    return added;
  }

  /** Whether new trees of a project wait, or were refused, as somebody else has deleted the project. */
  async hasUnsaved(project: number): Promise<boolean> {
    const { entries } = await this.work.readToShow();
    return entries.some((entry) => makesTreeIn(project, entry));
  }

  /** Sends the new trees that wait for one project to another. */
  async moveUnsaved(from: number, to: number): Promise<void> {
    await this.work.edit('post_requests', (queued) =>
      queued.map((entry) => {
        const body = payloadOf(entry.item.doc);
        const isMeant = makesTreeIn(from, { path: entry.item.url, body });
        return isMeant ? revised(entry, { ...entry.item, doc: { ...body, ti_tis_id: to } }) : entry;
      }),
    );
    void this.replay.tryAgain();
  }

  /** Deletes a project with its trees after asking the user. It is never queued. Returns undefined if they decline. */
  async deleteProject(project: TreeProject): Promise<Answer<unknown> | undefined> {
    const question = questionAbout(this.translate.instant('a.confirmDeletion'), project.tis_name);
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return undefined;
    const { tis_id } = project;
    const seen = [projectToDelete(project)];
    const answer = await this.changes.updateNow('/treeinventory/delete_project', { tis_id }, seen);
    if (answer.failure && answer.failure !== 'left') this.ask.tell(answer);
    return answer;
  }

  /**
   * Saves a project, whose id is a member of the reply beside `data`. `seen` is an existing project as the user has
   * seen it. `isWanted`: see `ChangesService.update`.
   */
  async saveProject(
    { tis_copy_id, ...project }: ProjectFields,
    overlay: MediaFile[] = [],
    seen: ProjectFields[] = [],
    isWanted?: () => boolean,
  ): Promise<Answer<never>> {
    const path = '/treeinventory/save_project';
    const files = await Promise.all(
      overlay.filter(isNew).map(async ({ name, editedUrl, url }) => ({
        name,
        bytes: await asyncUrlToBlob(editedUrl || url || ''),
      })),
    );
    const post = ({ files: _, ...merged }: Payload, mark = this.core.UUID()) => {
      const copy = tis_copy_id && { tis_copy_id, tis_copy: 1 };
      const form = formOf({ ...merged, ...copy, [MARK]: mark });
      for (const { name, bytes } of files.slice(0, 1)) form.append('tis_overlay', bytes, name);
      return this.ask.post<never>(path, form);
    };
    if (!seen.length) {
      // the position may only be found at the second try
      const { tis_lat: _, tis_lng: __, ...content } = project;
      const pictures = files.map(({ name, bytes }) => [name, bytes.size]);
      return this.create([content, tis_copy_id, pictures], (mark) => post(project, mark));
    }
    // a new picture is a change too
    const change = { ...project, files: files.map(({ name }) => name) };
    return this.changes.updateNow(path, change, seen as Payload[], post, isWanted);
  }

  /**
   * Creates an estimate for trees. `lead` is "new" or the id of one without an estimate, and `map` is a picture of the
   * trees or "". The estimate may have been made at an earlier try (`isRetry`), with the prices of then. `all`: the trees
   * of the project.
   */
  async createEstimate(
    trees: readonly Tree[],
    lead: number | 'new',
    map: string,
    all = trees,
  ): Promise<Creation<CreatedEstimate>> {
    const ids = trees.map(({ ti_id }) => ti_id);
    const contentOf = (sent: number[], lead: number | 'new') => ({
      lead_id: lead,
      ti_ids: `[${sent.join(', ')}]`,
      ti_tis_id: trees[0].ti_tis_id,
    });
    const send = async (sent: number[], lead: number | 'new') => {
      const content = contentOf(sent, lead);
      const answer = await this.create<CreatedEstimate>(content, (mark) =>
        this.ask.post('/treeinventory/create_estimate' satisfies CallPath, {
          ...content,
          screen_map: map,
          [MARK]: mark,
        }),
      );
      if (answer.data) await this.noteEstimated(answer.data.lead_id, sent, all);
      return answer;
    };
    const { begun: last } = this.unclear;
    const earlier = last?.trees.some((id) => ids.includes(id)) ? last : undefined;
    if (lead !== 'new') {
      const answer = await send(ids, lead);
      // the lead may be the one that the earlier try has made, which the user has found in the list
      if (answer.data && earlier) {
        this.forgetMark(contentOf(earlier.trees, 'new'));
        this.keepUnclear({ begun: undefined });
      }
      return answer;
    }

    // The first try for trees 1 and 2 got no answer, and the user has added tree 3 since: a request with all three would
    // make a second lead, so the first one is repeated.
    const begun = earlier ?? { trees: ids };
    this.keepUnclear({ begun });
    if (!begun.lead) {
      const answer = await send(begun.trees, 'new');
      if (isUnclear(answer)) return answer;
      begun.lead = answer.data?.lead_id;
      // the network may go before the editor has the estimate: the user then tries again
      this.keepUnclear({ begun: begun.lead ? begun : undefined });
      if (deepEqual(begun.trees, ids)) return answer;
      // it was never made, and now one of its trees is gone
      if (!begun.lead) return this.createEstimate(trees, lead, map, all);
    }
    // the server leaves out the trees that the estimate has already
    const answer = await send(ids, begun.lead);
    if (answer.data || isUnclear(answer)) return { ...answer, isRetry: true };
    // its estimate was saved elsewhere, or the lead is gone
    this.keepUnclear({ begun: undefined });
    return this.createEstimate(trees, lead, map, all);
  }

  /** The trees from which this device has made a lead's estimate. Undefined if it doesn't know of any. */
  async estimatedFor(lead: number): Promise<EstimatedTrees | undefined> {
    const noted = await this.estimated.get(lead);
    // an earlier version of the app hasn't noted all of them
    return noted?.all && noted;
  }

  private async noteEstimated(id: number, sent: number[], all: readonly Tree[]): Promise<void> {
    const before = await this.estimated.get(id);
    const trees = [...new Set([...(before?.trees ?? []), ...sent])];
    const allIds = [...new Set([...(before?.all ?? []), ...all.map(({ ti_id }) => ti_id)])];
    await this.estimated.put([{ id, trees, all: allIds }], (noted) => noted.id);
  }

  /** Loads the estimates that contain a tree. */
  async history(tree: number): Promise<Answer<TreeHistoryEntry[]>> {
    const path = '/treeinventory/get_tree_history_data';
    const answer = await this.ask.post<never>(path, { tis_id: tree });
    const { list } = (answer.reply ?? {}) as { list?: TreeHistoryEntry[] };
    return { ...answer, data: answer.failure ? undefined : (list ?? []) };
  }

  /**
   * Sends a creation. A retry after a lost answer or a fault of the server has the same idempotency key, so that nothing is
   * created twice.
   */
  private async create<T>(
    content: unknown,
    send: (mark: string) => Promise<Answer<T>>,
  ): Promise<Creation<T>> {
    const key = JSON.stringify(content);
    const earlier = this.unclear.marks[key];
    const mark = earlier ?? this.core.UUID();
    this.keepUnclear({ marks: { ...this.unclear.marks, [key]: mark } });
    const answer = await send(mark);
    if (!isUnclear(answer)) this.forgetMark(content);
    return { ...answer, isRetry: !!earlier };
  }

  /** Forgets the idempotency key of a creation: the same content makes another record from now on. */
  private forgetMark(content: unknown): void {
    const { [JSON.stringify(content)]: _, ...marks } = this.unclear.marks;
    this.keepUnclear({ marks });
  }

  private keepUnclear(changed: Partial<UnclearCreations>): void {
    this.unclear = { ...this.unclear, ...changed, at: Date.now() };
    this.storage.set(UNCLEAR, this.unclear);
  }

  /** Updates the cached projects of a client, as the network may be gone before they are loaded again. */
  private changeCached(clientId: number, changed: typeof withoutSigns): Promise<unknown> {
    return this.cache.change(clientId, (copy) => ({ ...copy, data: changed(copy.data) }));
  }

  /** Adds queued changes to the cached projects, as the projects may not be loaded again after these were sent. */
  private async keepWaiting(clientId: number): Promise<void> {
    const waiting = await this.work.readToShow();
    await this.changeCached(clientId, (data) => withoutSigns(withWaitingTrees(data, waiting)));
  }

  /** Adds a change to the cached projects that was refused at first: they were loaded without it. */
  private async keepTaken(entry: Entry): Promise<void> {
    const { ids } = await this.work.readToShow();
    const { ti_client_id } = { ...entry.note.seen?.[0], ...entry.body };
    const change = { ids, entries: [entry] };
    await this.changeCached(Number(ti_client_id), (data) =>
      withoutSigns(withWaitingTrees(data, change)),
    );
  }

  /** Object URLs of queued photos, by whose `uuid`s they are named. */
  async heldPhotos(uuids: string[]): Promise<string[]> {
    const isNeeded = uuids.length || this.pictures.size;
    const held = isNeeded ? (await this.held.uploadRequests()).map(({ files }) => files[0]) : [];
    for (const [uuid, url] of this.pictures) {
      if (held.some((file) => file.uuid === uuid)) continue;
      URL.revokeObjectURL(url);
      this.pictures.delete(uuid);
    }
    for (const file of held) {
      if (!uuids.includes(file.uuid) || this.pictures.has(file.uuid)) continue;
      const contents = await this.held.read(file);
      if (contents) this.pictures.set(file.uuid, URL.createObjectURL(contents.bytes));
    }
    return uuids.flatMap((uuid) => this.pictures.get(uuid) ?? []);
  }

  /** Adds the object URLs of queued photos to their trees. */
  private async withPictures(data: TreeInventoryData): Promise<TreeInventoryData> {
    const trees: WaitingTree[] = data.client.schemes.flatMap(({ points }) => points);
    await this.heldPhotos(trees.flatMap(({ held = [] }) => held));
    for (const tree of trees) {
      const added = (tree.held ?? []).flatMap((uuid) => this.pictures.get(uuid) ?? []);
      tree.ti_files = [...tree.ti_files, ...added];
      tree.ti_file ||= added[0] ?? '';
    }
    return data;
  }
}

function asNew(tree: TreeSave): TreeSave & { [MARK]: string } {
  const tmp_ti_id = newTemporaryId();
  // all versions of a new tree have the same idempotency key, so that only one tree is created
  return { ...tree, tmp_ti_id, [MARK]: `make tree ${tmp_ti_id}` };
}
