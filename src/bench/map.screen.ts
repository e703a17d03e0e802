/*
 * Puts the map component on a page, with a row of buttons above it and a list of reports below. A
 * button either replaces the `markers` signal, which reaches the map through its input, or calls
 * the map component, the map service or the modal directly. What the map emits goes into the
 * reports. Its ready event starts `addShapes`, and its markers event starts `reportDrawn`, which
 * waits for the drawing to end before it reports.
 */
import { Component, inject, signal, viewChild } from '@angular/core';
import { ModalService } from '../app/core/modal/modal.service';
import type { LatLng, MapMarker } from '../app/maps/map-marker';
import { MapService } from '../app/maps/map.service';
import { MapComponent } from '../app/maps/map/map.component';
import { crowd, everyPin, near, planPicture, SITE } from './map-samples';
import { ReportsComponent } from './reports.component';

@Component({
  selector: 'bench-map',
  imports: [MapComponent, ReportsComponent],
  template: `<div style="flex: none; display: flex; gap: 0.25rem; padding: 0.5rem; overflow: auto">
      @for (action of actions; track action[0]) {
        <button type="button" class="btn _light" style="flex: none" (click)="action[1]()">
          {{ action[0] }}
        </button>
      }
    </div>
    <wmap
      style="flex: 1"
      [cameraConfig]="camera"
      [markers]="markers()"
      [enableClustering]="true"
      (mapReady)="addShapes()"
      (markersUpdated)="reportDrawn()"
      (markerClick)="reports.add('marker', $event.mId)"
      (on_drag)="reports.add('drop', $event)"
      (map_clicked)="reports.add('tap', $event)"
      (mapLongClick)="reports.add('long', $event)"
      (mapDoubleClick)="reports.add('double', $event)"
      (changeCameraConfig)="reports.add('camera', $event)"
    />
    <div style="flex: none; height: 6rem; overflow: auto">
      @if (snapshot()) {
        <img id="snapshot" alt="Snapshot" style="height: 100%" [src]="snapshot()" />
      }
      <bench-reports #reports />
    </div>`,
})
export default class MapScreen {
  private readonly maps = inject(MapService);
  private readonly modal = inject(ModalService);
  /**
   * This is a signal query, so the class writes `this.reports()`. In the template the same name
   * means the reference variable `#reports`, which is used without a call.
   */
  private readonly reports = viewChild.required(ReportsComponent);
  private readonly wmap = viewChild.required(MapComponent);

  protected readonly camera = { coordinate: SITE, zoom: 19 };
  protected readonly markers = signal<MapMarker[]>(everyPin(this.maps));
  protected readonly snapshot = signal('');
  /**
   * Corners from the last measurement. They are given to the next area dialog, so measuring again
   * starts from them; the first time there are none.
   */
  private outline: LatLng[] = [];

  /**
   * Becomes pairs of a label and a handler, in the order written. The template tracks buttons by
   * label, so a label must stay unique.
   */
  protected readonly actions = Object.entries({
    'Every pin': () => this.markers.set(everyPin(this.maps)),
    'No pins': () => this.markers.set([]),
    Crowd: () => this.markers.set(crowd(5000, 500)),
    Fit: () => this.wmap().centraliseMap({}),
    Town: () => this.wmap().setCamera({ coordinate: SITE, zoom: 14 }),
    Region: () => this.wmap().setCamera({ coordinate: SITE, zoom: 11 }),
    Nowhere: () => this.wmap().setCamera({ coordinate: { lat: 0, lng: 0 }, zoom: 5 }),
    Satellite: () => this.maps.map()?.setMapType('Satellite'),
    Snapshot: async () => this.snapshot.set((await this.maps.map()!.takeSnapshot()).snapshot),
    Measure: () => this.measure(),
  });

  protected async addShapes(): Promise<void> {
    const paths = [near(5, -12), near(34, -12), near(34, -40), near(12, -34)];
    await this.wmap()._map?.addPolygons([
      { paths, strokeColor: '#111111', fillColor: '#169148', strokeWeight: 4 },
    ]);
    const { lat, lng } = near(-18, -26);
    // The same two numbers serve as the overlay's width and height, so change them together to
    // keep the proportions alike.
    const imagePath = planPicture(240, 200);
    await this.maps.addGroundOverlay({
      latitude: lat,
      longitude: lng,
      width: 240,
      height: 200,
      imagePath,
    });
  }

  protected async reportDrawn(): Promise<void> {
    // Read before the wait. If another button replaces the markers while the map draws, the report
    // still gives the number that this wait began with.
    const count = this.markers().length;
    await this.wmap()._map?.whenDrawn();
    this.reports().add('drawn', count);
  }

  private measure(): void {
    this.modal.show({
      component: 'areaMap',
      class: '_area-modal _with-map',
      points: this.outline,
      latitude: SITE.lat,
      longitude: SITE.lng,
      // Keeps the corners for the next dialog, but reports only how many there are.
      setAreaSize: (size: number, points: LatLng[]) => {
        this.outline = points;
        this.reports().add('area', { size, corners: points.length });
      },
    });
  }
}
