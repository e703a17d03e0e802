/*
 * Stores one vehicle and one trailer through a first service instance, then reads them back
 * through a second one, whose lists start empty, so what it finds must come from the device.
 * Clearing the storage and restoring again must empty the lists, not keep the old ones.
 */
import { TestBed } from '@angular/core/testing';
import { EquipmentItem, TransportService } from './transport.service';

const item = (_id: number) => ({ _id, name: `no. ${_id}` }) as EquipmentItem;

describe('TransportService', () => {
  beforeEach(() => localStorage.clear());

  it('finds its vehicles and trailers again without network', async () => {
    const before = TestBed.inject(TransportService);
    before.transport.set({ vehicles: [item(1)], trailers: [item(2)] });
    await before.store();
    TestBed.resetTestingModule();

    const transport = TestBed.inject(TransportService);
    await transport.restore();
    expect([transport.getVehicle(1), transport.getTrailer(2), transport.getTransport(2)]).toEqual([
      item(1),
      item(2),
      item(2),
    ]);
    // Id 2 belongs to a trailer, so the vehicle look-up gives an empty record, while
    // `getTransport` searches both lists and gives undefined for id 3.
    expect([transport.getVehicle(2), transport.getTransport(3)]).toEqual([{}, undefined]);

    localStorage.clear(); // signed out
    await transport.restore();
    expect(transport.transport()).toEqual({ vehicles: [], trailers: [] });
  });
});
