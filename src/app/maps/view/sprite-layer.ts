import type { CustomLayerInterface, Map as LibraryMap } from 'maplibre-gl';
import { Atlas } from './atlas';
import type { Picture } from './marker-pictures';

/** A picture, with the distance of its top left corner from that of the map in CSS pixels. */
export interface Sprite {
  picture: Picture;
  left: number;
  top: number;
}

const VERTEX_SHADER = `#version 300 es
  uniform vec2 screen;
  layout(location = 0) in vec2 onScreen;
  layout(location = 1) in vec3 inAtlas;
  out vec3 texel;
  void main() {
    texel = inAtlas + vec3(0, 0, 0.5);
    gl_Position = vec4(onScreen / screen * vec2(2, -2) + vec2(-1, 1), 0, 1);
  }`;

const FRAGMENT_SHADER = `#version 300 es
  precision highp float;
  uniform lowp sampler2DArray atlas;
  in vec3 texel;
  out vec4 colour;
  void main() {
    vec4 found = texelFetch(atlas, ivec3(texel), 0);
    colour = vec4(found.rgb * found.a, found.a);
  }`;

/** Count of numbers for one vertex: x and y on the screen, then x, y and page in the atlas. */
const STRIDE = 5;
/**
 * Corners of the two triangles that make up a sprite, as shares of its size. Instances of one quad would need fewer
 * numbers, but some drivers treat each instance as a draw call of its own.
 */
// prettier-ignore
const CORNERS = [[0, 0], [1, 0], [0, 1], [0, 1], [1, 0], [1, 1]].map(([across, down]) => ({ across, down }));

/**
 * Draws all markers in one call, from one texture. The library's own symbol layer would copy every picture into
 * every tile, move a dragged marker through its worker, and let new markers blink while it looks for collisions.
 */
export class SpriteLayer implements CustomLayerInterface {
  readonly id = 'own-sprites';
  readonly type = 'custom';
  private draw?: (sprites: readonly Sprite[]) => void;

  /** Takes `inView`, which returns the sprites of the present frame, from the back to the front. */
  constructor(
    private readonly map: LibraryMap,
    private readonly inView: () => readonly Sprite[],
  ) {}

  render(gl: WebGL2RenderingContext): void {
    const sprites = this.inView();
    if (sprites.length) (this.draw ??= prepare(this.map, gl))(sprites);
  }
}

/**
 * Compiles the shaders and returns the function that draws sprites. Everything that it creates is freed with the
 * graphics context, which the library releases when the map is destroyed.
 */
function prepare(map: LibraryMap, gl: WebGL2RenderingContext) {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX_SHADER],
    [gl.FRAGMENT_SHADER, FRAGMENT_SHADER],
  ] as const) {
    const shader = gl.createShader(type)!;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  const screen = gl.getUniformLocation(program, 'screen');
  const [atlas, buffer, layout] = [new Atlas(gl), gl.createBuffer(), gl.createVertexArray()];
  gl.bindVertexArray(layout);
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  for (const [location, size] of [2, 3].entries()) {
    gl.enableVertexAttribArray(location);
    gl.vertexAttribPointer(location, size, gl.FLOAT, false, STRIDE * 4, location * 8);
  }

  let numbers = new Float32Array();
  return (sprites: readonly Sprite[]) => {
    const scale = gl.drawingBufferWidth / (2 * map.project(map.getCenter()).x);
    // The library lowers the density of a canvas that would be wider or higher than 4096 pixels.
    const ratio = scale < 0.99 * map.getPixelRatio() ? scale : map.getPixelRatio();
    const slots = atlas.hold(new Set(sprites.map(({ picture }) => picture)), ratio);
    const stretch = ratio / atlas.density;
    const needed = sprites.length * CORNERS.length * STRIDE;
    if (numbers.length < needed) numbers = new Float32Array(2 * needed);
    let end = 0;
    for (const { picture, left, top } of sprites) {
      const slot = slots.get(picture);
      if (!slot) continue;
      // On whole pixels the pictures stay sharp.
      const [x, y] = [Math.round(left * scale), Math.round(top * scale)];
      for (const { across, down } of CORNERS) {
        numbers[end++] = x + across * slot.width * stretch;
        numbers[end++] = y + down * slot.height * stretch;
        numbers[end++] = slot.x + across * slot.width;
        numbers[end++] = slot.y + down * slot.height;
        numbers[end++] = slot.page;
      }
    }
    gl.useProgram(program);
    gl.uniform2f(screen, gl.drawingBufferWidth, gl.drawingBufferHeight);
    gl.bindVertexArray(layout);
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
    gl.bufferData(gl.ARRAY_BUFFER, numbers.subarray(0, end), gl.STREAM_DRAW);
    gl.disable(gl.DEPTH_TEST);
    gl.drawArrays(gl.TRIANGLES, 0, end / STRIDE);
    gl.bindVertexArray(null);
  };
}
