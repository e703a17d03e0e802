import type { LatLng, MapMarker } from '../app/maps/map-marker';
import type { MapService } from '../app/maps/map.service';

/** On Maple Avenue, in the development server's town. */
export const SITE: LatLng = { lat: 44.348933, lng: -79.5452 };

/** So many metres east and north of the site. */
export function near(east: number, north: number): LatLng {
  return { lat: SITE.lat + north / 111_320, lng: SITE.lng + east / 79_600 };
}

type Look = Partial<MapMarker>;

function built(builder: string, params: unknown[], width = 30, height = 38): Look {
  return { metaData: { iconUrl: builder, iconUrlParams: params }, iconSize: { width, height } };
}

/** One marker of each kind in rows north of the site, a tree to drag on the site itself, and two that have no place. */
export function everyPin(maps: MapService): MapMarker[] {
  const june = { color: '#ffd23f', firstname: 'June', lastname: 'Marlowe' };
  const looks: Record<string, Look> = {
    lead: built('leadPin', ['#2debe1', true, 1, 12, 'Emergency', 55]),
    newLead: built('leadPin', ['', false, 0, 0, 'Priority', 0]),
    task: built('taskPin', ['#d9d2ff', 7, '2026-12-04 09:00:00']),
    agenda: built('agenda_pin', [3, '#579DFF'], 30, 46),
    user: { ...built('user_pin', [june]), title: 'June <b>Marlowe</b>', snippet: 'Seen at 9:41' },
    office: { iconUrl: maps.office, iconSize: { width: 33, height: 46 } },
    home: { iconUrl: maps.home, iconSize: { width: 35, height: 35 } },
    plain: {},
    workorder: built('woPin', ['$1,250.00 CL1, GR2'], 120, 40),
    yard: built('staticObject', ['Chip yard & <dump>', '#f3a65a'], 144, 55),
  };
  const places = [-27, -9, 9, 27].map((east) => near(east, 36));
  places.push(...[-27, -9, 9, 27].map((east) => near(east, 24)), near(-19, 9), near(19, 9));
  const tree = built('treeInventory_pin', ['#8a5a2b', 'high', {}, 14], 35, 35);
  return [
    ...Object.entries(looks).map(([mId, look], index) => ({
      ...look,
      mId,
      id: mId,
      coordinate: places[index],
    })),
    { ...tree, mId: 'tree', coordinate: near(0, 0), draggable: true },
    { mId: 'unknown', coordinate: { lat: NaN, lng: NaN } },
    { mId: 'zero', coordinate: { lat: 0, lng: 0 } },
  ];
}

/** Leads spread evenly over a disc of three kilometres around the site. */
export function crowd(count: number, looks: number): MapMarker[] {
  const colours = ['#2debe1', '#ffd23f', '#d9d2ff', '#ffd9c0', '#a8ffd8'];
  return Array.from({ length: count }, (_, index) => {
    const [look, metres, angle] = [index % looks, 3000 * Math.sqrt(index / count), index * 2.39996];
    const priority = ['Regular', 'Priority', 'Emergency'][look % 3];
    return {
      ...built('leadPin', [colours[look % 5], true, look % 2, look % 7, priority, look]),
      mId: `lead${index}`,
      coordinate: near(metres * Math.cos(angle), metres * Math.sin(angle)),
    };
  });
}

/** A site plan: a blue sheet with a grid and a north arrow. */
export function planPicture(width: number, height: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#1f66cc';
  pen.fillRect(0, 0, width, height);
  Object.assign(pen, { fillStyle: 'white', strokeStyle: 'white', font: 'bold 32px sans-serif' });
  pen.lineWidth = 4;
  pen.strokeRect(20, 20, width - 40, height - 40);
  pen.fillText('N ↑', 32, 60);
  return canvas.toDataURL();
}
