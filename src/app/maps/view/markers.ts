import type { GeoJSONSource, Map as LibraryMap } from 'maplibre-gl';
import { isPosition } from '../map-geometry';
import type { LatLng, MapMarker } from '../map-marker';
import { CLUSTERS, DRAGGED, MARKERS, UNCLUSTERED_ZOOM } from './marker-layers';
import { type Picture, Pictures } from './pictures';
import type { MarkerIcon } from './view.model';

/** Pixels from the top left corner of the map. */
export interface Spot {
  x: number;
  y: number;
}

/** A marker on the map. It stays the same object as long as its `mId` is on the map. */
export interface Placed {
  readonly markerId: string;
  marker: MapMarker;
  position: LatLng;
  /** Missing until its first picture has loaded. */
  look?: { picture: Picture; anchor: Spot };
}

/** No marker reaches further from its position than this, in pixels. */
const LONGEST_REACH = 300;
/** Milliseconds for which a picture from a slow network keeps the other markers from being drawn. */
const PATIENCE = 1500;

/** The markers of one map. They are drawn as a layer, so thousands of them move with the ground. */
export class Markers {
  private readonly placed = new Map<string, Placed>();
  private readonly pictures: Pictures;
  private dragged?: Placed;
  private isClustering = false;
  private count = 0;

  constructor(
    private readonly map: LibraryMap,
    private readonly defaultIcon: MarkerIcon,
    /** Called whenever markers have come, gone or changed. */
    private readonly changed: () => void,
  ) {
    this.pictures = new Pictures(map);
  }

  /** Adds or replaces markers by `mId`, and gives their ids. One without a usable position is left out: its id is empty. */
  async add(markers: readonly MapMarker[]): Promise<string[]> {
    const placed = markers.map((marker) => this.place(marker));
    const dressing = Promise.all(placed.map((one) => one && this.dress(one)));
    const timer = setTimeout(() => void this.draw(), PATIENCE);
    await dressing;
    clearTimeout(timer);
    await this.draw();
    return placed.map((one) => one?.markerId ?? '');
  }

  /** Makes the map's markers equal to the list. */
  set(markers: readonly MapMarker[]): Promise<string[]> {
    const wanted = new Set(markers.map(({ mId }) => mId));
    for (const mId of this.placed.keys()) if (!wanted.has(mId)) this.placed.delete(mId);
    return this.add(markers);
  }

  remove(markerIds: readonly string[]): Promise<void> {
    const gone = new Set(markerIds);
    for (const [mId, { markerId }] of this.placed) if (gone.has(markerId)) this.placed.delete(mId);
    return this.draw();
  }

  has(placed: Placed): boolean {
    return this.placed.get(placed.marker.mId) === placed;
  }

  async cluster(isOn: boolean): Promise<void> {
    if (isOn === this.isClustering) return;
    this.isClustering = isOn;
    await this.source(MARKERS)?.setClusterOptions({ cluster: isOn });
  }

  /** The marker that is seen at the spot, or else the nearest within `slack` pixels. */
  at(spot: Spot, slack: number): Placed | undefined {
    const { map } = this;
    const northwest = map.unproject([spot.x - LONGEST_REACH, spot.y - LONGEST_REACH]);
    const southeast = map.unproject([spot.x + LONGEST_REACH, spot.y + LONGEST_REACH]);
    const single = this.unclustered();
    let best: { placed: Placed; distance: number } | undefined;
    for (const placed of this.placed.values()) {
      const { position, look, marker, markerId } = placed;
      const { lat, lng } = position;
      if (lat > northwest.lat || lat < southeast.lat) continue;
      if (lng < northwest.lng || lng > southeast.lng) continue;
      if (!look || marker.inert || single?.has(markerId) === false) continue;
      const { x, y } = map.project(position);
      const [across, down] = [spot.x - x + look.anchor.x, spot.y - y + look.anchor.y];
      const distance = Math.hypot(
        Math.max(0, -across, across - look.picture.width),
        Math.max(0, -down, down - look.picture.height),
      );
      if (distance > (best?.distance ?? slack)) continue;
      // Of two that overlap, the southern one is drawn in front.
      if (distance === best?.distance && lat > best.placed.position.lat) continue;
      best = { placed, distance };
    }
    return best?.placed;
  }

  /** Zooms in until the cluster at the spot falls apart. Tells whether there is one. */
  openClusterAt({ x, y }: Spot): boolean {
    const [cluster] = this.map.queryRenderedFeatures([x, y], { layers: [CLUSTERS] });
    if (cluster?.geometry.type !== 'Point') return false;
    const center = cluster.geometry.coordinates as [number, number];
    this.source(MARKERS)
      ?.getClusterExpansionZoom(cluster.properties['cluster_id'])
      .then((zoom) => this.map.easeTo({ center, zoom }), console.warn);
    return true;
  }

  drag(placed: Placed, position: LatLng): void {
    const isStarting = this.dragged !== placed;
    this.dragged = placed;
    placed.position = position;
    void this.fill(DRAGGED, [placed]);
    if (isStarting) void this.draw();
  }

  async drop(): Promise<void> {
    this.dragged = undefined;
    await this.draw();
    if (!this.dragged) await this.fill(DRAGGED, []);
  }

  destroy(): void {
    this.placed.clear();
    this.pictures.destroy();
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
      (await this.pictures.get(icon)) ?? (await this.pictures.get((icon = this.defaultIcon)));
    // A newer record of the marker may have come while the picture was loading.
    if (!picture || placed.marker !== marker) return;
    const anchor = icon.iconAnchor ?? { x: picture.width / 2, y: picture.height };
    placed.look = { picture, anchor };
  }

  private draw(): Promise<void> {
    this.changed();
    const resting = [...this.placed.values()].filter((placed) => placed !== this.dragged);
    return this.fill(MARKERS, resting);
  }

  private async fill(source: string, markers: Placed[]): Promise<void> {
    const features = markers
      .filter(({ look }) => look)
      .map(({ markerId, position, look }) => ({
        type: 'Feature' as const,
        geometry: { type: 'Point' as const, coordinates: [position.lng, position.lat] },
        properties: {
          markerId,
          picture: look!.picture.name,
          offset: [-look!.anchor.x, -look!.anchor.y],
        },
      }));
    await this.source(source)?.setData({ type: 'FeatureCollection', features });
  }

  /** The ids of the markers that stand by themselves, or nothing when all do. */
  private unclustered(): Set<string> | undefined {
    if (!this.isClustering || this.map.getZoom() >= UNCLUSTERED_ZOOM) return undefined;
    const features = this.map.querySourceFeatures(MARKERS, { filter: ['has', 'picture'] });
    return new Set(features.map(({ properties }) => properties['markerId']));
  }

  /** Missing once the map is destroyed. */
  private source(id: string): GeoJSONSource | undefined {
    return this.map.getSource<GeoJSONSource>(id);
  }
}
