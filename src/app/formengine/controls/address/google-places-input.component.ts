import {
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { NetworkService } from '../../../core/network.service';
import { IconComponent } from '../../../core/ui/icon.component';
import type { GeocodingResult, Prediction } from '../../../maps/address.model';
import { MapProviderService } from '../../../maps/map-provider.service';
import type { ClientAddress } from '../../../company/models/client.model';
import { type GivenAddress, lineOf } from './address-rules';
import { AddressSuggestionsComponent } from './address-suggestions.component';
import { savedSuggestions, type Suggestion } from './suggestions';

let lists = 0;

/** A text field for an address, which suggests saved addresses first, then those of the map provider. */
@Component({
  selector: 'app-google-places-input',
  imports: [AddressSuggestionsComponent, IconComponent, TranslatePipe],
  templateUrl: './google-places-input.component.html',
  host: { class: 'places' },
  styleUrl: './google-places-input.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class GooglePlacesInputComponent {
  /** Suffix of the elements' ids. */
  readonly modalIdMark = input('');
  readonly disabled = input(false);
  readonly clearable = input(false);
  readonly isShowTitle = input(true);
  readonly requiredIcon = input(false);
  readonly invalid = input(false);
  readonly addressInfo = input<GivenAddress | null>();
  /** The saved addresses that are suggested. */
  readonly addresses = input<readonly ClientAddress[] | null>();

  /** Emits the place of the suggestion that the user has picked. */
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- the name that its hosts know
  readonly onAddressChange = output<GeocodingResult>();
  /** Emits the text that the user has changed, for which no place is known yet. */
  readonly typed = output<string>();
  /** Emits when a suggestion is picked; `onAddressChange` or `placeMissing` follows. */
  readonly suggestionPicked = output<void>();
  /** Emits when the place of the picked suggestion couldn't be loaded, so that only its text is known. */
  readonly placeMissing = output<void>();
  readonly cleared = output<void>();

  private readonly provider = inject(MapProviderService);
  private readonly network = inject(NetworkService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');

  protected readonly listId = `addressSuggestions${++lists}`;
  protected readonly text = linkedSignal<GivenAddress | null | undefined, string>({
    source: this.addressInfo,
    // an address that was read from the text doesn't change the text while the user types
    computation: (address, previous) =>
      previous?.value && previous.value.trim() === address?.fullAddress
        ? previous.value
        : lineOf(address),
  });

  private readonly isOpen = signal(false);
  private readonly predictions = signal<Prediction[]>([]);
  protected readonly suggestions = computed<Suggestion[]>(() =>
    this.isOpen() && !this.disabled()
      ? [...savedSuggestions(this.addresses() ?? [], this.text()), ...this.predictions()]
      : [],
  );
  /** Index of the suggestion chosen with the arrow keys. It follows its suggestion when the list changes. */
  protected readonly active = linkedSignal<Suggestion[], number>({
    source: this.suggestions,
    computation: (suggestions, previous) => {
      const { description, place_id } = previous?.source[previous.value] ?? {};
      return suggestions.findIndex(
        (one) => one.description === description && one.place_id === place_id,
      );
    },
  });

  protected edit(text: string): void {
    this.text.set(text);
    this.typed.emit(text);
    if (text.trim()) void this.suggest();
    else this.close();
  }

  /** Joins pasted lines with commas, as the browser would join the street and the city without a space. */
  protected joinLines(event: ClipboardEvent): void {
    const lines = (event.clipboardData?.getData('text') ?? '').trim().split(/\s*[\r\n]+\s*/);
    if (lines.length < 2) return;
    event.preventDefault();
    document.execCommand('insertText', false, lines.join(', ').replace(/,+ ?,/g, ','));
  }

  protected clear(): void {
    this.text.set('');
    this.close();
    this.cleared.emit();
    this.box().nativeElement.focus();
  }

  protected close(): void {
    this.isOpen.set(false);
    this.predictions.set([]);
  }

  protected press(event: KeyboardEvent): void {
    if (event.isComposing) return;
    const [suggestions, active] = [this.suggestions(), this.active()];
    const { length } = suggestions;
    if (!length) {
      if (event.key === 'ArrowDown') void this.suggest();
      else if (event.key === 'Escape' || event.key === 'Enter') this.close();
      return;
    }
    if (event.key === 'ArrowDown') this.active.set((active + 1) % length);
    else if (event.key === 'ArrowUp') this.active.set((active > 0 ? active : length) - 1);
    else if (event.key === 'Enter' && active >= 0) void this.pick(suggestions[active]);
    else if (event.key === 'Enter' || event.key === 'Escape') this.close();
    else return;
    event.preventDefault(); // the key wasn't meant for the surrounding form or dialog
  }

  protected tap(suggestion: Suggestion): void {
    void this.pick(suggestion);
    this.box().nativeElement.blur(); // this hides the phone's keyboard
  }

  private async suggest(): Promise<void> {
    const text = this.text();
    this.isOpen.set(true);
    this.active.set(-1);
    const predictions =
      text.trim() && this.network.isOnline()
        ? await this.provider.predict(text.trim()).catch(() => [])
        : [];
    if (this.isOpen() && this.text() === text) this.predictions.set(predictions);
  }

  private async pick({ description, place_id, result }: Suggestion): Promise<void> {
    this.close();
    this.text.set(description);
    if (result) return this.onAddressChange.emit(result);

    // the choice counts at once, however long the details take and whether they come or not
    this.typed.emit(description);
    this.suggestionPicked.emit();
    const place = await this.provider.details(place_id).catch(console.error);
    if (this.destroyRef.destroyed || this.text() !== description) return;
    if (place) this.onAddressChange.emit(place);
    else this.placeMissing.emit();
  }
}
