import type { StaticObject } from '../../../../server/fieldwork/records';
import { convertAddress } from '../../core/text';
import { agendaPin } from '../../maps/agenda/agenda-pin';
import type { MapMarker } from '../../maps/map-marker';
import type { StoredMarker, StoredMetaData } from '../../maps/markers/markers.base';
import type { JobRecord } from '../job.model';

/** Data of a pin on the crew's agenda map, shown when the user taps it. */
export interface PlacePin extends StoredMetaData {
  /** Index of the job in the agenda's list, as text; for a place, its street. */
  metaSnippet: string;
  state?: number;
  metaTitle?: string;
  metaAddress: string;
  metaCity: string;
  metaState?: string;
  metaZip?: string;
  metaLat: number;
  metaLon: number;
  metaName?: string;
  metaDescription?: string;
}

export function jobMarker(job: JobRecord): StoredMarker<PlacePin> {
  const { id, index, state, latitude, longitude, address, category_color } = job;
  const { street, city, state: region, zip } = address;
  const pin: PlacePin = {
    id: `event${id}`,
    metaSnippet: String(index),
    state,
    metaTitle: convertAddress(street, city, region, zip),
    metaAddress: street,
    metaCity: city,
    metaState: region,
    metaZip: zip,
    metaLat: latitude,
    metaLon: longitude,
  };
  return {
    ...agendaPin(pin, index + 1, category_color),
    coordinate: { lat: latitude, lng: longitude },
  };
}

const LONGEST_TITLE = 30;
/** Estimated width of a letter in a pin's title, in pixels. */
const LETTER = 8;
const HEIGHT = 55;

/** Makes the map marker of a company place such as a yard; undefined when the place has no position. */
export function placeMarker(place: StaticObject): MapMarker<PlacePin> | undefined {
  const [lat, lng] = [Number(place.object_latitude), Number(place.object_longitude)];
  if (!lat || !lng) return undefined;
  const { object_name: name, object_street: street, object_color: colour } = place;
  const title = name.length > LONGEST_TITLE ? `${name.slice(0, LONGEST_TITLE)}...` : name;
  const id = title.replaceAll(' ', '') + colour;
  const width = LETTER * title.length;
  return {
    mId: `agenda${street}${id}`,
    id,
    coordinate: { lat, lng },
    metaData: {
      id,
      metaSnippet: street,
      metaAddress: street,
      metaCity: place.object_city,
      metaLat: lat,
      metaLon: lng,
      metaName: name,
      metaDescription: place.object_desc,
      iconUrl: 'staticObject',
      iconUrlParams: [title, colour],
    },
    iconId: id,
    iconSize: { width, height: HEIGHT },
    iconAnchor: { x: width / 2, y: HEIGHT },
  };
}
