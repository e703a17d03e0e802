import { inject, Injector, Service, signal } from '@angular/core';
import type { PhoneFormatService } from './phone-format.service';
import { PhoneInput, phoneLinks, splitExtension, withExtension } from './phone-text';

/** Formats phone numbers for display. Until `PhoneFormatService` is loaded, numbers are shown as they were given. */
@Service()
export class PhoneViewService {
  private readonly injector = inject(Injector);
  private readonly formatter = signal<PhoneFormatService | undefined>(undefined);
  private loading?: Promise<void>;

  load(): Promise<void> {
    return (this.loading ??= this.fetch().catch((error) => {
      console.error(error);
      this.loading = undefined; // the next number tries again
    }));
  }

  /** The text for a phone number. `isWrong` is false until the number can be checked. */
  show(input: PhoneInput): { text: string; isWrong: boolean } {
    void this.load();
    const formatted = this.formatter()?.format({ input });
    return formatted
      ? { text: formatted.phone, isWrong: !formatted.isValid }
      : { text: withExtension(...splitExtension(input)), isWrong: false };
  }

  /** Links that call a number and send it a text message. */
  links(input: PhoneInput): { call: string; message: string } {
    void this.load();
    return this.formatter()?.links(input) ?? phoneLinks(...splitExtension(input));
  }

  private async fetch(): Promise<void> {
    const { PhoneFormatService } = await import('./phone-format.service');
    this.formatter.set(this.injector.get(PhoneFormatService));
  }
}
