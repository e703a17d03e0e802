/** The three styles of the app's map, as documents of its map library, and the shapes that they draw. */
import type { Context } from 'hono';
import { colourOf, nightStyle } from '../../src/app/maps/night-style.ts';
import { clients } from '../clients/tables.ts';
import type { Domain } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { tasks } from '../estimatorhome/tables.ts';
import { office } from '../estimatorhome/tasks.ts';
import { leads } from '../leads/tables.ts';
import { gardenShapes, lotsOf, townShapes } from './scenery.ts';
import { positionOf } from './town.ts';

/** Finds the colour for one element of one type of feature. */
type Palette = (feature: string, element: string) => string | undefined;

/**
 * The part of `feature` before the first dot picks the fill, so 'road.local' and 'road.highway'
 * share `road`. A stroke takes `edge` whatever the feature, and a feature without an entry gives
 * undefined.
 */
function paletteOf(colours: Record<string, string>, text: string, halo: string): Palette {
  return (feature, element) => {
    if (element.startsWith('labels')) return element.endsWith('fill') ? text : halo;
    return element === 'geometry.stroke' ? colours['edge'] : colours[feature.split('.')[0]!];
  };
}

// By day these are the `--map-…` colours of src/styles/tokens.css.
const day = paletteOf(
  { land: '#eef1e8', poi: '#cfe5cd', water: '#bfdcec', road: '#ffffff', edge: '#d6dccf' },
  '#5d6a61',
  '#eef1e8',
);
const night: Palette = (feature, element) => colourOf(nightStyle, feature, element);
const above = paletteOf(
  { land: '#56683f', poi: '#4c6b38', water: '#2f4d55', road: '#66686a', edge: '#a3a196' },
  '#ffffff',
  '#1d241a',
);

/** Metres that correspond to the 512 pixels of the world's width at the library's zoom 0, at the town's latitude. */
const WORLD = 40_075_017 * Math.cos((positionOf([0, 0]).lat * Math.PI) / 180);
/**
 * The scale doubles with each zoom: about 0.29 pixels per metre at zoom 14, and 1.17 at zoom 16.
 */
const pixelsPerMetre = (zoom: number) => (512 * 2 ** zoom) / WORLD;

/** Makes a style's width for a length on the ground, which has at least `pixels` when seen from far. */
function trueSize(metres: number, pixels = 0) {
  // Each stop takes the larger of the true width and the minimum, which shrinks by 1.3 per zoom
  // below 13. A local street (7 m, 2.5 px) gets 1.9 px at zoom 12, 2.5 px at 13 and its true 4.1
  // px at 15.
  const stops = [6, 10, 12, 13, 14, 15, 16, 17, 22].flatMap((zoom) => [
    zoom,
    Math.max(metres * pixelsPerMetre(zoom), pixels * Math.min(1, 1.3 ** (zoom - 13))),
  ]);
  // Base 2 follows the doubling of the scale, so widths between two true-size stops are exact too,
  // even from 17 to 22.
  return ['interpolate', ['exponential', 2], ['zoom'], ...stops];
}

/**
 * A shape's `tone` is an index into `colours`, so it must be a whole number from 0 to one less
 * than their count. `at` yields a plain string, hence `to-color`.
 */
const tones = (...colours: string[]) => ['to-color', ['at', ['get', 'tone'], ['literal', colours]]];

/**
 * `more` is spread last, so it can replace the id or the source as well as add zooms and a layout.
 * Ids must stay unique within a style.
 */
function layer(type: string, kind: string, paint: object, more: object = {}) {
  const filter = ['==', ['get', 'kind'], kind];
  return { id: `${kind}-${type}`, type, source: 'town', filter, paint, ...more };
}

/**
 * Later entries are drawn over earlier ones, so wider roads cover the narrower ones that they
 * meet.
 */
const roads = [
  { kind: 'local', feature: 'road.local', metres: 7, pixels: 2.5 },
  { kind: 'rural', feature: 'road.local', metres: 7, pixels: 3 },
  { kind: 'main', feature: 'road.highway', metres: 10, pixels: 5 },
  { kind: 'highway', feature: 'road.highway', metres: 16, pixels: 7 },
];

/**
 * All the edges come before all the surfaces; otherwise one road's edge would cut across another's
 * surface at a crossing.
 */
function roadLayers(colour: Palette) {
  const layout = { 'line-cap': 'round', 'line-join': 'round' };
  return ['geometry.stroke', 'geometry'].flatMap((element) =>
    roads.map(({ kind, feature, metres, pixels }) => {
      // The wider line shows on both sides of the surface: a local street's edge is 8.5 m under 7
      // m, or at least 4 px under 2.5 px from zoom 13.
      const edge = element === 'geometry' ? 0 : 1.5;
      const paint = {
        'line-color': colour(feature, element),
        'line-width': trueSize(metres + edge, pixels + edge),
      };
      // Both passes would get the default id `local-line`, so the element goes into the id
      // instead.
      return layer('line', kind, paint, { id: `${kind}-${element}`, layout });
    }),
  );
}

function labelLayers(colour: Palette) {
  const label = (kind: string, feature: string, zooms: object, layout: object = {}) => {
    const paint = {
      'text-color': colour(feature, 'labels.text.fill'),
      'text-halo-color': colour(feature, 'labels.text.stroke'),
      'text-halo-width': 1.25,
    };
    const text = { 'text-field': ['get', 'name'], 'text-font': ['Figtree Medium', 'Figtree'] };
    // `layout` is spread after the defaults, so a label can set its own text size.
    return layer('symbol', kind, paint, {
      ...zooms,
      layout: { ...text, 'text-size': 12, ...layout },
    });
  };
  const alongLine = { 'symbol-placement': 'line', 'symbol-spacing': 320 };
  // A layer is hidden from its `maxzoom` and shown from its `minzoom`, so at 12.5 the town's name
  // gives way to the street names.
  return [
    label('number', 'building', { minzoom: 17 }, { 'text-size': 11 }),
    label('water', 'water', { minzoom: 12 }, alongLine),
    ...roads.map(({ kind, feature }) => label(kind, feature, { minzoom: 12.5 }, alongLine)),
    label('park-name', 'poi.park', { minzoom: 13 }),
    label('town', 'administrative.locality', { maxzoom: 12.5 }, { 'text-size': 15 }),
  ];
}

/**
 * These layers must come first, because later ones are painted over them. The background has no
 * source or filter, so it isn't made by `layer`.
 */
function groundLayers(colour: Palette) {
  const water = { 'line-color': colour('water', 'geometry'), 'line-width': trueSize(36, 5) };
  return [
    { id: 'land', type: 'background', paint: { 'background-color': colour('land', 'geometry') } },
    layer('fill', 'park', { 'fill-color': colour('poi.park', 'geometry') }),
    layer('fill', 'lake', { 'fill-color': colour('water', 'geometry') }),
    layer('line', 'water', water, { layout: { 'line-join': 'round' } }),
  ];
}

function roadmap(colour: Palette, house: string | undefined) {
  return [
    ...groundLayers(colour),
    layer('fill', 'house', { 'fill-color': house, 'fill-opacity': 0.7 }, { minzoom: 14.5 }),
    ...roadLayers(colour),
    ...labelLayers(colour),
  ];
}

/**
 * Layers run from the ground up: lawns and drives lie under the roads, while shade and crowns
 * cover roads and houses.
 */
function satellite() {
  const garden = { source: 'gardens', minzoom: 13 };
  // The radius differs by shape, so `trueSize` doesn't fit. Two stops are enough, since base 2
  // keeps the radius in metres exact between them.
  const radiusAt = (zoom: number) => [zoom, ['*', ['get', 'radius'], pixelsPerMetre(zoom)]];
  const crown = {
    'circle-radius': [
      'interpolate',
      ['exponential', 2],
      ['zoom'],
      ...radiusAt(10),
      ...radiusAt(22),
    ],
    'circle-color': tones('#2c4a26', '#365a2b', '#26402a'),
    'circle-blur': 0.15,
  };
  return [
    ...groundLayers(above),
    layer('fill', 'lawn', { 'fill-color': tones('#6a8747', '#738d4c', '#627f45') }, garden),
    layer('fill', 'drive', { 'fill-color': '#a3a196' }, garden),
    ...roadLayers(above),
    layer(
      'fill',
      'house',
      { 'fill-color': tones('#9a6650', '#7c8187', '#8b7a66') },
      { minzoom: 13 },
    ),
    layer('fill', 'shade', { 'fill-color': '#000000', 'fill-opacity': 0.22 }, garden),
    layer('circle', 'crown', crown, garden),
    ...labelLayers(above),
  ];
}

/**
 * Built once, when the module loads, and shared by all requests. `sources` must name each source
 * that the layers use; the road maps do without the gardens.
 */
const styles = {
  light: { layers: roadmap(day, day('road', 'geometry.stroke')), sources: ['town'] },
  dark: { layers: roadmap(night, night('transit', 'geometry')), sources: ['town'] },
  satellite: { layers: satellite(), sources: ['town', 'gardens'] },
};

/**
 * Read anew for each request, so that new addresses get their lots. Several records may have the
 * same address, and repeats are passed on to `lotsOf`.
 */
function lotsIn(store: Store) {
  const records = [...store.list(clients), ...store.list(leads), ...store.list(tasks)];
  return lotsOf(
    [office(store), ...records.map(({ place }) => place)].map(({ address }) => address),
  );
}

/**
 * 86400 seconds are a day: a browser may show a new client's lot that much later.
 */
const forADay = (c: Context, body: object) =>
  c.json(body, 200, { 'Cache-Control': 'public, max-age=86400' });

export const stylesDomain: Domain = {
  routes(app, { store }) {
    app.get('/maps/shapes/town.json', (c) => forADay(c, townShapes(lotsIn(store))));
    app.get('/maps/shapes/gardens.json', (c) => forADay(c, gardenShapes(lotsIn(store))));
    for (const [mode, { layers, sources }] of Object.entries(styles)) {
      app.get(`/maps/style/${mode}.json`, (c) => {
        // The addresses are completed per request, as the web address comes from its context. It
        // must end in a slash.
        const named = sources.map((name) => [
          name,
          { type: 'geojson', data: `${c.get('web')}maps/shapes/${name}.json` },
        ]);
        return forADay(c, { version: 8, name: mode, sources: Object.fromEntries(named), layers });
      });
    }
  },
};
