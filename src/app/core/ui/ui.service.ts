import { inject, Service, signal } from '@angular/core';
import { LocalStorageService } from '../local-storage.service';
import { isRecord } from '../records';

const storageKey = 'css_variables';

/** What screens tell the frame around them, and the look's properties that are kept on the device. */
@Service()
export class UiService {
  private readonly storage = inject(LocalStorageService);

  /** Title in the top bar. */
  readonly pageTitle = signal('');
  /** True for a moment while the language changes. */
  readonly translating = signal(false);

  private readonly forms = new Map<string, Record<string, unknown>>();
  /** Custom properties of the style sheets that are remembered. */
  private variables = this.read();

  constructor() {
    for (const [name, value] of Object.entries(this.variables)) this.setProperty(name, value);
  }

  /** A form's own record, kept as long as the app runs. */
  form(name: string): Record<string, unknown> {
    const form = this.forms.get(name) ?? {};
    if (typeof name === 'string') this.forms.set(name, form);
    return form;
  }

  /**
   * Applies custom properties. With "local" they are remembered, and hold over those that are set without it.
   * With a host they only count on that host.
   */
  set(
    properties: Record<string, string>,
    options: string | { local?: boolean; host?: string } = {},
  ): void {
    if (typeof options === 'string') {
      options = options === 'local' ? { local: true } : { host: options };
    }
    if (options.host && options.host !== location.host) return;
    for (const [name, value] of Object.entries(properties)) {
      if (options.local) this.variables[name] = value;
      else if (this.variables[name]) continue;
      this.setProperty(name, value);
    }
    if (options.local) this.save();
  }

  get(): Record<string, string> {
    return this.variables;
  }

  /** Forgets properties, given as a list or separated by spaces. What is applied stays until the next start. */
  remove(names: string | string[]): void {
    for (const name of typeof names === 'string' ? names.split(' ') : names) {
      delete this.variables[name];
    }
    this.save();
  }

  save(): void {
    this.storage.setUnprefixed(storageKey, this.variables);
  }

  setProperty(name: string, value: string): void {
    document.documentElement.style.setProperty(name, value);
  }

  private read(): Record<string, string> {
    const stored = this.storage.getUnprefixed(storageKey);
    return isRecord(stored) ? (stored as Record<string, string>) : {};
  }
}
