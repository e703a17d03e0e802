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
import type {
  Tree,
  TreeInventoryData,
  TreeProject,
} from '../../../../server/treeinventory/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { ModalService } from '../../core/modal/modal.service';
import { deepEqual, isTemporaryId } from '../../core/records';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import type { MenuItem } from '../../core/ui/menu-actions';
import { FrameService } from '../../core/frame.service';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { FilterButtonComponent } from '../../formengine/controls/list/filter-button.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { listPlace } from '../../formengine/controls/list/list-place';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { cornerHandle } from '../../maps/area/outline-look';
import type { LatLng, MapMarker } from '../../maps/map-marker';
import { MapComponent, MarkerDrop } from '../../maps/map/map.component';
import type { NativeMap } from '../../maps/view/native-map';
import type { MapPoint } from '../../maps/view/view.model';
import { AskService, isUnclear } from '../../offline/ask.service';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { PictureEditsService } from '../../media/gallery/picture-edits.service';
import { SeenPictureDirective } from '../../media/gallery/seen-picture.directive';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { fullAddress } from '../../company/models/server-image';
import { UxService } from '../../company/ux.service';
import { TreeInventoryService } from '../tree-inventory.service';
import { savedTree } from '../tree-payload';
import { countFilters, isPolygonContainsPoint, noFilters, PRIORITIES, TreeFilters } from '../trees';
import type { WaitingTree } from '../waiting-trees';
import { TiSchemeMapService, TreePin } from './ti-scheme-map.service';

const SELECTION = { strokeColor: '#111111', fillColor: '#169148', strokeWeight: 4 };
/** Assumed width and height in pixels of a picture that doesn't report its size. */
const OVERLAY_SIZE = 1080;
const CORNER = 'corner';

/** The picture over the map of a project, which has this `id`. */
interface Overlay extends Omit<MapPoint, 'mapId'> {
  id: number;
  address: string;
  /** Address of the picture as the user has just drawn on it. */
  latest?: string;
}

const positionOf = ({ latitude, longitude }: MapPoint): LatLng => ({
  lat: latitude,
  lng: longitude,
});

/**
 * Shows a tree project on an aerial view. Each tree has a numbered pin, and the trees within a drawn polygon can be
 * estimated.
 */
@Component({
  selector: 'app-tree-inventory-scheme',
  imports: [
    FilterButtonComponent,
    IconComponent,
    ItemDirective,
    ListComponent,
    LoadFailureComponent,
    MapComponent,
    MoneyPipe,
    SeenPictureDirective,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './tree-inventory-scheme.screen.html',
  styleUrls: ['../tree-rows.css', './tree-inventory-scheme.screen.css'],
  encapsulation: ViewEncapsulation.None,
})
export class TreeInventorySchemeComponent {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly edits = inject(PictureEditsService);
  private readonly modal = inject(ModalService);
  private readonly service = inject(TreeInventoryService);
  private readonly translate = inject(TranslateService);
  protected readonly config = inject(ConfigService);
  protected readonly store = inject(TiSchemeMapService);
  protected readonly ux = inject(UxService);
  private readonly wmap = viewChild(MapComponent);

  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  private readonly params = toSignal(this.route.paramMap, { requireSync: true });
  private readonly query = toSignal(this.route.queryParamMap, { requireSync: true });

  protected readonly treesData = signal<TreeInventoryData | undefined>(undefined);
  protected readonly project = signal<TreeProject | undefined>(undefined);
  protected readonly isLoading = signal(true);
  protected readonly isMissing = signal(false);
  /** The client's other projects, if somebody else has deleted this one and the user has trees for it that aren't saved. */
  protected readonly otherProjects = signal<TreeProject[] | undefined>(undefined);
  /** Number of the latest load; answers to earlier ones are ignored. */
  private turn = 0;
  /**
   * The picture over the map and its position. The object changes only when these do, not with other fields of the
   * project.
   */
  private readonly overlay = computed(
    () => {
      const project = this.project();
      if (!project?.tis_overlay_path) return undefined;
      const { lat, lng } = this.store.positionOf(project);
      const path = project.tis_overlay_path.replace(/^\//, '');
      const address = fullAddress(path, this.config.url());
      const latest = this.edits.latest(path)?.address;
      return { id: project.tis_id, address, latest, latitude: lat, longitude: lng };
    },
    { equal: (one, other) => JSON.stringify(one) === JSON.stringify(other) },
  );

  /** Whether the panel with the list of trees is open. */
  readonly show = signal(true);
  readonly polygonState = signal(false);
  readonly polygonPoints = signal<LatLng[]>([]);
  protected readonly filterCount = computed(() => countFilters(this.store.filters()));

  private readonly handle = cornerHandle();
  protected readonly markers = computed((): MapMarker<Partial<TreePin>>[] => [
    // while a polygon is drawn, a tap on a pin sets a corner there
    ...this.store.markers().map((pin) => (this.polygonState() ? { ...pin, inert: true } : pin)),
    ...this.polygonPoints().map((coordinate, index) => ({
      ...this.handle,
      mId: CORNER + index,
      id: CORNER + index,
      coordinate,
      draggable: true,
    })),
  ]);

  /** Number of trees on a page; unlimited, as the server sends all at once. */
  protected readonly limit = Infinity;
  protected readonly place = computed(() => listPlace('trees', this.params().get('id')));
  protected readonly idOf = ({ tree }: { tree: Tree }) => tree.ti_id;
  protected readonly trees = computed(() =>
    this.store.treeMarkers().map(({ tree, filtered }) => ({
      tree: tree as WaitingTree,
      isSelected: !filtered && this.isPointSelected(tree),
      priority: PRIORITIES.find(({ id }) => id === tree.ti_tree_priority),
    })),
  );

  constructor() {
    inject(FrameService).pageTitle.set(this.translate.instant('c.treeInventory'));
    effect(() => {
      this.params();
      this.query();
      this.config.online();
      untracked(() => void this.loadData());
    });
    effect((onCleanup) => {
      const [map, paths] = [this.wmap()?._map, this.polygonPoints()];
      if (!map || paths.length < 3) return;
      const drawn = map.addPolygons([{ paths, ...SELECTION }]);
      onCleanup(() => void drawn.then((ids) => map.removePolygons(ids)));
    });
    const drawn = new WeakMap<NativeMap, Overlay>();
    effect(() => {
      const [map, overlay] = [this.wmap()?._map, this.overlay()];
      this.config.online(); // one that couldn't be loaded comes with the network
      if (!map || !overlay || drawn.get(map) === overlay) return;
      void this.addGroundOverlay(map, overlay).then(
        (isDrawn) => isDrawn && drawn.set(map, overlay),
      );
    });
    // a tree that was deleted without network is gone now
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.loadData());
    refreshOnReturn(() => this.refreshQuietly(), { whileOpen: true });
    this.destroyRef.onDestroy(() => {
      this.store.filters.set(noFilters);
      this.store.reset();
    });
  }

  // ── the project ──

  protected async loadData(): Promise<void> {
    const turn = ++this.turn;
    const [id, clientId] = [this.params().get('id'), this.query().get('clientId')];
    if (String(this.project()?.tis_id) !== id) this.forget();
    this.isLoading.set(true);
    const isOver = () => turn !== this.turn || this.destroyRef.destroyed;
    await this.showKnown();
    if (isOver()) return;
    const answer = await this.service.fetch(Number(clientId));
    if (isOver()) return;
    this.isLoading.set(false);
    const project = this.projectIn(answer.data);
    this.isMissing.set(!project && !isUnclear(answer));
    const isLeft = !project && !!answer.data && (await this.service.hasUnsaved(Number(id)));
    if (isOver()) return;
    this.otherProjects.set(isLeft ? answer.data!.client.schemes : undefined);
    if (!project) {
      // what is shown already stays while there is no answer
      const isNews = answer.failure && answer.failure !== 'offline';
      if (isNews && this.project()) this.ask.tell(answer);
      // somebody else may have deleted the project
      if (answer.data) this.forget();
      return;
    }
    this.treesData.set(answer.data);
    this.showProject(project);
    this.openNamedTree();
  }

  /** Loads the project again, as a colleague may record trees in it too. Without an answer, all stays as it is. */
  private async refreshQuietly(): Promise<void> {
    const { turn } = this;
    const id = this.project()?.tis_id;
    if (!id || this.isLoading()) return;
    const { data, failure } = await this.service.fetch(Number(this.query().get('clientId')));
    const project = this.projectIn(data);
    const isOver = turn !== this.turn || this.destroyRef.destroyed;
    if (isOver || failure || project?.tis_id !== id) return;
    this.treesData.set(data);
    if (!deepEqual(project, this.project())) this.showProject(project);
  }

  /**
   * Shows the trees as the device knows them: on a slow line the user goes on with what they have just saved long before there
   * is an answer.
   */
  private async showKnown(): Promise<void> {
    const { turn } = this;
    const clientId = Number(this.query().get('clientId'));
    const known = this.project() && (await this.service.known(clientId));
    const saved = turn === this.turn && this.projectIn(known);
    if (saved && !this.destroyRef.destroyed)
      this.showProject({ ...this.project()!, points: saved.points });
  }

  private projectIn(data?: TreeInventoryData): TreeProject | undefined {
    const id = this.params().get('id');
    return data?.client.schemes.find(({ tis_id }) => String(tis_id) === id);
  }

  /** Opens the tree that the address names, such as one that the server has refused, but not once more after a reload. */
  private openNamedTree(): void {
    const name = this.query().get('tree');
    if (!name) return;
    const tree = this.project()!.points.find(({ ti_id }) => String(ti_id) === name);
    if (tree) this.openTree(tree);
    const queryParams = { tree: null };
    void this.router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true });
  }

  private showProject(project: TreeProject): void {
    this.project.set(project);
    this.store.show(project);
  }

  private forget(): void {
    this.project.set(undefined);
    this.treesData.set(undefined);
    this.clearPolygon();
    this.store.reset();
  }

  /**
   * Lays the project's picture over the map. The trees are shown without waiting for it. False when it couldn't be loaded; then
   * the map may have an older copy.
   */
  private async addGroundOverlay(map: NativeMap, overlay: Overlay): Promise<boolean> {
    const { id, address, latest, ...place } = overlay;
    try {
      for await (const imagePath of this.service.overlay(id, address, latest)) {
        const image = Object.assign(new Image(), { src: imagePath });
        await image.decode();
        if (this.overlay() !== overlay) return false;
        const { naturalWidth: width, naturalHeight: height } = image;
        const size = { width: width || OVERLAY_SIZE, height: height || OVERLAY_SIZE };
        await map.addGroundOverlay({ ...place, ...size, imagePath });
      }
      return true;
    } catch (error) {
      console.error(`Failed to load image at path: ${address}`, error);
      return false;
    }
  }

  protected editProject(): void {
    const project = this.project();
    const onSaved = async (id: number, saved: Partial<TreeProject>) => {
      // the user may go on before the project is reloaded
      const now = this.project();
      if (now?.tis_id === id) this.showProject({ ...now, ...saved });
      await this.loadData();
      this.showAll();
    };
    this.modal.show({ component: 'treeProject', mode: 'edit', project, onSaved });
  }

  protected async deleteProject(): Promise<void> {
    const answer = await this.service.deleteProject(this.project()!);
    if (!answer || this.destroyRef.destroyed) return;
    // the tree may have been changed or deleted by a colleague
    if (answer.failure) return this.loadData();
    this.ux.historyBack();
  }

  /** Saves the trees that have lost their project in another one, and opens that. */
  protected async moveTrees({ tis_id }: TreeProject): Promise<void> {
    await this.service.moveUnsaved(Number(this.params().get('id')), tis_id);
    const queryParams = { clientId: this.query().get('clientId') };
    const path = ['/estimator/tree_inventory_scheme', tis_id];
    await this.router.navigate(path, { queryParams, replaceUrl: true });
  }

  protected openProjects(): void {
    void this.router.navigate(['/estimator/tree_inventory', this.query().get('clientId')]);
  }

  protected showAll(): void {
    void this.wmap()?.centraliseMap({});
  }

  // ── trees ──

  /**
   * Opens the dialog for a new tree at the given point, or else in the middle of the map. Without a map, it gets the
   * project's position.
   */
  protected async openModalMarker(point?: MapPoint): Promise<void> {
    const bounds = point ? undefined : await this.wmap()?._map?.getMapBounds();
    const project = this.project();
    if (!project) return;
    const middle = bounds?.center ?? this.store.positionOf(project);
    this.openTree(undefined, point ? positionOf(point) : middle);
  }

  protected handleMarkerClick({ metaData }: MapMarker<Partial<TreePin>>): void {
    if (metaData?.tree) this.openTree(metaData.tree);
  }

  protected openTree(tree?: Tree, position?: LatLng): void {
    const [project, treesInfo] = [this.project(), this.treesData()];
    if (!project || !treesInfo) return;
    this.modal.show({
      component: 'treeMarker',
      project,
      treesInfo,
      tree,
      position,
      onSaved: (saved: Tree) => this.putTree(saved, tree?.ti_id),
      onNews: async () => {
        await this.showKnown();
        void this.loadData();
      },
      onDelete: (id: number) => this.dropTree(id),
    });
  }

  protected openMenu(tree: Tree): void {
    const items: MenuItem[] = [
      { name: 'edit', click: () => this.openTree(tree) },
      {
        name: 'history',
        hidden: !this.config.online() || isTemporaryId(tree.ti_id),
        click: () => this.modal.show({ component: 'treeHistory', tree }),
      },
      { name: 'delete', click: () => this.deleteTree(tree) },
    ];
    this.config.openMenu(items, `Tree #${tree.ti_tree_number}`);
  }

  private async deleteTree(tree: Tree): Promise<void> {
    const outcome = await this.service.deleteTree(tree);
    // somebody else may have deleted it
    if (outcome === 'failed') return this.loadData();
    if (outcome) this.dropTree(tree.ti_id);
  }

  /**
   * Shows a saved tree at once, as the user may go on before the project is reloaded. `id` is the one that it had, which
   * may have been a temporary one.
   */
  private putTree(saved: Tree, id = saved.ti_id): void {
    const project = this.project();
    if (project?.tis_id !== saved.ti_tis_id) return;
    const isIt = ({ ti_id }: Tree) => [id, saved.ti_id].includes(ti_id);
    const points = project.points.some(isIt)
      ? project.points.map((tree) => (isIt(tree) ? saved : tree))
      : [...project.points, saved];
    this.showProject({ ...project, points });
  }

  private dropTree(id: number): void {
    this.store.removeTree(id);
    this.project.update(
      (project) =>
        project && { ...project, points: project.points.filter(({ ti_id }) => ti_id !== id) },
    );
  }

  protected handleDrop(drop: MarkerDrop<Partial<TreePin> | undefined>): void {
    const { metaData, mId } = drop;
    if (metaData?.tree) void this.saveCoords(metaData.tree, positionOf(drop));
    else if (mId.startsWith(CORNER)) this.moveCorner(Number(mId.slice(CORNER.length)), drop);
  }

  /** Saved positions of dragged trees, as one may be dragged again before its first move is saved. */
  private readonly savedPlaces = new WeakMap<Tree, LatLng>();

  /** Shows a tree at its new position at once, and saves it. After a failure the pin goes back. */
  private async saveCoords(tree: Tree, place: LatLng): Promise<void> {
    const { savedPlaces } = this;
    const shown = savedTree(tree);
    const { lat, lng } = savedPlaces.get(tree) ?? { lat: tree.ti_lat, lng: tree.ti_lng };
    savedPlaces.set(tree, { lat, lng });
    this.store.moveTree(tree, place);
    const seen = [{ ...shown, ti_lat: lat, ti_lng: lng }, shown];
    const outcome = await this.service.saveTree(savedTree(tree), [], seen, (now) => {
      // a colleague may have changed it too
      const { ti_lat, ti_lng, ...saved } = now;
      savedPlaces.set(tree, { lat: ti_lat, lng: ti_lng });
      Object.assign(tree, saved);
    });
    if (outcome === 'waiting') return this.loadData();
    const hasStayed = tree.ti_lat === place.lat && tree.ti_lng === place.lng;
    this.store.moveTree(
      tree,
      hasStayed ? savedPlaces.get(tree)! : { lat: tree.ti_lat, lng: tree.ti_lng },
    );
  }

  // ── filters and selection ──

  protected openFilters(): void {
    const treesData = this.treesData();
    if (!treesData) return;
    this.modal.show({
      component: 'treeFilter',
      treesData,
      filters: this.store.filters(),
      onSubmit: (filters: TreeFilters) => {
        this.store.filters.set(filters);
        this.store.filter();
      },
    });
  }

  protected setPolygonState(isOn: boolean): void {
    this.polygonState.set(isOn);
    if (!isOn) this.clearPolygon();
  }

  protected clearPolygon(): void {
    this.polygonPoints.set([]);
  }

  protected addCorner(point: MapPoint): void {
    if (!this.polygonState()) return;
    this.polygonPoints.update((corners) => [...corners, positionOf(point)]);
  }

  private moveCorner(index: number, point: MapPoint): void {
    this.polygonPoints.update((corners) =>
      corners.map((corner, place) => (place === index ? positionOf(point) : corner)),
    );
  }

  /** Whether a tree is within the drawn polygon. Without a polygon, every tree is selected. */
  private isPointSelected({ ti_lat, ti_lng }: Tree): boolean {
    const corners = this.polygonPoints();
    const place = { lat: Number(ti_lat), lng: Number(ti_lng) };
    return corners.length < 3 || isPolygonContainsPoint(corners, place);
  }

  /** The selected trees, if an estimate can be made of them. Undefined when the user has been told why not. */
  private treesToEstimate(): Tree[] | undefined {
    const trees = this.trees().flatMap(({ tree, isSelected }) => (isSelected ? tree : []));
    const refused = trees.filter(({ waits }) => waits === 'refused');
    if (!trees.length) this.alert.error('Add a marker');
    else if (refused.length) {
      const label = new ColonPipe().transform(this.translate.instant('x.notSaved'));
      const names = refused.map(({ ti_tree_number }) => `Tree #${ti_tree_number}`);
      this.alert.warning(`${label} ${names.join(', ')}`);
    }
    // the server makes the estimate of the trees as it has them
    else if (trees.some(({ waits }) => waits))
      this.alert.warning(this.translate.instant('a.earlierWorkFirst'));
    else return trees;
    return undefined;
  }

  protected openModalEstimate(): void {
    const trees = this.treesToEstimate();
    if (!trees) return;
    const { leads } = this.treesData()!.client;
    const { tis_id, tis_client_id } = this.project()!;
    const readAgain = async () => {
      const answer = await this.service.fetch(tis_client_id);
      const schemes = answer.data?.client.schemes ?? [];
      const project = schemes.find((one) => one.tis_id === tis_id);
      // without an answer there may be the trees as the device knows them
      if (answer.failure || !project) return void this.ask.tell(answer);
      this.treesData.set(answer.data);
      this.showProject(project);
      const chosen = this.treesToEstimate();
      const all = schemes.flatMap(({ points }) => points);
      return chosen && { chosen, all, catalogue: answer.data! };
    };
    this.modal.show({ component: 'treeEstimate', trees, leads, readAgain });
  }
}
