import type * as MapLibre from 'maplibre-gl';
import { workerScriptUrl } from '../../core/worker-script';

export type MapLibrary = typeof MapLibre;

let loading: Promise<MapLibrary> | undefined;

/** Loads the map library and its worker, once. After a failure the next call tries again. */
export function loadMapLibrary(): Promise<MapLibrary> {
  return (loading ??= load().catch((error) => {
    loading = undefined;
    throw error;
  }));
}

async function load(): Promise<MapLibrary> {
  const library = await import('maplibre-gl');
  library.setWorkerUrl(
    await workerScriptUrl('maplibre/maplibre-gl-worker.mjs', library.getVersion()),
  );
  return library;
}
