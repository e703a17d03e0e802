/*
 * Turns a postal address into coordinates with one request to the map service, and answers with a
 * position even when that fails.
 */
import { HttpClient } from '@angular/common/http';
import { firstValueFrom } from 'rxjs';
import { environment } from '../core/environment';

export interface StreetAddress {
  street: string;
  city?: string;
  state?: string;
  zip?: string;
}

export interface Position {
  lat: number;
  lng: number;
}

interface GeocodeReply {
  status: string;
  results?: { geometry: { location: Position } }[];
}

/** Where an address lies; 0, 0 when the map service doesn't know. */
export async function geocode(
  client: HttpClient,
  { street, city = '', state = '', zip = '' }: StreetAddress,
  key: string,
): Promise<Position> {
  // Missing parts stay as empty places: street "1 Main St" and zip "12345" give "1 Main St, , ,
  // 12345".
  const params = { address: [street, city, state, zip].join(', '), key };
  try {
    const url = `${environment.maps_url}/api/geocode/json`;
    const { status, results = [] } = await firstValueFrom(
      client.get<GeocodeReply>(url, { params }),
    );
    // The first result wins. An OK without results falls through to the log.
    if (status === 'OK' && results.length) return results[0].geometry.location;
    console.error('Geocoding error:', status);
  } catch (error) {
    console.error('Geocoding request failed:', error);
  }
  // Reached after a bad status and after a failed request alike, so the promise doesn't reject for
  // either and callers must test for 0, 0.
  return { lat: 0, lng: 0 };
}
