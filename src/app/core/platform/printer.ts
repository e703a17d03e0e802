import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

export interface PrinterAbility {
  /**
   * Opens the system's print dialog for a PDF. False when the browser blocks its window. Must be called in answer to a
   * tap.
   */
  printPdf(pdf: Blob): Promise<boolean>;
  /** Opens the system's print dialog for a frame's page. A sandboxed frame must allow modals. */
  printPage(frame: HTMLIFrameElement): Promise<void>;
}

const browser: PrinterAbility = {
  async printPdf(pdf) {
    const url = URL.createObjectURL(pdf);
    const opened = window.open(url, '_blank');
    opened?.print();
    // the window may load the address again for as long as it is open
    const watch = setInterval(() => {
      if (opened && !opened.closed) return;
      clearInterval(watch);
      URL.revokeObjectURL(url);
    }, 10_000);
    return !!opened;
  },
  async printPage(frame) {
    frame.contentWindow?.print();
  },
};

const phone: PrinterAbility = {
  async printPdf(pdf) {
    const path = await (await import('./phone-files')).writePrintCopy(pdf);
    await (await import('@capgo/capacitor-printer')).Printer.printPdf({ path });
    return true;
  },
  async printPage(frame) {
    const html = frame.contentDocument?.documentElement.outerHTML ?? '';
    await (await import('@capgo/capacitor-printer')).Printer.printHtml({ html });
  },
};

export const PRINTER = new InjectionToken<PrinterAbility>('printer', {
  factory: () => (isNative ? phone : browser),
});
