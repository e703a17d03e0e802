/** A position on the ground, in degrees. */
export interface LatLng {
  lat: number;
  lng: number;
}

/** Where a map looks. At zoom 0 the world is 256 pixels wide, and each step doubles the scale. */
export interface CameraConfig {
  coordinate: LatLng;
  zoom?: number;
  /** The camera glides there instead of jumping. */
  animate?: boolean;
  /** In seconds. */
  animationDuration?: number;
}

/** What the owner of a marker keeps with it. Owners add fields of their own. */
export interface MarkerMetaData {
  /** The name of a pin builder of `MapService`. The map calls it to get the marker's picture. */
  iconUrl?: string;
  /** The arguments of that builder, in order. */
  iconUrlParams?: unknown[];
}

/** One marker, as the map screens and the marker stores build it. */
export interface MapMarker<Meta extends MarkerMetaData = MarkerMetaData> {
  /** The marker's identity on the map; unique within one list. */
  mId: string;
  /** The marker's identity in a screen's lists, usually equal to `mId`. "office" is the office's marker. */
  id?: string;
  /** The id that the view has given it. */
  markerId?: string;
  coordinate: LatLng;
  metaData?: Meta;
  /** The picture, as a data URL or an address. It is not needed when `metaData` names a pin builder. */
  iconUrl?: string;
  /** Names the picture's look. The view tells pictures apart by `iconUrl`, because two looks can share an id. */
  iconId?: string;
  /** The size at which the picture is shown, in CSS pixels. */
  iconSize?: { width: number; height: number };
  /** The point of the picture that stands on the coordinate; by default the middle of its bottom edge. */
  iconAnchor?: { x: number; y: number };
  draggable?: boolean;
  /** Taps go through it to what lies below. */
  inert?: boolean;
  /** Shown as plain text when the marker is tapped, like `snippet`. */
  title?: string;
  snippet?: string;
}
