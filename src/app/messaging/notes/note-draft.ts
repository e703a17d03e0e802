import { Injectable, signal } from '@angular/core';
import type { MediaFile } from '../../core/media-file';

export interface WrittenNote {
  /** HTML. */
  text: string;
  file?: MediaFile;
}

/** The note that the user is writing. The screen around the feed provides it, so that it outlasts a look at another tab. */
@Injectable()
export class NoteDraft {
  readonly text = signal('');
  readonly file = signal<MediaFile | undefined>(undefined);
  /** What was sent last, and its mark: if the answer was lost, the server knows the same note by it. */
  attempt?: { sent: unknown[]; mark: string };

  /** The client, and the project, for whom it is written. */
  private about = '';

  /** Nothing that was written about another client or project stays. */
  begin(about: string): void {
    if (about !== this.about) this.clear();
    this.about = about;
  }

  /** The same client or project has got another id. */
  follow(about: string): void {
    this.about = about;
  }

  /** The server has it. What a phone's keyboard has added since stays. */
  forget({ text, file }: WrittenNote): void {
    this.text.update((now) => (now.startsWith(text) ? now.slice(text.length) : now));
    this.file.update((now) => (now === file ? undefined : now));
    this.attempt = undefined;
  }

  private clear(): void {
    this.text.set('');
    this.file.set(undefined);
    this.attempt = undefined;
  }
}
