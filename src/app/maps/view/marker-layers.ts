import type { LayerSpecification, SourceSpecification } from 'maplibre-gl';

export const MARKERS = 'own-markers';
/** Holds the one marker that is being dragged, so that a move doesn't redraw all the others. */
export const DRAGGED = 'own-dragged';
export const CLUSTERS = 'own-clusters';
/** From this zoom of the library on, 12 of the app, every marker stands by itself. */
export const UNCLUSTERED_ZOOM = 11;

export const noFeatures = { type: 'FeatureCollection' as const, features: [] };

export const markerSources: Record<string, SourceSpecification> = {
  [MARKERS]: {
    type: 'geojson',
    data: noFeatures,
    // A symbol is drawn whole by the tile of its point, so tiles need not overlap.
    buffer: 0,
    clusterMaxZoom: UNCLUSTERED_ZOOM - 1,
    clusterMinPoints: 4,
    clusterRadius: 60,
  },
  [DRAGGED]: { type: 'geojson', data: noFeatures, buffer: 0 },
};

const pinsOf = (source: string): LayerSpecification => ({
  id: source,
  source,
  type: 'symbol',
  filter: ['has', 'picture'],
  layout: {
    'icon-image': ['get', 'picture'],
    'icon-anchor': 'top-left',
    'icon-offset': ['array', 'number', 2, ['get', 'offset']],
    'icon-allow-overlap': true,
    'icon-ignore-placement': true,
  },
});

/** From the bottom up. A cluster has the same colours on every ground. */
export const markerLayers: LayerSpecification[] = [
  pinsOf(MARKERS),
  {
    id: CLUSTERS,
    source: MARKERS,
    type: 'circle',
    filter: ['has', 'point_count'],
    paint: {
      'circle-radius': ['step', ['get', 'point_count'], 18, 100, 21, 1000, 24],
      'circle-color': '#10281b',
      'circle-stroke-color': '#ffffff',
      'circle-stroke-width': 2,
    },
  },
  {
    id: `${CLUSTERS}-count`,
    source: MARKERS,
    type: 'symbol',
    filter: ['has', 'point_count'],
    layout: {
      'text-field': ['to-string', ['get', 'point_count']],
      'text-font': ['Figtree Bold', 'Figtree'],
      'text-size': 14,
      'text-allow-overlap': true,
      'text-ignore-placement': true,
    },
    paint: { 'text-color': '#ffffff' },
  },
  pinsOf(DRAGGED),
];
