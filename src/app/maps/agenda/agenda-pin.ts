/*
 * Builds a marker from a record's metadata, number and colour, lacking just its position. The
 * anchor (15, 46) is the bottom middle of the 30 by 46 icon.
 */
import type { StoredMarker, StoredMetaData } from '../markers/markers.base';
import { agendaPinId } from '../pins/pin-ids';

/** Makes the numbered pin of a record, without its position. */
export function agendaPin<Meta extends StoredMetaData>(
  metaData: Meta,
  number: number,
  colour: string,
): Omit<StoredMarker<Meta>, 'coordinate'> {
  const id = String(metaData.id);
  return {
    mId: id,
    id,
    markerId: '',
    metaData: { ...metaData, iconUrl: 'agenda_pin', iconUrlParams: [number, colour] },
    iconId: agendaPinId(number, colour),
    iconSize: { width: 30, height: 46 },
    iconAnchor: { x: 15, y: 46 },
  };
}
