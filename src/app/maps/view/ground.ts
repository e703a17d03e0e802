import type { Map as LibraryMap, StyleSpecification } from 'maplibre-gl';
import type { Subscription } from 'rxjs';
import { environment } from '../../core/environment';
import { colourOf, type StyleRule } from '../night-style';
import { timesToRetry } from './retry';

/** Id of the lowest layer: a plain colour, which is all that is shown when no style can be loaded. */
const PLAIN = 'own-plain';
const PLAIN_SATELLITE = '#56683f';
/** Milliseconds after which loading a style or a tile times out. */
const LONGEST_WAIT = 30_000;

/** Fields that the library adds to an error of a source. */
interface SourceFailure {
  sourceId?: string;
  tile?: unknown;
  error: { url?: string };
}

const noStyle: StyleSpecification = { version: 8, sources: {}, layers: [] };

export const emptyStyle: StyleSpecification = {
  ...noStyle,
  layers: [{ id: PLAIN, type: 'background', paint: { 'background-color': 'transparent' } }],
};

/**
 * The background of the map, streets or satellite pictures, from a style document. Its layers are replaced one by one
 * below the view's own, so a change of style leaves pins, shapes and a running drag alone.
 */
export class Ground {
  private shown = noStyle;
  private mode = '';
  private colour = '';
  /** Number of style requests so far, so that only the answer to the last one is shown. */
  private request = 0;
  private loading = Promise.resolve();

  /** Whether the style couldn't be loaded. */
  private hasFailed = false;
  /** Ids of the sources that must be added anew: the library never retries a source or a tile that has failed. */
  private readonly failedSources = new Set<string>();
  /** Address of the tile that failed last, by source. */
  private readonly failedTiles = new Map<string, string>();
  private readonly retries: Subscription;

  constructor(private readonly map: LibraryMap) {
    map.on('error', (event) => {
      const { sourceId, tile, error } = event as SourceFailure;
      if (!sourceId) return;
      if (!tile) this.failedSources.add(sourceId);
      else if (error.url) this.failedTiles.set(sourceId, error.url);
    });
    this.retries = timesToRetry().subscribe(() => void this.retry());
  }

  show(isSatellite: boolean, rules?: readonly StyleRule[]): void {
    const mode = isSatellite ? 'satellite' : rules?.length ? 'dark' : 'light';
    if (mode === this.mode) return;
    this.mode = mode;
    const land = getComputedStyle(this.map.getContainer()).getPropertyValue('--map-land');
    const colour = isSatellite ? PLAIN_SATELLITE : (colourOf(rules ?? [], '', 'geometry') ?? land);
    this.colour = colour.trim() || 'white';
    this.load();
  }

  /** Draws the background again after the map's style was rebuilt. */
  restore(): void {
    this.apply(this.shown);
  }

  /** Resolves when the last requested style has loaded or failed. */
  settled(): Promise<void> {
    return this.loading;
  }

  destroy(): void {
    this.request++;
    this.retries.unsubscribe();
  }

  /**
   * Loads again what has failed. Adding a source anew drops the tiles that it shows, so that waits until a failed tile
   * can be loaded. The library's `refreshTiles` stops all drawing while a failed raster tile is being loaded.
   */
  private async retry(): Promise<void> {
    if (this.hasFailed || this.failedSources.size) return this.load();
    const { request } = this;
    for (const [id, url] of [...this.failedTiles]) {
      const reply = await fetch(url, { signal: AbortSignal.timeout(LONGEST_WAIT) }).catch(
        () => undefined,
      );
      if (reply?.ok && request === this.request) this.failedSources.add(id);
    }
    if (this.failedSources.size && request === this.request) this.load();
  }

  private load(): void {
    this.paintPlain();
    this.hasFailed = false;
    const request = ++this.request;
    this.loading = fetchStyle(this.mode)
      .then((style) => void (request === this.request && this.apply(style)))
      .catch((error) => {
        if (request !== this.request) return;
        console.warn('The map style could not be loaded', error);
        this.hasFailed = true;
        this.apply(noStyle);
      });
  }

  /**
   * Paints the plain colour. Returns whether the map has layers now: it has none while the device has taken its
   * graphics context away.
   */
  private paintPlain(): boolean {
    if (!this.map.getLayer(PLAIN)) return false;
    this.map.setPaintProperty(PLAIN, 'background-color', this.colour);
    return true;
  }

  private apply(style: StyleSpecification): void {
    const { map, shown } = this;
    this.shown = style;
    if (!this.paintPlain()) return;
    for (const { id } of shown.layers) if (map.getLayer(id)) map.removeLayer(id);
    // A source that both styles have stays loaded.
    for (const [id, source] of Object.entries(shown.sources)) {
      const isKept =
        !this.failedSources.has(id) && JSON.stringify(source) === JSON.stringify(style.sources[id]);
      if (isKept) continue;
      if (map.getSource(id)) map.removeSource(id);
      this.failedTiles.delete(id);
    }
    this.failedSources.clear();
    if ((style.glyphs ?? null) !== map.getGlyphs()) map.setGlyphs(style.glyphs);
    for (const { id } of map.getSprite()) map.removeSprite(id);
    const { sprite = [] } = style;
    const sprites = typeof sprite === 'string' ? [{ id: 'default', url: sprite }] : sprite;
    for (const { id, url } of sprites) map.addSprite(id, url);

    for (const [id, source] of Object.entries(style.sources)) {
      if (!map.getSource(id)) map.addSource(id, source);
    }
    const lowestOwn = map.getLayersOrder()[1];
    for (const layer of style.layers) map.addLayer(layer, lowestOwn);
  }
}

async function fetchStyle(mode: string): Promise<StyleSpecification> {
  const reply = await fetch(`${environment.map_styles_url}/${mode}.json`, {
    signal: AbortSignal.timeout(LONGEST_WAIT),
  });
  if (!reply.ok) throw new Error(`The server answered ${reply.status}`);
  const style: Partial<StyleSpecification> = await reply.json();
  if (!style.sources || !Array.isArray(style.layers)) throw new Error('The reply is no style');
  return style as StyleSpecification;
}
