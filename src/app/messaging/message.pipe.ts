/*
 * Builds the HTML of a chat entry with `messageHtml` and passes it, with the list of elements and
 * attributes to keep, through the cleaning pipe.
 */
import { inject, Pipe, PipeTransform } from '@angular/core';
import type { KeptHtml } from '../core/clean-html';
import { environment } from '../core/environment';
import { memoizedTransform } from '../core/memoized-transform';
import { CleanHtmlPipe } from '../core/ui/clean-html.pipe';
import { ConfigService } from '../company/config.service';
import { companyLabel } from './company-label';
import { MESSAGE_HTML, messageHtml } from './message';

/**
 * Shows a chat message, with its line breaks under `white-space: pre-wrap`: `<p [innerHTML]="entry | message"></p>`.
 */
@Pipe({ name: 'message', pure: false })
export class MessagePipe implements PipeTransform {
  private readonly config = inject(ConfigService);
  private readonly clean = new CleanHtmlPipe();

  /**
   * `kept` can be narrower than the default: the messenger's preview passes a list without links.
   */
  readonly transform = memoizedTransform(
    (entry: { message?: string | null; type?: string }, kept: KeptHtml = MESSAGE_HTML) => {
      // Label and domain decide which addresses become links to records inside the app.
      const site = { label: companyLabel(this.config.url()), domain: environment.web_domain };
      return this.clean.transform(messageHtml(entry, site), kept);
    },
  );
}
