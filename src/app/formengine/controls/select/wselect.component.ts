import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  computed,
  contentChild,
  ElementRef,
  inject,
  input,
  linkedSignal,
  OnDestroy,
  output,
  signal,
  TemplateRef,
  viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { DialogClassOptions } from '../../../core/modal/dialog-options';
import { ModalService } from '../../../core/modal/modal.service';
import { deepEqual } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { removeSpace } from '../../../core/value-checks';
import { spokenIn } from '../../../core/language/language';
import { FaultComponent } from '../../fault.component';
import { SelectItemDirective } from './select-item.directive';
import {
  countingTitle,
  keyOfValue,
  keysOf,
  readGroups,
  SelectItem,
  SelectItems,
  withInitials,
} from './select-items';
import { SelectPopupComponent } from './select-popup.component';

/** Milliseconds until a choice is reported, so that several quick taps give one result. */
const RESULT_DELAY = 200;
const SEARCH_DELAY = 500;

type Timer = ReturnType<typeof setTimeout>;

let count = 0;

/** A field that shows what is chosen, and opens a popup to choose in. It reports only the user's changes. */
@Component({
  selector: 'wselect',
  imports: [FaultComponent, IconComponent, NgTemplateOutlet, TranslatePipe],
  host: { class: 'form-label', '[class.is-req]': 'requiredIcon() && label()' },
  templateUrl: './wselect.component.html',
})
export class WSelectComponent implements OnDestroy {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);

  /** Records or texts to choose from; with `grouped`, an object with `groups`. Pass a new list to change them. */
  readonly items = input<SelectItems | null | undefined>([]);
  readonly grouped = input(false);
  /** The field of an item that contains its name. */
  readonly name = input('name');
  readonly value = input('id');
  /** The choice: a value or a record, or a list of them. */
  readonly set = input<unknown>();
  /** A choice that replaces the current one whenever it changes, even if `set` differs. */
  readonly selected = input<unknown>();
  readonly multiple = input(false);
  /** "id" to report values, anything else to report records. */
  readonly returnType = input('id');
  readonly allowNotSelected = input(false);
  readonly disabled = input(false);
  readonly disabledItems = input<readonly unknown[]>([]);

  readonly label = input('');
  /** Title of the popup instead of `label`. Without a label, it is also the field's accessible name. */
  readonly innerLabel = input('');
  readonly requiredIcon = input(false);
  /** Text of an empty field; by default "Not selected". */
  readonly placeholder = input<string>();
  /** With `multiple`, the noun by which the field counts the chosen items instead of listing them. */
  readonly placeholderName = input('');
  /** Text that the field always shows, whatever is chosen. */
  readonly forceName = input('');
  readonly clearable = input(false);
  readonly filtersClearBtn = input(false);
  readonly type = input<'input' | 'link'>('input');
  readonly wrapperClass = input('');
  /** Whether the choice is invalid; a text tells the user what to do. */
  readonly fault = input<string | boolean>(false);

  readonly searchable = input(false);
  /** The fields in which the search looks; by default only the name. */
  readonly searchBy = input<readonly string[]>();
  /** Whether the screen filters the items itself when `search` is emitted. */
  readonly disableSearchPipe = input(false);
  readonly loading = input(false);
  /** Whether the items are the screen's results for the current search text, so that Enter may choose the first one. */
  readonly isAnswered = input(false);
  /** Whether loading items has failed. The popup then offers to try again, by `loadMore`. */
  readonly failed = input(false);

  /** The `kind` of the `select-view` that renders the rows. */
  readonly templateDom = input('');
  /** Template for the field's content, which gets the chosen record or the chosen names. */
  readonly view = input<TemplateRef<unknown>>();
  /** Template for a whole row, as an alternative to one marked with `select-item`. */
  readonly item = input<TemplateRef<unknown>>();

  readonly modelChange = output<SelectItem>();
  // eslint-disable-next-line @angular-eslint/no-output-native -- the search box stands outside of this element
  readonly search = output<string>();
  /** Emits the search text when the list is scrolled to its end. */
  readonly loadMore = output<string>();

  private readonly marked = contentChild(SelectItemDirective);
  private readonly field = viewChild.required<ElementRef<HTMLElement>>('field');

  protected readonly uid = `wselect${++count}`;
  protected readonly idEnd = computed(() => removeSpace(this.label()));
  protected readonly emptyTitle = computed<string>(
    () => this.placeholder() || this.translate.instant('c.notSelected'),
  );
  readonly accessibleName = computed(() => this.innerLabel() || this.label() || this.emptyTitle());
  readonly rowTemplate = computed(() =>
    this.grouped() ? this.item() : (this.marked()?.template ?? this.item()),
  );
  readonly hasSearch = computed(() => this.searchable() || this.keepsSearch());
  private readonly hasSearchBox = computed(() => this.hasSearch() && !this.templateSearch());
  private readonly keepsSearch = computed(() => this.templateDom() === 'tplAddress');

  // ── the items ──

  readonly groups = computed(() => {
    const groups = readGroups(this.items(), { name: this.name(), value: this.value() });
    if (!this.allowNotSelected() || this.grouped()) return groups;
    const { items } = groups[0];
    if (items.some((item) => !this.keyOf(item))) return groups;
    return [{ items: [{ [this.name()]: this.emptyTitle() }, ...items] }];
  });
  private readonly offered = computed(() =>
    this.byKey(this.groups().flatMap(({ items }) => items)),
  );
  /**
   * All known items by key, including those of earlier lists, so that a choice keeps its name while the screen pages or
   * searches.
   */
  private readonly _items = linkedSignal<Map<string, SelectItem>, Map<string, SelectItem>>({
    source: this.offered,
    computation: (offered, before) => new Map([...(before?.value ?? []), ...offered]),
  });
  private readonly disabledKeys = computed(() => new Set(this.disabledItems().map(keyOfValue)));

  // ── the choice ──

  /** Keys of the last reported choice. When the screen binds it back, a newer choice isn't undone. */
  private reported?: string[];
  private readonly given = computed(
    () => ({
      set: keysOf(this.set(), this.value()),
      selected: this.selected() === undefined ? null : keysOf(this.selected(), this.value()),
    }),
    { equal: deepEqual },
  );
  /** Keys of the chosen items, in the order in which they were chosen. */
  private readonly _values = linkedSignal<ReturnType<typeof this.given>, string[]>({
    source: this.given,
    computation: ({ set, selected }, before) => {
      const keys = deepEqual(selected, before?.source.selected ?? null) ? set : (selected ?? set);
      if (before && deepEqual(keys, this.reported)) return before.value;
      this.reported = undefined;
      return keys;
    },
  });
  readonly chosen = computed(() => this.itemsOf(this._values(), [this.set(), this.selected()]));
  private readonly chosenByKey = computed(() => this.byKey(this.chosen()));
  private readonly _names = computed(() => this.chosen().map((item) => this.nameOf(item)));

  readonly placeholderTitle = computed(() => {
    const names = this._names();
    if (!names.length) return this.emptyTitle();
    if (!this.multiple() || !this.placeholderName()) return names.join(', ');
    // only English forms the plural with an ending; the other languages count without the noun
    return spokenIn(this.translate.currentLang()) !== 'en'
      ? `${this.translate.instant('c.selected')} ${names.length}`
      : countingTitle(names.length, this.placeholderName());
  });
  protected readonly viewContext = computed(() => ({
    $implicit: this.multiple() ? this._names() : this.chosen()[0],
  }));
  /** Whether something other than the entry "Not selected" is chosen. */
  protected readonly hasChoice = computed(() => this.chosen().some((item) => this.keyOf(item)));
  protected readonly canClear = computed(
    () => this.clearable() && !this.disabled() && this.hasChoice(),
  );

  // ── the popup ──

  readonly selectShow = signal(false);
  readonly _search = linkedSignal(() => this.searchValue() ?? '');
  /** The last search text that was emitted. */
  private searched = '';
  private closePopup?: () => void;
  private pendingResult?: Timer;
  private pendingSearch?: Timer;

  ngOnDestroy(): void {
    this.closeSelectPopup();
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  /** Returns to the choice in `set`, for screens that don't accept a choice. */
  restore(): void {
    this.reported = undefined;
    this._values.set(this.given().set);
  }

  /** Whether the field can show this value as a choice. If it isn't in the list, the field reads "Not selected". */
  canShow(value: unknown): boolean {
    return this.itemsOf(keysOf(value, this.value()), [value]).length > 0;
  }

  nameOf(item: SelectItem): string {
    return String(item[this.name()] ?? '');
  }

  isChosen(item: SelectItem): boolean {
    const key = this.keyOf(item);
    if (!key && this.allowNotSelected() && !this.multiple() && !this.chosen().length) return true;
    return this.chosenByKey().has(key);
  }

  isDisabled(item: SelectItem): boolean {
    return this.disabledKeys().has(this.keyOf(item));
  }

  /** Opens the popup; `typed` is the initial search text. */
  showSelectPopup(typed = ''): void {
    if (this.disabled() || this.selectShow()) return;
    // Safari gives no focus to a button that is tapped, and the popup returns it to where it was
    this.focus();
    if (!this.keepsSearch()) this._search.set('');
    if (typed) this.editSearch(typed);
    // the screen's list must not stay filtered by a text that was removed
    else if (this.searched && this.searched !== this._search()) this.emitSearch();

    const popup: DialogClassOptions<SelectPopupComponent> = {
      component: SelectPopupComponent,
      class: '_popup w-select-popup',
      select: this,
      onClose: () => {
        clearTimeout(this.pendingSearch);
        this.closePopup = undefined;
        this.selectShow.set(false);
        if (this.pendingResult) this.modelChangeEmit();
      },
    };
    const backdrop = this.modal.show(popup)!;
    backdrop.id = 'selectClose';
    backdrop.addEventListener('keydown', (event) => this.typeAhead(event));
    this.closePopup = popup.close;
    this.selectShow.set(true);
  }

  closeSelectPopup(): void {
    this.closePopup?.();
  }

  /** Chooses all items, or only those `found` by a search, in addition to the current choice. */
  selectAll(found: SelectItem[] = [...this.offered().values()]): void {
    const choosable = found
      .map((item) => this.keyOf(item))
      .filter((key) => key && !this.disabledKeys().has(key));
    this.choose([...new Set([...this.chosenByKey().keys(), ...choosable])]);
  }

  unselectAll(): void {
    this.choose([]);
  }

  clearSelected(event?: Event): void {
    event?.stopPropagation();
    this.choose([]);
    // the button is gone with the choice
    if (event) this.focus();
  }

  editSearch(text: string): void {
    this._search.set(text);
    clearTimeout(this.pendingSearch);
    this.pendingSearch = setTimeout(() => this.emitSearch(), SEARCH_DELAY);
  }

  emitSearch(): void {
    clearTimeout(this.pendingSearch);
    this.search.emit((this.searched = this._search()));
  }

  clearSearch(): void {
    this._search.set('');
    this.emitSearch();
  }

  /** Handles keys in the closed field: the arrows open the popup, and a letter opens it with a search. */
  protected press(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey } = event;
    if (ctrlKey || metaKey) return;
    const isLetter = this.hasSearchBox() && /^\S$/u.test(key);
    if (isLetter || key === 'ArrowDown' || key === 'ArrowUp') {
      event.preventDefault();
      this.showSelectPopup(isLetter ? key : '');
    } else if ((key === 'Delete' || key === 'Backspace') && this.canClear()) {
      this.clearSelected();
    }
  }

  /** Passes keys to the search until the search box exists. Until then the popup's backdrop has the focus. */
  private typeAhead(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, target, currentTarget } = event;
    if (target !== currentTarget || ctrlKey || metaKey) return;
    if (!this.hasSearchBox() || !/^.$/u.test(key)) return;
    event.preventDefault();
    this.editSearch(this._search() + key);
  }

  private choose(keys: string[]): void {
    this._values.set(keys);
    clearTimeout(this.pendingResult);
    this.pendingResult = undefined;
    if (this.multiple() && this.selectShow()) {
      this.pendingResult = setTimeout(() => this.modelChangeEmit(), RESULT_DELAY);
    } else {
      this.closeSelectPopup();
      this.modelChangeEmit();
    }
  }

  private modelChangeEmit(): void {
    clearTimeout(this.pendingResult);
    this.pendingResult = undefined;
    const result = this.result();
    this.reported = keysOf(result, this.value());
    this.modelChange.emit(result);
    // the surrounding form stores its values on this event, as for any input
    this.host.dispatchEvent(new Event('change', { bubbles: true }));
  }

  /** What is reported: values in the order in which they were chosen, or records in the order of the list. */
  private result(): unknown {
    const chosen = this.chosen();
    if (this.returnType() === 'id') {
      const values = chosen.map((item) => item[this.value()] ?? null);
      return this.multiple() ? values : (values[0] ?? null);
    }
    if (!this.multiple()) return withInitials(chosen[0] ?? null, this.name());
    const listed = [...this.offered().values()].filter((item) => this.isChosen(item));
    return [...new Set([...listed, ...chosen])];
  }

  /** The items with these keys, from the known items or else from the records in `given`. */
  private itemsOf(keys: string[], given: unknown[]): SelectItem[] {
    const known = this._items();
    const records = this.byKey(given.flat().filter((one) => one && typeof one === 'object'));
    const items = keys.flatMap((key) => known.get(key) ?? records.get(key) ?? []);
    return this.multiple() ? items : items.slice(0, 1).filter((item) => !this.hasLeft(item));
  }

  /**
   * Whether the screen has removed a record from the list, such as a contact of the previous client. Filtering by a
   * search doesn't count.
   */
  private hasLeft(item: SelectItem): boolean {
    if (this.returnType() === 'id' || this.disableSearchPipe() || !('_id' in item)) return false;
    const key = this.keyOf(item);
    return this._items().has(key) && !this.offered().has(key);
  }

  private keyOf(item: SelectItem): string {
    return keyOfValue(item[this.value()]);
  }

  private byKey(items: SelectItem[]): Map<string, SelectItem> {
    return new Map(items.map((item) => [this.keyOf(item), item]));
  }

  // Part of the component's interface, not used by the app's screens.

  /** Chooses an item; with `multiple`, adds or removes it. */
  item_onclick(item: SelectItem): void {
    if (this.isDisabled(item)) return;
    const key = this.keyOf(item);
    const keys = [...this.chosenByKey().keys()];
    if (!this.multiple()) this.choose([key]);
    else this.choose(keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]);
  }

  readonly searchValue = input<string | null | undefined>('');
  readonly templateSearch = input<TemplateRef<unknown>>();
}
