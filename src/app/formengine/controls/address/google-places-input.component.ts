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
import type { ClientAddress } from '../../../signin/models/client.model';
import { type GivenAddress, lineOf } from './address-rules';
import { AddressSuggestionsComponent } from './address-suggestions.component';
import { savedSuggestions, type Suggestion } from './suggestions';

let lists = 0;

/** A line to type an address into, which suggests the saved ones and then those that the map provider knows. */
@Component({
  selector: 'app-google-places-input',
  imports: [AddressSuggestionsComponent, IconComponent, TranslatePipe],
  templateUrl: './google-places-input.component.html',
  host: { class: 'places' },
  styleUrl: './google-places-input.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class GooglePlacesInputComponent {
  /** Ends the ids of the elements. */
  readonly modalIdMark = input('');
  readonly disabled = input(false);
  readonly clearable = input(false);
  readonly isShowTitle = input(true);
  readonly requiredIcon = input(false);
  readonly invalid = input(false);
  readonly addressInfo = input<GivenAddress | null>();
  /** Saved addresses. */
  readonly addresses = input<readonly ClientAddress[] | null>();

  /** A suggestion was picked, and its place is known. */
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- the name that its hosts know
  readonly onAddressChange = output<GeocodingResult>();
  /** The user has changed the text, and no place is known for it so far. */
  readonly typed = output<string>();
  /** A suggestion was picked; `onAddressChange` or `placeMissing` follows. */
  readonly suggestionPicked = output<void>();
  /** The place of the picked suggestion couldn't be fetched, so only its text is known. */
  readonly placeMissing = output<void>();
  readonly cleared = output<void>();

  private readonly provider = inject(MapProviderService);
  private readonly network = inject(NetworkService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');

  protected readonly listId = `addressSuggestions${++lists}`;
  protected readonly text = linkedSignal<GivenAddress | null | undefined, string>({
    source: this.addressInfo,
    // an address that was made of the text doesn't rewrite it under the user's fingers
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
  /** The keys stay on their row when an answer changes the list. */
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

  /** The browser would run the city into the street. */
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
    event.preventDefault(); // it wasn't meant for the form or the dialog around
  }

  protected tap(suggestion: Suggestion): void {
    void this.pick(suggestion);
    this.box().nativeElement.blur(); // the phone's keyboard goes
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
