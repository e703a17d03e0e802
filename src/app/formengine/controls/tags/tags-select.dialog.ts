import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { areIdsEqual, isTemporaryId } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { search } from '../../../core/ui/search';
import { TagsService } from '../../../company/catalogue/tags.service';
import type { TagModel } from '../../../company/models/tag.model';
import { ChosenTabsComponent } from '../select/chosen-tabs.component';
import type { Choosing } from '../select/select-items';
import { SelectSheetComponent } from '../select/select-sheet.component';
import { IncompleteDirective } from '../../incomplete.directive';
import { keepInput } from '../../kept-input.effect';

/** Chooses from the company's tags. "Done" reports the choice including newly created tags, which aren't saved here. */
@Component({
  selector: 'tags-select-modal',
  imports: [
    ChosenTabsComponent,
    IconComponent,
    IncompleteDirective,
    SelectSheetComponent,
    TranslatePipe,
  ],
  templateUrl: './tags-select.dialog.html',
})
export class TagsSelectModalComponent implements Choosing<TagModel> {
  private readonly company = inject(TagsService);

  readonly selected = input<readonly TagModel[] | null>();
  readonly allowCreate = input(true);
  readonly onDone = input<(tags: TagModel[]) => void>();
  readonly close = input.required<() => void>();
  /** Closes the dialog; if the user has entered something, it asks first. */
  readonly leave = input.required<() => void>();

  /** The text in the search box, which is also the name for a new tag. */
  protected readonly tag = signal('');
  protected readonly name = computed(() => this.tag().trim().replace(/\s+/g, ' '));
  protected readonly onlyChosen = signal(false);
  /** The chosen tags, in the order in which they were chosen. */
  protected readonly chosen = linkedSignal(() => this.selected() ?? []);

  private readonly made = signal<TagModel[]>([]);
  private readonly all = computed(() => [...this.company.tags(), ...this.made()]);
  protected readonly count = computed(() =>
    this.made().length ? `(${this.all().length})` : this.all().length,
  );
  protected readonly lines = computed(() => {
    const tags = this.onlyChosen() ? this.chosen() : this.all();
    return (search([...tags], this.name()) as TagModel[]).map((item) => ({ item, level: 1 }));
  });

  private readonly isAsking = signal(!this.company.tags().length);
  protected readonly isLoading = computed(
    () => this.isAsking() && !this.all().length && !this.onlyChosen(),
  );

  readonly multiple = () => true;
  readonly isDisabled = () => false;
  readonly nameOf = (tag: TagModel) => tag.name;

  constructor() {
    keepInput({
      values: () => ({
        tags: this.chosen()
          .map(({ name }) => name)
          .sort(),
      }),
    });
    if (this.isAsking()) void this.company.load().finally(() => this.isAsking.set(false));
  }

  isChosen(tag: TagModel): boolean {
    return this.chosen().some((one) => isSame(one, tag));
  }

  item_onclick(tag: TagModel): void {
    const others = this.chosen().filter((one) => !isSame(one, tag));
    this.chosen.set(this.isChosen(tag) ? others : [...others, tag]);
  }

  /** Creates and chooses a tag, or chooses the existing one with this name. */
  protected create(): void {
    const name = this.name();
    if (!name || !this.allowCreate()) return;
    const known = [...this.all(), ...(this.selected() ?? [])].find((tag) => isNamed(tag, name));
    const tag = known ?? { id: Date.now(), name };
    if (!known) this.made.update((made) => [...made, tag]);
    if (!this.isChosen(tag)) this.item_onclick(tag);
    this.onlyChosen.set(false);
    this.tag.set('');
  }

  protected done(): void {
    this.onDone()?.(this.chosen().map((tag) => ({ ...tag, selected: true })));
    this.close()();
  }
}

const isNamed = (tag: TagModel, name: string) =>
  tag.name.trim().toLowerCase() === name.trim().toLowerCase();

const hasServerId = ({ id }: TagModel) => !!id && !isTemporaryId(id);

/**
 * Whether two tags are the same. One that was created on this device is matched by name, as it keeps its temporary id
 * after it was saved; so is one of a record that waits to be sent, which has no id.
 */
const isSame = (one: TagModel, other: TagModel) =>
  hasServerId(one) && hasServerId(other) ? areIdsEqual(one.id, other.id) : isNamed(one, other.name);
