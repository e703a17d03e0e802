import { InjectionToken } from '@angular/core';
import { LARGEST_PHOTO_SIDE } from '../files';
import { openMedia, releaseMedia } from './user-media';

/** Side of the phone that a camera is on: "environment" is the back camera, "user" the front one. */
export type Facing = 'environment' | 'user';

/** A camera that is switched on. */
export interface LiveCamera {
  stream: MediaStream;
  facesUser: boolean;
  /** The largest zoom level; 1 for a camera that can't zoom. */
  maxZoom: number;
  /** Sets the zoom level; 1 is the view that the camera starts with. */
  zoom(level: number): void;
  stop(): void;
}

export interface CameraAbility {
  /**
   * Switches a camera on. Asks for the permission if necessary, and fails with `MediaDenied` without it. A device with
   * one camera uses that one. `onLost` is called when the system takes the camera away.
   */
  start(facing: Facing, onLost: () => void): Promise<LiveCamera>;
}

// a phone's web view reaches the camera as a browser does
const camera: CameraAbility = {
  async start(facing, onLost) {
    const size = { width: LARGEST_PHOTO_SIDE, height: (LARGEST_PHOTO_SIDE * 3) / 4 };
    const stream = await openMedia({ video: { facingMode: facing, ...size } });
    const [track] = stream.getVideoTracks();
    track.addEventListener('ended', onLost);
    // zoom is missing from the DOM's types
    const settings: MediaTrackSettings & { zoom?: number } = track.getSettings();
    const range = (track.getCapabilities?.() as { zoom?: { max: number } } | undefined)?.zoom;
    const unit = settings.zoom || 1;
    return {
      stream,
      facesUser: settings.facingMode === 'user',
      maxZoom: range ? range.max / unit : 1,
      zoom(level) {
        if (!range) return;
        const zoom = { zoom: Math.min(range.max, unit * level) } as MediaTrackConstraintSet;
        // a zoom that is refused leaves the view as it is
        track.applyConstraints({ advanced: [zoom] }).catch(() => undefined);
      },
      stop: () => releaseMedia(stream),
    };
  },
};

export const CAMERA = new InjectionToken<CameraAbility>('camera', { factory: () => camera });
