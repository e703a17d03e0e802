/*
 * Turns an address into a resource URL that Angular binds without a check of its own.
 */
import { inject, Pipe, PipeTransform } from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';
import { loadableUrl } from './safe-url';

@Pipe({ name: 'safeUrl' })
export class SafeUrlPipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);

  transform(address: string): SafeResourceUrl;
  transform(address: string | null | undefined): SafeResourceUrl | null | undefined;
  transform(address: string | null | undefined): SafeResourceUrl | null | undefined {
    if (!address) return address;
    // A pure pipe runs again only for a new address, so the time that `loadableUrl` appends does
    // not change with every change detection.
    return this.sanitizer.bypassSecurityTrustResourceUrl(loadableUrl(address));
  }
}
