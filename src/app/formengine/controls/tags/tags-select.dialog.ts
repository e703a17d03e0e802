import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { areIdsEqual, isTemporaryId } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { search } from '../../../core/ui/search';
import { TagsService } from '../../../signin/catalogue/tags.service';
import type { TagModel } from '../../../signin/models/tag.model';
import { ChosenTabsComponent } from '../select/chosen-tabs.component';
import type { Choosing } from '../select/select-items';
import { SelectSheetComponent } from '../select/select-sheet.component';
import { IncompleteDirective } from '../../incomplete.directive';
import { keepInput } from '../../kept-input.effect';

/** The company's tags to choose from. One that is made here is only handed on, with the others, by "Done". */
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
  /** As `close`, after a question if that would lose something. */
  readonly leave = input.required<() => void>();

  /** What is searched for, and the name of a tag to make. */
  protected readonly tag = signal('');
  protected readonly name = computed(() => this.tag().trim().replace(/\s+/g, ' '));
  protected readonly onlyChosen = signal(false);
  /** In the order of choosing. */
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

  /** A name that exists means that tag. */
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

/** A tag that was made on the device keeps its temporary id after the company has got it. */
const isSame = (one: TagModel, other: TagModel) =>
  areIdsEqual(one.id, other.id) ||
  (isTemporaryId(one.id) !== isTemporaryId(other.id) && isNamed(one, other.name));
