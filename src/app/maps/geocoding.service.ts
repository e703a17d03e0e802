import { inject, Service } from '@angular/core';
import { DataStoreService } from '../core/data-store.service';
import {
  type AddressComponent,
  type AddressInfo,
  createEmptyAddress,
  type GeocodingResult,
  getFormattedAddress,
  positionOf,
} from './address.model';
import type { LatLng } from './map-marker';
import { MapProviderService, type Place } from './map-provider.service';

interface KnownPosition {
  lat: string;
  lon: string;
}

/** Whether a result is a whole town or district: the provider answers with it when it doesn't know the street. */
const isArea = ({ types = [] }: GeocodingResult) =>
  types.includes('political') || types.includes('postal_code');

const isHouse = ({ types = [] }: GeocodingResult) =>
  ['street_address', 'premise', 'subpremise'].some((type) => types.includes(type));

/** The position of the best result; 0, 0 when there is none. */
const bestPosition = ([best]: GeocodingResult[], isExact = false): LatLng =>
  best && !isArea(best) && (!isExact || isHouse(best)) ? positionOf(best) : { lat: 0, lng: 0 };

/**
 * Geocoding in both directions: from a position to an address, and back. A look-up never fails: at worst it finds
 * nothing.
 */
@Service()
export class GeocodingService {
  private readonly provider = inject(MapProviderService);
  private readonly store = inject(DataStoreService);
  /** Answers to `getKnownPosition`, so that an address that nobody knows is looked up only once. */
  private readonly known = new Map<string, Promise<KnownPosition | undefined>>();

  readonly getFormattedAddress = getFormattedAddress;
  readonly createEmptyAddress = createEmptyAddress;

  /** Finds the address at a position; a record without fields when nothing is found. */
  async getAddressByLatLng(
    lat: number,
    lng: number,
    onFound?: (address: AddressInfo) => void,
  ): Promise<Partial<AddressInfo>> {
    const [result] = await this.lookUp({ lat, lng });
    if (!result) return {};
    const address = getFormattedAddress(result);
    onFound?.(address);
    return address;
  }

  /** Finds the country at a position: `long_name` is its name, `short_name` its two letters. */
  async getCountryByLatLng(lat: number, lng: number): Promise<AddressComponent | undefined> {
    if (!lat && !lng) return undefined;
    return (await this.lookUp({ lat, lng }))
      .flatMap((result) => result.address_components)
      .find(({ types }) => types.includes('country'));
  }

  /**
   * Finds the position of an address; 0, 0 when nothing is found. The middle of a town doesn't count, as nobody is to
   * drive there; with `isExact`, neither does that of a street.
   */
  async getPosition(address: string, isExact = false): Promise<LatLng> {
    return bestPosition(await this.lookUp(address), isExact);
  }

  /**
   * Finds the position of a record that was saved without one; undefined when nothing is found. Found ones are cached.
   * Rejects if the provider can't be reached.
   */
  getKnownPosition(address: string): Promise<KnownPosition | undefined> {
    const known = this.known.get(address) ?? this.findKnown(address);
    this.known.set(address, known);
    known.catch(() => this.known.delete(address));
    return known;
  }

  private async findKnown(address: string): Promise<KnownPosition | undefined> {
    const key = `latLong${address}`;
    const known = await this.store.getJson<KnownPosition>(key);
    if (known) return known;
    const { lat, lng } = bestPosition(await this.provider.geocode(address));
    if (!lat) return undefined;
    const found = { lat: String(lat).slice(0, 9), lon: String(lng).slice(0, 9) };
    await this.store.setJson(key, found);
    return found;
  }

  private lookUp(place: Place): Promise<GeocodingResult[]> {
    return this.provider.geocode(place).catch((error) => {
      console.error('Error fetching location:', error);
      return [];
    });
  }
}
