import type { Map as LibraryMap, StyleSpecification } from 'maplibre-gl';
import type { Subscription } from 'rxjs';
import { environment } from '../../core/environment';
import { colourOf, type StyleRule } from '../night-style';
import { timesToRetry } from './retry';

/** The lowest layer: a plain colour, which is all the ground there is while no style can be had. */
const PLAIN = 'own-plain';
const PLAIN_SATELLITE = '#56683f';
/** Milliseconds. */
const LONGEST_WAIT = 30_000;

const noStyle: StyleSpecification = { version: 8, sources: {}, layers: [] };

export const emptyStyle: StyleSpecification = {
  ...noStyle,
  layers: [{ id: PLAIN, type: 'background', paint: { 'background-color': 'transparent' } }],
};

/**
 * The streets or the picture from above, from a style document. Its layers are exchanged one by one below the
 * view's own, so a change of style leaves pins, shapes and a running drag alone.
 */
export class Ground {
  private shown = noStyle;
  private mode = '';
  private colour = '';
  /** Counts the requests, so that only the answer to the last is shown. */
  private request = 0;
  private loading = Promise.resolve();

  /** The style, or data that it names, did not come. */
  private isIncomplete = false;
  private readonly retries: Subscription;

  constructor(private readonly map: LibraryMap) {
    map.on('error', (event) => {
      if ('sourceId' in event && !('tile' in event)) this.isIncomplete = true;
    });
    this.retries = timesToRetry().subscribe(() => {
      if (!this.isIncomplete) return;
      // The library never asks again for a source that has failed.
      this.apply(noStyle);
      this.load();
    });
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

  /** Draws the ground again, into a style that was built anew. */
  restore(): void {
    this.apply(this.shown);
  }

  /** Resolves when the style that was last asked for has come or failed. */
  settled(): Promise<void> {
    return this.loading;
  }

  destroy(): void {
    this.request++;
    this.retries.unsubscribe();
  }

  private load(): void {
    this.paintPlain();
    this.isIncomplete = false;
    const request = ++this.request;
    this.loading = fetchStyle(this.mode)
      .then((style) => void (request === this.request && this.apply(style)))
      .catch((error) => {
        if (request !== this.request) return;
        console.warn('The map style could not be loaded', error);
        this.isIncomplete = true;
        this.apply(noStyle);
      });
  }

  /** Tells whether the map has layers now: it has none while the device has taken its graphics context away. */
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
      const isKept = JSON.stringify(source) === JSON.stringify(style.sources[id]);
      if (!isKept && map.getSource(id)) map.removeSource(id);
    }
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
