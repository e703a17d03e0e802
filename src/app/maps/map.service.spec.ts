/*
 * Checks which map the service treats as the current one while a dialog's map opens and closes
 * over a page's map. The maps are fake objects with one method, because the service just stores
 * them here.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../company/config.service';
import { MapService } from './map.service';
import type { GroundOverlay } from './view/view.model';

describe('MapService', () => {
  it("goes back to the page's map when a dialog's map closes", async () => {
    TestBed.configureTestingModule({ providers: [{ provide: ConfigService, useValue: {} }] });
    const maps = TestBed.inject(MapService);
    const [page, dialog] = [document.createElement('div'), document.createElement('div')];
    const [pageMap, dialogMap] = [1, 2].map(() => ({ addGroundOverlay: vi.fn() }) as never);

    // The page's map is slow to start, and the dialog's is there first.
    maps.setMapContainerRef(page);
    maps.setMap(dialog, dialogMap);
    // The page's element was registered first, and setting a key again keeps its place in a `Map`.
    // The dialog's map therefore stays last, and on top, though the page's map arrives after it.
    maps.setMap(page, pageMap);
    expect(maps.map()).toBe(dialogMap);

    maps.removeMap(dialog);
    expect(maps.map()).toBe(pageMap);
    expect(maps.getMapContainerRef()).toBe(page);
    expect([maps.mapIsActive(), maps.mapIsNotInitialize()]).toEqual([true, false]);

    maps.removeMap(page);
    expect([maps.mapIsActive(), maps.mapIsNotInitialize()]).toEqual([false, true]);
    await expect(maps.addGroundOverlay({} as GroundOverlay)).rejects.toThrow('no map');
  });
});
