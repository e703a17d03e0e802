import type { Map as LibraryMap } from 'maplibre-gl';
import type { Size } from '../map-geometry';
import type { MarkerIcon } from './view.model';

/** Milliseconds after which a picture from the network counts as failed. */
const LONGEST_WAIT = 30_000;

/** Loads a picture so that a canvas it is drawn on can still be read. */
export function loadPicture(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    const fail = () => reject(new Error(`The picture ${url.slice(0, 100)} could not be loaded`));
    const timer = setTimeout(fail, LONGEST_WAIT);
    image.crossOrigin = 'anonymous';
    image.onload = () => (clearTimeout(timer), resolve(image));
    image.onerror = () => (clearTimeout(timer), fail());
    image.src = url;
  });
}

/** A picture that the library holds, and its size on the screen. */
export interface Picture extends Size {
  name: string;
}

/** The markers' pictures. Each is decoded and handed to the library once for each size at which it is shown. */
export class Pictures {
  /** Every tile keeps a copy of its markers' pictures, so more than two pixels for one costs too much memory. */
  private readonly ratio = Math.min(Math.ceil(devicePixelRatio), 2);
  private readonly pen = document
    .createElement('canvas')
    .getContext('2d', { willReadFrequently: true })!;
  /** By address, then by size. */
  private readonly known = new Map<string, Map<string, Promise<Picture | undefined>>>();
  private count = 0;
  private isDestroyed = false;

  constructor(private readonly map: LibraryMap) {}

  /** Gives nothing for a picture that can't be loaded; the next call tries again. */
  get({ iconUrl, iconSize }: MarkerIcon): Promise<Picture | undefined> {
    let sizes = this.known.get(iconUrl);
    if (!sizes) this.known.set(iconUrl, (sizes = new Map()));
    const size = `${iconSize?.width} ${iconSize?.height}`;
    let picture = sizes.get(size);
    if (!picture) {
      picture = loadPicture(iconUrl)
        .then((image) => this.add(image, iconSize ?? image))
        .catch((error) => {
          console.warn(error);
          sizes.delete(size);
          return undefined;
        });
      sizes.set(size, picture);
    }
    return picture;
  }

  destroy(): void {
    this.isDestroyed = true;
  }

  /** The picture keeps its proportions and stands on the bottom edge, where a pin has its tip. */
  private add(image: HTMLImageElement, { width, height }: Size): Picture | undefined {
    if (this.isDestroyed) return undefined;
    const { pen, ratio } = this;
    const [across, down] = [Math.ceil(width * ratio), Math.ceil(height * ratio)];
    if (pen.canvas.width < across) pen.canvas.width = across;
    if (pen.canvas.height < down) pen.canvas.height = down;
    const scale = Math.min(across / image.width, down / image.height);
    const [wide, high] = [image.width * scale, image.height * scale];
    pen.clearRect(0, 0, across, down);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(image, (across - wide) / 2, down - high, wide, high);
    const name = `own-picture-${++this.count}`;
    this.map.addImage(name, pen.getImageData(0, 0, across, down), { pixelRatio: ratio });
    return { name, width, height };
  }
}
