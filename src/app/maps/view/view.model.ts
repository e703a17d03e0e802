import type { Size } from '../map-geometry';
import type { LatLng } from '../map-marker';
import type { StyleRule } from '../night-style';

/** A marker's picture and how it is shown. */
export interface MarkerIcon {
  iconUrl: string;
  iconSize?: Size;
  iconAnchor?: { x: number; y: number };
}

export interface MapConfig {
  center: LatLng;
  zoom: number;
  mapTypeId?: 'roadmap' | 'satellite';
  /** Style rules of the road map, which is the dark one if there are any. */
  styles?: readonly StyleRule[];
  /** Icon for markers without a picture of their own. */
  defaultIcon: MarkerIcon;
  /** Name of the map for a screen reader. */
  label?: string;
}

export interface CreateMapArgs {
  id: string;
  element: HTMLElement | undefined;
  config: MapConfig;
}

export type MapType = 'Normal' | 'Satellite';

export interface MapBounds {
  southwest: LatLng;
  center: LatLng;
  northeast: LatLng;
}

/** A polygon on the map; with fewer than three corners it is drawn as a line. */
export interface Polygon {
  paths: readonly LatLng[];
  strokeColor?: string;
  /** Width of the outline in pixels. */
  strokeWeight?: number;
  fillColor?: string;
  fillOpacity?: number;
}

/** A picture that lies on the ground, centred on the position. One of its pixels is one of the map at zoom 20. */
export interface GroundOverlay extends Size {
  latitude: number;
  longitude: number;
  imagePath: string;
}

export interface MapPoint {
  mapId: string;
  latitude: number;
  longitude: number;
}

export interface CameraEvent extends MapPoint {
  zoom: number;
  bounds: MapBounds;
}

export interface CameraStartEvent {
  mapId: string;
  isGesture: boolean;
}

export interface MarkerEvent extends MapPoint {
  mId: string;
  markerId: string;
  title?: string;
  snippet?: string;
}

export interface MapEvents {
  onCameraIdle: CameraEvent;
  onCameraMoveStarted: CameraStartEvent;
  onMapClick: MapPoint;
  onMapLongClick: MapPoint;
  onMapDoubleClick: MapPoint;
  onMarkerClick: MarkerEvent;
  onMarkerDragStart: MarkerEvent;
  onMarkerDrag: MarkerEvent;
  onMarkerDragEnd: MarkerEvent;
}
