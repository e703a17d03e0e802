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

/** From a position to an address, and back. A lookup never fails: at worst it finds nothing. */
@Service()
export class GeocodingService {
  private readonly provider = inject(MapProviderService);

  readonly getFormattedAddress = getFormattedAddress;
  readonly createEmptyAddress = createEmptyAddress;

  /** A record without fields when nothing is found. */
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

  /** The country's name is the `long_name`, its two letters the `short_name`. */
  async getCountryByLatLng(lat: number, lng: number): Promise<AddressComponent | undefined> {
    if (!lat && !lng) return undefined;
    return (await this.lookUp({ lat, lng }))
      .flatMap((result) => result.address_components)
      .find(({ types }) => types.includes('country'));
  }

  /** Where an address lies; 0, 0 when nothing is found. `isExact`: the middle of a street or a town is nothing. */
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
