import { AsyncPipe } from '@angular/common';
import {
  Component,
  ElementRef,
  input,
  linkedSignal,
  Signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { BehaviorSubject } from 'rxjs';
import type { LiveCamera } from '../../core/platform/camera';
import { IconComponent } from '../../core/ui/icon.component';
import { OverlayDirective } from '../../core/ui/overlay.directive';
import { LARGEST_PHOTO_SIDE } from '../../core/files';
import { fitWithin } from '../../offline/files/pictures';
import { CameraZoomDirective } from './camera-zoom.directive';

export interface CameraControls {
  camera: Signal<LiveCamera | undefined>;
  zoomLevel$: BehaviorSubject<number>;
  takePhoto(): void;
  flip(): void;
  closeCamera(): void;
}

/** The camera's live view and its three buttons. `CameraPreviewService` puts it on the page. */
@Component({
  selector: 'app-camera-panel',
  imports: [AsyncPipe, CameraZoomDirective, IconComponent, OverlayDirective, TranslatePipe],
  templateUrl: './camera-panel.component.html',
  styleUrl: './camera-panel.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class CameraPanelComponent {
  readonly controls = input.required<CameraControls>();

  private readonly video = viewChild.required<ElementRef<HTMLVideoElement>>('video');
  /** Whether the present camera has delivered its first frame. */
  protected readonly isLive = linkedSignal({
    source: () => this.controls().camera(),
    computation: () => false,
  });

  protected shownLevel(level: number): number {
    return Math.min(level, this.controls().camera()?.maxZoom ?? 1);
  }

  /** Returns the frame on the screen as a PNG, not mirrored. */
  async capture(): Promise<Blob | null> {
    const video = this.video().nativeElement;
    if (!video.videoWidth) return null;
    const size = fitWithin(
      { width: video.videoWidth, height: video.videoHeight },
      LARGEST_PHOTO_SIDE,
    );
    const canvas = Object.assign(document.createElement('canvas'), size);
    canvas.getContext('2d')!.drawImage(video, 0, 0, size.width, size.height);
    video.pause(); // the user sees what was taken while it is encoded
    const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
    canvas.width = 0; // a phone has little memory for canvases, and takes it back late
    return picture;
  }
}
