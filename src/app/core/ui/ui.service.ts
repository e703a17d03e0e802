import { inject, Service, signal } from '@angular/core';
import { FrameService } from '../frame.service';
import { LocalStorageService } from '../local-storage.service';
import { isRecord } from '../records';

const storageKey = 'css_variables';

/** The page's title, which leads to `FrameService`, and the style properties that are kept on the device. */
@Service()
export class UiService {
  private readonly storage = inject(LocalStorageService);

  /** Title in the top bar. */
  readonly pageTitle = inject(FrameService).pageTitle;
  /** Whether the language is being changed, for other code that draws texts by itself; no screen reads it. */
  readonly translating = signal(false);

  /** The CSS custom properties that are kept on the device. */
  private variables = this.read();

  constructor() {
    for (const [name, value] of Object.entries(this.variables)) this.setProperty(name, value);
  }

  setProperty(name: string, value: string): void {
    document.documentElement.style.setProperty(name, value);
  }

  private read(): Record<string, string> {
    const stored = this.storage.getUnprefixed(storageKey);
    return isRecord(stored) ? (stored as Record<string, string>) : {};
  }

  // Part of the service's interface, not used by the app's screens.

  private readonly forms = new Map<string, Record<string, unknown>>();

  /** The record of a form with that name, kept as long as the app runs. */
  form(name: string): Record<string, unknown> {
    const form = this.forms.get(name) ?? {};
    if (typeof name === 'string') this.forms.set(name, form);
    return form;
  }

  /**
   * Applies CSS custom properties. With "local" they are kept on the device, and override those that are set without
   * it. With a host they only apply to that host.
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

  /**
   * Forgets stored CSS custom properties, given as a list or separated by spaces. They still apply until the next
   * start.
   */
  remove(names: string | string[]): void {
    for (const name of typeof names === 'string' ? names.split(' ') : names) {
      delete this.variables[name];
    }
    this.save();
  }

  save(): void {
    this.storage.setUnprefixed(storageKey, this.variables);
  }
}
