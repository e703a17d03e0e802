import { computed, Service, signal } from '@angular/core';
import type { Tree, TreeProject } from '../../../../server/treeinventory/records';
import type { LatLng } from '../../maps/map-marker';
import {
  MarkersBaseService,
  type StoredMarker,
  type StoredMetaData,
} from '../../maps/markers/markers.base';
import { HOME, homePin } from '../home-pin';
import { matches, noFilters } from '../trees';

export interface TreePin extends StoredMetaData {
  /** The tree's record, which other parts of the screen share. Missing on the pin of the project's home. */
  tree?: Tree;
  /** Whether the filters exclude the tree, so that its pin is faded. */
  filtered?: boolean;
}

/** The pins of the open tree project: its home, and each tree with its number. */
@Service()
export class TiSchemeMapService extends MarkersBaseService<TreePin> {
  readonly filters = signal(noFilters);

  /** The trees on the map, with whether they are faded. */
  readonly treeMarkers = computed(() =>
    (this.markers() as StoredMarker<TreePin>[]).flatMap(({ metaData }) =>
      metaData.tree ? { tree: metaData.tree, filtered: !!metaData.filtered } : [],
    ),
  );

  constructor() {
    // the next project must not open with the trees of this one
    super({ storeId: 'TiSchemeMap', skipOffice: true, store: false });
  }

  /** Replaces all pins by those of a project. */
  show(project: TreeProject): void {
    this.reset();
    this.addHome(project);
    for (const tree of project.points) this.addTree(tree);
    this.filter();
  }

  private addHome(project: TreeProject): void {
    const pin = homePin(this.positionOf(project), this.mapService.home);
    this.addMarker({ ...pin, metaData: { id: HOME } });
  }

  private addTree(tree: Tree): void {
    this.addMarker({
      mId: `tree${tree.ti_id}`,
      id: `tree${tree.ti_id}`,
      markerId: '',
      coordinate: { lat: Number(tree.ti_lat) || 0, lng: Number(tree.ti_lng) || 0 },
      draggable: true,
      iconSize: { width: 29, height: 46 },
      iconAnchor: { x: 14.5, y: 46 },
      metaData: { id: tree.ti_id, tree, iconUrl: 'treeInventory_pin' },
    });
  }

  removeTree(id: number): void {
    this.removeMarkers(({ metaData }) => metaData?.tree?.ti_id === id);
  }

  /** Moves a tree and its pin. */
  moveTree(tree: Tree, { lat, lng }: LatLng): void {
    Object.assign(tree, { ti_lat: lat, ti_lng: lng });
    const move = (marker: StoredMarker<TreePin>) =>
      marker.metaData.tree === tree ? { ...marker, coordinate: { lat, lng } } : marker;
    this.allMarkers.update((all) => all.map(move));
    this.filter();
  }

  /** Gives each tree's pin its look, faded if the filters exclude the tree. Only pins that change are redrawn. */
  filter(): void {
    const filters = this.filters();
    const look = (marker: StoredMarker<TreePin>): StoredMarker<TreePin> => {
      const { tree, ...metaData } = marker.metaData;
      if (!tree) return marker;
      const filtered = !matches(tree, filters);
      const { ti_tree_priority, tree_type, ti_tree_number } = tree;
      const colour = tree_type?.trees_color;
      const iconUrlParams = [colour, ti_tree_priority, tree_type, ti_tree_number, filtered];
      const iconId = this.mapService.treeInventory_pin_id(tree, filtered);
      if (marker.iconId === iconId) return marker;
      return { ...marker, iconId, metaData: { ...metaData, tree, filtered, iconUrlParams } };
    };
    this.allMarkers.update((all) => all.map(look));
    this.markers.set(this.allMarkers());
  }

  /** Position of a tree project; that of the office if it has none. */
  positionOf({ tis_lat, tis_lng }: Pick<TreeProject, 'tis_lat' | 'tis_lng'>): LatLng {
    const { lat, lon } = this.config.office();
    return { lat: Number(tis_lat) || Number(lat), lng: Number(tis_lng) || Number(lon) };
  }
}
