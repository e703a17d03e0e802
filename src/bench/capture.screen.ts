/*
 * Tries out taking a photo and recording sound, without the rest of the app. Each file that comes
 * back is reported by name and type, then shown or played from an object URL kept in a signal. One
 * button both starts and stops the recorder, and `isRecording` decides which of the two a click
 * does.
 */
import { Component, inject, signal } from '@angular/core';
import { CameraPreviewService } from '../app/media/capture/camera-preview.service';
import { VoiceRecorderService } from '../app/media/capture/voice-recorder.service';
import { ReportsComponent } from './reports.component';

/** The camera and the recorder on their own: `photos` has a camera button only in the phone's app. */
@Component({
  selector: 'bench-capture',
  imports: [ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad form">
      <button type="button" class="btn" (click)="openCamera(reports)">Open the camera</button>
      <button type="button" class="btn _secondary" (click)="record(reports)">
        {{ isRecording() ? 'Stop' : 'Record' }}
      </button>
      @if (photo(); as url) {
        <img id="photo" alt="As it was taken" width="240" [src]="url" />
      }
      @if (sound(); as url) {
        <audio controls [src]="url"></audio>
      }
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class CaptureScreen {
  private readonly camera = inject(CameraPreviewService);
  private readonly recorder = inject(VoiceRecorderService);

  /**
   * While this is empty the template leaves out the image; the sound works the same way.
   */
  protected readonly photo = signal('');
  protected readonly sound = signal('');
  protected readonly isRecording = signal(false);

  protected openCamera(reports: ReportsComponent): void {
    // The photo arrives through the callback, so nothing is reported or shown until it is called.
    void this.camera.getPhoto((file) => {
      reports.add(file.name, file.type);
      this.photo.set(URL.createObjectURL(file));
    });
  }

  protected async record(reports: ReportsComponent): Promise<void> {
    // Only a start that gives something truthy counts as recording; otherwise the button still
    // reads 'Record' and the next click tries again.
    if (!this.isRecording()) return this.isRecording.set(!!(await this.recorder.start()));
    // Reset before the wait, so the button changes at once and not only when the file is ready.
    this.isRecording.set(false);
    const file = await this.recorder.stop();
    // Without a file nothing is reported, and an earlier recording stays in the player.
    if (!file) return;
    reports.add(file.name, file.type);
    this.sound.set(URL.createObjectURL(file));
  }
}
