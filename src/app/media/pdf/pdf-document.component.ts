import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { PdfPageComponent } from './pdf-page.component';
import { PdfZoomDirective } from './pdf-zoom.directive';

/** Width by height of a letter page, until the first page's own shape is known. */
const USUAL_SHAPE = 8.5 / 11;

/**
 * All pages of a document below each other. Each has its place, and only those within a screen's height of the view are
 * drawn.
 */
@Component({
  selector: 'pdf-document',
  imports: [PdfPageComponent],
  hostDirectives: [PdfZoomDirective],
  template: `<div>
    @for (number of numbers(); track number) {
      <div
        class="pdf-paper"
        [attr.data-page]="number"
        [style.aspect-ratio]="shapes()[number] ?? shapes()[1] ?? usualShape"
      >
        @if (hasFirstPage() ? near().has(number) : number === firstNear()) {
          <pdf-page
            [document]="document()"
            [number]="number"
            (shape)="setShape(number, $event)"
            (settled)="hasFirstPage.set(true)"
          />
        }
      </div>
    }
  </div>`,
  host: { class: 'pdf-document', dir: 'ltr', role: 'document', tabindex: '0' },
  styleUrl: './pdf-document.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class PdfDocumentComponent {
  /** The document to show. Another document needs another element. */
  readonly document = input.required<PDFDocumentProxy>();

  protected readonly numbers = computed(() =>
    Array.from({ length: this.document().numPages }, (_, index) => index + 1),
  );
  protected readonly near = signal<ReadonlySet<number>>(new Set([1]));
  /** Whether the first page has been drawn. It is drawn alone, so that the user doesn't wait for its neighbours too. */
  protected readonly hasFirstPage = signal(false);
  protected readonly firstNear = computed(() => Math.min(...this.near()));
  protected readonly shapes = signal<Partial<Record<number, number>>>({});
  protected readonly usualShape = USUAL_SHAPE;

  constructor() {
    const root: HTMLElement = inject(ElementRef).nativeElement;
    const papers = new IntersectionObserver((entries) => this.follow(entries), {
      root,
      rootMargin: '100% 0px',
    });
    inject(DestroyRef).onDestroy(() => papers.disconnect());
    afterNextRender(() => {
      root.querySelectorAll('.pdf-paper').forEach((paper) => papers.observe(paper));
      // the arrow keys scroll at once
      if (document.activeElement === document.body) root.focus({ preventScroll: true });
    });
  }

  protected setShape(number: number, shape: number): void {
    this.shapes.update((shapes) => ({ ...shapes, [number]: shape }));
  }

  private follow(entries: IntersectionObserverEntry[]): void {
    const near = new Set(this.near());
    for (const { target, isIntersecting } of entries) {
      const number = Number(target.getAttribute('data-page'));
      if (isIntersecting) near.add(number);
      else near.delete(number);
    }
    this.near.set(near);
  }
}
