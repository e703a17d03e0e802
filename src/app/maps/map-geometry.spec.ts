import { cameraOver, isCamera, isPosition } from './map-geometry';
import type { LatLng } from './map-marker';

const at = (lat: number, lng: number) => ({ lat, lng });
const pin = (coordinate: LatLng) => ({ coordinate });

describe('cameraOver', () => {
  it.each([
    ['the width decides', [at(45, -75), at(45.1, -74.8)], at(45.05, -74.9), 11],
    // At zoom 13 a tenth of a degree is 583 pixels high on the equator, but 824 here.
    ['the height decides', [at(45, -75), at(45.1, -75)], at(45.05, -75), 12],
    // At zoom 13 the tips are 783 pixels apart, and the head of the northern pin would be cut off.
    ['a head needs room', [at(45, -75), at(45.095, -75)], at(45.0475, -75), 12],
    ['the sides need room', [at(45, -75), at(45, -74.74)], at(45, -74.87), 10],
    ['one position', [at(45, -75)], at(45, -75), 21],
  ])('%s', (_, positions, { lat, lng }, zoom) => {
    expect(cameraOver(positions.map(pin), { width: 400, height: 800 })).toEqual({
      coordinate: { lat: expect.closeTo(lat, 9), lng: expect.closeTo(lng, 9) },
      zoom,
    });
  });

  it('gives no usable camera for a map without a size', () => {
    expect(
      isCamera(cameraOver([at(45, -75), at(46, -74)].map(pin), { width: 0, height: 0 })!),
    ).toBe(false);
  });
});

it.each([
  [at(44, -79), true, true],
  [at(0, 10), true, false],
  [at(0, 0), false, false],
  [at(NaN, 10), false, false],
  [at(91, 10), false, false],
  [undefined, false, false],
])('%o: a marker can stand there: %s; a camera can go there: %s', (coordinate, marker, camera) => {
  expect([isPosition(coordinate), isCamera({ coordinate, zoom: 5 })]).toEqual([marker, camera]);
});
