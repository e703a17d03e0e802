import type { LatLng } from '../map-marker';

/** Cuts a coordinate to the first ten characters of its decimal text. It truncates: -122.4194155 becomes -122.41941. */
export function cutCoordinate(degrees: number): number {
  // The shortest text of a tiny number has an exponent, which must not be cut off.
  const text = Math.abs(degrees) < 1e-6 ? Number(degrees).toFixed(9) : String(degrees);
  return Number(text.slice(0, 10));
}

const keyOf = (lat: number, lng: number) => `${lat},${lng}`;

/** The positions of the markers. Markers with the same position are moved a little apart, so that each can be seen. */
export class FreeSpots {
  private readonly taken = new Set<string>();

  /** Takes the distance between two markers that share a position, in degrees. */
  constructor(private readonly step: number) {}

  clear(): void {
    this.taken.clear();
  }

  release({ lat, lng }: LatLng): void {
    this.taken.delete(keyOf(lat, lng));
  }

  /**
   * Reserves the position itself, else a spot in the row west and east of it, else one in the next row to the north.
   */
  takeNear(position: LatLng): LatLng {
    const { step } = this;
    const lng = cutCoordinate(position.lng);
    let lat = cutCoordinate(position.lat);
    // What is no position stays as it is, so that the map still leaves it out.
    if (!(Math.abs(lat) <= 90 && Math.abs(lng) <= 180) || (!lat && !lng)) return { lat, lng };

    for (let width = 0; ; lat = cutCoordinate(lat + step)) {
      if (this.take(lat, lng)) return { lat, lng };
      width ||= this.countTakenNorthwards(lat, lng);
      for (let distance = 1; distance <= width; distance++) {
        for (const side of [-1, 1]) {
          const beside = cutCoordinate(lng + side * distance * step);
          if (this.take(lat, beside)) return { lat, lng: beside };
        }
      }
    }
  }

  /** Reserves a spot. Returns false when it was taken already. */
  take(lat: number, lng: number): boolean {
    const key = keyOf(lat, lng);
    return !this.taken.has(key) && !!this.taken.add(key);
  }

  private countTakenNorthwards(lat: number, lng: number): number {
    let count = 0;
    for (let north = lat; this.taken.has(keyOf(north, lng)); north += this.step) count++;
    return count;
  }
}
