import { inject, Service, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject, Subscription } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { prefetch } from '../../core/idle';
import { CAMERA, Facing, LiveCamera } from '../../core/platform/camera';
import { MediaDenied } from '../../core/platform/user-media';
import { DomService } from '../../core/ui/dom.service';
import type { CameraControls, CameraPanelComponent } from './camera-panel.component';
import { screenLeft } from './screen-left';

const loadPanel = async () => (await import('./camera-panel.component')).CameraPanelComponent;

/** The state of the camera panel while it is open. */
interface Preview {
  panel?: CameraPanelComponent;
  callback: (photo: File) => void;
  cleanup: Subscription;
  /** Whether the camera is starting or taking the photo. */
  isBusy: boolean;
}

/** Opens the camera over the whole screen and takes one photo. Its calls never fail: the user is told. */
@Service()
export class CameraPreviewService implements CameraControls {
  private readonly device = inject(CAMERA);
  private readonly dom = inject(DomService);
  private readonly router = inject(Router);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  private preview?: Preview;
  private facing: Facing = 'environment';
  private readonly running = signal(false);

  /** The open camera; undefined while it is starting. */
  readonly camera = signal<LiveCamera | undefined>(undefined);
  /** Zoom level from 1 to 10, which is kept for the next photo. */
  readonly zoomLevel$ = new BehaviorSubject(1);

  constructor() {
    this.zoomLevel$.subscribe((level) => this.camera()?.zoom(level));
    void prefetch(loadPanel); // it must open without network too
  }

  /**
   * Opens the camera. `callback` gets a PNG file, once, unless the user closes the camera without a photo. Only photos
   * are taken, also where the caller allows video.
   */
  async getPhoto(callback: (photo: File) => void, _video = false): Promise<void> {
    if (this.preview) {
      this.preview.callback = callback;
      return;
    }
    const cleanup = screenLeft(this.router).subscribe(() => this.closeCamera());
    const preview: Preview = (this.preview = { callback, cleanup, isBusy: true });
    const panel = await loadPanel().catch(console.error);
    if (this.preview !== preview) return;
    if (!panel) return this.fail('a.somethingWrong');

    const componentRef = this.dom.getComponentRef(panel, { controls: this });
    const element: HTMLElement = document.body.appendChild(componentRef.location.nativeElement);
    cleanup.add(() => {
      componentRef.destroy();
      element.remove();
    });
    preview.panel = componentRef.instance;
    this.running.set(true);
    await this.runCamera(preview, 'environment');
  }

  async takePhoto(): Promise<void> {
    const { preview } = this;
    if (!preview?.panel || preview.isBusy) return;
    preview.isBusy = true;
    const picture = await preview.panel.capture().catch(console.error);
    if (this.preview !== preview) return;
    if (!picture) return this.fail('a.cameraUnavailable');
    this.closeCamera();
    preview.callback(new File([picture], `tmp_${Date.now()}.png`, { type: picture.type }));
  }

  async flip(): Promise<void> {
    if (!this.preview || this.preview.isBusy) return;
    await this.runCamera(this.preview, this.facing === 'user' ? 'environment' : 'user');
  }

  closeCamera(): void {
    this.stopCamera();
    this.preview?.cleanup.unsubscribe();
    this.preview = undefined;
    this.running.set(false);
  }

  private async runCamera(preview: Preview, facing: Facing): Promise<void> {
    this.stopCamera(); // most phones run one camera at a time
    preview.isBusy = true;
    try {
      const camera = await this.device.start(facing, () => this.fail('a.cameraUnavailable'));
      if (this.preview !== preview) return camera.stop();
      if (this.zoomLevel$.value > 1) camera.zoom(this.zoomLevel$.value);
      this.facing = facing;
      this.camera.set(camera);
      preview.isBusy = false;
    } catch (error) {
      if (this.preview !== preview) return;
      if (error instanceof MediaDenied) return this.fail('a.cameraDenied');
      console.error('Error while starting the camera', error);
      this.fail('a.cameraUnavailable');
    }
  }

  private stopCamera(): void {
    this.camera()?.stop();
    this.camera.set(undefined);
  }

  private fail(text: string): void {
    this.closeCamera();
    this.alert.error(this.translate.instant(text));
  }

  // Part of the service's interface, not used by the app's screens.

  readonly cameraRunning = this.running.asReadonly();
}
