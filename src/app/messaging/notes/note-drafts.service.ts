import { computed, inject, Service, signal, untracked } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreService } from '../../core/core.service';
import type { MediaFile } from '../../core/media-file';
import { holdRestartWhile } from '../../core/unsaved';
import { KeptInputService } from '../../offline/kept-input.service';
import { typedSince } from '../unsent-text';
import { type FeedNote, isBlank, wordsOf } from './feed';

export interface WrittenNote {
  /** HTML. */
  text: string;
  file?: MediaFile;
}

/** A note that was sent. If its answer was lost, the server knows the same note by the mark. */
export interface SentNote extends WrittenNote {
  mark: string;
  /** Milliseconds of a whole second, as the server keeps it. */
  at: number;
}

interface Content extends WrittenNote {
  /** The last try. */
  attempt?: SentNote;
}

/** The note that the user is writing about one client or project. */
export class NoteDraft {
  private readonly content = signal<Content>({ text: '' });
  readonly text = computed(() => this.content().text);
  readonly file = computed(() => this.content().file);
  readonly isEmpty = computed(() => !this.file() && isBlank(this.text()));
  readonly isSending = signal(false);
  /** What the server has taken. */
  readonly sent$ = new Subject<WrittenNote>();
  private keep?: (content: Content | undefined) => void;

  /** `keep` stores it on the device, in place of the one before. */
  keepWith(keep: (content: Content | undefined) => void): void {
    this.keep?.(undefined);
    this.keep = keep;
    const content = untracked(this.content);
    if (content.text || content.file) keep(content);
  }

  change(changes: Partial<Content>): void {
    this.content.update((content) => ({ ...content, ...changes }));
    this.keep?.(this.isEmpty() ? undefined : this.content());
  }

  /** The same note that is sent again bears the same mark. */
  begin(mark: string): SentNote {
    const { text, file, attempt } = this.content();
    if (attempt?.text === text && attempt.file?.uuid === file?.uuid) return attempt;
    const sent = { text, file, mark, at: Math.floor(Date.now() / 1000) * 1000 };
    this.change({ attempt: sent });
    return sent;
  }

  /** The server has it. What the user has added since stays. */
  forget({ text, file }: WrittenNote): void {
    const isSame = this.file()?.uuid === file?.uuid;
    this.change({
      text: typedSince(this.text(), text),
      file: isSame ? undefined : this.file(),
      attempt: undefined,
    });
  }

  /** Finds among the client's notes the one that the server has taken although its answer was lost. */
  findLost(notes: readonly FeedNote[], userId: number): void {
    const { attempt } = this.content();
    if (!attempt || this.isSending()) return;
    const isIt = ({ authorId, dateTimestamp, text }: FeedNote) =>
      authorId === userId &&
      +new Date(dateTimestamp ?? 0) === attempt.at &&
      wordsOf(text ?? '') === wordsOf(attempt.text);
    if (notes.some(isIt)) this.forget(attempt);
  }
}

/** Unsent notes. They stay wherever the user goes, and on the device until they are sent or emptied. */
@Service()
export class NoteDraftsService {
  private readonly kept = inject(KeptInputService);
  private readonly drafts = new Map<string, NoteDraft>();
  /** Those for which the device has no room. */
  private readonly unkept = new Set<string>();

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        this.drafts.clear();
        this.unkept.clear();
      });
    holdRestartWhile(() => this.unkept.size > 0);
  }

  /** `begun`: written before the client or project, which was made offline, got this id. */
  about(clientId: number, leadId?: number, begun?: NoteDraft): NoteDraft {
    const name = ['note', clientId, leadId].filter(Boolean).join('_');
    const known = this.drafts.get(name);
    if (known) return known;
    const draft = begun ?? new NoteDraft();
    this.drafts.set(name, draft);
    draft.keepWith((content) => void this.store(name, content));
    if (!begun) void this.restore(name, draft);
    return draft;
  }

  private async store(name: string, content?: Content): Promise<void> {
    const isKept = content ? await this.kept.keep(name, content) : await this.kept.drop(name);
    if (isKept) this.unkept.delete(name);
    else this.unkept.add(name);
  }

  private async restore(name: string, draft: NoteDraft): Promise<void> {
    const content = await this.kept.read<Content>(name);
    if (content && draft.isEmpty()) draft.change(content);
  }
}
