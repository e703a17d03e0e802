import { Service } from '@angular/core';
import { Canvas, CanvasOptions, FabricObject, Group, PencilBrush } from 'fabric';

/** A canvas that stays sharp while CSS enlarges it. */
export class DrawingCanvas extends Canvas {
  /** Factor that multiplies the resolution, from the next `setDimensions` on. */
  declare sharpness?: number;

  override getRetinaScaling(): number {
    return super.getRetinaScaling() * (this.sharpness ?? 1);
  }

  /** Discards the stroke that is being drawn, and draws nothing until the next press. */
  dropStroke(): void {
    const { color, width } = this.freeDrawingBrush!;
    // the old brush would go on from its last point
    this.freeDrawingBrush = Object.assign(new PencilBrush(this), { color, width });
    this._isCurrentlyDrawing = false;
    this.clearContext(this.contextTop);
  }
}

/** Creates drawing canvases with the app's defaults. Objects are positioned by their centre. */
@Service()
export class CanvasService {
  /** Creates a canvas on an element; null when the library fails. */
  createDrawingCanvas(
    element: string | HTMLCanvasElement,
    width?: number,
    height?: number,
    options: Partial<CanvasOptions> = {},
  ): DrawingCanvas | null {
    try {
      const canvas = new DrawingCanvas(element, { width, height, ...options });
      // white handles with a dark edge show on any photo
      Object.assign(FabricObject.ownDefaults, {
        transparentCorners: false,
        cornerStyle: 'circle',
        cornerColor: '#ffffff',
        cornerStrokeColor: '#242424',
        borderColor: '#ffffff',
        borderOpacityWhenMoving: 1,
        lockScalingFlip: true,
      });
      return canvas;
    } catch (error) {
      console.error('Error while creating a canvas: ', error);
      return null;
    }
  }

  /** Turns drawing on or off. Returns whether it is on now; null without a canvas. */
  toggleDrawingMode(canvas: Canvas | null | undefined, color = '', width = 10): boolean | null {
    if (!canvas) return null;
    if (!canvas.isDrawingMode) {
      const brush = (canvas.freeDrawingBrush = new PencilBrush(canvas));
      if (color) brush.color = color;
      if (Number.isInteger(width) && width > 0) brush.width = width;
    }
    return (canvas.isDrawingMode = !canvas.isDrawingMode);
  }

  centerObjectOnCanvas(
    canvas: Canvas,
    object: FabricObject,
    width?: number,
    height?: number,
  ): void {
    object.set({
      left: this.getCenteredCoordinate(canvas, 'width', width),
      top: this.getCenteredCoordinate(canvas, 'height', height),
    });
    object.setCoords();
  }

  getCenteredCoordinate(canvas: Canvas, dimension: 'width' | 'height', value?: number): number {
    return (value ?? canvas[dimension]) / 2;
  }

  /** Adds the shapes of an SVG picture as one group, in the middle of the canvas. */
  addSvgJsonObjectsToCanvas(
    canvas: Canvas,
    svg: { objects: (FabricObject | null)[] },
    maxWidth = 55,
    maxHeight = 55,
  ): Group | undefined {
    const shapes = svg.objects.filter((shape) => !!shape);
    if (!shapes.length) return undefined;
    const group = new Group(shapes);
    if (group.height > group.width) group.scaleToHeight(Math.trunc(maxHeight));
    else group.scaleToWidth(Math.trunc(maxWidth));
    this.centerObjectOnCanvas(canvas, group);
    canvas.add(group);
    return group;
  }

  /** Redraws a group after one of its members has changed. */
  updateGroup(group?: Group): void {
    if (!group || group.group) return;
    group.setCoords();
    group.set('dirty', true);
  }
}
