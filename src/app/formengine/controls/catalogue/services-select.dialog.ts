import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  OnInit,
  signal,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { deepClone } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { isCategory, itemsOf } from '../../../company/catalogue/category-tree';
import { ServiceCatalogService } from '../../../company/catalogue/service-catalog.service';
import type { ServiceModel } from '../../../company/models/service.model';
import { keepInput } from '../../kept-input.effect';
import { ChosenTabsComponent } from '../select/chosen-tabs.component';
import type { Choosing } from '../select/select-items';
import { SelectRowComponent } from '../select/select-row.component';
import { SelectSheetComponent } from '../select/select-sheet.component';
import {
  CatalogueLine,
  CatalogueType,
  disabledOfWhole,
  findItems,
  idsOf,
  isWhole,
  offeredTree,
  treeLines,
  wholeOf,
} from './catalogue-choice';

type Node = CatalogueLine['item'];

const SERVICES = { title: 'x.selectServices', all: 'x.allServices' };
const TEXTS = {
  all: SERVICES,
  services: SERVICES,
  products: { title: 'x.selectProducts', all: 'x.allProducts' },
  bundles: { title: 'x.selectBundles', all: 'x.allBundles' },
};

/** Chooses services, products and bundles by their categories. Every change is reported at once. */
@Component({
  selector: 'services-select',
  imports: [
    ChosenTabsComponent,
    IconComponent,
    SelectRowComponent,
    SelectSheetComponent,
    TranslatePipe,
  ],
  templateUrl: './services-select.dialog.html',
})
export class ServicesSelectComponent implements Choosing<Node>, OnInit {
  protected readonly catalogue = inject(ServiceCatalogService);
  private readonly translate = inject(TranslateService);

  readonly type = input.required<CatalogueType>();
  readonly selected = input<readonly number[] | null>();
  /** Whether a tap on an item passes it to `addService` and closes the dialog. "Apply" passes all chosen items. */
  readonly estimateSelector = input(false);
  readonly toolsVisible = input(true);
  readonly showDisableServicesToggle = input(false);
  readonly onChange = input<(ids: number[]) => void>();
  readonly addService = input<(item: ServiceModel, opensEditor?: boolean) => void>();
  readonly close = input.required<() => void>();
  /** Closes the dialog; if the user has entered something, it asks first. */
  readonly leave = input.required<() => void>();

  protected readonly texts = computed(() => TEXTS[this.type()]);
  protected readonly text = signal('');
  protected readonly onlyChosen = signal(false);
  /** Ids of the chosen items, in the order in which they were chosen. */
  protected readonly ids = linkedSignal(() => idsOf(this.selected()));

  private readonly tree = computed(() => this.catalogue.categories()[this.type()]);
  private readonly offered = computed(() =>
    offeredTree(this.tree(), this.catalogue.showDisabled()),
  );
  private readonly known = computed(() => {
    const sold = Object.values(this.catalogue.getAllServicesWithDisabled(true));
    return new Map([...itemsOf(this.tree()), ...sold].map((item) => [item.serviceId, item]));
  });
  protected readonly isTree = computed(() => !this.onlyChosen() && !this.text().trim());
  protected readonly lines = computed(() => {
    if (this.isTree()) return treeLines(this.offered());
    const nodes = this.onlyChosen() ? this.ids().map((id) => this.itemOf(id)) : this.offered();
    return treeLines(findItems(nodes, this.text()));
  });

  private readonly isAsking = signal(false);
  protected readonly isLoading = computed(
    () => this.isAsking() && !this.tree().length && !this.onlyChosen(),
  );
  /** Translation key of the text for an empty list. */
  protected readonly nothing = computed(() => {
    if (this.onlyChosen()) return this.ids().length ? 'c.notFound' : 'c.notSelected';
    // a device that has never loaded the catalogue can't say that there is none
    return this.tree().length || this.catalogue.online() ? 'c.notFound' : 'l.youInOffline';
  });

  protected readonly isCategory = isCategory;
  readonly multiple = () => true;

  constructor() {
    // chosen items that are disabled must be visible; the catalogue may be loaded after the dialog opens
    const hasDisabled = computed(() =>
      idsOf(this.selected()).some((id) => this.catalogue.isDisabledServiceId(id)),
    );
    effect(() => this.catalogue.toggleOrSetShowDisabled(hasDisabled()));
    // in the estimate's picker nothing counts before "Apply"
    keepInput({ values: () => ({ ids: this.estimateSelector() && [...this.ids()].sort() }) });
  }

  ngOnInit(): void {
    if (!this.tree().length) void this.load();
  }

  nameOf(node: Node): string {
    if (!isCategory(node)) return String(node.name);
    // the one category that the app makes itself
    const isOurs = node.text === 'Bundles' && node.selectable === false;
    return isOurs ? this.translate.instant('c.bundles') : node.text;
  }

  isChosen(node: Node): boolean {
    return isCategory(node) ? isWhole(node, this.ids()) : this.ids().includes(idsOf([node])[0]);
  }

  isDisabled(node: Node): boolean {
    return isCategory(node) && !wholeOf(node).length;
  }

  item_onclick(node: Node): void {
    if (!isCategory(node) && this.estimateSelector() && !this.onlyChosen()) {
      this.close()();
      return this.addService()?.(deepClone(node));
    }
    const ids = isCategory(node) ? wholeOf(node) : idsOf([node]);
    if (this.isChosen(node)) this.choose(this.ids().filter((id) => !ids.includes(id)));
    else if (ids.length) this.choose([...this.ids(), ...ids]);
  }

  protected selectAll(): void {
    this.choose([...this.ids(), ...idsOf(findItems(this.offered(), this.text()))]);
  }

  protected toggleDisabled(): void {
    this.catalogue.toggleOrSetShowDisabled();
    this.choose([...this.ids(), ...disabledOfWhole(this.tree(), this.ids())]);
  }

  protected choose(ids: number[]): void {
    const isOffered = (id: number) =>
      this.catalogue.showDisabled() || !this.catalogue.isDisabledServiceId(id);
    this.ids.set(idsOf(ids).filter(isOffered));
    this.onChange()?.([...this.ids()]);
  }

  protected apply(): void {
    const items = this.ids().flatMap((id) => this.known().get(id) ?? []);
    for (const item of items) this.addService()?.(deepClone(item), false);
    this.close()();
  }

  /** The catalogue's item, or a placeholder for an unknown id, so that the user can remove it from the choice. */
  private itemOf(serviceId: number): ServiceModel {
    return this.known().get(serviceId) ?? ({ serviceId, name: `#${serviceId}` } as ServiceModel);
  }

  private async load(): Promise<void> {
    this.isAsking.set(true);
    await this.catalogue.getAllServices(); // first: the items in the categories name their vehicles
    await this.catalogue.getServices();
    this.isAsking.set(false);
  }
}
