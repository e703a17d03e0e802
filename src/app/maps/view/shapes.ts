/*
 * Keeps polygons and one ground picture in memory and hands them to the map library as sources and
 * layers. Adding or removing polygons changes a collection of features by id, and a deferred draw
 * then sends the whole collection to the GeoJSON source. The overlay is loaded, painted on a
 * canvas and inserted directly below the polygons' fill. Because both are held here, `restore` can
 * put them back once the style has the polygon layers again.
 */
import type { Feature, Geometry } from 'geojson';
import type {
  CanvasSourceSpecification,
  GeoJSONSource,
  LayerSpecification,
  Map as LibraryMap,
  SourceSpecification,
} from 'maplibre-gl';
import { boxAround, isPosition } from '../map-geometry';
import { loadImage } from './marker-pictures';
import type { GroundOverlay, Polygon } from './view.model';

const POLYGONS = 'own-polygons';
const OVERLAY = 'own-overlay';
/** Zoom at which a pixel of an overlay is a pixel of the map. */
const OVERLAY_ZOOM = 20;
/** Longest side of a texture that every phone can draw, in pixels. */
const LONGEST_SIDE = 4096;

/**
 * A tolerance of 0 turns off the library's simplification, so corners stay where they are at low
 * zoom too.
 */
export const shapeSources: Record<string, SourceSpecification> = {
  [POLYGONS]: { type: 'geojson', data: { type: 'FeatureCollection', features: [] }, tolerance: 0 },
};

/**
 * Both layers read one source, so the filters divide it: each closed shape arrives as a LineString
 * for the outline and a Polygon for the fill.
 */
export const shapeLayers: LayerSpecification[] = [
  {
    id: POLYGONS,
    source: POLYGONS,
    type: 'fill',
    filter: ['==', ['geometry-type'], 'Polygon'],
    paint: { 'fill-color': ['get', 'fillColor'], 'fill-opacity': ['get', 'fillOpacity'] },
  },
  {
    id: `${POLYGONS}-outline`,
    source: POLYGONS,
    type: 'line',
    filter: ['==', ['geometry-type'], 'LineString'],
    layout: { 'line-join': 'round', 'line-cap': 'round' },
    paint: { 'line-color': ['get', 'strokeColor'], 'line-width': ['get', 'strokeWeight'] },
  },
];

/** The shapes between the map's background and the markers: polygons, and under them one overlay. */
export class Shapes {
  private readonly polygons = new Map<string, Feature[]>();
  private count = 0;
  private drawing?: Promise<void>;
  private wantedOverlay?: GroundOverlay;
  private overlay?: CanvasSourceSpecification;

  constructor(private readonly map: LibraryMap) {}

  async addPolygons(polygons: readonly Polygon[]): Promise<string[]> {
    const ids = polygons.map((polygon) => {
      // The count only rises, so the id of a removed polygon is not given out again.
      const id = String(++this.count);
      this.polygons.set(id, featuresOf(polygon));
      return id;
    });
    await this.draw();
    return ids;
  }

  removePolygons(ids: readonly string[]): Promise<void> {
    for (const id of ids) this.polygons.delete(id);
    return this.draw();
  }

  /** Replaces the overlay. Fails when the picture can't be loaded. */
  async setOverlay(overlay: GroundOverlay): Promise<void> {
    const center = { lat: overlay.latitude, lng: overlay.longitude };
    if (!isPosition(center)) throw new Error('The overlay has no position');
    this.wantedOverlay = overlay;
    const image = await loadImage(overlay.imagePath);
    // A later call, or `destroy`, has changed the wanted overlay during loading; a slow older
    // picture must not replace the newer one.
    if (this.wantedOverlay !== overlay) return;

    const canvas = document.createElement('canvas');
    // A picture of 8192 by 2048 gets the scale 0.5 and a canvas of 4096 by 1024; smaller ones are
    // never enlarged.
    const scale = Math.min(1, LONGEST_SIDE / Math.max(image.width, image.height));
    canvas.width = Math.round(image.width * scale);
    canvas.height = Math.round(image.height * scale);
    canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);

    const { north, south, west, east } = boxAround(center, overlay, OVERLAY_ZOOM);
    this.overlay = {
      type: 'canvas',
      canvas,
      animate: false,
      coordinates: [
        [west, north],
        [east, north],
        [east, south],
        [west, south],
      ],
    };
    this.drawOverlay();
  }

  /** Draws all shapes again after the map's style was rebuilt. */
  restore(): void {
    this.drawOverlay();
    void this.draw();
  }

  destroy(): void {
    this.wantedOverlay = undefined;
  }

  private drawOverlay(): void {
    const { map, overlay } = this;
    // The overlay is inserted before the polygon layer, so that layer must exist. Until then the
    // overlay stays stored for `restore`.
    if (!overlay || !map.getLayer(POLYGONS)) return;
    // The layer goes first, because the library doesn't remove a source that a layer still uses.
    if (map.getLayer(OVERLAY)) map.removeLayer(OVERLAY).removeSource(OVERLAY);
    map.addSource(OVERLAY, overlay);
    map.addLayer(
      { id: OVERLAY, source: OVERLAY, type: 'raster', paint: { 'raster-fade-duration': 0 } },
      POLYGONS,
    );
  }

  /**
   * Draws the polygons. Simultaneous changes are drawn together, so that a polygon and its successor are never shown at
   * the same time.
   */
  private draw(): Promise<void> {
    return (this.drawing ??= new Promise((resolve) => setTimeout(resolve)).then(() => {
      // Cleared before the features are read, so that a change made after this draw schedules a
      // new one.
      this.drawing = undefined;
      const features = [...this.polygons.values()].flat();
      const source = this.map.getSource<GeoJSONSource>(POLYGONS);
      void source?.setData({ type: 'FeatureCollection', features });
    }));
  }
}

function featuresOf(polygon: Polygon): Feature[] {
  const { strokeColor = 'black', strokeWeight = 2, fillColor = 'black' } = polygon;
  const properties = {
    strokeColor,
    strokeWeight,
    fillColor,
    fillOpacity: polygon.fillOpacity ?? 0.3,
  };
  const corners = polygon.paths.filter(isPosition).map(({ lat, lng }) => [lng, lat]);
  // A shape with fewer than two valid positions draws nothing, though its id is still returned and
  // can be removed.
  if (corners.length < 2) return [];
  // The first corner is repeated to close the ring: A, B, C becomes A, B, C, A. Two corners give
  // the line A, B, A and no fill.
  const ring = [...corners, corners[0]];
  const geometries: Geometry[] = [{ type: 'LineString', coordinates: ring }];
  if (corners.length > 2) geometries.push({ type: 'Polygon', coordinates: [ring] });
  return geometries.map((geometry) => ({ type: 'Feature', properties, geometry }));
}
