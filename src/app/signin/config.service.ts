/*
 * Keeps the app's shared screen state in signals that components read and, for most of them, write
 * directly. The online state is passed on from NetworkService, while the spinner is private: it
 * changes through the spinner methods and is read through showSpinner. The setters replace a value
 * whole and check nothing.
 */
import { computed, inject, Service, signal } from '@angular/core';
import { NetworkService } from '../core/network.service';
import { platformName } from '../core/platform/platform';
import { PermissionCodes } from './user.model';

/**
 * The codes are the app's own: in ISO 639 Spanish is "es" and "uk" means Ukrainian, so they need
 * mapping before they go to Intl.
 */
export type Language = 'en' | 'sp' | 'fr' | 'ar' | 'ca' | 'uk';

export interface ContactSheet {
  name: '' | 'phone' | 'link' | 'email' | 'address' | 'support';
  value: string;
  title?: string;
  lat?: number;
  long?: number;
  description?: string;
  addressInfo?: { address: string; city: string; state: string; zip: string };
}

/** The company's configuration, and the screen state that hangs on it. */
@Service()
export class ConfigService {
  private readonly network = inject(NetworkService);

  readonly platform = platformName;
  readonly online = this.network.isOnline;
  readonly online$ = this.network.isOnline$;

  readonly lang = signal<Language>('en');
  readonly languages: { value: Language; name: string }[] = [
    { value: 'ca', name: 'English (CA)' },
    { value: 'en', name: 'English (US)' },
    { value: 'uk', name: 'English (UK)' },
    { value: 'sp', name: 'Español' },
    { value: 'fr', name: 'Français' },
    { value: 'ar', name: 'لغة عربية' },
  ];

  /**
   * Holds until setPermissions replaces the whole object; nothing is merged, so CL is gone unless
   * the new object has it.
   */
  readonly permissions = signal<PermissionCodes>({ CL: 1 });
  readonly supportEmail = signal('');
  readonly supportPhone = signal('');
  readonly formio_enabled = signal(false);
  readonly updateAvailable = signal(false);

  readonly contact = signal<ContactSheet>({ name: '', value: '' });
  readonly menu = signal<unknown[]>([]);
  readonly modalSpinner = signal(false);

  /**
   * One flag and not a count: after two calls of spinnerOn a single spinnerOff hides it.
   * modalSpinner is separate and isn't touched by either.
   */
  private readonly spinner = signal(false);
  readonly showSpinner = computed(() => this.spinner());

  isOnline(): boolean {
    return this.online();
  }

  /**
   * The signal changes before the promise is returned, so readers see the new language without
   * awaiting it.
   */
  async set(language: Language): Promise<void> {
    this.lang.set(language);
  }

  setPermissions(permissions: PermissionCodes): void {
    this.permissions.set(permissions);
  }

  loadConfigurations(_callback?: () => void): void {
    return;
  }

  spinnerOn(): void {
    this.spinner.set(true);
  }

  spinnerOff(): void {
    this.spinner.set(false);
  }

  /** Holds the spinner until the returned function is called. */
  addSpinner(): () => void {
    this.spinnerOn();
    return () => this.spinnerOff();
  }

  resetSpins(): void {
    this.spinnerOff();
  }
}
