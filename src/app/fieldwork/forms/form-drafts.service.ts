import { inject, Service } from '@angular/core';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { FormPicturesService } from '../../offline/forms/form-pictures.service';
import type { Payload } from '../../offline/queue/offline-request';
import { currentOwner } from '../../offline/cache/own-records';
import { ReplayService } from '../../offline/replay/replay.service';
import type { HiddenAnswers } from './renderer/hidden-answers';
import type { OpenRow } from './renderer/open-rows';

/** What the device stores of a form until it is sent. */
export interface FormDraft {
  data: Payload;
  openRows?: OpenRow[];
  hidden?: HiddenAnswers;
  /** For a submission that is being changed or corrected, the answers with which the user began. */
  original?: Payload;
  /**
   * Whether the form was refused or couldn't be stored. The user may then leave even a mandatory form, also after a
   * restart.
   */
  hasFailed?: boolean;
  /** Id of the attempt to send under way. After a restart, it prevents a second submission of the same form. */
  mark?: string;
  /** Whether the form is in the queue. After a restart the user goes on, as the queue sends it. */
  isQueued?: boolean;
  /** When the draft was stored, in milliseconds. Drafts of older versions of the app lack it. */
  at?: number;
}

/**
 * Stores what is typed in forms. The id of a draft is that of its form, with the job's in a form of a job; the draft of a
 * correction has that of the refused form in the queue.
 */
@Service()
export class FormDraftsService {
  private readonly http = inject(HttpService);
  private readonly pictures = inject(FormPicturesService);
  private readonly store = inject(DataStoreService);

  /** The latest version of each draft that isn't stored yet. */
  private readonly latest = new Map<string, FormDraft>();
  private writing?: Promise<void>;

  constructor() {
    inject(ReplayService).refusalOver$.subscribe(({ list, note }) => {
      if (list === 'formSubmitted') void this.remove(`${note.at}`);
    });
  }

  async read(id: string): Promise<FormDraft | null> {
    return this.pictures.putBack(await this.store.getJsonAsync<FormDraft>(this.keyOf(id)));
  }

  write(id: string, draft: FormDraft): void {
    if (!currentOwner(this.http)) return; // the user has signed out meanwhile
    this.latest.set(this.keyOf(id), { ...draft, at: Date.now() });
    this.writing ??= this.writeAll();
  }

  /** Stores what isn't stored yet while the page is being left (event `pagehide`), when `write` would be too late. */
  writeAtExit(): void {
    for (const [key, draft] of this.latest) this.store.setJsonAtExit(key, draft);
  }

  async remove(id: string): Promise<void> {
    this.latest.delete(this.keyOf(id));
    await this.writing;
    await this.store.remove(this.keyOf(id));
  }

  private async writeAll(): Promise<void> {
    while (this.latest.size) {
      const [[key, draft]] = this.latest;
      await this.store.setJson(key, await this.pictures.takeOut(draft));
      if (this.latest.get(key) === draft) this.latest.delete(key);
    }
    this.writing = undefined;
  }

  private keyOf(id: string): string {
    return `form.data${id} ${currentOwner(this.http)}`;
  }
}
