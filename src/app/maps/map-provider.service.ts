import { HttpBackend, HttpClient } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { environment } from '../core/environment';
import { ConfigService } from '../company/config.service';
import type { GeocodingResult, Prediction } from './address.model';
import type { LatLng } from './map-marker';

/** A place on a route: an address or a position. */
export type Place = string | LatLng;

export interface RouteRequest {
  origin: Place;
  destination: Place;
  /** Stops on the way, in any order: the route says which order is the best. */
  waypoints?: Place[];
  /** Time of departure, for which the legs then contain the duration in traffic. */
  departure?: Date;
}

export interface Route {
  /** Indexes of the waypoints, in the best order to drive to them. */
  waypoint_order: number[];
  /** Parts of the route between two stops, with durations in seconds and distances in metres. */
  legs: {
    duration: { value: number };
    duration_in_traffic?: { value: number };
    distance: { value: number };
  }[];
}

/** Milliseconds after which a request to the map provider times out; the user waits for each of these answers. */
const LONGEST_WAIT = 10_000;

const textOf = (place: Place) => (typeof place === 'string' ? place : `${place.lat},${place.lng}`);

/**
 * The map provider's web services: places, geocoding and directions (`view/ground.ts` draws the map). Finding
 * nothing is an answer; a call fails when the provider refuses or can't be reached.
 */
@Service()
export class MapProviderService {
  // past the interceptors: nothing of the session goes to the provider
  private readonly client = new HttpClient(inject(HttpBackend));
  private readonly config = inject(ConfigService);

  /** Finds what is at an address or a position, the best result first. */
  async geocode(place: Place): Promise<GeocodingResult[]> {
    const { results = [] } = await this.ask<{ results: GeocodingResult[] }>('geocode', {
      [typeof place === 'string' ? 'address' : 'latlng']: textOf(place),
      key: this.config.getKey() || environment.google_maps,
      language: this.config.gmapLanguage(),
    });
    return results;
  }

  /** Suggests places in the company's country for an unfinished text. */
  async predict(input: string): Promise<Prediction[]> {
    const country = this.config.countryCode()?.toLowerCase();
    const { predictions = [] } = await this.ask<{ predictions: Prediction[] }>(
      'place/autocomplete',
      { input, ...(country && { components: `country:${country}` }) },
    );
    return predictions;
  }

  async details(place_id: string): Promise<GeocodingResult> {
    const { result } = await this.ask<{ result: GeocodingResult }>('place/details', { place_id });
    if (!result?.geometry?.location) throw new Error('No geometry available for this place');
    return result;
  }

  /** Finds the best route by car; undefined when there is none. */
  async directions(request: RouteRequest): Promise<Route | undefined> {
    const { origin, destination, waypoints = [], departure } = request;
    const stops = waypoints.map((stop) => textOf(stop).replaceAll('|', ' '));
    const { routes = [] } = await this.ask<{ routes: Route[] }>('directions', {
      origin: textOf(origin),
      destination: textOf(destination),
      mode: 'driving',
      ...(stops.length > 0 && { waypoints: ['optimize:true', ...stops].join('|') }),
      ...(departure && {
        departure_time: String(Math.round(departure.getTime() / 1000)),
        traffic_model: 'pessimistic',
      }),
    });
    return routes[0];
  }

  /** Sends a request to the provider, with the key in the query, else the build's, else the company's. */
  private async ask<T>(service: string, query: Record<string, string>): Promise<Partial<T>> {
    const key = query['key'] || environment.google_maps || this.config.getKey();
    if (!key) throw new Error('There is no key for the map provider');
    const reply = await firstValueFrom(
      this.client.get<Partial<T> & { status: string }>(
        `${environment.maps_url}/api/${service}/json`,
        { params: { ...query, key }, timeout: LONGEST_WAIT },
      ),
    );
    if (reply.status === 'OK' || reply.status === 'ZERO_RESULTS') return reply;
    throw new Error(`The map provider answered ${reply.status}`);
  }
}
