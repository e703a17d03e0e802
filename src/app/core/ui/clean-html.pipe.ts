import { inject, Pipe, PipeTransform } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import { cleanHtml, KeptHtml } from '../clean-html';

/** Shows HTML from outside: `<div [innerHTML]="note.text | cleanHtml"></div>`. Angular's own cleaner drops all styles. */
@Pipe({ name: 'cleanHtml' })
export class CleanHtmlPipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);

  transform(html: unknown, kept?: KeptHtml): SafeHtml {
    return this.sanitizer.bypassSecurityTrustHtml(cleanHtml(html, kept));
  }
}
