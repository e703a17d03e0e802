import { HttpClient } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { firstValueFrom, fromEvent, takeUntil } from 'rxjs';
import { fetchBytes, stringIsObjectUrl } from '../../core/bytes';
import { HttpService } from '../../core/http.service';
import { loadableUrl } from '../../core/ui/safe-url';
import { FileService } from '../../offline/files/file.service';
import { kindOfAddress } from './pdf-address';

/** The document to show. `directory` and `name` belong to a file that the device has stored. */
export interface PdfQuery {
  url: string;
  directory?: string;
  name: string;
}

export const isOnDevice = (url: string) => /^(blob|data|capacitor|file):/i.test(url);

export function withClearCache(url: string): string {
  const [address] = url.split('#');
  return `${address}${address.includes('?') ? '&' : '?'}clear=cache`;
}

/** Loads the bytes of a document. */
@Service()
export class PdfSourceService {
  private readonly client = inject(HttpClient);
  private readonly http = inject(HttpService);
  private readonly files = inject(FileService);

  async read(query: PdfQuery, signal: AbortSignal): Promise<Blob> {
    const { url } = query;
    if (!loadableUrl(url)) throw new Error('The address cannot be loaded');
    const bytes = await (isOnDevice(url) ? this.readFromDevice(query) : this.fetch(url, signal));
    // Whatever type it came with, the window that prints it must not take it for a page.
    return new Blob([bytes], { type: 'application/pdf' });
  }

  /**
   * Reads a file of the device. An object URL becomes invalid when its page is closed, so the stored file is read in
   * its place if there is one.
   */
  private async readFromDevice({ url, directory, name }: PdfQuery): Promise<Blob> {
    const held = stringIsObjectUrl(url) && (await this.files.getFileUrl(name, directory));
    if (!held) return fetchBytes(url);
    return fetchBytes(held).finally(() => URL.revokeObjectURL(held));
  }

  private fetch(url: string, signal: AbortSignal): Promise<Blob> {
    const kind = this.http.isCompanyServer(url) ? kindOfAddress(url, this.http.url) : 'foreign';
    if (!kind) throw new Error('The address is not that of a document');
    const authorization = kind === 'document' && this.http.header('authorization');
    const headers = authorization ? { authorization } : undefined;
    const reply = this.client.get(url, { headers, responseType: 'blob' });
    return firstValueFrom(reply.pipe(takeUntil(fromEvent(signal, 'abort'))));
  }
}
