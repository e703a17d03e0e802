/*
 * Pins down how a scheme's drawing survives storage and saving: stored forms are brought to one
 * canvas shape, web-made schemes are recognised, and the save's fields and the map's position are
 * derived from what is there. The functions get plain values, so no service has to be set up.
 */
import {
  deserializeOrInitElements,
  isMadeOnWeb,
  schemeForBackend,
  schemePosition,
} from './scheme-state';

const line = { type: 'Path' };
const canvas = { width: 300, height: 200, objects: { objects: [line] } };
const empty = { objects: { objects: [] } };

// At most two rounds of `JSON.parse` are made, which the text encoded twice uses up. Broken text
// throws in there and ends as an empty canvas, so callers needn't catch anything.
it.each<[string, stored: unknown, read: object]>([
  ['a record', canvas, canvas],
  ['JSON text', JSON.stringify(canvas), canvas],
  ['text that was encoded twice', JSON.stringify(JSON.stringify(canvas)), canvas],
  ['a list of objects', [line], { objects: { objects: [line] } }],
  ['the form of the web pages', '{"html":"<p>"}', empty],
  ['an empty canvas of another form', { objects: [] }, empty],
  ['broken text', '{', empty],
  ['nothing', undefined, empty],
])('reads a drawing that is stored as %s', (_, stored, read) => {
  expect(deserializeOrInitElements(stored)).toEqual(read);
});

it('knows a scheme that was made on the web, in any encoding', () => {
  const web = { html: '<p>' };
  expect([web, JSON.stringify(web), canvas, '', null].map(isMadeOnWeb)).toEqual([
    ...[true, true],
    ...[false, false, false],
  ]);
});

it('sends with the save what the server lacks of a scheme, and names what it has', () => {
  const [original, result] = ['data:image/jpeg;base64,AA', 'data:image/jpeg;base64,BB'];
  const elements = JSON.stringify(canvas);
  const removed = [{ estimate_id: 7, file: 'uploads/1_scheme.jpg' }];
  expect(schemeForBackend({ scheme: {}, filesToRemoveOnEstUpdate: removed })).toEqual({
    removed_images: removed,
  });
  // Data URLs have no server path, so `estimate_scheme_source` is left out here.
  expect(schemeForBackend({ scheme: { original, result, elements: canvas } })).toEqual({
    presave_scheme: { original, result, elements },
  });

  const address = 'https://oak.example/uploads/2_scheme.jpg';
  const stored = {
    original,
    originalUrl: 'uploads/1_scheme.jpg',
    result: `${address}?1`,
    elements,
  };
  // `originalUrl` goes before the data URL in `original`. The path loses its host and the old
  // `?1`, then gets the present time, hence a pattern and not a fixed text.
  expect(schemeForBackend({ scheme: stored })).toEqual({
    presave_scheme: { original: stored.originalUrl, result: stored.result, elements },
    estimate_scheme_source: expect.stringMatching(/^uploads\/2_scheme\.jpg\?\d+$/),
  });
});

// A place counts only with both coordinates, so the longitude -79.2 alone doesn't keep the map at
// the job.
it.each([
  ['above the job', { latitude: '43.1', longitude: '-79.2' }, { lat: 1, lon: 2 }, [43.1, -79.2]],
  ['else above the office', { latitude: '', longitude: '-79.2' }, { lat: '1', lon: '2' }, [1, 2]],
  ['else above Toronto', undefined, { lat: 0, lon: 0 }, [43.65, -79.38]],
])('opens the map %s', (_, lead, office, [lat, lng]) => {
  expect(schemePosition(lead, office)).toEqual({ lat, lng });
});
