import {
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { loadRenderer } from './pdf-renderer';

/**
 * Largest number of pixels of a drawn page: several pages are drawn at once, and a phone has little memory for
 * canvases.
 */
const MOST_PIXELS = 8_000_000;
/** Milliseconds for which a new size has to last before the page is drawn again. Until then it is stretched. */
const REDRAW_DEBOUNCE = 150;

/** One page as a picture, with its text over it for selecting, searching and screen readers. */
@Component({
  selector: 'pdf-page',
  imports: [TranslatePipe],
  template: `<div
      class="pdf-text"
      [style.width.px]="size()?.width"
      [style.height.px]="size()?.height"
      [style.scale]="width() / (size()?.width ?? 1)"
      [style.--total-scale-factor]="size()?.userUnit"
    >
      <div #text></div>
    </div>
    @if (hasFailed()) {
      <p class="empty" dir="auto">{{ 'c.previewIsNotAvailable' | translate }}</p>
    }`,
  host: { class: 'pdf-page' },
  styleUrl: './pdf-page.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class PdfPageComponent {
  readonly document = input.required<PDFDocumentProxy>();
  readonly number = input.required<number>();
  /** Emits the page's width divided by its height. */
  readonly shape = output<number>();
  /** Emits when the page has been drawn, or has failed. */
  readonly settled = output<void>();

  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly text = viewChild.required<ElementRef<HTMLElement>>('text');
  private readonly page = signal<PDFPageProxy | undefined>(undefined);
  private readonly isDrawn = signal(false);
  private canvas?: HTMLCanvasElement;

  /** Size of the page in the document; `width` is that on the screen. */
  protected readonly size = computed(() => this.page()?.getViewport({ scale: 1 }));
  protected readonly width = signal(0);
  protected readonly hasFailed = signal(false);

  constructor() {
    const sizes = new ResizeObserver(([{ contentRect }]) => this.width.set(contentRect.width));
    sizes.observe(this.host);
    effect((onCleanup) => onCleanup(this.start((signal) => this.load(signal))));
    effect((onCleanup) => {
      const [page, width] = [this.page(), this.width()];
      if (!page || !width) return;
      const draw = (signal: AbortSignal) => this.draw(page, width, signal);
      onCleanup(this.start(draw, this.canvas ? REDRAW_DEBOUNCE : 0));
    });
    // the picture comes first, because nobody sees the text
    effect((onCleanup) => {
      const page = this.page();
      if (page && this.isDrawn()) onCleanup(this.start((signal) => this.addText(page, signal)));
    });
    inject(DestroyRef).onDestroy(() => {
      sizes.disconnect();
      release(this.canvas);
      this.page()?.cleanup();
    });
  }

  /** Runs a job after a delay, and returns the function that cancels it. */
  private start(job: (signal: AbortSignal) => Promise<void>, delay = 0): () => void {
    const running = new AbortController();
    const fail = (error: unknown) => {
      if (running.signal.aborted) return;
      console.error('Error while drawing a page', error);
      this.hasFailed.set(!this.canvas);
      this.settled.emit();
    };
    const timer = setTimeout(() => job(running.signal).catch(fail), delay);
    return () => {
      clearTimeout(timer);
      running.abort();
    };
  }

  private async load(signal: AbortSignal): Promise<void> {
    const page = await this.document().getPage(this.number());
    signal.throwIfAborted();
    const viewport = page.getViewport({ scale: 1 });
    this.page.set(page);
    this.shape.emit(viewport.width / viewport.height);
  }

  private async addText(page: PDFPageProxy, signal: AbortSignal): Promise<void> {
    const { TextLayer } = await loadRenderer();
    signal.throwIfAborted();
    const viewport = page.getViewport({ scale: 1 });
    const container = this.text().nativeElement;
    const text = new TextLayer({
      textContentSource: page.streamTextContent(),
      container,
      viewport,
    });
    signal.addEventListener('abort', () => text.cancel());
    await text.render();
  }

  /** Draws the page on a new canvas, so that the old picture stays until the sharp one is there. */
  private async draw(page: PDFPageProxy, width: number, signal: AbortSignal): Promise<void> {
    const size = page.getViewport({ scale: 1 });
    const largest = Math.sqrt(MOST_PIXELS / (size.width * size.height));
    const scale = Math.min(largest, (width * devicePixelRatio) / size.width);
    const viewport = page.getViewport({ scale });
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: viewport.width, height: viewport.height, dir: 'ltr' });
    const task = page.render({ canvas, viewport });
    signal.addEventListener('abort', () => task.cancel());
    try {
      await task.promise;
      signal.throwIfAborted();
    } catch (error) {
      release(canvas);
      throw error;
    }
    release(this.canvas);
    this.host.prepend((this.canvas = canvas));
    this.hasFailed.set(false);
    this.isDrawn.set(true);
    this.settled.emit();
  }
}

/** Removes a canvas. A phone frees its memory late unless its width is 0. */
function release(canvas: HTMLCanvasElement | undefined): void {
  if (!canvas) return;
  canvas.remove();
  canvas.width = 0;
}
