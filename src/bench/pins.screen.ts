import { Component, inject, viewChild } from '@angular/core';
import { SelectorAddressComponent } from '../app/formengine/controls/address/selector-address.component';
import { WInputComponent } from '../app/formengine/controls/input/input.component';
import { MapService } from '../app/maps/map.service';
import { MapComponent } from '../app/maps/map/map.component';
import { FilteredMapPage } from '../app/maps/markers/map-page.base';
import { PinsStoreService } from './pins-store.service';
import { ReportsComponent } from './reports.component';

/** A map page on the bases that the real ones use, with an address box whose picker opens over it. */
@Component({
  selector: 'bench-pins',
  imports: [MapComponent, ReportsComponent, SelectorAddressComponent, WInputComponent],
  template: `<div class="sub">
      <div style="flex: 1">
        <winput
          name="search"
          icon="search"
          placeholder="Search..."
          [set]="filters().search"
          [clearable]="true"
          (wChangeInput)="afterWhile({ search: $event })"
          (wSubmit)="search()"
        />
      </div>
      <button type="button" class="link-btn" (click)="fit()">Fit</button>
      <button type="button" class="link-btn" (click)="timeDrawing()">Time</button>
    </div>
    @if (loading()) {
      <div class="loading" style="flex: 1"></div>
    } @else {
      <wmap
        style="flex: 1"
        [markers]="store.markers()"
        [cameraConfig]="cameraConfig()"
        [enableClustering]="true"
        (changeCameraConfig)="changeCameraConfig($event)"
        (markersUpdated)="markersUpdated()"
        (markerClick)="reports.add('marker', $event.mId)"
      />
    }
    <div class="pad" style="flex: none; height: 11rem; overflow: auto">
      <selector-address (wChangeAddress)="reports.add('address', $event)" />
      <p>
        Pins: <b id="pinCount">{{ store.markers().length }}</b> Zoom:
        <b id="zoom">{{ cameraConfig()?.zoom }}</b>
      </p>
      <bench-reports #reports />
    </div>`,
})
export default class PinsScreen extends FilteredMapPage<'leadMap'> {
  private readonly maps = inject(MapService);
  private readonly reports = viewChild.required(ReportsComponent);
  protected readonly store = inject(PinsStoreService);
  protected readonly wmap = viewChild(MapComponent);

  constructor() {
    super({
      cameraConfig: 'BenchPinsCameraConfig',
      filters: 'leadMap',
      markersLoaded: 'BenchPinsLoaded',
      onLoadCentrilize: true,
    });
    void this.store.load().then(() => this.applyFilters());
    void this.setCameraConfig();
  }

  applyFilters(): void {
    this.store.filter(this.filters().search);
  }

  protected fit(): void {
    void this.wmap()?.centraliseMap({});
  }

  /** Draws 500 looks, and fills the store with 5,000 markers of which every tenth has the same position. */
  protected timeDrawing(): void {
    const time = (name: string, count: number, work: (index: number) => unknown) => {
      const start = performance.now();
      for (let index = 0; index < count; index++) work(index);
      this.reports().add(name, performance.now() - start);
    };
    const priorities = ['Regular', 'Priority', 'Emergency'];
    time('looks', 500, (n) =>
      this.maps.leadPin('#ffd23d', true, n % 2, n % 5, priorities[n % 3], n),
    );
    time('markers', 5000, (n) => {
      const coordinate = { lat: 44.3412345 + (n % 10 ? n / 1e5 : 0), lng: -79.5312345 };
      this.store.addMarker({ mId: `many${n}`, coordinate, metaData: { id: `many${n}`, text: '' } });
    });
  }
}
