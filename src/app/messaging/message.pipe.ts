import { inject, Pipe, PipeTransform } from '@angular/core';
import { environment } from '../core/environment';
import { memoizedTransform } from '../core/memoized-transform';
import { ConfigService } from '../signin/config.service';
import { companyLabel, messageHtml } from './message';

/** Shows a chat message, with its line breaks under `white-space: pre-wrap`: `<p [innerHTML]="entry | message"></p>`. */
@Pipe({ name: 'message', pure: false })
export class MessagePipe implements PipeTransform {
  private readonly config = inject(ConfigService);

  readonly transform = memoizedTransform((entry: { message?: string | null; type?: string }) =>
    messageHtml(entry, {
      label: companyLabel(this.config.url()),
      domain: environment.web_domain,
    }),
  );
}
