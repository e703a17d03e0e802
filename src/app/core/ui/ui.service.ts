import { Service, signal } from '@angular/core';

/** What screens tell the frame around them. */
@Service()
export class UiService {
  /** Title in the top bar. */
  readonly pageTitle = signal('');
  /** True for a moment while the language changes. */
  readonly translating = signal(false);
}
