import { inject, Service } from '@angular/core';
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

const isHouse = ({ types = [] }: GeocodingResult) =>
  ['street_address', 'premise', 'subpremise'].some((type) => types.includes(type));

/**
 * Geocoding in both directions: from a position to an address, and back. A look-up never fails: at worst it finds
 * nothing.
 */
@Service()
export class GeocodingService {
  private readonly provider = inject(MapProviderService);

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
   * Finds the position of an address; 0, 0 when nothing is found. With `isExact`, the middle of a street or a town
   * doesn't count.
   */
  async getPosition(address: string, isExact = false): Promise<LatLng> {
    const [best] = await this.lookUp(address);
    return best && (!isExact || isHouse(best)) ? positionOf(best) : { lat: 0, lng: 0 };
  }

  private lookUp(place: Place): Promise<GeocodingResult[]> {
    return this.provider.geocode(place).catch((error) => {
      console.error('Error fetching location:', error);
      return [];
    });
  }
}
