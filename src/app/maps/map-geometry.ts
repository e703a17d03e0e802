import type { CameraConfig, LatLng, MapMarker } from './map-marker';

export const MAX_ZOOM = 21;
/** Largest number of pixels of maps and pins for one CSS pixel. Three would more than double the work of a frame. */
export const MAX_DENSITY = 2;
/** Width of the world at zoom 0, in pixels. */
const TILE = 256;

export interface Size {
  width: number;
  height: number;
}

/** Whether a marker can stand at a position. The server sends 0, 0 for a record without one. */
export function isPosition(position: Partial<LatLng> | null | undefined): position is LatLng {
  const { lat = NaN, lng = NaN } = position ?? {};
  const areNumbers = Number.isFinite(lat) && Number.isFinite(lng);
  return areNumbers && Math.abs(lat) <= 90 && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0);
}

/** Whether a map can move to a camera: a latitude or longitude of exactly 0 counts as missing. */
export function isCamera(camera: Partial<CameraConfig>): camera is CameraConfig & { zoom: number } {
  const { coordinate, zoom } = camera;
  return isPosition(coordinate) && !!coordinate.lat && !!coordinate.lng && Number.isFinite(zoom);
}

/** Distance from the equator at which a latitude is drawn, as a share of the world's width (Mercator). */
const northing = (lat: number) => Math.asinh(Math.tan((lat * Math.PI) / 180)) / (2 * Math.PI);
const latitudeAt = (north: number) => (Math.atan(Math.sinh(north * 2 * Math.PI)) * 180) / Math.PI;

/** A point on the flat map, in shares of the world's width. */
export interface Spot {
  x: number;
  y: number;
}

/** Projects a position onto the flat map: in shares of the world's width east and south of its middle. */
export const flatten = ({ lat, lng }: LatLng): Spot => ({ x: lng / 360, y: -northing(lat) });
export const unflatten = ({ x, y }: Spot): LatLng => ({ lat: latitudeAt(-y), lng: x * 360 });

/** The part of a marker that a camera has to show. */
export type Pin = Pick<MapMarker, 'coordinate' | 'iconSize' | 'iconAnchor'>;

/** Size of the pin that a marker without a picture gets. */
export const DEFAULT_PIN_SIZE: Size = { width: 30, height: 38 };

/**
 * Finds the camera that shows all pins: the middle of their box, at the closest whole zoom at which a map of that size
 * shows their whole pictures. On a very small map the pictures get at most a quarter of it on each side.
 */
export function cameraOver(
  pins: readonly Pin[],
  { width, height }: Size,
): { coordinate: LatLng; zoom: number } | undefined {
  if (!pins.length) return undefined;
  let [south, north, west, east] = [Infinity, -Infinity, Infinity, -Infinity];
  for (const { lat, lng } of pins.map((pin) => pin.coordinate)) {
    [south, north] = [Math.min(south, lat), Math.max(north, lat)];
    [west, east] = [Math.min(west, lng), Math.max(east, lng)];
  }
  const coordinate = { lat: (south + north) / 2, lng: (west + east) / 2 };
  const middle = flatten(coordinate);

  let zoom = MAX_ZOOM;
  const fit = (offset: number, length: number, anchor: number, side: number) => {
    if (!offset) return;
    const overhang = offset < 0 ? anchor : length - anchor;
    const room = side / 2 - Math.min(overhang, side / 4);
    zoom = Math.min(zoom, Math.log2(room / (Math.abs(offset) * TILE)));
  };
  for (const { coordinate, iconSize: size = DEFAULT_PIN_SIZE, iconAnchor } of pins) {
    const { x, y } = flatten(coordinate);
    fit(x - middle.x, size.width, iconAnchor?.x ?? size.width / 2, width);
    fit(y - middle.y, size.height, iconAnchor?.y ?? size.height, height);
  }
  return { coordinate, zoom: Math.floor(zoom) };
}

/** The geographic edges of a box of pixels that is centred on a position at that zoom. */
export function boxAround(center: LatLng, { width, height }: Size, zoom: number) {
  const world = TILE * 2 ** zoom;
  return {
    north: latitudeAt(northing(center.lat) + height / 2 / world),
    south: latitudeAt(northing(center.lat) - height / 2 / world),
    west: center.lng - (180 * width) / world,
    east: center.lng + (180 * width) / world,
  };
}
