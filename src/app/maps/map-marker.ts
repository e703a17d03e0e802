/** A geographic position in degrees. */
export interface LatLng {
  lat: number;
  lng: number;
}

/** Where a map looks. At zoom 0 the world is 256 pixels wide, and each step doubles the scale. */
export interface CameraConfig {
  coordinate: LatLng;
  zoom?: number;
  /** Whether the camera moves smoothly instead of jumping. */
  animate?: boolean;
  /** Duration of the animation in seconds. */
  animationDuration?: number;
}

/** Data that the owner of a marker keeps with it. Owners add fields of their own. */
export interface MarkerMetaData {
  /** Name of the method of `MapService` that draws the marker's picture. */
  iconUrl?: string;
  /** Arguments of the method that `iconUrl` names, in order. */
  iconUrlParams?: unknown[];
}

/** A marker, as the map screens and the marker stores create it. */
export interface MapMarker<Meta extends MarkerMetaData = MarkerMetaData> {
  /** Identifies the marker on the map; unique within one list. */
  mId: string;
  /** Identifies the marker in a screen's lists, usually equal to `mId`. "office" is the office's marker. */
  id?: string;
  /** Id that the map view has given the marker. */
  markerId?: string;
  coordinate: LatLng;
  metaData?: Meta;
  /** The picture, as a data URL or an address. It isn't needed when `metaData` names a method that draws it. */
  iconUrl?: string;
  /** Id of the picture's look. The view tells pictures apart by `iconUrl`, because two looks can share an id. */
  iconId?: string;
  /** Size at which the picture is shown, in CSS pixels. */
  iconSize?: { width: number; height: number };
  /** Point of the picture that stands on the coordinate; by default the middle of its bottom edge. */
  iconAnchor?: { x: number; y: number };
  draggable?: boolean;
  /** Whether taps go through the marker to what lies below. */
  inert?: boolean;
  /** Heading that is shown as plain text when the marker is tapped, above `snippet`. */
  title?: string;
  snippet?: string;
}
