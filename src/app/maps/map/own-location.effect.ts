import { effect, inject, type Signal, signal, untracked } from '@angular/core';
import { UserService } from '../../signin/user.service';
import { GpsService } from '../gps.service';
import { isPosition } from '../map-geometry';
import type { MapMarker } from '../map-marker';
import { MapService } from '../map.service';
import type { NativeMap } from '../view/native-map';

/**
 * Puts a dot at the user's position, once each time they are clocked in, and removes it when they clock out. Returns
 * the dot while it is there, so that a new list of markers can keep it. Must be called in an injection context.
 */
export function followOwnLocation(
  view: Signal<NativeMap | undefined>,
  isWanted: Signal<boolean>,
): Signal<MapMarker | undefined> {
  const gps = inject(GpsService);
  const maps = inject(MapService);
  const { isClockedIn } = inject(UserService);
  const dot = signal<MapMarker | undefined>(undefined);

  effect((onCleanup) => {
    const map = view();
    if (!map || !isWanted() || !isClockedIn()) return;
    let isOver = false;
    const placing = untracked(async () => {
      const { coords } = await gps.getCurrentPosition({ accurate: true });
      const coordinate = { lat: coords.latitude, lng: coords.longitude };
      if (isOver || !isPosition(coordinate)) return '';
      const marker: MapMarker = {
        mId: 'me',
        coordinate,
        iconUrl: maps.generateBase64PngIcon(),
        iconId: 'own_location',
        iconSize: { width: 20, height: 20 },
        iconAnchor: { x: 10, y: 10 },
        inert: true,
      };
      dot.set(marker);
      return map.addMarker(marker);
    });
    onCleanup(() => {
      isOver = true;
      dot.set(undefined);
      void placing.then((id) => map.removeMarker(id));
    });
  });
  return dot.asReadonly();
}
