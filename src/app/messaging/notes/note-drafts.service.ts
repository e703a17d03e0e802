import { computed, inject, Service, signal, untracked } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreService } from '../../core/core.service';
import type { MediaFile } from '../../core/media-file';
import { holdRestartWhile } from '../../core/unsaved';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { typedSince } from '../typed-since';
import { type FeedNote, isBlank, wordsOf } from './feed';

export interface WrittenNote {
  /** The text as HTML. */
  text: string;
  file?: MediaFile;
}

/**
 * A note that was sent. If its answer was lost, the server recognises the repeated note by the idempotency key `mark`.
 */
export interface SentNote extends WrittenNote {
  mark: string;
  /** Time of sending in milliseconds, rounded down to a second as the server stores it. */
  at: number;
  /** Id of the newest note that the server was known to have before. */
  after?: number;
}

interface Content extends WrittenNote {
  /** The last try to send the note. */
  attempt?: SentNote;
}

/** The note that the user is writing about one client or project. */
export class NoteDraft {
  private readonly content = signal<Content>({ text: '' });
  readonly text = computed(() => this.content().text);
  readonly file = computed(() => this.content().file);
  readonly isEmpty = computed(() => !this.file() && isBlank(this.text()));
  readonly isSending = signal(false);
  /** Emits notes that the server has accepted. */
  readonly sent$ = new Subject<WrittenNote>();
  private keep?: (content: Content | undefined) => void;
  /** The notes that were loaded last, with the other arguments of `findLost`. */
  private loaded?: [notes: readonly FeedNote[], userId: number, isFiltered: boolean];
  /** Id of the newest loaded note; undefined while a newer one of the user's isn't loaded yet. */
  private newest?: number;

  /** Sets the function that stores the note on the device, in place of the previous one. */
  keepWith(keep: (content: Content | undefined) => void): void {
    this.keep?.(undefined);
    this.keep = keep;
    const content = untracked(this.content);
    if (content.text || content.file) keep(content);
  }

  change(changes: Partial<Content>): void {
    this.content.update((content) => ({ ...content, ...changes }));
    // whoever empties the note and writes the same words again means another one
    if (this.isEmpty()) this.content.update((content) => ({ ...content, attempt: undefined }));
    this.keep?.(this.isEmpty() ? undefined : this.content());
  }

  /**
   * Takes over what the device has kept of the note. The client's notes may have been loaded before that, and the user
   * may have written more.
   */
  restore(content: Content): void {
    const text = [content.text, this.text()].filter(Boolean).join('<br>');
    this.change({ ...content, text, file: this.file() ?? content.file });
    if (this.loaded) this.findLost(...this.loaded);
  }

  /** Starts to send the note. The same note gets the same idempotency key when it is sent again. */
  begin(mark: string): SentNote {
    const { text, file, attempt } = this.content();
    if (attempt?.text === text && attempt.file?.uuid === file?.uuid) return attempt;
    const at = Math.floor(Date.now() / 1000) * 1000;
    const sent = { text, file, mark, at, after: this.newest };
    this.change({ attempt: sent });
    return sent;
  }

  /** Removes an accepted note. What the user has added since stays. */
  forget({ text, file }: WrittenNote): void {
    const isSame = this.file()?.uuid === file?.uuid;
    this.change({
      text: typedSince(this.text(), text),
      file: isSame ? undefined : this.file(),
      attempt: undefined,
    });
    this.newest = undefined;
  }

  /**
   * Removes a note that the server has accepted although its answer was lost, by finding it among the client's notes,
   * which have just been loaded. Its date is that of the sending, or an earlier one: the server sets its own if the
   * device's clock is ahead. A later note with the same words comes from another device of the user's.
   * `isFiltered`: the list may lack the client's newest notes.
   */
  findLost(loaded: readonly FeedNote[], userId: number, isFiltered = false): void {
    this.loaded = [loaded, userId, isFiltered];
    const notes = loaded.filter(({ call, sms_number }) => !call && sms_number === undefined);
    const { attempt } = this.content();
    const isIt = ({ _id, authorId, dateTimestamp, text }: FeedNote) => {
      const date = +new Date(dateTimestamp ?? 0);
      return (
        authorId === userId &&
        (date === attempt!.at || (date < attempt!.at && _id > (attempt!.after ?? Infinity))) &&
        wordsOf(text ?? '') === wordsOf(attempt!.text)
      );
    };
    if (attempt && !this.isSending() && notes.some(isIt)) this.forget(attempt);
    if (!isFiltered) this.newest = Math.max(this.newest ?? 0, ...notes.map(({ _id }) => _id));
  }
}

/** Unsent notes. They stay when the user leaves the screen, and on the device until they are sent or emptied. */
@Service()
export class NoteDraftsService {
  private readonly kept = inject(KeptInputService);
  private readonly drafts = new Map<string, NoteDraft>();
  /** Names of the notes for which the device has no room. */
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

  /**
   * Returns the note about a client or project. `begun` is one that was written before the client or project, which was
   * created offline, got this id.
   */
  about(clientId: number, leadId?: number, begun?: NoteDraft): NoteDraft {
    const name = ['note', clientId, leadId].filter(Boolean).join('_');
    const known = this.drafts.get(name);
    if (known) return known;
    const draft = begun ?? new NoteDraft();
    this.drafts.set(name, draft);
    // a photo may still be read when the session has ended
    draft.keepWith((content) => {
      if (this.drafts.get(name) === draft) void this.store(name, content);
    });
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
    if (content) draft.restore(content);
  }
}
