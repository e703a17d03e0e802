/*
 * Shows one client's tree projects with a map of their home, and leads on to creating, copying or
 * opening a project. The route's `id` drives it: an effect calls `load`, which fills the signals
 * `client` and `data`, and the list, the map's camera and its pin are computed from these. `load`
 * and `refreshQuietly` share `turn`, which lets an answer be dropped once a newer load has begun.
 * A project saved in the dialog comes back through `load`, which then opens it.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { TreeInventoryData, TreeProject } from '../../../../server/treeinventory/records';
import { ClientDetailsService } from '../../clients/client-details.service';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import { FrameService } from '../../core/frame.service';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { listPlace } from '../../formengine/controls/list/list-place';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { MapComponent } from '../../maps/map/map.component';
import { MapService } from '../../maps/map.service';
import { ListWithMapComponent } from '../../maps/split/list-with-map.component';
import { MapSwitchComponent } from '../../maps/split/map-switch.component';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import { UxService } from '../../company/ux.service';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { homePin } from '../home-pin';
import type { NewProject } from '../project/tree-project.dialog';
import { TreeInventoryService } from '../tree-inventory.service';
import type { WaitingTree } from '../waiting-trees';

const ZOOM = 19;

/** Lists a client's tree projects, above a map of their home. */
@Component({
  selector: 'app-tree-inventory',
  imports: [
    IconComponent,
    ItemDirective,
    ListComponent,
    ListWithMapComponent,
    LoadFailureComponent,
    MapComponent,
    MapSwitchComponent,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './tree-inventory.screen.html',
  styleUrl: '../tree-rows.css',
  encapsulation: ViewEncapsulation.None,
})
export class TreeInventoryComponent {
  private readonly alert = inject(AlertService);
  private readonly clients = inject(ClientDetailsService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly maps = inject(MapService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly service = inject(TreeInventoryService);
  private readonly translate = inject(TranslateService);
  protected readonly config = inject(ConfigService);
  protected readonly ux = inject(UxService);
  private readonly wmap = viewChild(MapComponent);

  private readonly params = toSignal(inject(ActivatedRoute).paramMap, { requireSync: true });
  /**
   * A route without `id` gives 0 here, as Number(null) is 0.
   */
  private readonly clientId = computed(() => Number(this.params().get('id')));

  protected readonly client = signal<ClientModel | undefined>(undefined);
  private readonly data = signal<TreeInventoryData | undefined>(undefined);
  protected readonly isLoading = signal(true);
  protected readonly hasFailed = signal(false);
  /** Number of the latest load; answers to earlier ones are ignored. */
  private turn = 0;

  protected readonly projects = computed(() => this.data()?.client.schemes ?? []);
  /**
   * Once projects are loaded this stays false, even if the network goes, so they remain usable.
   */
  protected readonly isOffline = computed(() => !this.config.online() && !this.data());
  /** Position of the client's own address. */
  private readonly position = computed(() => {
    const [client, data] = [this.client(), this.data()?.client];
    // `||` instead of `??` also passes over empty text, 0 and NaN. With client_lat '' and latitude
    // '43.7', Number('') is 0, so lat becomes 43.7. Without any usable value it ends at 0.
    return {
      lat: Number(data?.client_lat) || Number(client?.latitude) || 0,
      lng: Number(data?.client_lng) || Number(client?.longitude) || 0,
    };
  });
  /**
   * The first lead's coordinates come before the client's own. The pin and the camera use this,
   * whereas a new project starts at `position`.
   */
  private readonly home = computed(() => {
    const { latitude, longitude } = this.client()?.leads?.[0] ?? {};
    const { lat, lng } = this.position();
    return { lat: Number(latitude) || lat, lng: Number(longitude) || lng };
  });
  /** The part of the map that shows the house and its grounds. */
  protected readonly camera = computed(() => ({ coordinate: this.home(), zoom: ZOOM }));
  protected readonly markers = computed(() => [homePin(this.home(), this.maps.home)]);
  protected readonly place = computed(() => listPlace('treeProjects', this.clientId()));
  protected readonly idOf = ({ tis_id }: TreeProject) => tis_id;
  /** Number of projects on a page; unlimited, as the server sends all at once. */
  protected readonly limit = Infinity;

  /**
   * takeUntilDestroyed() without an argument needs the injection context, so the subscription has
   * to be made here.
   */
  constructor() {
    inject(FrameService).pageTitle.set(this.translate.instant('c.treeInventory'));
    effect(() => {
      // These two reads only register dependencies: another client or a change of the network
      // state loads again.
      this.clientId();
      this.config.online();
      // `load` reads `client` before its first await. If that were tracked, setting `client` would
      // run the effect again and cause another load.
      untracked(() => void this.load());
    });
    // a project that was deleted without network is gone now
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.load());
    refreshOnReturn(() => this.refreshQuietly(), { whileOpen: true });
  }

  /** Loads the client and their tree projects, and then opens the project with the id `opened`. */
  protected async load(opened?: number): Promise<void> {
    // If load 2 starts while load 1 waits, load 1 finds 1 !== 2 and returns without touching any
    // signal, so `isLoading` stays true until load 2 has its answer.
    const turn = ++this.turn;
    const id = this.clientId();
    // Only another client empties the screen; a reload of the same one keeps the list visible
    // meanwhile.
    if (this.client()?._id !== id) {
      this.client.set(undefined);
      this.data.set(undefined);
    }
    this.isLoading.set(true);
    const [client, { data }] = await Promise.all([this.clients.fetch(id), this.service.fetch(id)]);
    if (turn !== this.turn || this.destroyRef.destroyed) return;
    this.isLoading.set(false);
    // Only missing projects count as a failure. Without a client record, the one shown before
    // stays.
    this.hasFailed.set(!data);
    if (client) this.client.set(client);
    if (!data) return;
    this.data.set(data);
    // Ordinary loads pass no `opened`, so nothing matches and the user stays on the list.
    const project = data.client.schemes.find(({ tis_id }) => tis_id === opened);
    if (project) this.loadScheme(project);
  }

  /** Loads the projects again, as a colleague may add some too. Without an answer, all stays as it is. */
  private async refreshQuietly(): Promise<void> {
    // Reads the number without raising it: a quiet refresh never cancels a load, but a load that
    // starts meanwhile, such as for another client, voids this answer.
    const { turn } = this;
    if (this.isLoading() || !this.client()) return;
    const { data, failure } = await this.service.fetch(this.clientId());
    if (turn !== this.turn || this.destroyRef.destroyed || failure) return;
    // An earlier load may have failed, and its message no longer holds.
    this.hasFailed.set(false);
    this.data.set(data);
  }

  protected loadScheme({ tis_id }: TreeProject): void {
    // The project's screen fetches by client and then looks for the project in the answer, so it
    // needs both ids.
    void this.router.navigate(['/estimator/tree_inventory_scheme', tis_id], {
      queryParams: { clientId: this.clientId() },
    });
  }

  /**
   * Needs a loaded client, since destructuring undefined would throw.
   */
  protected add(): void {
    const { _id, address, city, state, zip, country } = this.client()!;
    const { lat, lng } = this.position();
    this.openDialog('create', {
      tis_client_id: _id,
      tis_name: '',
      tis_address: address ?? '',
      tis_city: city ?? '',
      tis_state: state ?? '',
      tis_zip: zip ?? '',
      tis_country: country ?? '',
      tis_lat: lat,
      tis_lng: lng,
    });
  }

  protected copy(project: TreeProject): void {
    const points: WaitingTree[] = project.points;
    // the server copies the trees as it has them
    if (points.some(({ waits }) => waits))
      this.alert.warning(this.translate.instant('a.earlierWorkFirst'));
    else this.openDialog('copy', project);
  }

  protected showHome(): void {
    void this.wmap()?.setCamera(this.camera());
  }

  private openDialog(mode: 'create' | 'copy', project: TreeProject | NewProject): void {
    // The saved project may not be in `data` yet, so the list is fetched again before opening it.
    const onSaved = (id: number) => void this.load(id);
    this.modal.show({ component: 'treeProject', mode, project, onSaved });
  }
}
