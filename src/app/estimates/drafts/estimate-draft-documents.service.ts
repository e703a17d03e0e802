import { inject, Service } from '@angular/core';
import { filter, map } from 'rxjs';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { isTemporaryId } from '../../core/records';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { currentOwner } from '../../offline/cache/own-records';
import { writeStored } from '../../offline/queue/stored-work';
import { IDS_LIST } from '../../offline/queue/waiting-lists';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { schemeHold } from '../scheme/scheme-state';
import type { Draft } from './draft';

const KIND = 'estimateDraft_';

/**
 * The drafts on the device. Each has a key of its own with its lead and its owner, so that a change writes only its own
 * draft, and no other user gets to see it.
 */
@Service()
export class EstimateDraftDocuments {
  private readonly store = inject(DataStoreService);
  private readonly http = inject(HttpService);
  private readonly images = inject(ImageBackupService);
  private readonly work = inject(WaitingWorkService);

  /** Ids of the leads whose drafts another tab has written. */
  readonly writtenElsewhere$ = this.store.writtenElsewhere$.pipe(
    filter((key) => this.isOwn(key)),
    map((key) => Number(key.slice(KIND.length).split('_')[0])),
  );

  /** Key of the user's draft for a lead. Get it at the opening: another user may have signed in at the writing. */
  keyOf(leadId: number): string {
    return `${KIND}${leadId}_${currentOwner(this.http)}`;
  }

  /** Reads the draft of a lead, also one that was begun before the server had the lead. */
  async get(leadId: number): Promise<Draft | undefined> {
    const own = await this.read(this.keyOf(leadId));
    if (own || isTemporaryId(leadId)) return own;
    for (const { temporary, id } of await this.settledLeads()) {
      const draft = id === leadId ? await this.read(this.keyOf(temporary)) : undefined;
      if (!draft) continue;
      const moved: Draft = { ...draft, key: this.keyOf(leadId) };
      moved.estimate.leadId = leadId;
      await this.move(moved, temporary).catch(console.error);
      return moved;
    }
    return undefined;
  }

  async all(): Promise<Draft[]> {
    const keys = (await this.store.keys(KIND)).filter((key) => this.isOwn(key));
    const drafts = await Promise.all(keys.map((key) => this.read(key)));
    return drafts.filter((draft) => draft !== undefined);
  }

  /** Stores a draft. Fails when the device can't keep it. */
  put(draft: Draft): Promise<void> {
    return writeStored(this.store, draft.key, storedForm(draft));
  }

  /** Stores a draft while the user leaves the page. */
  putAtExit(draft: Draft): void {
    this.store.setJsonAtExit(draft.key, storedForm(draft));
  }

  /** Removes a lead's draft, the scheme's drawing that waits for the server, and what an interrupted move has left. */
  async remove(leadId: number): Promise<void> {
    for (const id of [leadId, ...(await this.formerIds(leadId))]) {
      await this.images.removeUniversal(schemeHold(id)).catch(console.error);
      await this.store.remove(this.keyOf(id));
    }
  }

  /** The temporary ids that a lead had before the server knew it. */
  async formerIds(leadId: number): Promise<number[]> {
    const former = (await this.settledLeads()).filter(({ id }) => id === leadId);
    return former.map(({ temporary }) => temporary);
  }

  /** The lead's id on the server, if it has one by now: a screen may still hold the temporary id. */
  async currentId(leadId: number): Promise<number> {
    if (!isTemporaryId(leadId)) return leadId;
    return (await this.settledLeads()).find(({ temporary }) => temporary === leadId)?.id ?? leadId;
  }

  /** Moves a draft to the lead's new id. The draft itself comes last: until then the next opening repeats the move. */
  private async move(draft: Draft, formerId: number): Promise<void> {
    const drawn = await this.images.getUniversal(schemeHold(formerId));
    if (drawn) await this.images.setUniversal(schemeHold(draft.estimate.leadId), drawn);
    await this.put(draft);
    await this.remove(formerId);
  }

  private async read(key: string): Promise<Draft | undefined> {
    const draft = await this.store.getJson<Omit<Draft, 'key'>>(key);
    return draft ? { ...draft, key } : undefined;
  }

  private isOwn(key: string): boolean {
    const owner = currentOwner(this.http);
    return !!owner && key.startsWith(KIND) && key.endsWith(`_${owner}`);
  }

  private async settledLeads(): Promise<{ temporary: number; id?: number }[]> {
    const known = await this.work.read(IDS_LIST).catch(() => []);
    return known.flatMap(({ item: { name, id } }) => {
      const [kind, temporary] = name.split('_');
      return kind === 'lead' ? { temporary: Number(temporary), id } : [];
    });
  }
}

const isDataUrl = (address: string | undefined) => address?.startsWith('data');

/** The draft without what the device keeps elsewhere or can ask for again. */
function storedForm({ estimate, progress }: Draft): Omit<Draft, 'key'> {
  const { client, scheme } = estimate;
  const { original, dataUrl } = scheme;
  return {
    estimate: {
      ...estimate,
      client: { ...client, leads: undefined, tasks: undefined },
      scheme: {
        ...scheme,
        original: isDataUrl(original) ? undefined : original,
        dataUrl: isDataUrl(dataUrl) ? undefined : dataUrl,
      },
    },
    progress,
  };
}
