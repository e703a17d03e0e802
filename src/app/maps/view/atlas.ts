import type { Picture } from './marker-pictures';

/** Side of a page in pixels. A page takes 4 MB. */
const PAGE = 1024;
const MOST_PAGES = 16;
/** Pixels that the pictures in view may take. The rest is for gaps between them and for the next ones. */
const ROOM = (MOST_PAGES * PAGE * PAGE) / 2;

/** Position of a picture in the atlas, in pixels. */
export interface Slot {
  page: number;
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * The texture that holds the markers' pictures, pixel for pixel as the screen shows them. It is a cache: a picture is
 * painted when it first comes into view, and when the pages are full it starts again with those that are in view. When
 * even those are too many, they are painted with fewer pixels.
 */
export class Atlas {
  private readonly slots = new Map<Picture, Slot>();
  private readonly pen = document
    .createElement('canvas')
    .getContext('2d', { willReadFrequently: true })!;
  private texture?: WebGLTexture;
  private pages = 1;
  /** Pixels of the atlas for one CSS pixel. */
  density = 0;
  /** End of the last row of pictures, where the next one goes. */
  private next = { page: 0, x: 0, y: 0, height: 0 };

  constructor(private readonly gl: WebGL2RenderingContext) {}

  /** Binds the texture, and adds the pictures that it lacks. `ratio` is the density of the map's canvas. */
  hold(pictures: ReadonlySet<Picture>, ratio: number): ReadonlyMap<Picture, Slot> {
    const { gl, slots } = this;
    const density = this.densityFor(pictures, ratio);
    if (density !== this.density) this.clear(density);
    gl.bindTexture(gl.TEXTURE_2D_ARRAY, this.texture!);
    let added = this.allot(pictures);
    while ([...pictures].some((picture) => !slots.has(picture))) {
      const isMostlyInView = slots.size < 2 * pictures.size;
      if (isMostlyInView) this.pages = Math.min(2 * this.pages, MOST_PAGES);
      this.clear(density);
      added = this.allot(pictures);
      if (this.pages === MOST_PAGES) break;
    }
    for (const row of added) this.upload(row);
    return slots;
  }

  private densityFor(pictures: ReadonlySet<Picture>, ratio: number): number {
    let area = 0;
    for (const { width, height } of pictures) area += width * height;
    let density = ratio;
    // Going back up takes room to spare, or panning at the limit would repaint everything again and again.
    while (area * density ** 2 > (density > this.density && this.texture ? ROOM / 2 : ROOM))
      density /= 2;
    return density;
  }

  private clear(density: number): void {
    const { gl } = this;
    this.density = density;
    this.slots.clear();
    this.next = { page: 0, x: 0, y: 0, height: 0 };
    gl.deleteTexture(this.texture ?? null);
    gl.bindTexture(gl.TEXTURE_2D_ARRAY, (this.texture = gl.createTexture()));
    gl.texStorage3D(gl.TEXTURE_2D_ARRAY, 1, gl.RGBA8, PAGE, PAGE, this.pages);
  }

  /** Finds slots for the pictures that have none, until the pages are full. Returns those pictures, row by row. */
  private allot(pictures: ReadonlySet<Picture>): Picture[][] {
    const added: Picture[][] = [[]];
    const inPixels = (length: number) => Math.min(Math.ceil(length * this.density) || 1, PAGE);
    for (const picture of pictures) {
      if (this.slots.has(picture)) continue;
      const [width, height] = [inPixels(picture.width), inPixels(picture.height)];
      let { page, x, y, height: rowHeight } = this.next;
      if (x + width > PAGE) [x, y, rowHeight] = [0, y + rowHeight, 0];
      if (y + height > PAGE) [page, x, y, rowHeight] = [page + 1, 0, 0, 0];
      if (page === this.pages) break;
      if (!x) added.push([]);
      this.slots.set(picture, { page, x, y, width, height });
      this.next = { page, x: x + width, y, height: Math.max(rowHeight, height) };
      added.at(-1)!.push(picture);
    }
    return added;
  }

  /**
   * Paints a row of pictures and copies them into the texture together, because reading the canvas is what takes the
   * time.
   */
  private upload(row: readonly Picture[]): void {
    if (!row.length) return;
    const { gl, pen, density } = this;
    const slots = row.map((picture) => this.slots.get(picture)!);
    const { page, x, y } = slots[0];
    const width = slots.at(-1)!.x + slots.at(-1)!.width - x;
    const height = Math.max(...slots.map((slot) => slot.height));
    if (pen.canvas.width < width) pen.canvas.width = width;
    if (pen.canvas.height < height) pen.canvas.height = height;
    pen.resetTransform();
    pen.clearRect(0, 0, width, height);
    pen.imageSmoothingQuality = 'medium';
    for (const [index, picture] of row.entries()) {
      pen.setTransform(density, 0, 0, density, slots[index].x - x, 0);
      picture.paint(pen);
    }
    const pixels = new Uint8Array(pen.getImageData(0, 0, width, height).data.buffer);
    // prettier-ignore
    gl.texSubImage3D(gl.TEXTURE_2D_ARRAY, 0, x, y, page, width, height, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  }
}
