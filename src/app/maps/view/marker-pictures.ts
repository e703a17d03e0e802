import type { Size, Spot } from '../map-geometry';
import type { MarkerIcon } from './view.model';

/** Milliseconds after which a picture from the network counts as failed. */
const LONGEST_WAIT = 30_000;

/** Loads a picture with CORS, so that a canvas on which it is drawn can still be read. */
export function loadImage(url: string): Promise<HTMLImageElement> {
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

/** A picture that can paint itself into a box of its size, in CSS pixels. */
export interface Picture extends Size {
  paint(pen: CanvasRenderingContext2D): void;
}

let probe: CanvasRenderingContext2D | undefined;

/** Whether a picture is opaque enough to be tapped at a point of its box. A faded pin is, a soft shadow isn't. */
export function isPaintedAt(picture: Picture, { x, y }: Spot): boolean {
  probe ??= Object.assign(document.createElement('canvas'), { width: 1, height: 1 }).getContext(
    '2d',
    { willReadFrequently: true },
  )!;
  probe.setTransform(1, 0, 0, 1, -x, -y);
  probe.clearRect(x, y, 1, 1);
  picture.paint(probe);
  return probe.getImageData(0, 0, 1, 1).data[3] > 100;
}

/**
 * Makes a picture from an image, which keeps its proportions and stands on the bottom edge, where a pin has its tip.
 */
function pictureOf(image: HTMLImageElement, { width, height }: Size): Picture {
  const scale = Math.min(width / image.width, height / image.height);
  const [wide, high] = [image.width * scale, image.height * scale];
  return {
    width,
    height,
    paint: (pen) => pen.drawImage(image, (width - wide) / 2, height - high, wide, high),
  };
}

/** Makes the picture of a cluster: a disc with the number of markers. It has the same colours on every background. */
function clusterPicture(count: number): Picture {
  const radius = 15 + 3 * Math.max(2, String(count).length);
  return {
    width: 2 * radius,
    height: 2 * radius,
    paint(pen) {
      Object.assign(pen, { fillStyle: '#10281b', strokeStyle: 'white', lineWidth: 2 });
      pen.beginPath();
      pen.arc(radius, radius, radius - 1.5, 0, 2 * Math.PI);
      pen.fill();
      pen.stroke();
      Object.assign(pen, { fillStyle: 'white', textAlign: 'center' });
      pen.font = '650 14px Figtree, sans-serif';
      pen.fillText(String(count), radius, radius + 5);
    },
  };
}

/** The pictures of one map. Each is loaded once for each size at which it is shown. */
export class Pictures {
  /** The loaded pictures by address, then by size. */
  private readonly icons = new Map<string, Map<string, Promise<Picture | undefined>>>();
  private readonly clusters = new Map<number, Picture>();

  /** Loads the picture of an icon; undefined if that fails, and the next call tries again. */
  ofIcon({ iconUrl, iconSize }: MarkerIcon): Promise<Picture | undefined> {
    let sizes = this.icons.get(iconUrl);
    if (!sizes) this.icons.set(iconUrl, (sizes = new Map()));
    const size = `${iconSize?.width} ${iconSize?.height}`;
    let picture = sizes.get(size);
    if (!picture) {
      picture = loadImage(iconUrl).then(
        (image) => pictureOf(image, iconSize ?? image),
        (error) => {
          console.warn(error);
          sizes.delete(size);
          return undefined;
        },
      );
      sizes.set(size, picture);
    }
    return picture;
  }

  ofCluster(count: number): Picture {
    if (!this.clusters.has(count)) this.clusters.set(count, clusterPicture(count));
    return this.clusters.get(count)!;
  }
}
