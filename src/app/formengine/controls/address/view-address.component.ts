/*
 * Renders the filled parts of an address as one comma-separated line, with the name in bold before
 * it.
 */
import { Component, computed, input } from '@angular/core';

type Part = 'name' | 'address' | 'city' | 'state' | 'zip' | 'additionalInfo';

const parts: Part[] = ['address', 'city', 'state', 'zip', 'additionalInfo'];

/** Shows an address in one line, without its missing parts. */
@Component({
  selector: 'view-address',
  template: `<bdi>
    @if (address()?.name; as name) {
      <b class="address-name strong cut">{{ name }}</b>&ngsp;
    }
    @for (part of shown(); track part) {
      <span [class.num]="part === 'zip'">{{ address()![part] }}</span>{{ $last ? '' : ', ' }}
    }
  </bdi>`,
})
export class ViewAddressComponent {
  readonly address = input<Partial<Record<Part, string | null>> | null>();

  /**
   * Null and empty parts drop out with their commas; without an address the list is empty, so the
   * template's `address()!` is never reached.
   */
  protected readonly shown = computed(() => parts.filter((part) => this.address()?.[part]));
}
