/*
 * Runs the map component against a fake view and reads from the recorded calls where the camera
 * went and which markers were drawn. The helper `open` replaces `NativeMap.create`, sets the
 * inputs and returns the component together with that view. A test can still change what `create`
 * does after `open` has returned, because the component asks for its map only after its first
 * render.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
import { startApp } from '../../signin/session.testing';
import { UxService } from '../../company/ux.service';
import type { MapMarker } from '../map-marker';
import { MapService } from '../map.service';
import { NativeMap } from '../view/native-map';
import { MapComponent } from './map.component';

const OFFICE = { lat: 40, lng: -70 };
const marker = (id: string, lat: number, lng: number, metaData = {}): MapMarker => ({
  mId: id,
  id,
  coordinate: { lat, lng },
  metaData,
});
/** Two markers that fit a map of 400 by 800 pixels at zoom 11, and one without a position. */
const pair = [marker('a', 45, -75), marker('b', 45.25, -74.75), marker('nowhere', 0, 0)];
/**
 * Halfway between the first two markers of `pair`: (45 + 45.25) / 2 = 45.125. The one at 0, 0
 * doesn't count.
 */
const MIDDLE = { lat: 45.125, lng: -74.875 };

/** Makes a map view whose operations do nothing but count their calls. */
function fakeView() {
  // Without this entry the proxy would answer `then` with a mock, `await` would take the view for
  // a promise, and it would never resolve.
  const operations: Record<string | symbol, unknown> = { then: undefined };
  // Each mock is kept after its first use, so a test finds the calls that the component made on
  // the same mock.
  const get = (_: object, name: string | symbol) =>
    name in operations ? operations[name] : (operations[name] = vi.fn(async () => []));
  return vi.mocked(new Proxy({}, { get }) as NativeMap);
}

function open(inputs: Record<string, unknown>, view = fakeView()) {
  const create = vi.spyOn(NativeMap, 'create').mockResolvedValue(view);
  const fixture = TestBed.createComponent(MapComponent);
  // The component reads its size from the host element to find the zoom at which the markers fit.
  Object.defineProperties(fixture.nativeElement, {
    clientWidth: { value: 400 },
    clientHeight: { value: 800 },
  });
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  const wmap = fixture.componentInstance;
  const ready = new Promise<void>((resolve) => wmap.mapReady.subscribe(resolve));
  return { fixture, wmap, view, create, ready };
}

describe('MapComponent', () => {
  beforeEach(() => {
    startApp();
    const { office } = TestBed.inject(ConfigService);
    office.set({ ...office(), lat: OFFICE.lat, lon: OFFICE.lng });
    vi.spyOn(MapService.prototype, 'defaultPin', 'get').mockReturnValue('pin');
  });
  afterEach(() => vi.restoreAllMocks());

  // The pair fits at zoom 11, so a `minusZoom` of 0.25 gives 10.75. The given zoom of 20 becomes
  // 19, while the office's 8 stays as it is.
  it.each([
    ['the office, whatever the markers', { markers: pair, minusZoom: 1 }, OFFICE, 8],
    ['the markers', { markers: pair, initLocation: 'markers', minusZoom: 0.25 }, MIDDLE, 10.75],
    ['the office, when there are no markers', { initLocation: 'markers' }, OFFICE, 8],
    ['its camera', { cameraConfig: { coordinate: MIDDLE, zoom: 20 }, minusZoom: 1 }, MIDDLE, 19],
    [
      'the office, when its camera has no zoom',
      { cameraConfig: { coordinate: MIDDLE } },
      OFFICE,
      8,
    ],
  ])('starts on %s', async (_, inputs, center, zoom) => {
    const { create, ready } = open(inputs);
    await ready;
    expect(create.mock.calls[0][0].config).toMatchObject({ center, zoom });
  });

  it('goes where it was sent before there was a map, and centres on each new list', async () => {
    const { fixture, wmap, view, ready } = open({
      centraliseAfterOnChanges: true,
      includeOfficeMarkerForCentralise: false,
    });
    // The component keeps this camera until the map starts. The empty first list moves nothing;
    // the next one leaves the office out and is shown one step further out, at 11 - 1 = 10.
    await wmap.setCamera({ coordinate: OFFICE, zoom: 17 });
    await ready;
    fixture.componentRef.setInput('markers', [marker('office', 40, -70), ...pair]);
    await vi.waitFor(() =>
      expect(view.setCamera.mock.calls).toMatchObject([
        [{ coordinate: OFFICE, zoom: 17 }],
        [{ coordinate: MIDDLE, zoom: 10 }],
      ]),
    );
  });

  it('starts on markers that came while the library was loading', async () => {
    const { fixture, view, create, ready } = open({ initLocation: 'markers' });
    // The list arrives after the first camera was worked out from no markers, so the start has to
    // work it out again.
    create.mockImplementation(async () => (fixture.componentRef.setInput('markers', pair), view));
    await ready;
    expect(view.setCamera.mock.calls).toMatchObject([[{ coordinate: MIDDLE, zoom: 11 }]]);
  });

  it('builds each look once, and a builder that fails costs only its own picture', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const build = vi.spyOn(MapService.prototype, 'pinPicture').mockImplementation((_, params) => {
      if (!params) throw new Error('no arguments');
      return `pin ${params}`;
    });
    // The second marker's builder throws and the fourth shares the first one's arguments, hence
    // three calls for four markers.
    const markers = [[1], undefined, [2], [1]].map((iconUrlParams, index) =>
      marker(`m${index}`, 45, -75, { iconUrl: 'agenda_pin', iconUrlParams }),
    );
    const { view, ready } = open({ markers });
    await ready;
    const [handed] = view.addMarkers.mock.calls[0];
    expect(handed.map(({ iconUrl }) => iconUrl)).toEqual(['pin 1', undefined, 'pin 2', 'pin 1']);
    expect(build).toHaveBeenCalledTimes(3);
  });

  it('destroys a map that arrives after the screen has gone', async () => {
    const { fixture, view, create } = open({});
    // The component is destroyed before it holds the map, so its own clean-up can't reach the
    // view; `createMap` must destroy it on arrival.
    create.mockImplementation(async () => (fixture.destroy(), view));
    await vi.waitFor(() => expect(view.destroy).toHaveBeenCalled());
    expect([TestBed.inject(MapService).map(), TestBed.inject(UxService).mapIsActive()]).toEqual([
      undefined,
      false,
    ]);
  });
});
