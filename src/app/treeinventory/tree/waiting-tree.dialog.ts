import { Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { TreeInventoryData } from '../../../../server/treeinventory/records';
import { PhotosComponent } from '../../media/photos/photos.component';
import type { Entry } from '../../offline/queue/waiting-work';
import { MoneyPipe } from '../../company/format/money.pipe';
import { TreeInventoryService } from '../tree-inventory.service';
import type { TreeSave } from '../tree-payload';
import { PRIORITIES, speciesName } from '../trees';

/**
 * Shows a tree that the server doesn't have, with its photos, which can be saved. The office may have deleted its project, so
 * that no other screen shows it.
 */
@Component({
  selector: 'waiting-tree',
  imports: [MoneyPipe, PhotosComponent, TranslatePipe],
  templateUrl: './waiting-tree.dialog.html',
})
export class WaitingTreeComponent implements OnInit {
  private readonly service = inject(TreeInventoryService);

  readonly entry = input.required<Entry>();
  readonly close = input.required<() => void>();

  protected readonly tree = computed(() => this.entry().body as unknown as TreeSave);
  protected readonly photos = signal<string[]>([]);
  protected readonly galleryActions = {
    allowDownload: true,
    allowEditing: false,
    allowDelete: false,
    allowHide: false,
  };
  /** The names of the species and types of work, as far as the device knows them. */
  private readonly data = signal<TreeInventoryData | undefined>(undefined);

  protected readonly facts = computed(() => {
    const { ti_tree_priority, ti_tree_type, work_types = [], ti_size, ti_remark } = this.tree();
    const { trees = [], work_types: known = [] } = this.data() ?? {};
    const species = trees.find(({ trees_id }) => trees_id === ti_tree_type);
    const work = known.filter(({ ip_id }) => work_types.includes(ip_id));
    return [
      ['c.priority', PRIORITIES.find(({ id }) => id === ti_tree_priority)?.name],
      ['s.treeSpecies', species && speciesName(species)],
      ['s.dbh', ti_size],
      ['s.workType', work.map(({ ip_name }) => ip_name).join(', ')],
      ['c.note', ti_remark],
    ].flatMap(([name, text]) => (name && text ? { name, text } : []));
  });

  async ngOnInit(): Promise<void> {
    const { files, ti_client_id } = this.tree();
    this.photos.set(await this.service.heldPhotos(files ?? []));
    this.data.set(await this.service.known(ti_client_id));
  }
}
