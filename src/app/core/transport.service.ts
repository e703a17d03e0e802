import { inject, Service, signal } from '@angular/core';
import type { TransportRow } from '../../../server/company/records';
import { DataStoreService } from './data-store.service';

/** A tool, a vehicle or a trailer of the company. */
export interface EquipmentItem {
  _id: number;
  name: string;
  disabled: TransportRow['vehicle_disabled'];
  perHourPrice: number;
  trailer: number;
  tool: TransportRow['vehicle_tool'];
  options: string[];
}

/** The company's vehicles and trailers, as they are stored on the device in JSON. */
export interface Transport {
  vehicles: EquipmentItem[];
  trailers: EquipmentItem[];
}

const KEY = 'offline_transport';

/** The company's vehicles and trailers, also without network. The catalogue fills it. */
@Service()
export class TransportService {
  private readonly dataStore = inject(DataStoreService);

  readonly transport = signal<Transport>({ vehicles: [], trailers: [] });
  /** The company's tools by their ids. */
  readonly tools = signal<Record<string, EquipmentItem>>({});

  async store(): Promise<void> {
    await this.dataStore.setJson(KEY, this.transport(), undefined, (error) => {
      const { message } = (error as { error?: { message?: string } }).error ?? {};
      console.error('Save to local Store fail with error: ', message ?? error);
    });
  }

  async restore(): Promise<void> {
    const saved = await this.dataStore.getJsonAsync<Transport>(KEY);
    this.transport.set(saved ?? { vehicles: [], trailers: [] });
  }

  /** Finds a vehicle by its id; an unknown id gives an empty record. */
  getVehicle(id: number): Partial<EquipmentItem> {
    return find(this.transport().vehicles, id) ?? {};
  }

  /** Finds a trailer by its id; an unknown id gives an empty record. */
  getTrailer(id: number): Partial<EquipmentItem> {
    return find(this.transport().trailers, id) ?? {};
  }

  getTransport(id: number): EquipmentItem | undefined {
    return find(Object.values(this.transport()).flat(), id);
  }
}

const find = (items: EquipmentItem[], id: number) => items.find(({ _id }) => _id === id);
