import { DestroyRef, inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { Subscription } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { addLeaveCheck } from '../../core/leaving';
import { extensionOf } from '../../core/mime-types';
import { MICROPHONE, Recording } from '../../core/platform/microphone';
import { MediaDenied } from '../../core/platform/user-media';
import { holdRestartWhile } from '../../core/unsaved';
import { screenLeft } from './screen-left';

/**
 * Records one voice note at a time, of any length: only the company's `max_file_size` limits it. Its calls never fail: the
 * user is told.
 */
@Service()
export class VoiceRecorderService {
  private readonly microphone = inject(MICROPHONE);
  private readonly router = inject(Router);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  /** The present recording. It has no `recording` while the user is being asked for the microphone. */
  private session?: { leaving: Subscription; recording?: Recording };

  constructor() {
    holdRestartWhile(() => !!this.session);
  }

  /**
   * Starts a recording, and returns true when it runs. It is dropped and the microphone released when `owner` is
   * destroyed, or without one when the user leaves the screen.
   */
  async start(owner?: DestroyRef): Promise<true | null> {
    if (this.session) return this.fail('a.errorRecordAudio');
    const drop = () => void this.endSession()?.stop().catch(console.error);
    const leaving = owner
      ? new Subscription(owner.onDestroy(drop))
      : screenLeft(this.router).subscribe(drop);
    const session = (this.session = { leaving });
    try {
      const recording = await this.microphone.record();
      if (this.session === session) {
        this.session.recording = recording;
        session.leaving.add(
          addLeaveCheck(() => this.alert.confirm(this.translate.instant('x.leaveWithoutSaving'))),
        );
        return true;
      }
      await recording.stop();
      return null;
    } catch (error) {
      if (this.session !== session) return null;
      this.endSession();
      if (error instanceof MediaDenied) return this.fail('a.microphoneDenied');
      console.error('Error while starting a recording', error);
      return this.fail('a.errorRecordAudio');
    }
  }

  /**
   * Ends the recording and returns its file; undefined when nothing was recorded. A start that still waits for the
   * microphone is cancelled.
   */
  async stop(): Promise<File | undefined> {
    const recording = this.endSession();
    if (!recording) return undefined;
    const bytes = await recording.stop().catch(console.error);
    if (bytes?.size) return new File([bytes], recordingName(bytes.type), { type: bytes.type });
    this.fail('a.errorRecordAudio');
    return undefined;
  }

  private endSession(): Recording | undefined {
    const { session } = this;
    this.session = undefined;
    session?.leaving.unsubscribe();
    return session?.recording;
  }

  private fail(text: string): null {
    this.alert.error(this.translate.instant(text));
    return null;
  }
}

/** File extensions of recordings by type, where the first one in `MimeTypes` isn't known as audio by `fileType`. */
const USUAL_EXTENSIONS: Partial<Record<string, string>> = {
  'audio/mp4': '.m4a',
  'audio/ogg': '.ogg',
};

function recordingName(type: string): string {
  const [kind] = type.split(';');
  const extension = USUAL_EXTENSIONS[kind] ?? (kind && extensionOf(kind));
  return `recording_${Date.now()}${extension ?? ''}`;
}
