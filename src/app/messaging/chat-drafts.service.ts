import { computed, inject, Service, signal } from '@angular/core';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { HeldFilesService } from '../offline/files/held-files.service';
import { currentOwner } from '../offline/cache/own-records';
import { ConfigService } from '../company/config.service';
import { fullAddress } from '../company/models/server-image';
import { toMessageText } from './chat/chat-text';
import type { ChatDraft, DraftFile, SendAttempt } from './chat.model';

/**
 * Unsent texts and files by the partner's id, in memory and on the device, where only their user finds them. They
 * outlast a session that the server has ended. A sign-out by the user deletes them (`discard`), as its question says.
 */
@Service()
export class ChatDraftsService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly config = inject(ConfigService);
  private readonly heldFiles = inject(HeldFilesService);
  private readonly drafts = signal<ReadonlyMap<number, ChatDraft>>(new Map());
  /** Whether a message is being written, in any chat. */
  readonly hasUnsent = computed(() =>
    [...this.drafts().values()].some(
      ({ message, files }) => files.length || toMessageText(message),
    ),
  );
  private session = {};
  /** Whose drafts these are. Nothing is stored once somebody else is signed in, or nobody. */
  private owner = '';

  /** Whether the stored drafts are loaded. Until then nothing is stored, as it would replace them. */
  private isRestored = false;
  /** Resolves when the drafts that the device has stored for the signed-in user are loaded. */
  restored = this.restore();

  constructor() {
    const core = inject(CoreService);
    core.on('logout').subscribe(() => this.forget());
    core.on('login').subscribe(() => (this.restored = this.restore()));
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
      const chatId = Number(/^chat_(\d+)_data /.exec(key)?.[1]);
      if (key === this.keyOf(chatId)) void this.restored.then(() => this.read(chatId));
    });
  }

  /** Deletes all drafts with their files. Call it before the sign-out of a user who has been told so. */
  discard(): void {
    const { owner } = this;
    const drafts = [...this.drafts()];
    const uuids = new Set(drafts.flatMap(([, { files }]) => files.map(({ uuid }) => uuid)));
    void this.store.removeMany([this.idsKey(), ...drafts.map(([chatId]) => this.keyOf(chatId))]);
    if (uuids.size) void this.heldFiles.remove(({ item }) => uuids.has(item.files[0].uuid), owner);
    this.forget();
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
    if (!this.owner || this.owner !== currentOwner(this.http)) return;
    const isNew = !this.drafts().has(chatId);
    const draft = { ...this.getChatCombinedData(chatId), ...changes };
    this.show(chatId, draft);
    if (!this.isRestored) return;
    // at once and in this order: nothing may be stored after sign-out, or without being listed
    if (isNew) void this.store.setJson(this.idsKey(), [...this.drafts().keys()]);
    void this.store.setJson(this.keyOf(chatId), draft);
  }

  private show(chatId: number, draft: ChatDraft): void {
    this.drafts.update((drafts) => new Map(drafts).set(chatId, draft));
  }

  /** Ends the session of these drafts. The device still has them. */
  private forget(): void {
    this.session = {};
    this.owner = '';
    this.isRestored = false;
    this.drafts.set(new Map());
  }

  private async restore(): Promise<void> {
    const { session } = this;
    this.owner = currentOwner(this.http);
    if (!this.owner) return;
    const ids = await this.store.getJsonAsync<unknown>(this.idsKey());
    const chatIds = Array.isArray(ids) ? ids.map(Number) : [];
    const stored = new Map(
      await Promise.all(chatIds.map(async (id) => [id, await this.stored(id)] as const)),
    );
    if (session !== this.session) return;
    this.isRestored = true;
    // what the user has written meanwhile comes after what was there before
    const added = this.drafts();
    for (const [chatId, draft] of stored) if (draft) this.show(chatId, draft);
    if (added.size) void this.store.setJson(this.idsKey(), [...this.drafts().keys()]);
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
    const draft = await this.store.getJsonAsync<Partial<ChatDraft>>(this.keyOf(chatId));
    return draft ? { ...draft, message: draft.message ?? '', files: draft.files ?? [] } : undefined;
  }

  private idsKey(): string {
    return `chatsWithDraftIds ${this.owner}`;
  }

  private keyOf(chatId: number): string {
    return `chat_${chatId}_data ${this.owner}`;
  }
}
