import type { LatLng, MapMarker } from '../maps/map-marker';

export const HOME = 'home';

/** The marker for the home on whose grounds the trees stand. */
export const homePin = (coordinate: LatLng, iconUrl: string): MapMarker & { metaData: object } => ({
  mId: HOME,
  id: HOME,
  markerId: '',
  coordinate,
  metaData: {},
  iconUrl,
  iconId: HOME,
  iconSize: { width: 35, height: 35 },
  iconAnchor: { x: 17.5, y: 35 },
});
