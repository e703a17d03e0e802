import type * as MapLibre from 'maplibre-gl';

export type MapLibrary = typeof MapLibre;

let loading: Promise<MapLibrary> | undefined;

/** Fetches the map library and its worker, once. After a failure the next call tries again. */
export function loadMapLibrary(): Promise<MapLibrary> {
  return (loading ??= load().catch((error) => {
    loading = undefined;
    throw error;
  }));
}

async function load(): Promise<MapLibrary> {
  const library = await import('maplibre-gl');
  // The file's name has no hash, and a cached worker of another version would not understand the library.
  const address = `maplibre/maplibre-gl-worker.mjs?v=${library.getVersion()}`;
  const reply = await fetch(new URL(address, document.baseURI));
  if (!reply.ok) throw new Error(`The map's worker could not be loaded: ${reply.status}`);
  // From memory it starts without network, and whatever type the web server gives to ".mjs".
  const script = new Blob([await reply.text()], { type: 'text/javascript' });
  library.setWorkerUrl(URL.createObjectURL(script));
  return library;
}
