import { Component, DestroyRef, effect, inject, input, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { VoiceRecorderService } from '../capture/voice-recorder.service';
import { Sec2TimePipe } from './sec2time.pipe';

/** The strip's tile that starts and stops a voice recording. */
@Component({
  selector: 'record-button',
  imports: [IconComponent, Sec2TimePipe, TranslatePipe],
  host: { class: 'record-button' },
  template: `
    <button
      type="button"
      id="photosRecord"
      class="photo _add"
      [class._danger]="isRecording()"
      [disabled]="disabled() && !isRecording()"
      [attr.aria-pressed]="isRecording()"
      [attr.aria-label]="'e.recordAudio' | translate"
      (click)="record()"
    >
      @if (isRecording()) {
        <span>
          <app-icon name="stop" />
          <b class="num" dir="ltr">{{ seconds() | sec2time }}</b>
        </span>
      } @else {
        <app-icon name="mic" />
      }
    </button>
  `,
})
export class RecordButtonComponent {
  readonly disabled = input(false);
  readonly recorded = output<File>();

  private readonly recorder = inject(VoiceRecorderService);
  private readonly destroyRef = inject(DestroyRef);

  protected readonly isRecording = signal(false);
  protected readonly seconds = signal(0);
  /** Whether the recorder is starting or stopping. The user may be reading the question for the microphone. */
  private isSwitching = false;
  private ending?: Promise<void>;

  constructor() {
    effect((onCleanup) => {
      this.seconds.set(0);
      if (!this.isRecording()) return;
      // by the clock, because timers are slowed down in the background
      const start = Date.now();
      const timer = setInterval(() => this.seconds.set((Date.now() - start) / 1000), 250);
      onCleanup(() => clearInterval(timer));
    });
  }

  protected async record(): Promise<void> {
    if (this.isSwitching) return;
    if (this.isRecording()) return this.finish();
    this.isSwitching = true;
    this.isRecording.set(!!(await this.recorder.start(this.destroyRef)));
    this.isSwitching = false;
  }

  /** Ends the recording, and resolves when it has been reported. */
  async finish(): Promise<void> {
    if (this.isRecording()) this.ending = this.stop();
    await this.ending;
  }

  private async stop(): Promise<void> {
    this.isSwitching = true;
    this.isRecording.set(false);
    const file = await this.recorder.stop();
    if (file && !this.destroyRef.destroyed) this.recorded.emit(file);
    this.isSwitching = false;
  }
}
