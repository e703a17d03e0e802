import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { CallNote, Note } from '../../../../server/messaging/records';
import { ProjectService } from '../../clients/projects/project.service';
import { CoreService } from '../../core/core.service';
import { listWhile } from '../../core/list-while';
import { NetworkService } from '../../core/network.service';
import { areIdsEqual, deepEqual, isTemporaryId } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import { NearEndDirective } from '../../core/ui/near-end.directive';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { ChangesService } from '../../offline/changes.service';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { Answer, AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { fullAddress } from '../../company/models/server-image';
import { toArray, type Raw } from '../../company/models/raw';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { callNote, FEED_KINDS, FeedKind, FeedNote, isPinned, smsNotes } from './feed';
import { NoteComposerComponent } from './note-composer.component';
import { NoteDraft, NoteDraftsService, WrittenNote } from './note-drafts.service';
import { NoteEntryComponent } from './note-entry.component';

/** Number of notes in a page of the server's. Calls and text messages come all at once. */
const PAGE = 100;

/** The history of a client, or of one of their projects: messages, calls and notes; and a form for a new note. */
@Component({
  selector: 'client-notes',
  imports: [
    IconComponent,
    LoadFailureComponent,
    NearEndDirective,
    NoteComposerComponent,
    NoteEntryComponent,
    PullToRefreshDirective,
    TranslatePipe,
    WSelectComponent,
  ],
  templateUrl: './client-notes.component.html',
  styleUrls: ['../composer.css', './client-notes.component.css'],
  encapsulation: ViewEncapsulation.None,
})
export class ClientNotesComponent {
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly drafts = inject(NoteDraftsService);
  private readonly projects = inject(ProjectService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);

  readonly clientId = input.required<number>();
  /**
   * Id of the project to which new notes belong. Notes about other projects are left out, notes about none are shown.
   */
  readonly leadId = input<number>();
  /** Whether the client's whole history is shown, for all projects. */
  readonly clientOnly = input(false);

  protected readonly online = inject(NetworkService).isOnline;
  protected readonly kind = signal<FeedKind>('all');
  protected readonly kinds = computed(() =>
    FEED_KINDS.filter((kind) => kind !== 'sms' || this.config.isSmsEnabled()).map((id) => ({
      id,
      name: this.translate.instant(`m.${id}Notes`),
    })),
  );

  /** The filters of the shown notes. */
  private readonly wanted = computed(
    () => ({
      kind: this.kind(),
      client_id: this.clientId(),
      lead_id: this.leadId(),
      client_only: this.clientOnly(),
    }),
    { equal: deepEqual },
  );
  /** The notes; undefined until the server has sent them. */
  protected readonly notes = linkedSignal<object, FeedNote[] | undefined>({
    source: this.wanted,
    computation: () => undefined,
  });
  protected readonly draft = linkedSignal<[client: number, lead?: number], NoteDraft>({
    source: () => [this.clientId(), this.leadId()],
    computation: (ids, before) => {
      const hasNewId = before?.source.some((id) => id && isTemporaryId(id));
      return this.drafts.about(...ids, hasNewId ? before!.value : undefined);
    },
  });
  /** Number of pages that are shown. */
  private readonly pages = linkedSignal({ source: this.wanted, computation: () => 1 });
  protected readonly hasMore = linkedSignal({ source: this.wanted, computation: () => false });
  /** Whether the next page couldn't be loaded. */
  protected readonly isMoreMissing = signal(false);
  protected readonly isLoading = signal(false);
  /** Ids of the notes that are being pinned or unpinned. */
  protected readonly pinning = signal<readonly number[]>([]);

  /** The last load; the answers to earlier ones are dropped. */
  private last?: object;
  /** The last load that has ended. */
  private ended?: object;
  private isLoadingMore = false;

  constructor() {
    effect(() => {
      this.wanted();
      if (this.online()) untracked(() => void this.loadNotes());
    });
    effect((onCleanup) => {
      const sent = this.draft().sent$.subscribe((note) => this.add(note));
      onCleanup(() => sent.unsubscribe());
    });
    // what has waited on the device leaves notes as well
    const sent$ = inject(CoreService).on('sync').pipe(takeUntilDestroyed());
    sent$.subscribe(() => void this.loadNotes());
    refreshOnReturn(async () => {
      if (this.notes() && !this.isLoading()) await this.loadNotes(true);
    });
  }

  protected onChangeType(kind: unknown): void {
    this.kind.set((kind as FeedKind | null) ?? 'all');
  }

  /** Loads the notes. With `isQuiet`, the user hasn't asked for it, and isn't told of a failure. */
  protected async loadNotes(isQuiet = false): Promise<void> {
    const load = (this.last = {});
    const wanted = this.wanted();
    this.isLoading.set(!isQuiet);
    const { notes, hasMore, ...answer } = await this.readPages(wanted, 1, this.pages());
    if (this.last !== load || this.wanted() !== wanted || this.destroyRef.destroyed) return;
    this.ended = load;
    this.isLoading.set(false);
    if (notes) {
      this.notes.set(notes);
      this.hasMore.set(hasMore);
      this.isMoreMissing.set(false);
      this.draft().findLost(notes, this.users.UserId()!, wanted.kind !== 'all');
    } else if (!isQuiet && answer.failure !== 'left' && this.online()) this.ask.tell(answer);
  }

  /** Loads the next page. After a failure only the user asks for it again (`isAsked`). */
  protected async loadMore(isAsked = false): Promise<void> {
    if (this.isMoreMissing() && !isAsked) return;
    // the pages before it may be on their way, and would replace it
    if (this.isLoadingMore || this.last !== this.ended) return;
    this.isLoadingMore = true;
    const [load, next] = [this.last, this.pages() + 1];
    const { notes, hasMore } = await this.readPages(this.wanted(), next, next);
    this.isLoadingMore = false;
    if (this.last !== load) return;
    this.isMoreMissing.set(!notes);
    if (!notes) return;
    this.pages.set(next);
    this.hasMore.set(hasMore);
    // a new note has moved the others
    const known = new Set(this.notes()?.map(({ _id }) => _id));
    const added = notes.filter(({ _id }) => !known.has(_id));
    this.notes.update((shown) => [...(shown ?? []), ...added]);
  }

  /**
   * Shows a new note at once, in its place; a filter that would hide it is removed. Its id comes with the next load.
   */
  private add({ text, file }: WrittenNote): void {
    const log_name = file ? 'attachment' : 'info';
    if (!['all', log_name].includes(this.kind())) this.kind.set('all');
    const files = file && [
      {
        full_path: file.editedUrl || file.url,
        original_filename: file.name,
        extension: file.ext,
      },
    ];
    const { id, name } = this.users.user();
    const raw = { client_id: this.clientId(), causer_id: id, user: { full_name: name } };
    const note = this.ux.getFormattedNote({ ...raw, log_name, description: text, files });
    this.notes.update((notes) => [note as FeedNote, ...(notes ?? [])]);
    void this.loadNotes();
  }

  protected async setFav(note: FeedNote): Promise<void> {
    const { _id, clientId, isTop } = note;
    if (this.pinning().includes(_id)) return;
    const is_top = isPinned(note) ? '0' : '1';
    const mark = (isTop: FeedNote['isTop']) =>
      this.notes.update((notes) =>
        notes?.map((one) => (one._id === _id && !one.call ? { ...one, isTop } : one)),
      );
    mark(is_top);
    const body = { client_id: String(clientId), is_top, id: _id };
    const outcome = await listWhile(this.pinning, _id, () =>
      this.changes.send('/clientsNotes/setTopNote', body),
    );
    if (outcome === 'failed') mark(isTop);
    else if (outcome === 'taken' && !this.destroyRef.destroyed) void this.loadNotes();
  }

  protected navigateByNote({ subjectType, subjectId, leadId }: FeedNote): void {
    if (!subjectType) return;
    const invoiceId = subjectType === 'invoice' ? subjectId : undefined;
    if (areIdsEqual(leadId, this.projects.projectId())) {
      this.projects.setTab(subjectType, invoiceId);
    } else void this.projects.openProfile(subjectType, leadId, invoiceId);
  }

  private async readPages(
    wanted: ReturnType<typeof this.wanted>,
    from: number,
    to: number,
  ): Promise<Answer<unknown> & { notes?: FeedNote[]; hasMore: boolean }> {
    const all: FeedNote[] = [];
    for (let page = from; ; page++) {
      const { notes, ...answer } = await this.read(wanted, page);
      if (!notes) return { ...answer, hasMore: false };
      all.push(...notes);
      const hasMore = !['calls', 'sms'].includes(wanted.kind) && notes.length >= PAGE;
      if (!hasMore || page >= to) return { ...answer, notes: all, hasMore };
    }
  }

  private async read(
    { kind, ...about }: ReturnType<typeof this.wanted>,
    page: number,
  ): Promise<Answer<unknown> & { notes?: FeedNote[] }> {
    const { client_id } = about;
    const { prefix } = this.config.phone();
    const url = this.config.url();
    if (kind === 'calls' || kind === 'sms') {
      const path = kind === 'calls' ? 'getCallNotes' : 'getSmsNotes';
      const answer = await this.ask.post(`/clientsNotes/${path}`, { client_id });
      if (answer.failure) return answer;
      const { notes } = (answer.reply ?? {}) as { notes?: { notes?: Raw<CallNote>[] } };
      const found = notes?.notes;
      if (kind === 'sms') return { notes: smsNotes(found, prefix) };
      return { notes: toArray(found).map((raw) => callNote(raw, prefix)) };
    }
    const client_note_type = kind === 'all' ? '0' : kind;
    const answer = await this.ask.post('/clientsNotes/getNotes', {
      ...about,
      client_note_type,
      page,
    });
    const { notes } = (answer.reply ?? {}) as { notes?: { data?: Raw<Note>[] } };
    if (answer.failure || !notes?.data) return answer;
    return {
      notes: notes.data.map((raw) => {
        const files = toArray(raw.files).map((file) => ({
          ...file,
          full_path: fullAddress(file.full_path, url),
        }));
        return this.ux.getFormattedNote({ ...raw, files }) as FeedNote;
      }),
    };
  }
}
