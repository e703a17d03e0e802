import { computed, inject, Service, signal } from '@angular/core';
import type {
  CatalogueItem,
  CategoryNode,
  Crew,
  TransportRow,
} from '../../../../server/company/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService, Reply } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import { deepClone, isRecord } from '../../core/records';
import { EquipmentItem, TransportService } from '../../core/transport.service';
import { ChangesService } from '../../offline/changes.service';
import type { Payload } from '../../offline/queue/offline-request';
import { currentOwner } from '../../offline/cache/own-records';
import { ConfigService } from '../config.service';
import type { ItemType } from '../configuration.model';
import type { CrewModel } from '../models/crew.model';
import type { Raw } from '../models/raw';
import { getEquipmentItem } from '../models/service-equipment';
import type { ServiceModel } from '../models/service.model';
import { SessionReaderService } from '../../signin/session-reader.service';
import { UserService } from '../../signin/user.service';
import { UxService } from '../ux.service';
import { CatalogueTree, itemsOf, joinTrees, readTree } from './category-tree';
import { keepCached } from './keep-cached';

type ById<T> = Record<string, T>;

type RawItems = Raw<{
  services: CatalogueItem[];
  products: CatalogueItem[];
  bundles: CatalogueItem[];
  crew: Crew[];
  tools: TransportRow[];
  transport: { vehicles: TransportRow[]; trailers: TransportRow[] };
}>;

type RawTrees = Raw<{
  categoriesWithServices: CategoryNode[];
  categoriesWithProducts: CategoryNode[];
  bundles: CatalogueItem[];
}>;

interface Trees {
  services: CatalogueTree;
  products: CatalogueTree;
  bundles: ServiceModel[];
}

const noTrees: Trees = { services: [], products: [], bundles: [] };

/** The company's services, products and bundles, and its crews and machines; also without network. */
@Service()
export class ServiceCatalogService {
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly reader = inject(SessionReaderService);
  private readonly changes = inject(ChangesService);
  private readonly store = inject(DataStoreService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  private readonly machines = inject(TransportService);

  readonly online = inject(NetworkService).isOnline;

  /** The items that are sold at present, in the company's order. */
  private readonly items = signal<ServiceModel[]>([]);
  readonly _allServices = computed(() => byId(this.items(), 'serviceId'));
  /**
   * Services that are offered with one tap. They come with the configuration, and name their vehicles once those are
   * loaded.
   */
  readonly favouriteServices = computed(() =>
    this.config.favourites().map((item) => this.ux.getFormattedService(item)),
  );

  readonly crews = signal<CrewModel[]>([]);
  readonly tools = this.machines.tools;
  readonly allTools = signal<EquipmentItem[]>([]);
  readonly transport = this.machines.transport;

  private readonly trees = signal(noTrees);
  /** The categories for the pickers, which also contain what is no longer sold. */
  readonly categories = computed(() => {
    const trees = this.trees();
    const { services, products, bundles } = trees;
    const bundlesNode = { text: 'Bundles', children: bundles, selectable: false };
    const all = trees === noTrees ? [] : joinTrees([...services, ...products, bundlesNode]);
    return { all, ...trees };
  });

  readonly _disabledServices = computed(() =>
    byId(
      Object.values(this.trees())
        .flatMap(itemsOf)
        .filter((item) => item._disabled),
      'serviceId',
    ),
  );
  readonly disabledServicesIds = computed(
    () => new Set(Object.keys(this._disabledServices()).map(Number)),
  );
  readonly companyHasDisabledServices = computed(() => this.disabledServicesIds().size > 0);
  /** Whether the pickers offer what is no longer sold. */
  readonly showDisabled = signal(false);

  /** Whether the catalogue's items have been loaded, from the server or the device. */
  readonly loaded = signal(false);
  /** Whether the server has sent the items since the app started. */
  private isFresh = false;
  private loading?: Promise<void>;

  constructor() {
    this.core.on('logout').subscribe(() => this.forget());
    this.core.on('config').subscribe(() => void this.load());
    // the network goes: an answer may hang for long; it is back: the cache may be old
    this.core.on('online').subscribe(() => this.isFresh || void this.load());
    if (this.core.completed('config')) void this.load();
  }

  // ── look-ups ──

  getAllServicesWithDisabled(withDisabled: boolean): ById<ServiceModel> {
    const sold = this._allServices();
    return withDisabled ? { ...sold, ...this._disabledServices() } : sold;
  }

  /** Finds a service; with `withDisabled` also one that is no longer sold, which a lead may still have. */
  service(id: number, withDisabled = false): ServiceModel | undefined {
    const found = this.getAllServicesWithDisabled(withDisabled)[id];
    return found && { ...found };
  }

  crew(id: number): CrewModel | undefined {
    return this.crews().find(({ _id }) => _id === id);
  }

  getTransport(id: number): EquipmentItem | undefined {
    return this.machines.getTransport(id);
  }

  isDisabledServiceId(id: number | null | undefined): boolean {
    return !!id && this.disabledServicesIds().has(id);
  }

  toggleOrSetShowDisabled(show?: boolean): void {
    this.showDisabled.update((shown) => show ?? !shown);
  }

  // ── a line's status ──

  /**
   * Sends a line's status, which was `seen` before. If a colleague has changed it too, the user is asked. Returns the status
   * that the line has then, and whether its work order has no unfinished lines left; undefined when the server refused, or
   * the user has given the change up. With a `jobId`, the change waits behind the job's own forms and summary. `signed`:
   * what the user has seen of the client's signature. `isWanted`: see `ChangesService.update`.
   */
  async changeStatus(
    line: Pick<ServiceModel, '_id' | 'estimateId'> & { statusId: number; jobId?: number },
    seen: number,
    signed?: Payload,
    isWanted?: () => boolean,
  ): Promise<{ statusId: number; isNothingLeft: boolean } | undefined> {
    const bodyOf = (status: number) => ({
      estimates_services_id: String(line._id),
      estimates_services_status_id: String(status),
      user_type: this.users.role(),
      job_id: line.jobId,
    });
    const end = { statusId: line.statusId, isNothingLeft: false };
    const outcome = await this.changes.update('/estimatesservices/update_status', {
      body: bodyOf(line.statusId),
      seen: { ...bodyOf(seen), estimate_id: line.estimateId, ...signed },
      onTaken: (reply, saved) => {
        end.statusId = Number(saved?.estimates_services_status_id ?? line.statusId);
        end.isNothingLeft = isRecord(reply) && !reply['exists_unfinished'];
      },
      isWanted,
    });
    return outcome === 'failed' ? undefined : end;
  }

  // ── loading ──

  /** Loads the items, from the server only once in each run of the app. The callback runs only if there are items. */
  async getAllServices(callback?: () => void): Promise<void> {
    if (this.online() && !this.isFresh) {
      this.loading ??= this.loadItems().finally(() => (this.loading = undefined));
      await this.loading;
    }
    await this.restoreItems();
    if (this.loaded()) callback?.();
  }

  /** Loads the categories, from the server each time. The callback runs in any case. */
  async getServices(callback?: () => void): Promise<void> {
    const path = '/estimates/allCategoriesWithItems';
    const trees = await this.ask<RawTrees>(path, 'getService() FAILED with the response:');
    if (trees) this.takeTrees(trees);
    else await this.restoreTrees();
    callback?.();
  }

  private async load(): Promise<void> {
    await this.getAllServices(); // first: the items in the categories name their vehicles
    await this.getServices();
  }

  private async loadItems(): Promise<void> {
    const path = '/estimates/items';
    const items = await this.ask<RawItems>(path, 'getAllServices() FAILED with the response: ');
    if (items) this.takeItems(items);
  }

  private async ask<T>(path: string, complaint: string): Promise<T | undefined> {
    if (!this.online()) return undefined;
    const reply = await this.reader.get<Reply<T>>(path);
    if (reply?.status) return reply.data;
    if (currentOwner(this.http)) console.error(complaint, reply);
    return undefined;
  }

  private takeItems(raw: RawItems): void {
    const machines = (rows?: Raw<TransportRow>[] | null) => (rows ?? []).map(getEquipmentItem);
    this.transport.set({
      vehicles: machines(raw.transport?.vehicles),
      trailers: machines(raw.transport?.trailers),
    });
    this.setTools(machines(raw.tools));
    const items = [raw.services, raw.bundles, raw.products].flatMap((list) => list ?? []);
    this.items.set(items.map((item) => this.ux.getFormattedService(item)));
    this.crews.set((raw.crew ?? []).map(this.ux.getFormattedCrew));
    this.isFresh = items.length > 0; // the office of a new company is about to add some
    this.loaded.set(true);

    void this.machines.store();
    keepCached(this.store, 'offline_tools', this.allTools());
    keepCached(this.store, 'offline_crew', this.crews());
    keepCached(this.store, 'offline_servicesMap', this._allServices());
  }

  private setTools(tools: EquipmentItem[]): void {
    this.allTools.set(tools);
    this.tools.set(byId(tools, '_id'));
  }

  private takeTrees(raw: RawTrees): void {
    const format = this.ux.getFormattedService;
    const trees = {
      services: readTree(raw.categoriesWithServices, format),
      products: readTree(raw.categoriesWithProducts, format),
      bundles: (raw.bundles ?? []).map((bundle) => format(bundle)),
    };
    this.trees.set(trees);
    keepCached(this.store, 'offline_services', trees.services);
    keepCached(this.store, 'offline_products', trees.products);
    keepCached(this.store, 'offline_bundles', trees.bundles);
  }

  // ── the cache; UserService removes it at a sign-out ──

  /** Loads the items from the device, unless the server has sent them, even in the meantime. */
  private async restoreItems(): Promise<void> {
    if (this.loaded()) return;
    const owner = currentOwner(this.http);
    const [services, crews, tools] = await Promise.all([
      this.store.getJsonAsync<ById<ServiceModel>>('offline_servicesMap'),
      this.store.getJsonAsync<CrewModel[]>('offline_crew'),
      this.store.getJsonAsync<EquipmentItem[]>('offline_tools'),
      this.machines.restore(),
    ]);
    if (!owner || owner !== currentOwner(this.http)) return; // its user has left
    if (this.loaded()) return;
    this.items.set(Object.values(services ?? {}));
    this.crews.set(crews ?? []);
    this.setTools(tools ?? []);
    // without an answer, the company may still have some
    this.loaded.set(!!services);
  }

  private async restoreTrees(): Promise<void> {
    if (this.trees() !== noTrees) return;
    const owner = currentOwner(this.http);
    const [services, products, bundles] = await Promise.all([
      this.store.getJsonAsync<CatalogueTree>('offline_services'),
      this.store.getJsonAsync<CatalogueTree>('offline_products'),
      this.store.getJsonAsync<ServiceModel[]>('offline_bundles'),
    ]);
    if (!owner || owner !== currentOwner(this.http)) return;
    if (!services || this.trees() !== noTrees) return;
    this.trees.set({ services, products: products ?? [], bundles: bundles ?? [] });
  }

  private forget(): void {
    this.items.set([]);
    this.crews.set([]);
    this.setTools([]);
    this.transport.set({ vehicles: [], trailers: [] });
    this.trees.set(noTrees);
    this.showDisabled.set(false);
    this.loaded.set(false);
    this.isFresh = false;
  }

  // Part of the service's interface, not used by the app's screens.

  readonly services = this.ofType('service');
  readonly products = this.ofType('product');
  readonly bundles = this.ofType('bundle');

  private ofType(type: ItemType) {
    return computed(() => this.items().filter((item) => item.type === type));
  }

  /** Returns a copy of a catalogue item, which the caller may change; an empty record for an unknown id. */
  getServiceByid(id: number): Partial<ServiceModel> {
    return deepClone(this._allServices()[id] ?? {});
  }

  /** Runs the callback once the catalogue has services to choose from. */
  initServices(callback: () => void): void {
    void this.getServices();
    if (this.services().length) callback();
    else void this.getAllServices(callback);
  }
}

function byId<T, Key extends keyof T>(list: T[], id: Key): ById<T> {
  return Object.fromEntries(list.map((one) => [one[id], one]));
}
