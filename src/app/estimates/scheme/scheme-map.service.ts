import { inject, Service, signal } from '@angular/core';
import type { CameraConfig } from '../../maps/map-marker';
import { ConfigService } from '../../signin/config.service';
import { EstimateState } from '../estimate-state.service';
import { schemePosition } from './scheme-state';

/** Close enough to draw on single trees. */
const ZOOM = 17;

/** Where the map stands of which the property scheme is made. */
@Service()
export class SchemeMapService {
  private readonly config = inject(ConfigService);
  private readonly state = inject(EstimateState);

  readonly cameraConfig = signal<CameraConfig>(this.cameraAboveJob());

  /** Back to the job of the estimate that is open now. */
  setCameraConfig(): void {
    this.cameraConfig.set(this.cameraAboveJob());
  }

  private cameraAboveJob(): CameraConfig {
    const lead = this.state.estimate()?.lead;
    return { coordinate: schemePosition(lead, this.config.office()), zoom: ZOOM };
  }
}
