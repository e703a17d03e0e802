import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  input,
  output,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { isDot, type Mark, paint, type Point, SHEET, typeFont } from './signature-sheet';

/** Milliseconds until a phone's keyboard is open. */
const KEYBOARD_DELAY = 600;
/** Milliseconds in which the second half of a double tap on the cover doesn't count as a signature. */
const DOUBLE_TAP = 400;

/**
 * A sheet to sign on, with a finger or by typing a name. Until it is tapped it is covered, and scrolls with the page.
 */
@Component({
  selector: 'signature',
  imports: [IconComponent, TranslatePipe],
  templateUrl: './signature.component.html',
  styleUrl: './signature.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class SignatureComponent {
  private readonly injector = inject(Injector);
  private readonly destroyRef = inject(DestroyRef);

  /** An earlier signature, as `wChange` emitted it. */
  readonly value = input<string | null>();
  readonly label = input('');
  readonly required = input(false);
  readonly invalid = input(false);
  /** Element that is scrolled to its end for typing, so that what stands below the sheet stays above the keyboard. */
  readonly scrollWrapper = input<HTMLElement>();
  /** Emits the signature as a PNG data URL; empty when nothing is left on the sheet. */
  readonly wChange = output<string>();

  private readonly pad = viewChild.required<ElementRef<HTMLElement>>('pad');
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private readonly cover = viewChild<ElementRef<HTMLElement>>('cover');
  private readonly pen = viewChild.required<ElementRef<HTMLElement>>('pen');
  private readonly nameBox = viewChild<ElementRef<HTMLElement>>('nameBox');

  protected readonly sheet = SHEET;
  protected readonly isShowSignature = signal(false);
  /** The active tool. Without one, a finger on the sheet scrolls the page. */
  protected readonly tool = signal<'pen' | 'text' | undefined>('pen');
  protected readonly painting = computed(() => this.isShowSignature() && this.tool() === 'pen');
  protected readonly marks = signal<Mark[]>([]);
  protected readonly name = computed(() => this.marks().find((mark) => 'name' in mark)?.name ?? '');

  /** The stroke that is being drawn. `box` is where the sheet was at its start, as the page may move meanwhile. */
  private stroke?: { pointerId: number; points: Point[]; box: DOMRect };
  private openedAt = 0;
  /** The picture that was emitted last. */
  private reported = '';
  private scrolling?: ReturnType<typeof setTimeout>;

  constructor() {
    afterRenderEffect(() => {
      const value = this.value() ?? '';
      if (value !== this.reported) untracked(() => this.show(value));
    });
    // while there may still be network
    afterNextRender(() => void this.loadFont());
    this.destroyRef.onDestroy(() => clearTimeout(this.scrolling));
  }

  focus(): void {
    (this.cover() ?? this.pen()).nativeElement.focus();
  }

  protected open({ timeStamp }: Event): void {
    this.openedAt = timeStamp;
    this.isShowSignature.set(true);
    this.afterRender(() => {
      this.pad().nativeElement.scrollIntoView({ block: 'nearest' });
      this.focus();
    });
  }

  protected togglePaintMode(): void {
    this.tool.set(this.painting() ? undefined : 'pen');
  }

  protected addText(): void {
    this.tool.set('text');
    this.afterRender(() => this.nameBox()?.nativeElement.focus());
    this.scrollToBottom();
  }

  protected async type(name: string): Promise<void> {
    const others = this.marks().filter((mark) => !('name' in mark));
    this.change(name.trim() ? [...others, { name }] : others);
    if (document.fonts.check(typeFont(), name)) return;
    await this.loadFont(name);
    if (!this.destroyRef.destroyed) this.change(this.marks());
  }

  /** Ends the typing by the enter key, without submitting the form around the sheet. */
  protected endText(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    this.tool.set(undefined);
    this.focus();
  }

  protected undoSign(): void {
    this.change(this.marks().slice(0, -1));
  }

  protected clear(): void {
    this.change([]);
    if (!this.tool()) this.tool.set('pen');
  }

  protected press(event: PointerEvent): void {
    // the hand that holds the phone may touch the sheet as well
    if (!this.painting() || this.stroke || event.button) return;
    const canvas = this.canvas().nativeElement;
    canvas.setPointerCapture(event.pointerId);
    const box = canvas.getBoundingClientRect();
    this.stroke = { pointerId: event.pointerId, points: [], box };
    this.extend(event);
  }

  protected extend(event: PointerEvent): void {
    if (event.pointerId !== this.stroke?.pointerId) return;
    const { points, box } = this.stroke;
    const between = event.getCoalescedEvents?.() ?? [];
    for (const { clientX, clientY } of between.length ? between : [event]) {
      points.push({
        x: ((clientX - box.left) / box.width) * SHEET.width,
        y: ((clientY - box.top) / box.height) * SHEET.height,
      });
    }
    this.draw();
  }

  protected release({ pointerId, timeStamp }: PointerEvent): void {
    if (pointerId !== this.stroke?.pointerId) return;
    const { points } = this.stroke;
    this.stroke = undefined;
    if (isDot(points) && timeStamp - this.openedAt < DOUBLE_TAP) this.draw();
    else this.change([...this.marks(), { points }]);
  }

  private change(marks: Mark[]): void {
    this.openedAt = 0;
    this.marks.set(marks);
    this.draw();
    const picture = marks.length ? this.canvas().nativeElement.toDataURL('image/png') : '';
    if (picture !== this.reported) this.wChange.emit((this.reported = picture));
  }

  private show(value: string): void {
    this.reported = value;
    const picture = new Image();
    picture.onload = () => this.draw();
    if (value) picture.src = value;
    this.marks.set(value ? [{ picture }] : []);
    this.draw();
  }

  private draw(): void {
    const sheet = this.canvas().nativeElement.getContext('2d');
    if (sheet) paint(sheet, this.stroke ? [...this.marks(), this.stroke] : this.marks());
  }

  /** Loads the handwriting font. If that fails, the device's own handwriting font is used. */
  private loadFont(text?: string): Promise<unknown> {
    return document.fonts.load(typeFont(), text).catch(() => undefined);
  }

  private scrollToBottom(): void {
    clearTimeout(this.scrolling);
    this.scrolling = setTimeout(() => {
      const wrapper = this.scrollWrapper();
      if (this.painting()) return;
      wrapper?.scrollTo({ top: wrapper.scrollHeight, behavior: 'smooth' });
    }, KEYBOARD_DELAY);
  }

  private afterRender(step: () => void): void {
    afterNextRender(step, { injector: this.injector });
  }
}
