import type { CameraConfig, LatLng } from './map-marker';

export const MAX_ZOOM = 21;
/** Maps and pins get at most this many pixels for one CSS pixel. Three would more than double the work of a frame. */
export const MAX_DENSITY = 2;
/** The width of the world at zoom 0, in pixels. */
const TILE = 256;

export interface Size {
  width: number;
  height: number;
}

/** Whether something can stand there. The server sends 0, 0 for a record without a position. */
export function isPosition(position: Partial<LatLng> | null | undefined): position is LatLng {
  const { lat = NaN, lng = NaN } = position ?? {};
  const areNumbers = Number.isFinite(lat) && Number.isFinite(lng);
  return areNumbers && Math.abs(lat) <= 90 && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0);
}

/** Whether a camera can go there: a latitude or longitude of exactly 0 counts as missing. */
export function isCamera(camera: Partial<CameraConfig>): camera is CameraConfig & { zoom: number } {
  const { coordinate, zoom } = camera;
  return isPosition(coordinate) && !!coordinate.lat && !!coordinate.lng && Number.isFinite(zoom);
}

/** How far north of the equator a latitude is drawn, as a share of the world's width (Mercator). */
const northing = (lat: number) => Math.asinh(Math.tan((lat * Math.PI) / 180)) / (2 * Math.PI);
const latitudeAt = (north: number) => (Math.atan(Math.sinh(north * 2 * Math.PI)) * 180) / Math.PI;

/** A point on the flat map. */
export interface Spot {
  x: number;
  y: number;
}

/** Where a position is drawn, in shares of the world's width east and south of its middle. */
export const flatten = ({ lat, lng }: LatLng): Spot => ({ x: lng / 360, y: -northing(lat) });
export const unflatten = ({ x, y }: Spot): LatLng => ({ lat: latitudeAt(-y), lng: x * 360 });

/** The middle of the positions' box, at the closest whole zoom at which a map of that size shows them all. */
export function cameraOver(
  positions: readonly LatLng[],
  { width, height }: Size,
): { coordinate: LatLng; zoom: number } | undefined {
  if (!positions.length) return undefined;
  let [south, north, west, east] = [Infinity, -Infinity, Infinity, -Infinity];
  for (const { lat, lng } of positions) {
    [south, north] = [Math.min(south, lat), Math.max(north, lat)];
    [west, east] = [Math.min(west, lng), Math.max(east, lng)];
  }
  const zoom = Math.min(
    Math.log2(height / ((northing(north) - northing(south)) * TILE)),
    Math.log2(width / (((east - west) / 360) * TILE)),
    MAX_ZOOM,
  );
  return {
    coordinate: { lat: (south + north) / 2, lng: (west + east) / 2 },
    zoom: Math.floor(zoom),
  };
}

/** The edges on the ground of a box of pixels that is centred on a position at that zoom. */
export function boxAround(center: LatLng, { width, height }: Size, zoom: number) {
  const world = TILE * 2 ** zoom;
  return {
    north: latitudeAt(northing(center.lat) + height / 2 / world),
    south: latitudeAt(northing(center.lat) - height / 2 / world),
    west: center.lng - (180 * width) / world,
    east: center.lng + (180 * width) / world,
  };
}
