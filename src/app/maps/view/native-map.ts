import type { Map as LibraryMap, StyleSpecification } from 'maplibre-gl';
import { MAX_DENSITY, MAX_ZOOM } from '../map-geometry';
import type { CameraConfig, LatLng, MapMarker } from '../map-marker';
import type { StyleRule } from '../night-style';
import { Gestures } from './gestures';
import { emptyStyle, Ground } from './ground';
import { InfoWindow } from './info-window';
import { loadMapLibrary, type MapLibrary } from './library';
import { Markers, type Placed } from './markers';
import { shapeLayers, Shapes, shapeSources } from './shapes';
import type {
  CreateMapArgs,
  GroundOverlay,
  MapBounds,
  MapConfig,
  MapEvents,
  MapType,
  Polygon,
} from './view.model';

/** Difference between the app's zoom and the library's, whose tiles are twice as wide. */
const ZOOM_SHIFT = 1;
const SNAPSHOT_PATIENCE = 5000;

/** The view's own layers. The map's background goes between the first and the second, and the markers on top. */
const ownStyle: StyleSpecification = {
  ...emptyStyle,
  sources: shapeSources,
  layers: [...emptyStyle.layers, ...shapeLayers],
};

type Listener<Kind extends keyof MapEvents> = (event: MapEvents[Kind]) => void;

/**
 * One map on the screen, on phones and in browsers alike. This folder is the only code that uses the map library. Once
 * the map is destroyed, its operations change nothing, and those that were running end.
 */
export class NativeMap {
  private readonly ground: Ground;
  private readonly markers: Markers;
  private readonly shapes: Shapes;
  private readonly gestures: Gestures;
  private readonly info: InfoWindow;
  private listeners: { [Kind in keyof MapEvents]?: Listener<Kind> } = {};
  private isSatellite: boolean;
  private styles?: readonly StyleRule[];
  private isDestroyed = false;
  /** Running operations, each with the function that ends it early. */
  private readonly running = new Map<Promise<unknown>, () => void>();

  /**
   * Creates a map. Fails when the library can't be loaded or the device can't draw with it. It doesn't wait for the
   * background.
   */
  static async create({ id, element, config }: CreateMapArgs): Promise<NativeMap> {
    if (!element) throw new Error('container element is required');
    const library = await loadMapLibrary();
    element.dataset['internalId'] = id;
    // An attempt that failed has left its canvas behind.
    element.replaceChildren();
    const map = new library.Map({
      container: element,
      center: config.center,
      zoom: config.zoom - ZOOM_SHIFT,
      minZoom: -ZOOM_SHIFT,
      maxZoom: MAX_ZOOM - ZOOM_SHIFT,
      style: ownStyle,
      // Without a value the library follows the screen's density, also when that changes.
      pixelRatio: devicePixelRatio > MAX_DENSITY ? MAX_DENSITY : undefined,
      // North stays up, and the world is drawn once.
      dragRotate: false,
      touchPitch: false,
      maxPitch: 0,
      boxZoom: false,
      renderWorldCopies: false,
      attributionControl: { compact: false },
      locale: config.label ? { 'Map.Title': config.label } : {},
    });
    // Without a listener the library logs every tile that doesn't come as an error.
    map.on('error', ({ error }) => console.warn(error));
    await map.once('style.load');
    return new NativeMap(id, element, library, map, config);
  }

  private constructor(
    readonly id: string,
    readonly element: HTMLElement,
    private readonly library: MapLibrary,
    private readonly map: LibraryMap,
    config: MapConfig,
  ) {
    this.ground = new Ground(map);
    this.shapes = new Shapes(map);
    this.info = new InfoWindow(library, map);
    this.markers = new Markers(map, config.defaultIcon, () => {
      const { owner } = this.info;
      if (owner) this.info.show(this.markers.has(owner) ? owner : undefined);
    });
    this.gestures = new Gestures(map, this.markers, {
      onMap: (kind, position) => {
        this.info.show();
        this.listeners[kind]?.(this.pointOf(position));
      },
      onMarker: (kind, placed) => {
        this.info.show(kind === 'onMarkerClick' ? placed : undefined);
        this.listeners[kind]?.(this.eventOf(placed));
      },
    });
    this.isSatellite = config.mapTypeId === 'satellite';
    this.setStyles(config.styles);
    this.followCamera();
    // A phone may take the graphics context from an app in the background, and the library can't restore all layers.
    map.on('webglcontextrestored', async () => {
      await map.setStyle(ownStyle, { diff: false }).once('style.load');
      for (const part of [this.ground, this.shapes, this.markers]) part.restore();
    });
  }

  // ── markers ──

  /** Adds one marker and leaves the others in place. Returns the id that `removeMarker` takes. */
  async addMarker(marker: MapMarker): Promise<string> {
    const [id = ''] = await this.run(() => this.markers.add([marker]), []);
    return id;
  }

  /** Replaces the map's markers by a list, compared by `mId`: all others are removed, those from `addMarker` too. */
  addMarkers(markers: readonly MapMarker[]): Promise<string[]> {
    return this.run(() => this.markers.set(markers), []);
  }

  removeMarker(markerId: string): Promise<void> {
    return this.removeMarkers([markerId]);
  }

  removeMarkers(markerIds: readonly string[]): Promise<void> {
    return this.run(async () => this.markers.remove(markerIds), undefined);
  }

  /**
   * Turns clustering on: below zoom 12, markers that stand close together become one counted disc, which zooms in when
   * tapped.
   */
  enableClustering(): Promise<void> {
    return this.run(async () => this.markers.cluster(true), undefined);
  }

  disableClustering(): Promise<void> {
    return this.run(async () => this.markers.cluster(false), undefined);
  }

  // ── shapes ──

  addPolygons(polygons: readonly Polygon[]): Promise<string[]> {
    return this.run(() => this.shapes.addPolygons(polygons), []);
  }

  removePolygons(polygonIds: readonly string[]): Promise<void> {
    return this.run(() => this.shapes.removePolygons(polygonIds), undefined);
  }

  /**
   * Puts a picture on the ground. A map has one overlay: a new one replaces the last. Fails when the picture can't be
   * loaded.
   */
  addGroundOverlay(overlay: GroundOverlay): Promise<void> {
    return this.run(() => this.shapes.setOverlay(overlay), undefined);
  }

  // ── camera ──

  /** Moves to a camera, and resolves when it has arrived or was stopped on its way. */
  setCamera({ coordinate, zoom, animate, animationDuration = 0.5 }: CameraConfig): Promise<void> {
    return this.run(async () => {
      const { map } = this;
      const to = { center: coordinate, zoom: (zoom ?? this.zoom) - ZOOM_SHIFT };
      if (animate) map.easeTo({ ...to, duration: animationDuration * 1000 });
      else map.jumpTo(to);
      if (map.isMoving()) await map.once('moveend');
    }, undefined);
  }

  async getMapBounds(): Promise<MapBounds> {
    return this.bounds;
  }

  /** Allows or forbids panning. Without it, a finger doesn't move the map; taps, pinching and the keys still work. */
  setPanning(canPan: boolean): void {
    if (!this.isDestroyed) this.gestures.setPanning(canPan);
  }

  // ── look ──

  /** Switches between the light and the dark map; camera, markers, shapes and overlay stay. */
  setStyles(styles: readonly StyleRule[] | undefined): void {
    this.styles = styles;
    if (!this.isDestroyed) this.ground.show(this.isSatellite, styles);
  }

  showScale(unit: 'metric' | 'imperial'): void {
    if (!this.isDestroyed) this.map.addControl(new this.library.ScaleControl({ unit }));
  }

  /**
   * Takes a picture of the map as a data URL. The quality of a JPEG goes from 0 to 100. `patience` is how many
   * milliseconds it waits for what is still loading.
   */
  async takeSnapshot(
    format: 'png' | 'jpeg' = 'png',
    quality = 90,
    patience = SNAPSHOT_PATIENCE,
  ): Promise<{ snapshot: string }> {
    const isOver = new Promise((resolve) => setTimeout(resolve, patience));
    const asked = [this.ground.settled(), ...this.running.keys()];
    const drawn = () => Promise.allSettled(asked).then(() => this.whenDrawn());
    await this.run(() => Promise.race([drawn(), isOver]), undefined);
    // A destroyed map has no layers either.
    if (!this.map.getLayersOrder().length) throw new Error('The map shows nothing');
    // The canvas can be read only in the task that has drawn it.
    this.map.redraw();
    return { snapshot: this.map.getCanvas().toDataURL(`image/${format}`, quality / 100) };
  }

  /** Resolves when the camera rests and everything passed to the map is on the screen. */
  whenDrawn(): Promise<void> {
    return this.run(async () => {
      this.map.triggerRepaint();
      await this.map.once('idle');
    }, undefined);
  }

  // ── listeners: one of each kind, and none after a call without a callback ──

  readonly setOnCameraIdleListener = this.setterOf('onCameraIdle');
  readonly setOnCameraMoveStartedListener = this.setterOf('onCameraMoveStarted');
  readonly setOnMapClickListener = this.setterOf('onMapClick');
  /** Sets the listener for a long press of a finger. */
  readonly setOnMapLongClickListener = this.setterOf('onMapLongClick');
  /** Sets the listener for a double click of a mouse. */
  readonly setOnMapDoubleClickListener = this.setterOf('onMapDoubleClick');
  readonly setOnMarkerClickListener = this.setterOf('onMarkerClick');
  readonly setOnMarkerDragListener = this.setterOf('onMarkerDrag');
  readonly setOnMarkerDragEndListener = this.setterOf('onMarkerDragEnd');

  removeAllMapListeners(): void {
    this.listeners = {};
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.removeAllMapListeners();
    for (const part of [this.gestures, this.ground, this.markers, this.shapes]) part.destroy();
    this.map.remove();
    for (const end of this.running.values()) end();
  }

  private setterOf<Kind extends keyof MapEvents>(kind: Kind) {
    return (callback?: Listener<Kind>): void => {
      this.listeners = { ...this.listeners, [kind]: callback };
    };
  }

  /**
   * Runs an operation until it ends or the map is destroyed. The library never answers for a destroyed map, so the
   * caller then gets `instead`.
   */
  private run<T>(operation: () => Promise<T>, instead: T): Promise<T> {
    if (this.isDestroyed) return Promise.resolve(instead);
    return new Promise((resolve, reject) => {
      const work = operation();
      this.running.set(work, () => resolve(instead));
      work.then(resolve, reject).finally(() => this.running.delete(work));
    });
  }

  /**
   * Reports the camera's moves to the listeners. The library also reports a change of the map's size as a move; that is
   * left out.
   */
  private followCamera(): void {
    const { map } = this;
    const place = () => `${map.getCenter()} ${map.getZoom()}`;
    let restingAt: string | undefined = place();
    map.on('move', ({ originalEvent }) => {
      if (!restingAt || restingAt === place()) return;
      restingAt = undefined;
      this.listeners.onCameraMoveStarted?.({ mapId: this.id, isGesture: !!originalEvent });
    });
    map.on('moveend', () => {
      if (restingAt) return;
      restingAt = place();
      const { bounds, zoom } = this;
      this.listeners.onCameraIdle?.({ ...this.pointOf(bounds.center), zoom, bounds });
    });
  }

  private get zoom(): number {
    return this.map.getZoom() + ZOOM_SHIFT;
  }

  private get bounds(): MapBounds {
    const bounds = this.map.getBounds();
    const plain = ({ lat, lng }: LatLng) => ({ lat, lng });
    return {
      southwest: plain(bounds.getSouthWest()),
      center: plain(this.map.getCenter()),
      northeast: plain(bounds.getNorthEast()),
    };
  }

  private pointOf({ lat, lng }: LatLng) {
    return { mapId: this.id, latitude: lat, longitude: lng };
  }

  private eventOf({ markerId, position, marker: { mId, title, snippet } }: Placed) {
    return { ...this.pointOf(position), mId, markerId, title, snippet };
  }

  // Part of the class's interface, not used by the app's screens.

  async getZoomLevel(): Promise<{ zoomLevel: number }> {
    return { zoomLevel: this.zoom };
  }

  enableTouch(): void {
    if (!this.isDestroyed) this.gestures.setEnabled(true);
  }

  disableTouch(): void {
    if (!this.isDestroyed) this.gestures.setEnabled(false);
  }

  setMapType(mapType: MapType): void {
    this.isSatellite = mapType === 'Satellite';
    this.setStyles(this.styles);
  }

  readonly setOnMarkerDragStartListener = this.setterOf('onMarkerDragStart');
}
