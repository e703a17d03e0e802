import { inject, Service, signal } from '@angular/core';
import type { CameraConfig } from '../../maps/map-marker';
import { ConfigService } from '../../company/config.service';
import { EstimateState } from '../estimate-state.service';
import { schemePosition } from './scheme-state';

/** The zoom of the scheme's map, close enough to draw on single trees. */
const MAX_ZOOM = 17;

/** The camera of the property scheme's map. */
@Service()
export class SchemeMapService {
  private readonly config = inject(ConfigService);
  private readonly state = inject(EstimateState);

  readonly cameraConfig = signal<CameraConfig | undefined>(undefined);

  /** Points the map at the job of the estimate that is open. */
  setCameraConfig(): void {
    const coordinate = schemePosition(this.state.estimate()?.lead, this.config.office());
    this.cameraConfig.set({ coordinate, zoom: MAX_ZOOM });
  }
}
