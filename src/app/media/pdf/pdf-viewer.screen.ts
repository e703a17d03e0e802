/*
 * Loads a PDF for the current query, keeps it open while it is shown, and prints or saves its
 * bytes on request. An effect calls open again when the query changes and aborts the load before
 * it, so one signal bounds the request, the worker, the document and the timer that steps back.
 * Results reach the template through the signals pdf, lock and hasFailed. Printing and downloading
 * take the blob that was loaded, not the address.
 */
import {
  Component,
  effect,
  inject,
  input,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { AlertService } from '../../core/alert/alert.service';
import { PRINTER } from '../../core/platform/printer';
import { GivenUp } from '../../core/time-limit.interceptor';
import { IconComponent } from '../../core/ui/icon.component';
import { FaultComponent } from '../../formengine/fault.component';
import { FileService } from '../../offline/files/file.service';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';
import { PdfDocumentComponent } from './pdf-document.component';
import { openPdf } from './pdf-renderer';
import { isOnDevice, PdfQuery, PdfSourceService, withClearCache } from './pdf-source.service';

/** Milliseconds for which a failure is shown; `BACK_DELAY` is when the screen steps back. */
const ALERT_TIME = 5500;
const BACK_DELAY = 5000;

/**
 * Shows the document that the query's `url` names, or, above other dialogs, its input `pdfQuery`. Callers give the
 * address without a token.
 */
@Component({
  selector: 'pdf',
  imports: [FaultComponent, IconComponent, PdfDocumentComponent, TranslatePipe],
  templateUrl: './pdf-viewer.screen.html',
  host: { class: 'pdf' },
  styleUrl: './pdf-viewer.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class PdfViewerComponent {
  private readonly source = inject(PdfSourceService);
  private readonly files = inject(FileService);
  private readonly printer = inject(PRINTER);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  protected readonly config = inject(ConfigService);
  private readonly ux = inject(UxService);

  readonly pdfQuery = input<PdfQuery>();
  /** Closes the dialog; a screen has no such input. */
  readonly close = input<() => void>();

  /**
   * The blob is kept for printing and downloading; the renderer works on the buffer that openPdf
   * read from it.
   */
  protected readonly pdf = signal<{ document: PDFDocumentProxy; bytes: Blob } | null>(null);
  protected readonly hasFailed = signal(false);
  /** Set while a document waits for its password: `enter` tries one, `isWrong` says that the last one was wrong. */
  protected readonly lock = signal<{
    enter: (password: string) => void;
    isWrong: boolean;
  } | null>(null);
  protected readonly isPrinting = signal(false);

  constructor() {
    // A dialog leaves the frame as it is. A screen hides it, and gives it back when it is
    // destroyed.
    effect((onCleanup) => {
      if (this.close()) return;
      this.ux.hideFrame(true);
      onCleanup(() => this.ux.hideFrame(false));
    });

    const query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
    effect((onCleanup) => {
      const [url, directory, name] = ['url', 'directory', 'name'].map(
        (key) => query().get(key) ?? '',
      );
      // The input wins over the route, whose missing parameters have become empty strings.
      const asked = this.pdfQuery() ?? { url, directory, name };
      const showing = new AbortController();
      onCleanup(() => showing.abort());
      // The part of open before its first await runs within this effect; untracked, signals read
      // there can't become reasons to load again.
      untracked(() => void this.open(asked, showing.signal));
    });
  }

  protected goBack(): void {
    const close = this.close();
    if (close) close();
    else this.ux.historyBack();
  }

  protected unlock(event: Event, password: string): void {
    event.preventDefault();
    // After a wrong password the renderer calls askPassword again, which sets a new lock with
    // isWrong true. Until then the prompt's state is cleared.
    this.lock()?.enter(password);
    this.lock.set(null);
  }

  protected async print(bytes: Blob): Promise<void> {
    if (this.isPrinting()) return;
    this.isPrinting.set(true);
    try {
      const isOpened = await this.printer.printPdf(bytes);
      if (!isOpened) this.alert.error(this.translate.instant('x.popUpBlocked'));
    } catch (error) {
      console.error('Error while printing', error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
    } finally {
      this.isPrinting.set(false);
    }
  }

  protected async download(bytes: Blob): Promise<void> {
    const url = URL.createObjectURL(bytes);
    await this.files.downloadFile(url, `quorvin_document_${Date.now()}.pdf`);
    URL.revokeObjectURL(url);
  }

  /** Loads and shows a document. `signal` aborts when the user leaves or the query changes. */
  private async open(query: PdfQuery, signal: AbortSignal): Promise<void> {
    this.pdf.set(null);
    this.hasFailed.set(false);
    this.lock.set(null);
    // A request for a password that comes after the abort must not put a lock on the document that
    // follows.
    const askPassword = (enter: (password: string) => void, isWrong: boolean) =>
      signal.aborted || this.lock.set({ enter, isWrong });
    const load = async (url: string) => {
      // Not awaited here, so that the worker starts during the download. Both uses below share
      // this promise, so each try reads the bytes once.
      const bytes = this.source.read({ ...query, url }, signal);
      return { document: await openPdf(bytes, signal, askPassword), bytes: await bytes };
    };
    try {
      const pdf = await load(query.url).catch((error) => {
        if (signal.aborted || !query.url || isOnDevice(query.url)) throw error;
        // the user has waited long for no answer, and no cache is to blame for that
        if (error instanceof GivenUp) throw error;
        // An address ending in showpdf/12 is tried again as showpdf/12?clear=cache, and one that
        // has a query gets &clear=cache. If this fails too, the outer catch reports it.
        return load(withClearCache(query.url));
      });
      if (!signal.aborted) this.pdf.set(pdf);
    } catch (error) {
      // The signals may belong to a newer load by now, so an aborted one changes nothing and shows
      // no error.
      if (signal.aborted) return;
      console.error('Error while loading a PDF', error);
      this.hasFailed.set(true);
      this.alert.error({ text: this.translate.instant('a.pdfNotLoaded'), timeout: ALERT_TIME });
      // Cleared on abort, as a user who has already left or opened another document would
      // otherwise be taken back one step too many.
      const back = setTimeout(() => this.goBack(), BACK_DELAY);
      signal.addEventListener('abort', () => clearTimeout(back));
    }
  }
}
