import { inject, Service, signal } from '@angular/core';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { HeldFilesService } from '../offline/files/held-files.service';
import { currentOwner } from '../offline/own-records';
import { ConfigService } from '../signin/config.service';
import { fullAddress } from '../signin/models/server-image';
import type { ChatDraft, DraftFile, SendAttempt } from './chat.model';

const IDS = 'chatsWithDraftIds';
const keyOf = (chatId: number) => `chat_${chatId}_data`;

/** Unsent texts and files by the partner's id, in memory and on the device. Sign-out removes them. */
@Service()
export class ChatDraftsService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly config = inject(ConfigService);
  private readonly heldFiles = inject(HeldFilesService);
  private readonly drafts = signal<ReadonlyMap<number, ChatDraft>>(new Map());
  private session = {};
  /**
   * Owner of these drafts. They are stored here, because the sign-out has already removed the user when this service
   * hears of it.
   */
  private owner = '';

  /** Whether the stored drafts are loaded. Until then nothing is stored, as it would replace them. */
  private isRestored = false;
  /** Resolves when the drafts that the device has stored are loaded. */
  readonly restored = this.restore();

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        this.session = {};
        const files = [...this.drafts().values()].flatMap((draft) => draft.files);
        const uuids = new Set(files.map(({ uuid }) => uuid));
        this.drafts.set(new Map());
        if (uuids.size)
          void this.heldFiles.remove(({ item }) => uuids.has(item.files[0].uuid), this.owner);
      });
    // A file that has waited is uploaded after the next start, whether its chat is open or not.
    this.heldFiles.ended$.subscribe(async ({ file: { uuid }, stored }) => {
      await this.restored;
      const chatId = this.getChatIdByUuid(uuid);
      if (!chatId) return;
      if (!stored) {
        const file = this.getChatCombinedData(chatId).files.find((file) => file.uuid === uuid);
        if (!file?.serverUrl) this.deleteFileFromMap(chatId, uuid); // the user has given it up
        return;
      }
      const url = fullAddress(stored.filepath, this.config.url());
      this.updateFileInMap(chatId, { uuid, serverType: stored.type, serverUrl: url, url });
    });
    this.store.writtenElsewhere$.subscribe((key) => {
      const chatId = Number(/^chat_(\d+)_data$/.exec(key)?.[1]);
      if (chatId) void this.restored.then(() => this.read(chatId));
    });
  }

  /** Returns a chat's draft. A template or an effect that calls this is updated when the draft changes. */
  getChatCombinedData(chatId: number): ChatDraft {
    return this.drafts().get(chatId) ?? { message: '', files: [] };
  }

  setMessage(chatId: number, message: string): void {
    if (message !== this.getChatCombinedData(chatId).message) this.write(chatId, { message });
  }

  setAttempt(chatId: number, attempt: SendAttempt | undefined): void {
    this.write(chatId, { attempt });
  }

  addFilesToMap(chatId: number, files: DraftFile[]): void {
    const known = this.getChatCombinedData(chatId).files;
    const added = files.filter(({ uuid }) => !known.some((file) => file.uuid === uuid));
    this.write(chatId, { files: [...known, ...added] });
  }

  updateFileInMap(chatId: number, changes: Partial<DraftFile> & Pick<DraftFile, 'uuid'>): void {
    const { files } = this.getChatCombinedData(chatId);
    if (!files.some(({ uuid }) => uuid === changes.uuid)) return;
    const update = (file: DraftFile) =>
      file.uuid === changes.uuid ? { ...file, ...changes } : file;
    this.write(chatId, { files: files.map(update) });
  }

  deleteFileFromMap(chatId: number, uuid: string): void {
    const { files } = this.getChatCombinedData(chatId);
    const left = files.filter((file) => file.uuid !== uuid);
    if (left.length < files.length) this.write(chatId, { files: left });
  }

  getChatIdByUuid(uuid: string): number | undefined {
    const holds = ([, { files }]: [number, ChatDraft]) => files.some((file) => file.uuid === uuid);
    return [...this.drafts()].find(holds)?.[0];
  }

  private write(chatId: number, changes: Partial<ChatDraft>): void {
    if (!this.http.header('authorization')) return; // a screen that closes with the sign-out
    const isNew = !this.drafts().has(chatId);
    const draft = { ...this.getChatCombinedData(chatId), ...changes };
    this.show(chatId, draft);
    if (!this.isRestored) return;
    // at once and in this order: nothing may be stored after sign-out, or without being listed
    if (isNew) void this.store.setJson(IDS, [...this.drafts().keys()]);
    void this.store.setJson(keyOf(chatId), draft);
  }

  private show(chatId: number, draft: ChatDraft): void {
    this.owner = currentOwner(this.http);
    this.drafts.update((drafts) => new Map(drafts).set(chatId, draft));
  }

  private async restore(): Promise<void> {
    const { session } = this;
    const ids = await this.store.getJsonAsync<unknown>(IDS);
    const chatIds = Array.isArray(ids) ? ids.map(Number) : [];
    const stored = new Map(
      await Promise.all(chatIds.map(async (id) => [id, await this.stored(id)] as const)),
    );
    this.isRestored = true;
    if (session !== this.session) return;
    // what the user has written meanwhile comes after what was there before
    const added = this.drafts();
    for (const [chatId, draft] of stored) if (draft) this.show(chatId, draft);
    if (added.size) void this.store.setJson(IDS, [...this.drafts().keys()]);
    for (const [chatId, { message, files }] of added) {
      const before = stored.get(chatId);
      this.write(chatId, {
        message: [before?.message, message].filter(Boolean).join('<br>'),
        files: [...(before?.files ?? []), ...files],
      });
    }
  }

  private async read(chatId: number): Promise<void> {
    const { session } = this;
    const draft = await this.stored(chatId);
    if (draft && session === this.session) this.show(chatId, draft);
  }

  private async stored(chatId: number): Promise<ChatDraft | undefined> {
    const draft = await this.store.getJsonAsync<Partial<ChatDraft>>(keyOf(chatId));
    return draft ? { ...draft, message: draft.message ?? '', files: draft.files ?? [] } : undefined;
  }
}
