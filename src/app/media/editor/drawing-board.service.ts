import { computed, DestroyRef, inject, Injectable, signal } from '@angular/core';
import {
  FabricObject,
  Group,
  IText,
  Path,
  Textbox,
  TPointerEvent,
  loadSVGFromString,
} from 'fabric';
import { Subject } from 'rxjs';
import type { Size } from '../../offline/files/pictures';
import { CanvasService, DrawingCanvas } from './canvas.service';
import {
  ARROWS,
  calculateCoordsPostQuadRotation,
  Drawing,
  restrictObjMoveToCanvasEdge,
  scalePlacement,
} from './drawing';
import {
  createBadge,
  createEditableNumberCanvasInput,
  keepUpright,
  labelOf,
  LONGEST_NUMBER,
} from './number-badge';
import { withoutCache } from './render';
import { loadSticker } from './stickers';

const text_color = '#dfff30';
const text_size = 30;
/** Pixels of the canvas's longer side up to which zooming in raises its resolution. */
const SHARPEST = 2560;
/** Milliseconds within which both fingers of a pinch touch the screen. */
const PINCH_DELAY = 250;
const RIGHT_TO_LEFT = /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}]/u;

/** The transparent canvas over the picture: its texts, stickers, badges and strokes, and how they behave. */
@Injectable()
export class DrawingBoardService {
  private readonly canvasService = inject(CanvasService);

  /** Emits when the user has changed what is on the canvas. */
  readonly changed$ = new Subject<void>();
  readonly selectedObject = signal<FabricObject | undefined>(undefined);
  /** The textbox in which a badge's number is being typed. */
  readonly textForEditing = signal<Textbox | null>(null);
  readonly isITextSelected = computed(
    () => this.selectedObject() instanceof IText && !this.textForEditing(),
  );
  readonly isTrashVisible = signal(false);
  readonly isMouseOverTrash = signal(false);

  private canvas!: DrawingCanvas;
  private host!: BoardHost;
  private zoom = 1;
  /** The badge that was tapped once: a second tap opens its number. */
  private tapped?: FabricObject;
  /** Number of calls of `show`, so that a sticker that loads late isn't put on another picture. */
  private shown = 0;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.changed$.complete();
      this.shown++;
      this.canvas?.dispose().catch(console.error);
    });
  }

  /** Creates the canvas. Returns false when the browser can't. */
  createCanvas(element: HTMLCanvasElement, host: BoardHost): boolean {
    const options = { selection: false, targetFindTolerance: 12, uniScaleKey: null };
    const canvas = this.canvasService.createDrawingCanvas(element, 1, 1, options);
    if (!canvas) return false;
    [this.canvas, this.host] = [canvas, host];
    this.addCanvasEvents();
    return true;
  }

  get isTyping(): boolean {
    const active = this.canvas?.getActiveObject();
    return active instanceof IText && active.isEditing;
  }

  /**
   * Replaces the objects on the canvas. The new ones were placed on a canvas of `width` pixels, and are scaled to
   * `size`.
   */
  show(objects: FabricObject[], width: number, size: Size): void {
    this.shown++;
    this.deselect();
    this.canvas.remove(...this.canvas.getObjects());
    this.canvas.add(...objects);
    objects.forEach(keepUpright);
    this.resize(size, width || size.width);
  }

  resize(size: Size, from = this.canvas.width): void {
    const longer = Math.max(size.width, size.height) * devicePixelRatio;
    this.canvas.sharpness = Math.max(1, Math.min(Math.ceil(this.zoom), SHARPEST / longer));
    this.canvas.setDimensions(size);
    for (const object of this.canvas.getObjects()) {
      object.set(scalePlacement(object, size.width / from)).setCoords();
    }
    this.canvas.renderAll();
  }

  /**
   * Adapts the canvas to CSS that enlarges it by `zoom`: its resolution follows, and the handles keep their size on the
   * screen.
   */
  setZoom(zoom: number): void {
    const isNewStep = Math.ceil(zoom) !== Math.ceil(this.zoom);
    this.zoom = zoom;
    if (!this.canvas) return;
    if (isNewStep) this.resize({ width: this.canvas.width, height: this.canvas.height });
    this.followSelection();
  }

  /** Rotates the objects together with the picture by a quarter turn, after which the picture has `size`. */
  turn(delta: number, size: Size): void {
    const { width, height } = this.canvas;
    for (const object of this.canvas.getObjects()) {
      keepUpright(object.set(calculateCoordsPostQuadRotation(object, delta, { width, height })));
    }
    this.resize(size, height);
  }

  getSerializedObjects(): Pick<Drawing, 'objects' | 'width' | 'height'> {
    const { width, height } = this.canvas;
    return { objects: this.canvas.toObject(['name']).objects, width, height };
  }

  // ── tools ──

  addText(): void {
    const text = new IText('Comment', {
      fill: text_color,
      fontSize: text_size,
      fontFamily: 'Figtree',
      fontWeight: 'bold',
      textAlign: 'center',
      stroke: '#000000',
      strokeWidth: 2,
      strokeLineJoin: 'round',
      paintFirst: 'stroke',
    });
    this.addCentred(text);
    this.startTyping(text);
  }

  /** Adds a sticker. Fails when it can't be loaded. */
  async addSticker(path: string): Promise<void> {
    const shown = this.shown;
    const svg = await loadSVGFromString(await (await loadSticker(path)).text());
    if (shown !== this.shown) return;
    const group = this.canvasService.addSvgJsonObjectsToCanvas(this.canvas, svg);
    if (!group) throw new Error(`Invalid SVG result structure: ${path}`);
    this.present(group);
  }

  addNewNumberPicker(): void {
    this.addCentred(createBadge(text_size));
  }

  /** Sets the brush; without one, painting is off. */
  setBrush(brush?: { color: string; width: number }): void {
    if (!this.canvas) return;
    this.canvas.isDrawingMode = false;
    if (brush) this.canvasService.toggleDrawingMode(this.canvas, brush.color, brush.width);
  }

  recolorText(fill: string): void {
    this.selectedObject()?.set({ fill });
    this.commit();
  }

  /** Removes the object that was added or touched last. Returns false when there is none. */
  undo(): boolean {
    this.deselect();
    const top = this.canvas.getObjects().at(-1);
    if (top) this.remove(top);
    return !!top;
  }

  exitTextEdit(): void {
    if (this.isTyping) (this.canvas.getActiveObject() as IText).exitEditing();
  }

  deselect(): void {
    this.exitTextEdit();
    this.canvas.discardActiveObject();
    this.canvas.requestRenderAll();
  }

  /** Handles the keys that select, move and edit objects. Returns false for any other key. */
  onKey({ key, shiftKey }: KeyboardEvent): boolean {
    const [object, objects] = [this.selectedObject(), this.canvas.getObjects()];
    const [x, y] = ARROWS[key] ?? [0, 0];
    if (key === ' ' && objects.length) {
      this.select(objects[(objects.indexOf(object!) + 1) % objects.length]);
    } else if (!object) return false;
    else if (key === 'Delete' || key === 'Backspace') this.remove(object);
    else if (key === 'Enter' && object instanceof IText) this.startTyping(object);
    else if (key === 'Enter') this.openNumber(object);
    else if (x || y) {
      const { left, top, scaleX, scaleY, angle } = object;
      const growth = 1.1 ** -y;
      if (!shiftKey) this.keepOnCanvas(object.set({ left: left + x * 8, top: top + y * 8 }));
      else object.set({ angle: angle + x * 15, scaleX: scaleX * growth, scaleY: scaleY * growth });
      keepUpright(object);
      object.setCoords();
      this.commit();
    } else return false;
    return true;
  }

  // ── how objects behave ──

  private addCanvasEvents(): void {
    const canvas = this.canvas;
    for (const event of ['selection:created', 'selection:updated', 'selection:cleared'] as const) {
      canvas.on(event, () => this.followSelection());
    }
    canvas.on('object:added', ({ target }) => this.prepare(target));
    canvas.on('path:created', () => this.commit());
    canvas.on('object:rotating', ({ target }) => keepUpright(target));
    canvas.on('object:modified', () => this.commit());
    canvas.on('mouse:down', ({ e, target }) => {
      if (!target || canvas.isDrawingMode) return;
      this.host.holdObject(true);
      // a click that sets the caret must not take the focus from the text
      if (this.isTyping) e.preventDefault();
      else if (canvas.bringObjectToFront(target)) this.commit();
    });
    canvas.on('object:moving', ({ e, target }) => {
      this.isTrashVisible.set(true);
      this.isMouseOverTrash.set(this.host.isOverTrash(pointOf(e)));
      this.keepOnCanvas(target);
    });
    canvas.on('mouse:up', ({ target, transform }) => {
      const object = transform?.target ?? target;
      if (object && this.isMouseOverTrash()) this.remove(object);
      else if (object && !canvas.isDrawingMode) this.countTap(object, !!transform?.actionPerformed);
      this.isTrashVisible.set(false);
      this.isMouseOverTrash.set(false);
      this.host.holdObject(false);
    });
    // A pinch draws nothing. A palm that comes down later leaves the stroke alone.
    let firstTouchAt = 0;
    canvas.upperCanvasEl.addEventListener('touchstart', (event) => {
      const fingers = event.targetTouches.length;
      if (fingers === event.changedTouches.length) firstTouchAt = event.timeStamp;
      const isPinch = fingers > 1 && event.timeStamp - firstTouchAt < PINCH_DELAY;
      if (isPinch && canvas.isDrawingMode) canvas.dropStroke();
    });
    // the library waits for a release that never comes when the phone takes a touch away
    canvas.upperCanvasEl.addEventListener('touchcancel', (event) => {
      this.isMouseOverTrash.set(false);
      canvas._onTouchEnd(event);
    });
    canvas.on('text:editing:entered', ({ target }) => {
      // a phone's keyboard has been put away, or the focus has gone on
      target.hiddenTextarea?.addEventListener(
        'blur',
        () => target.isEditing && this.exitTextEdit(),
      );
    });
    canvas.on('text:changed', ({ target }) => {
      target.set('direction', RIGHT_TO_LEFT.test(target.text) ? 'rtl' : 'ltr');
      this.commit();
    });
    canvas.on('text:editing:exited', ({ target }) => {
      if (document.activeElement === document.body) this.host.stage.focus({ preventScroll: true });
      // the library may be in the middle of deselecting it
      if (!target.text.trim()) queueMicrotask(() => target.canvas && this.remove(target));
    });
  }

  private prepare(object: FabricObject): void {
    // with all eight handles, a finger would find no place to drag a sticker by
    object.setControlsVisibility({ ml: false, mt: false, mr: false, mb: false });
    // a ring drawn around something doesn't cover it
    object.perPixelTargetFind = object instanceof Path;
    withoutCache(object);
    if (object instanceof IText) object.hiddenTextareaContainer = this.host.stage;
  }

  private followSelection(): void {
    const [before, object] = [this.selectedObject(), this.canvas.getActiveObject()];
    if (before) before.perPixelTargetFind = before instanceof Path;
    if (object !== before) this.tapped = undefined;
    this.selectedObject.set(object);
    if (!object) return;
    const px = (size: number) => size / this.zoom;
    object.set({ cornerSize: px(14), touchCornerSize: px(36), padding: px(10) });
    object.set({ borderScaleFactor: px(1.5), perPixelTargetFind: false });
    if (object.controls['mtr']) object.controls['mtr'].offsetY = px(-32);
    object.setCoords();
    this.canvas.requestRenderAll();
  }

  private countTap(object: FabricObject, wasDragged: boolean): void {
    const isSecond = this.tapped === object && !wasDragged;
    this.tapped = isSecond || wasDragged ? undefined : object;
    if (isSecond) this.openNumber(object);
  }

  private openNumber(badge: FabricObject): void {
    const label = labelOf(badge);
    if (!label) return;
    const box = createEditableNumberCanvasInput(badge, label);
    box.on('changed', () => {
      if (box.text.length > LONGEST_NUMBER || box.text.includes('\n')) box.exitEditing();
    });
    // the double click that opens the number would put the caret before it
    box.on('mousedblclick', () => box.selectAll());
    box.on('editing:exited', () => {
      const text = box.text.trim().slice(0, LONGEST_NUMBER) || label.text;
      label.set({ text, visible: true, underline: true });
      this.canvasService.updateGroup(badge as Group);
      this.textForEditing.set(null);
      this.commit();
      // the library may be in the middle of selecting something else
      queueMicrotask(() => {
        if (this.canvas.getActiveObject() === box && badge.canvas) this.select(badge);
        this.canvas.remove(box);
      });
    });
    label.set('visible', false);
    this.canvasService.updateGroup(badge as Group);
    this.canvas.add(box);
    this.textForEditing.set(box);
    this.startTyping(box);
    box.hiddenTextarea?.setAttribute('enterkeyhint', 'done');
  }

  /** Starts editing a text. Must be called in the user's tap, or iOS shows no keyboard. */
  private startTyping(text: IText | Textbox): void {
    this.select(text);
    text.enterEditing();
    text.selectAll();
  }

  private keepOnCanvas(object: FabricObject): void {
    const size = { width: object.getScaledWidth(), height: object.getScaledHeight() };
    object.set(restrictObjMoveToCanvasEdge(object, size, this.canvas));
  }

  private addCentred(object: FabricObject): void {
    this.canvasService.centerObjectOnCanvas(this.canvas, object);
    this.canvas.add(object);
    this.present(object);
  }

  /**
   * Selects a new object. While the picture is zoomed in, it is placed in the visible part, at its usual size on the
   * screen.
   */
  private present(object: FabricObject): void {
    if (this.zoom > 1) {
      const stage = this.host.stage.getBoundingClientRect();
      const { x, y } = this.canvas.getElement().getBoundingClientRect();
      const left = (stage.x + stage.width / 2 - x) / this.zoom;
      object.set({ left, top: (stage.y + stage.height / 2 - y) / this.zoom });
      object.scale(object.scaleX / this.zoom);
    }
    this.select(object);
    this.commit();
  }

  private select(object: FabricObject): void {
    this.canvas.setActiveObject(object);
  }

  private remove(object: FabricObject): void {
    this.canvas.remove(object);
    this.commit();
  }

  private commit(): void {
    this.canvas.requestRenderAll();
    this.changed$.next();
  }
}

/** What the drawing board needs from the screen around it. */
export interface BoardHost {
  /** Element that has the focus while objects are moved by keyboard. */
  stage: HTMLElement;
  isOverTrash(pointer: { clientX: number; clientY: number }): boolean;
  /** Called with true when an object is pressed, and with false when it is released. */
  holdObject(isHeld: boolean): void;
}

const pointOf = (event: TPointerEvent) => ('touches' in event ? event.changedTouches[0] : event);
