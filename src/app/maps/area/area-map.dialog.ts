/*
 * Lets the user outline an area on a map and hands its size and corners to the caller. The list of
 * corners is the one source for everything else: the size, its text, the draggable handles and the
 * drawn polygon all follow from it. Taps, drags and clearing therefore change just that list.
 * Nothing reaches the caller until the user submits.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  linkedSignal,
  type OnInit,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';
import { GpsService } from '../gps.service';
import { cameraOver, isPosition } from '../map-geometry';
import type { CameraConfig, LatLng, MapMarker } from '../map-marker';
import { MapComponent } from '../map/map.component';
import type { MapPoint, MarkerEvent } from '../view/view.model';
import { cornerHandle, outlineLook } from './outline-look';
import { areaOf, crossesItself, isImperial } from './outline';
import { inSignals, keepInput } from '../../formengine/kept-input.effect';

const ZOOM = 17;
/** Pixels that stay free on each side of an earlier outline's handles, so that they can be grabbed. */
const MARGIN = 12;

const positionOf = (lat: unknown, lng: unknown): LatLng => ({ lat: Number(lat), lng: Number(lng) });

/** Measures a piece of ground on the satellite picture. A tap sets a corner, and a corner can be dragged. */
@Component({
  selector: 'area-map-modal',
  imports: [IconComponent, MapComponent, TranslatePipe],
  templateUrl: './area-map.dialog.html',
  styleUrl: './area-map.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class AreaMapModalComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly gps = inject(GpsService);
  private readonly translate = inject(TranslateService);

  /** Corners of the outline that was measured before. */
  readonly points = input<readonly LatLng[] | null>();
  /** Latitude at which the map opens; -1 when the caller doesn't know. The same goes for `longitude`. */
  readonly latitude = input(-1);
  readonly longitude = input(-1);
  readonly setAreaSize = input<(size: number, points: LatLng[]) => void>();
  readonly close = input.required<() => void>();

  private readonly wmap = viewChild(MapComponent);
  /** Where the map looks first; undefined while the device is finding its position. */
  protected readonly camera = signal<CameraConfig | undefined>(undefined);
  protected readonly isMeasuring = signal(false);
  /**
   * Starts from the caller's corners and can then be edited here; a new value of `points` replaces
   * the edits. Coordinates are made numbers first, and those that are no position are dropped.
   */
  private readonly corners = linkedSignal(() =>
    (this.points() ?? []).map(({ lat, lng }) => positionOf(lat, lng)).filter(isPosition),
  );

  private readonly inFeet = computed(() => isImperial(this.config.unitOfMeasurement()));
  /**
   * Rounded to two decimals, so an area below 0.005 becomes 0 and counts as not measured.
   */
  private readonly measureSize = computed(() =>
    Number(areaOf(this.corners(), this.inFeet()).toFixed(2)),
  );
  protected readonly areaText = computed(() =>
    this.measureSize()
      ? `${this.measureSize().toFixed(2)} ${this.inFeet() ? 'sq.ft' : 'sq.m'}`
      : `0 ${this.config.unitOfMeasurement()}`,
  );

  private readonly handle = cornerHandle();
  /**
   * The marker's id is the corner's index, which `moveCorner` turns back into a number to find the
   * corner.
   */
  protected readonly handles = computed(() =>
    this.corners().map((coordinate, index): MapMarker => ({
      ...this.handle,
      mId: String(index),
      coordinate,
      draggable: true,
    })),
  );

  constructor() {
    keepInput({ ...inSignals({ corners: this.corners }) });
    const { mapInModalIsActive } = inject(UxService);
    // The flag lives in a shared service, so it has to be reset when the dialog is destroyed.
    mapInModalIsActive.set(true);
    inject(DestroyRef).onDestroy(() => mapInModalIsActive.set(false));

    // While corners are being set, a finger's movement must not shift the map.
    effect(() => this.wmap()?._map?.setPanning(!this.isMeasuring()));
    effect((onCleanup) => {
      const [map, paths] = [this.wmap()?._map, this.corners()];
      if (!map) return;
      const drawn = map.addPolygons([{ paths, ...outlineLook(crossesItself(paths)) }]);
      // The ids arrive later than the drawing call returns. Waiting for them removes the former
      // polygon even if the corners change again before it has been drawn; otherwise old outlines
      // would stay on the map.
      onCleanup(() => void drawn.then((ids) => map.removePolygons(ids)));
    });
  }

  async ngOnInit(): Promise<void> {
    // An earlier outline's first corner takes precedence, and the device's position isn't asked
    // for then.
    this.camera.set({ coordinate: this.corners()[0] ?? (await this.startingPoint()), zoom: ZOOM });
  }

  /**
   * Needs a map that has been made. The margin counts on both sides: an element 400 pixels wide
   * leaves 376 for the handles. Without a camera for them, the map stays where it opened.
   */
  protected showOutline(): void {
    const map = this.wmap()!._map!;
    map.showScale(this.inFeet() ? 'imperial' : 'metric');
    const { clientWidth, clientHeight } = map.element;
    const room = { width: clientWidth - 2 * MARGIN, height: clientHeight - 2 * MARGIN };
    const camera = cameraOver(this.handles(), room);
    if (camera) void this.wmap()!.setCamera(camera);
  }

  protected addCorner({ latitude, longitude }: MapPoint): void {
    if (!this.isMeasuring()) return;
    // A new array is needed for the signal to notify the handles, the size and the polygon.
    this.corners.update((corners) => [...corners, positionOf(latitude, longitude)]);
  }

  protected moveCorner({ mId, latitude, longitude }: MarkerEvent): void {
    this.corners.update((corners) =>
      corners.map((corner, index) => (index === +mId ? positionOf(latitude, longitude) : corner)),
    );
  }

  /**
   * The caller's stored area stays as it is until the empty outline is submitted.
   */
  protected clear(): void {
    this.corners.set([]);
    this.isMeasuring.set(false);
  }

  /** Passes the measured area on and closes the dialog. Without any corner it passes 0, which clears the area. */
  protected submit(): void {
    // Corners without a size are refused, and the dialog stays open with the reason: sides that
    // cross, or an outline that encloses nothing yet.
    if (this.corners().length && !this.measureSize()) {
      const text = crossesItself(this.corners()) ? 'x.sidesCross' : 'a.linesMustBeClosed';
      return this.alert.warning(this.translate.instant(text));
    }
    // The size is a bare number, in square feet or square metres according to the company's unit.
    this.setAreaSize()?.(this.measureSize(), this.corners());
    this.close()();
  }

  private async startingPoint(): Promise<LatLng> {
    const given = positionOf(this.latitude(), this.longitude());
    if (given.lat !== -1 && given.lng !== -1 && isPosition(given)) return given;
    try {
      const { latitude, longitude } = await this.gps.getCoordinates();
      return positionOf(latitude, longitude);
    } catch {
      // Without a position from the device, such as when the request fails, the map opens at the
      // company's office.
      const { lat, lon } = this.config.office();
      return positionOf(lat, lon);
    }
  }
}
