import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../company/config.service';
import { LOCATION_CONSENT_KEY } from '../../signin/onboarding/store-keys';
import { UxService } from '../../company/ux.service';
import { GpsService } from '../gps.service';
import { cameraOver, DEFAULT_PIN_SIZE, isCamera, isPosition } from '../map-geometry';
import type { CameraConfig, MapMarker, MarkerMetaData } from '../map-marker';
import { MapService } from '../map.service';
import { NativeMap } from '../view/native-map';
import { NativeMapHostComponent } from '../view/native-map-host.component';
import { timesToRetry } from '../view/retry';
import type {
  CameraEvent,
  CameraStartEvent,
  GroundOverlay,
  MapPoint,
  MarkerEvent,
} from '../view/view.model';
import { followOwnLocation } from './own-location.effect';

/** Event of a dropped marker. One that isn't in the list, but was added to the view directly, has no `metaData`. */
export interface MarkerDrop<Meta = MarkerMetaData> extends MarkerEvent {
  metaData?: Meta;
}

/** Zoom that shows the office's surroundings. */
const DEFAULT_ZOOM = 8;
/** Number of markers above which a list is clustered, if the screen allows it. */
const CLUSTER_ABOVE = 500;
/** Milliseconds after which a note replaces the loader. A map that comes later is still shown. */
const LONGEST_WAIT = 12_000;

/** The map of every screen. It is a block element without a height of its own. */
@Component({
  selector: 'wmap',
  imports: [IconComponent, NativeMapHostComponent, TranslatePipe],
  templateUrl: './map.component.html',
  host: { class: 'map' },
})
export class MapComponent<Marker extends MapMarker = MapMarker> {
  private readonly config = inject(ConfigService);
  private readonly maps = inject(MapService);
  private readonly store = inject(DataStoreService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  readonly id = input<string>();
  /** Markers on the map. Pass a new list to change them. */
  readonly markers = input<readonly Marker[]>([]);
  /** The first camera, if it has a zoom. Later moves go through `setCamera` or `centraliseMap`. */
  readonly cameraConfig = input<Partial<CameraConfig> | null>();
  /** Where the map starts when `cameraConfig` has no zoom. */
  readonly initLocation = input<'office' | 'markers'>('office');
  /** Zoom steps that are subtracted from the first zoom, unless that is the office's. */
  readonly minusZoom = input(0);
  readonly mapType = input<'roadmap' | 'satellite'>('roadmap');
  readonly forceSatelliteOnNative = input(false);
  readonly enableClustering = input(false);
  /** Whether the camera moves to show all markers after each new list. */
  readonly centraliseAfterOnChanges = input(false);
  readonly includeOfficeMarkerForCentralise = input(true);
  /** Whether a dot shows the user's position while they are clocked in. */
  readonly ownLocation = input(true);

  readonly mapReady = output<void>();
  /** Emits when the map can't be shown. If it can later, `mapReady` follows. */
  readonly mapFailed = output<void>();
  /** Emits when a list that isn't empty has been drawn, or a newer one has replaced it. */
  readonly markersUpdated = output<void>();
  readonly markerClick = output<Marker>();
  /** Emits while a marker is being dragged. */
  readonly markerDrag = output<MarkerEvent>();
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- the name that its hosts know
  readonly on_drag = output<MarkerDrop<Marker['metaData']>>();
  readonly map_clicked = output<MapPoint>();
  /** Emits after a long press of a finger. */
  readonly mapLongClick = output<MapPoint>();
  /** Emits after a double click of a mouse. */
  readonly mapDoubleClick = output<MapPoint>();
  readonly changeCameraConfig = output<CameraConfig>();

  private readonly view = viewChild.required<unknown, ElementRef<HTMLElement>>('view', {
    read: ElementRef,
  });
  private readonly map = signal<NativeMap | undefined>(undefined);
  readonly mapIsReady = computed(() => !!this.map());
  protected readonly hasFailed = signal(false);

  private readonly camera = linkedSignal(() => this.cameraConfig() ?? {});
  /** Camera that was set before the map was created. */
  private awaitedCamera?: CameraConfig & { zoom: number };
  /** Cache of the pictures, by the method that draws them and its arguments. */
  private readonly iconCache = new Map<string, string | undefined>();
  private readonly ownDot = followOwnLocation(this.map, this.ownLocation);
  /** The last list that was passed to the view. */
  private shown?: readonly Marker[];
  private isCreating = false;
  private isDestroyed = false;

  constructor() {
    this.maps.setMapContainerRef(this.host);
    afterNextRender(() => void this.createMap());
    timesToRetry()
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.hasFailed() && this.createMap());
    inject(CoreService)
      .on('mapreset')
      .pipe(takeUntilDestroyed())
      .subscribe((camera) => void this.reset(camera));
    effect(() => {
      const [map, markers] = [this.map(), this.markers()];
      if (map) untracked(() => void this._updateMarkers(map, markers));
    });
    inject(DestroyRef).onDestroy(() => this.destroyMap());
  }

  /** The map view, once `mapReady` has been emitted. */
  get _map(): NativeMap | undefined {
    return this.map();
  }

  /** Moves to a camera. What it lacks comes from the markers: their middle, and the zoom that shows them all. */
  async centraliseMap(config: Partial<CameraConfig> = this.camera(), minusZoom = 0): Promise<void> {
    const over = this.cameraOverMarkers();
    if (config.zoom) {
      await this.setCamera({ ...config, coordinate: config.coordinate ?? over?.coordinate });
    } else if (over) await this.setCamera({ ...over, zoom: over.zoom - minusZoom });
  }

  /**
   * Moves to a camera, and resolves when it has arrived. Without a map it resolves at once, and the map will start
   * there.
   */
  async setCamera(config: Partial<CameraConfig>): Promise<void> {
    if (this.isDestroyed) return;
    if (!isCamera(config)) return console.warn('map cannot be centrilized', config);
    if (this._map) await this._map.setCamera(config);
    else this.awaitedCamera = config;
  }

  async takeSnapshot(
    ...how: Parameters<NativeMap['takeSnapshot']>
  ): ReturnType<NativeMap['takeSnapshot']> {
    return this.existingMap().takeSnapshot(...how);
  }

  destroyMap(): void {
    this.isDestroyed = true;
    this._map?.destroy();
    this.maps.removeMap(this.host);
    this.ux.mapIsActive.set(this.maps.mapIsActive());
  }

  private existingMap(): NativeMap {
    if (!this._map) throw new Error('There is no map');
    return this._map;
  }

  private async createMap(): Promise<void> {
    if (this.isCreating || this.isDestroyed) return;
    this.isCreating = true;
    const timer = setTimeout(() => this.fail(), LONGEST_WAIT);
    try {
      const { coordinate, zoom } = this.firstCamera();
      const map = await NativeMap.create({
        id: this.id() ?? 'map-main',
        element: this.view().nativeElement,
        config: {
          center: coordinate,
          zoom,
          mapTypeId: this.forceSatelliteOnNative() ? 'satellite' : this.mapType(),
          styles: await this.maps.getMapStyles(),
          defaultIcon: { iconUrl: this.maps.defaultPin, iconSize: DEFAULT_PIN_SIZE },
          label: this.translate.instant('x.map'),
        },
      });
      if (this.isDestroyed) map.destroy();
      else this.start(map);
    } catch (error) {
      console.warn('Error initMapComponent', error);
      this.fail();
    } finally {
      clearTimeout(timer);
      this.isCreating = false;
    }
  }

  private start(map: NativeMap): void {
    this.listenTo(map);
    this.map.set(map);
    this.hasFailed.set(false);
    this.maps.setMap(this.host, map);
    this.ux.mapIsActive.set(true);
    // The camera, the markers and the colour mode may have changed while the library was loading.
    void map.setCamera({ ...(this.awaitedCamera ?? this.firstCamera()), animate: false });
    void this.reset();
    // The first list goes to the view before the screen adds markers of its own, which that list would remove.
    void this._updateMarkers(map, this.markers());
    this.mapReady.emit();
  }

  private fail(): void {
    if (this.isDestroyed || this.hasFailed()) return;
    this.hasFailed.set(true);
    this.mapFailed.emit();
  }

  private async reset(camera?: CameraConfig): Promise<void> {
    if (camera) {
      this.camera.set(camera);
      void this.setCamera(camera);
    }
    const styles = await this.maps.getMapStyles();
    this._map?.setStyles(styles);
  }

  private firstCamera(): CameraConfig & { zoom: number } {
    const given = this.camera();
    const over = this.initLocation() === 'markers' ? this.cameraOverMarkers() : undefined;
    const wanted = given.zoom && isPosition(given.coordinate) ? given : over;
    if (wanted?.coordinate) {
      // A map that has no size yet has no zoom at which its markers fit.
      const zoom = Number.isFinite(wanted.zoom) ? wanted.zoom! - this.minusZoom() : DEFAULT_ZOOM;
      return { coordinate: wanted.coordinate, zoom };
    }
    const { lat, lon } = this.config.office();
    return { coordinate: { lat: Number(lat) || 0, lng: Number(lon) || 0 }, zoom: DEFAULT_ZOOM };
  }

  private cameraOverMarkers() {
    const pins = this.markers()
      .filter(({ id }) => id !== 'office' || this.includeOfficeMarkerForCentralise())
      .filter(({ coordinate }) => isPosition(coordinate));
    return cameraOver(pins, { width: this.host.clientWidth, height: this.host.clientHeight });
  }

  private async _updateMarkers(map: NativeMap, markers: readonly Marker[]): Promise<void> {
    if (markers === this.shown) return;
    this.shown = markers;
    try {
      for (const marker of markers) this.resolveIcon(marker);
      const isClustered = this.enableClustering() && markers.length > CLUSTER_ABOVE;
      const dot = this.ownDot();
      await Promise.all([
        isClustered ? map.enableClustering() : map.disableClustering(),
        map.addMarkers(dot ? [...markers, dot] : markers),
      ]);
      if (this.isDestroyed || !markers.length) return;
      this.markersUpdated.emit();
      if (this.centraliseAfterOnChanges()) await this.centraliseMap({}, 1);
    } catch (error) {
      console.error(error);
    }
  }

  /** Draws the picture of a marker. If that fails, the marker gets the default pin, and the others are still drawn. */
  private resolveIcon(marker: Marker): void {
    const { iconUrl: builder, iconUrlParams } = marker.metaData ?? {};
    if (!builder) return;
    const key = `${builder}_${JSON.stringify(iconUrlParams)}`;
    if (!this.iconCache.has(key)) {
      this.iconCache.set(key, undefined);
      try {
        this.iconCache.set(key, this.maps.pinPicture(builder, iconUrlParams));
      } catch (error) {
        console.error(error);
      }
    }
    marker.iconUrl = this.iconCache.get(key);
  }

  private listenTo(map: NativeMap): void {
    const markerOf = (event: MarkerEvent) => this.markers().find(({ mId }) => mId === event.mId);
    map.setOnMapClickListener((event) => this.map_clicked.emit(event));
    map.setOnMapLongClickListener((event) => this.mapLongClick.emit(event));
    map.setOnMapDoubleClickListener((event) => this.mapDoubleClick.emit(event));
    map.setOnCameraMoveStartedListener((event) => this.cameraStartListener.emit(event));
    map.setOnCameraIdleListener((event) => {
      this.changeCameraConfig.emit({ coordinate: event.bounds.center, zoom: event.zoom });
      this.cameraIdle.emit(event);
    });
    map.setOnMarkerClickListener((event) => {
      const standsThere = ({ coordinate }: Marker) =>
        coordinate?.lat === event.latitude && coordinate.lng === event.longitude;
      const marker = markerOf(event) ?? this.markers().find(standsThere);
      if (marker) this.markerClick.emit(marker);
    });
    map.setOnMarkerDragListener((event) => {
      const marker = markerOf(event);
      if (marker) marker.coordinate = { lat: event.latitude, lng: event.longitude };
      this.markerDrag.emit(event);
    });
    map.setOnMarkerDragEndListener((event) => {
      const marker = markerOf(event);
      this.on_drag.emit(marker ? { ...event, metaData: marker.metaData } : event);
    });
  }

  // Part of the component's interface, not used by the app's screens.

  private readonly gps = inject(GpsService);

  /** Has no effect, nor have `noMarkers` and `isUseOnMapInteraction`: screens may still set them. */
  readonly select = input(false);

  readonly noMarkers = input(false);
  readonly isUseOnMapInteraction = input(true);

  /** Moves to the device's position, if the user has agreed to that. */
  async setCurrentLocation(zoom = this.camera().zoom || DEFAULT_ZOOM): Promise<void> {
    try {
      if ((await this.store.getJsonAsync(LOCATION_CONSENT_KEY)) !== true) return;
      const { coords } = await this.gps.getCurrentPosition({ accurate: true });
      const camera = { coordinate: { lat: coords.latitude, lng: coords.longitude }, zoom };
      if (!isCamera(camera)) throw new Error('There is no position');
      this.camera.set(camera);
      await this.setCamera(camera);
    } catch (error) {
      console.warn('Error getting current location:', error);
    }
  }

  async addGroundOverlay(overlay: GroundOverlay): Promise<void> {
    return this.existingMap().addGroundOverlay(overlay);
  }

  readonly cameraStartListener = output<CameraStartEvent>();
  readonly cameraIdle = output<CameraEvent>();
}
