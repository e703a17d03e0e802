import { inject, Service, signal } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreService } from '../../core/core.service';
import type { MediaFile } from '../../core/media-file';

export interface WrittenNote {
  /** HTML. */
  text: string;
  file?: MediaFile;
}

/** The note that the user is writing about one client or project. */
export class NoteDraft {
  readonly text = signal('');
  readonly file = signal<MediaFile | undefined>(undefined);
  /** It can't be changed meanwhile. */
  readonly isSending = signal(false);
  /** What the server has taken. */
  readonly sent$ = new Subject<WrittenNote>();
  /** What was sent last, and its mark: if the answer was lost, the server knows the same note by it. */
  attempt?: { sent: unknown[]; mark: string };

  /** The server has it. What a phone's keyboard has added since stays. */
  taken(note: WrittenNote): void {
    const { text, file } = note;
    this.text.update((now) => (now.startsWith(text) ? now.slice(text.length) : now));
    this.file.update((now) => (now === file ? undefined : now));
    this.attempt = undefined;
    this.sent$.next(note);
  }
}

/** Unsent notes. They stay wherever the user goes, until the sign-out: one that is on its way may still fail. */
@Service()
export class NoteDraftsService {
  private readonly drafts = new Map<string, NoteDraft>();

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.drafts.clear());
  }

  /** `begun`: written before the client or project, which was made offline, got this id. */
  about(clientId: number, leadId?: number, begun = new NoteDraft()): NoteDraft {
    const key = `${clientId} ${leadId ?? ''}`;
    const draft = this.drafts.get(key) ?? begun;
    this.drafts.set(key, draft);
    return draft;
  }
}
