import {
  Component,
  computed,
  inject,
  input,
  OnInit,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type {
  Tree,
  TreeInventoryData,
  TreeProject,
} from '../../../../server/treeinventory/records';
import { AlertService } from '../../core/alert/alert.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { NetworkService } from '../../core/network.service';
import { deepEqual, isTemporaryId } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { FormComponent } from '../../formengine/form.component';
import type { PreparedForm, Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import type { LatLng } from '../../maps/map-marker';
import { TreeInventoryService } from '../tree-inventory.service';
import type { WaitingTree } from '../waiting-trees';
import { nextNumber, placeOf } from '../trees';
import { TreeForm, treeFields, treeForm } from './tree-form';

/**
 * The form of a new tree also has its `place`: if the app ends before the tree is saved, the user's input may come back when
 * they tap the map elsewhere.
 */
type MarkerForm = TreeForm & { place?: LatLng };

/** Adds a tree to a project, or changes one. */
@Component({
  selector: 'tree-marker',
  imports: [FormComponent, IconComponent, TranslatePipe],
  templateUrl: './tree-marker.dialog.html',
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class TreeMarkerModalComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly forms = inject(WFormService);
  private readonly isWanted = injectIsWanted();
  private readonly network = inject(NetworkService);
  private readonly service = inject(TreeInventoryService);
  private readonly translate = inject(TranslateService);

  readonly project = input.required<TreeProject>();
  /** The tree to change. Without it, a new one is added at `position`. */
  readonly tree = input<Tree>();
  readonly position = input<LatLng>();
  readonly treesInfo = input.required<TreeInventoryData>();
  /** Called with the server's version of the saved tree, before the project is reloaded. */
  readonly onSaved = input.required<(tree: Tree) => void>();
  /**
   * Called when the tree was saved, or when saving or deleting it has failed, as somebody else may have deleted it. Resolves
   * once the project shows what the device knows, from which the next tree gets its number.
   */
  readonly onNews = input.required<() => Promise<void>>();
  readonly onDelete = input.required<(id: number) => void>();
  readonly close = input.required<() => void>();
  /** Closes the dialog; if the user has entered something, it asks first. */
  readonly leave = input.required<() => void>();

  protected readonly requesting = signal(false);
  protected readonly title = computed(() => (this.tree() ? 's.editMarker' : 's.addMarker'));
  /** Text that tells that the form shows earlier input, which the user may take for that of the next tree. */
  protected readonly restored = signal('');
  private form!: MarkerForm;
  /** Whether the tree is added anew, as somebody else has deleted it while the user was changing it. */
  private isAnew = false;
  /** The temporary id of the new tree that an earlier change of a deleted one has become. */
  private newId?: number;
  /** The number that the form proposes for a new tree. */
  private proposed?: string;
  protected values!: Submission;
  protected config!: PreparedForm;

  ngOnInit(): void {
    const tree = this.tree();
    this.proposed = tree ? undefined : nextNumber(this.project().points);
    this.form = {
      ...treeForm(tree ?? { ti_tree_number: this.proposed! }),
      ...(!tree && { place: this.tapped() }),
    };
    this.values = this.form as unknown as Submission;
    const photos = tree?.ti_files ?? [tree?.ti_file ?? ''].filter(Boolean);
    const text = (key: string) => this.translate.instant(key);
    this.config = this.forms.getForm('ti_marker', {
      record: tree?.ti_id ?? `new ${this.project().tis_id}`,
      seen: tree && { ...tree },
      class: 'record-form tree-form',
      components: [
        { class: 'modal-scroll', components: treeFields(this.treesInfo(), photos, text) },
        { key: 'place', hidden: true, keepsInitial: true },
      ],
    });
  }

  protected begin(): void {
    const isRestored = !this.tree() && this.config.kept?.isRestored();
    const isHere = deepEqual(this.form.place, this.tapped());
    this.restored.set(isRestored ? (isHere ? 'x.inputIsBack' : 'md.treeBegunElsewhere') : '');
  }

  protected startOver(): void {
    this.config.kept?.startOver();
  }

  /** The point for which the dialog was opened; without one, the project's position. */
  private tapped(): LatLng {
    const { tis_lat, tis_lng } = this.project();
    return this.position() ?? { lat: tis_lat, lng: tis_lng };
  }

  protected async save(): Promise<void> {
    if (this.requesting()) return;
    const { ti_tree_number, ti_tree_priority, files } = this.form;
    if (!String(ti_tree_number ?? '').trim() || !ti_tree_priority) {
      return this.alert.warning(this.translate.instant('a.fillRequiredFields'));
    }
    if (this.isNumberTaken()) {
      const text = this.translate.instant('a.numberTaken');
      return this.alert.warning(`${text} ${this.form.ti_tree_number}`);
    }
    this.requesting.set(true);
    if (!(await this.isReady())) return this.requesting.set(false);
    this.config.isSubmitted = true;
    const place = this.place();
    const before = this.isAnew ? undefined : this.config.kept?.seen<Tree | undefined>();
    const seen = before ? [{ ...place, ...fieldsOf(treeForm(before)) }] : [];
    const tree = { ...place, ...fieldsOf(this.form) };
    const { service, proposed, isWanted } = this;
    const outcome = await service.saveTree(tree, files, seen, this.onSaved(), proposed, isWanted);
    // or else the input would be stored anew, and come back if the app ends now
    if (outcome !== 'failed') this.config.kept?.end();
    this.config.clearSubmition();
    await this.onNews()();
    const isGone = outcome === 'failed' && (await this.isDeleted());
    this.requesting.set(false);
    if (outcome !== 'failed') return this.close()();
    if (!isGone || !(await this.alert.confirm(this.translate.instant('a.treeDeleted')))) return;
    this.isAnew = true;
    await this.save();
  }

  /**
   * Whether the user gives a number that another tree has, as far as the device knows. With network, the server says so. Without
   * it, the change would wait, and be refused long after the user has left the trees.
   */
  private isNumberTaken(): boolean {
    const [number, own] = [this.form, this.tree()].map((tree) =>
      String(tree?.ti_tree_number).trim(),
    );
    if (this.network.isOnline() || number === own) return false;
    const { points } = this.project();
    return points.some((tree) => String(tree.ti_tree_number) === number);
  }

  /** Whether somebody else has deleted the tree, but not its project. */
  private async isDeleted(): Promise<boolean> {
    const tree = this.tree();
    // a tree that was made on the device may have another id by now
    if (!tree || isTemporaryId(tree.ti_id) || this.isAnew || !this.isWanted()) return false;
    return this.service.isDeleted(tree);
  }

  /**
   * If the server has refused an earlier change as the tree is deleted, that change becomes a new tree, which this one follows.
   * False if the user doesn't want that.
   */
  private async isReady(): Promise<boolean> {
    const tree: WaitingTree | undefined = this.tree();
    if (tree?.waits !== 'refused' || this.newId || !(await this.isDeleted())) return true;
    if (!(await this.alert.confirm(this.translate.instant('a.treeDeleted')))) return false;
    this.newId = await this.service.addAnew(tree);
    return true;
  }

  protected async deleteMarker(): Promise<void> {
    const tree = this.tree()!;
    const outcome = await this.service.deleteTree(tree);
    if (outcome === 'failed') return this.onNews()();
    if (!outcome) return;
    this.close()();
    this.onDelete()(tree.ti_id);
  }

  /**
   * The position of the tree, and the ids of its project and client. If the tree was dragged meanwhile, this is the new
   * position.
   */
  private place() {
    const tree = this.tree();
    if (tree) {
      const { ti_id, ti_lat, ti_lng, ti_client_id, ti_tis_id } = tree;
      const place = { ti_lat, ti_lng, ti_client_id, ti_tis_id };
      return this.isAnew ? place : { ti_id: this.newId ?? ti_id, ...place };
    }
    const { tis_id, tis_client_id, points } = this.project();
    const { lat, lng } = placeOf(this.form.place!, points);
    return { ti_lat: lat, ti_lng: lng, ti_client_id: tis_client_id, ti_tis_id: tis_id };
  }
}

const fieldsOf = ({
  files: _,
  place: __,
  ti_work_types,
  ti_cost,
  ti_stump_cost,
  ...form
}: MarkerForm) => ({
  ...form,
  ti_cost: ti_cost ?? 0,
  ti_stump_cost: ti_stump_cost ?? 0,
  work_types: [...ti_work_types],
});
