import type { Map as LibraryMap } from 'maplibre-gl';
import { flatten, isPosition, type Spot, unflatten } from '../map-geometry';
import type { LatLng, MapMarker } from '../map-marker';
import { clustersOf } from './clusters';
import { isPaintedAt, type Picture, Pictures } from './marker-pictures';
import { type Sprite, SpriteLayer } from './sprite-layer';
import type { MarkerIcon } from './view.model';

interface Look {
  picture: Picture;
  anchor: Spot;
}

/** A marker on the map. It stays the same object as long as its `mId` is on the map. */
export interface Placed {
  readonly markerId: string;
  marker: MapMarker;
  position: LatLng;
  /** The marker's picture and anchor; undefined until the first picture has loaded. */
  look?: Look;
}

/** What is drawn for a marker or, without `placed`, for a cluster, with its place on the flat map. */
interface Figure extends Spot, Look, Sprite {
  placed?: Placed;
}

/** Width of the world at the library's zoom 0, in pixels. */
const WORLD = 512;
/** Zoom of the library from which on no markers are clustered; it is 12 in the app's counting. */
const UNCLUSTERED_ZOOM = 11;
/** Pixels within which markers form a cluster. */
const CLUSTER_RADIUS = 60;

const figureOf = (spot: Spot, look: Look, placed?: Placed): Figure => ({
  x: spot.x,
  y: spot.y,
  picture: look.picture,
  anchor: look.anchor,
  placed,
  left: 0,
  top: 0,
});

/** The markers of one map: which there are, where they are on the screen, and which one a pointer hits. */
export class Markers {
  private readonly placed = new Map<string, Placed>();
  private readonly pictures = new Pictures();
  /** What is drawn at each whole zoom, from the back to the front. Every change clears this cache. */
  private readonly figures = new Map<number, Figure[]>();
  private dragged?: Placed;
  private isClustering = false;
  private count = 0;

  constructor(
    private readonly map: LibraryMap,
    private readonly defaultIcon: MarkerIcon,
    /** Called when markers have been added, removed or changed. */
    private readonly changed: () => void,
  ) {
    this.restore();
  }

  /**
   * Adds markers, or replaces those with the same `mId`, and returns their ids. One without a usable position is left
   * out: its id is empty.
   */
  async add(markers: readonly MapMarker[]): Promise<string[]> {
    const placed = markers.map((marker) => this.place(marker));
    this.redraw();
    await Promise.all(placed.map((one) => one && this.dress(one)));
    this.changed();
    return placed.map((one) => one?.markerId ?? '');
  }

  /** Replaces the map's markers by a list. */
  set(markers: readonly MapMarker[]): Promise<string[]> {
    const wanted = new Set(markers.map(({ mId }) => mId));
    for (const mId of this.placed.keys()) if (!wanted.has(mId)) this.placed.delete(mId);
    return this.add(markers);
  }

  remove(markerIds: readonly string[]): void {
    const gone = new Set(markerIds);
    for (const [mId, { markerId }] of this.placed) if (gone.has(markerId)) this.placed.delete(mId);
    this.redraw();
    this.changed();
  }

  has(placed: Placed): boolean {
    return this.placed.get(placed.marker.mId) === placed;
  }

  cluster(isOn: boolean): void {
    this.isClustering = isOn;
    this.redraw();
  }

  /** Finds the marker that is visible at the spot, or else the nearest within `slack` pixels. */
  at(spot: Spot, slack: number): Placed | undefined {
    return this.figureAt(spot, slack)?.placed;
  }

  /** Whether a tap at the spot hits a marker or a cluster. */
  hasTarget(spot: Spot, slack: number): boolean {
    return !!this.figureAt(spot, slack);
  }

  /** Zooms in on the cluster at the spot. Returns whether there is one. */
  openClusterAt(spot: Spot, slack: number): boolean {
    const figure = this.figureAt(spot, slack);
    if (!figure || figure.placed) return false;
    this.map.easeTo({ center: unflatten(figure), zoom: Math.floor(this.map.getZoom()) + 2 });
    return true;
  }

  drag(placed: Placed, position: LatLng): void {
    this.dragged = placed;
    placed.position = position;
    this.redraw();
  }

  drop(): void {
    this.dragged = undefined;
    this.redraw();
  }

  /** Adds the markers' layer again after the map's style was rebuilt. */
  restore(): void {
    this.map.addLayer(new SpriteLayer(this.map, () => this.inView()));
  }

  destroy(): void {
    this.placed.clear();
    this.figures.clear();
  }

  private place(marker: MapMarker): Placed | undefined {
    const { mId, coordinate } = marker;
    if (!isPosition(coordinate)) return void this.placed.delete(mId);
    const position = { lat: coordinate.lat, lng: coordinate.lng };
    const placed = this.placed.get(mId) ?? { markerId: String(++this.count), marker, position };
    placed.marker = marker;
    if (placed !== this.dragged) placed.position = position;
    this.placed.set(mId, placed);
    return placed;
  }

  private async dress(placed: Placed): Promise<void> {
    const { marker } = placed;
    let icon = marker.iconUrl ? (marker as MarkerIcon) : this.defaultIcon;
    const picture =
      (await this.pictures.ofIcon(icon)) ?? (await this.pictures.ofIcon((icon = this.defaultIcon)));
    // A newer record of the marker may have come while the picture was loading.
    if (!picture || placed.marker !== marker) return;
    const anchor = icon.iconAnchor ?? { x: picture.width / 2, y: picture.height };
    placed.look = { picture, anchor };
    this.redraw();
  }

  private redraw(): void {
    this.figures.clear();
    this.map.triggerRepaint();
  }

  /**
   * Finds what is visible at the spot, or else the nearest within `slack` pixels. The empty corners of a picture's box
   * don't hide the marker that shows through them.
   */
  private figureAt({ x, y }: Spot, slack: number): Figure | undefined {
    let nearest: Figure | undefined;
    let shortest = Infinity;
    for (const figure of this.inView().reverse()) {
      const { left, top, picture, placed } = figure;
      const gap = Math.hypot(
        Math.max(0, left - x, x - left - picture.width),
        Math.max(0, top - y, y - top - picture.height),
      );
      if (gap > slack || placed?.marker.inert) continue;
      if (!gap && isPaintedAt(picture, { x: x - left, y: y - top })) return figure;
      const distance = Math.hypot(left + picture.width / 2 - x, top + picture.height / 2 - y);
      if (distance < shortest) [nearest, shortest] = [figure, distance];
    }
    return nearest;
  }

  /**
   * Lists what is in view, with its place on the screen. The map is never rotated or tilted, so that place is only
   * shifted and scaled from the flat map.
   */
  private inView(): Figure[] {
    const { map } = this;
    const [center, middle] = [flatten(map.getCenter()), map.project(map.getCenter())];
    const scale = WORLD * 2 ** map.getZoom();
    return this.figuresAt(map.getZoom()).filter((figure) => {
      const { x, y, anchor, picture } = figure;
      const left = (figure.left = middle.x + (x - center.x) * scale - anchor.x);
      const top = (figure.top = middle.y + (y - center.y) * scale - anchor.y);
      return (
        left > -picture.width && left < 2 * middle.x && top > -picture.height && top < 2 * middle.y
      );
    });
  }

  private figuresAt(zoom: number): Figure[] {
    const level = this.isClustering
      ? Math.min(Math.floor(zoom), UNCLUSTERED_ZOOM)
      : UNCLUSTERED_ZOOM;
    if (!this.figures.has(level)) this.figures.set(level, this.arrange(level));
    return this.figures.get(level)!;
  }

  /**
   * Sorts what is drawn from the back to the front: southern markers before northern ones, then clusters, and a dragged
   * marker on top.
   */
  private arrange(level: number): Figure[] {
    const resting: Figure[] = [];
    const lifted: Figure[] = [];
    for (const placed of this.placed.values()) {
      if (!placed.look) continue;
      const figure = figureOf(flatten(placed.position), placed.look, placed);
      (placed === this.dragged ? lifted : resting).push(figure);
    }
    resting.sort((a, b) => a.y - b.y);
    if (level === UNCLUSTERED_ZOOM) return [...resting, ...lifted];

    const { clusters, singles } = clustersOf(resting, CLUSTER_RADIUS / (WORLD * 2 ** level));
    const discs = clusters.map((cluster) => {
      const picture = this.pictures.ofCluster(cluster.count);
      return figureOf(cluster, {
        picture,
        anchor: { x: picture.width / 2, y: picture.height / 2 },
      });
    });
    return [...singles, ...discs, ...lifted];
  }
}
