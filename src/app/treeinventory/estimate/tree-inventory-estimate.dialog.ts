import { Component, computed, DestroyRef, inject, input, signal } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, firstValueFrom, timeout } from 'rxjs';
import type { Tree, TreeInventoryData } from '../../../../server/treeinventory/records';
import { AlertService } from '../../core/alert/alert.service';
import { ModalService } from '../../core/modal/modal.service';
import { deepEqual } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { DraftSender } from '../../estimates/drafts/draft-sender.service';
import { EstimateService } from '../../estimates/estimate.service';
import { LeadService } from '../../leads/lead.service';
import { MapService } from '../../maps/map.service';
import { MergeService } from '../../offline/merge/merge.service';
import { AskService } from '../../offline/ask.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { UserService } from '../../signin/user.service';
import { TreeInventoryService } from '../tree-inventory.service';
import { sumOfTrees } from '../trees';
import { type ChangedTree, changedTrees, linesOfOthers, type TreeCatalogue } from './changed-trees';
import { inSignals, keepInput } from '../../formengine/kept-input.effect';

/** Milliseconds to wait for the map of which the estimate gets a picture. */
const MAP_PATIENCE = 5000;

export interface TreesNow {
  chosen: Tree[];
  /** All trees of the client. */
  all: Tree[];
  catalogue: TreeCatalogue;
}

/** Creates an estimate for the chosen trees, for a new lead or for one without an estimate. */
@Component({
  selector: 'tree-estimate',
  imports: [IconComponent, TranslatePipe],
  templateUrl: './tree-inventory-estimate.dialog.html',
})
export class TreeInventoryEstimateComponent {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly drafts = inject(DraftSender);
  private readonly merge = inject(MergeService);
  private readonly modal = inject(ModalService);
  private readonly money = new MoneyPipe();
  private readonly estimates = inject(EstimateService);
  private readonly leadRecords = inject(LeadService);
  private readonly service = inject(TreeInventoryService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly map$ = toObservable(inject(MapService).map);

  /** The chosen trees as the user sees them, at least one. */
  readonly trees = input.required<Tree[]>();
  /** Reads the trees again; a colleague may have added or deleted some. Undefined when that failed: the user has been told. */
  readonly readAgain = input.required<() => Promise<TreesNow | undefined>>();
  readonly leads = input.required<TreeInventoryData['client']['leads']>();
  readonly close = input.required<() => void>();
  /** Closes the dialog; if the user has entered something, it asks first. */
  readonly leave = input.required<() => void>();

  protected readonly free = computed(() => this.leads().filter(({ estimate_id }) => !estimate_id));
  protected readonly leadId = signal<number | 'new'>('new');
  protected readonly isSending = signal(false);
  /** A picture of the current map, with its pins and drawings. */
  private picture: Promise<string>;

  constructor() {
    keepInput({ ...inSignals({ lead: this.leadId }), isSending: this.isSending });
    this.picture = this.takePicture();
  }

  private takePicture(): Promise<string> {
    // on a slow device the trees are listed before their map is there
    return firstValueFrom(this.map$.pipe(filter(Boolean), timeout(MAP_PATIENCE)))
      .then((map) => map.takeSnapshot('png'))
      .then(({ snapshot }) => snapshot)
      .catch((error) => {
        if (this.destroyRef.destroyed) return '';
        console.error(error);
        this.alert.error(this.translate.instant('a.schemeCaptureError'));
        return '';
      });
  }

  protected async select(): Promise<void> {
    if (this.isSending()) return;
    this.isSending.set(true);
    const now = await this.readAgain()();
    const isWanted = !!now && !this.destroyRef.destroyed && (await this.isWanted(now.chosen));
    const wanted = isWanted ? await this.wantedOf(now) : undefined;
    const picture = wanted ? await this.picture : '';
    // the user may have cancelled while the trees were read or the map was drawn
    if (!now || !wanted || this.destroyRef.destroyed) return this.isSending.set(false);
    const all = this.ofProject(now);
    const answer = await this.service.createEstimate(wanted, this.leadId(), picture, all);
    // without this, a new lead would have no estimator, and users who see only their own leads couldn't find it
    const made = this.leadId() === 'new' && answer.data?.lead_id;
    // a colleague may have taken the lead that an earlier try has made
    const seen = answer.isRetry ? null : undefined;
    if (made) await this.leadRecords.changeEstimator(made, this.users.UserId()!, seen);
    this.isSending.set(false);
    if (!answer.data) return this.ask.tell(answer);
    // whoever has closed the dialog meanwhile may be elsewhere
    if (this.destroyRef.destroyed) return;
    const { lead_id, client_id } = answer.data;
    if (this.leadId() !== 'new' || answer.isRetry) await this.followTrees(lead_id, client_id, now);
    this.close()();
    await this.estimates.navigateToEstimateCreating(lead_id, client_id);
  }

  /** Asks the user whether they go on if the choice has become another one since they saw it. */
  private async isWanted(now: Tree[]): Promise<boolean> {
    const [before, after] = [this.trees(), now].map((trees) => trees.map(({ ti_id }) => ti_id));
    if (deepEqual(before.sort(), after.sort())) return true;
    const money = (sum: number) => this.money.transform(sum);
    const [mine, theirs] = [this.trees(), now].map((trees) => sumOfTrees(trees, money));
    const name: string = this.translate.instant('x.trees');
    this.picture = this.takePicture();
    return !!(await this.merge.whatCounts([{ key: name, name, mine, theirs }], true));
  }

  /** All trees of the project to which the chosen ones belong. */
  private ofProject({ chosen, all }: TreesNow): Tree[] {
    return all.filter(({ ti_tis_id }) => ti_tis_id === chosen[0].ti_tis_id);
  }

  /**
   * The trees that the estimate is to have. An earlier one for this lead may lack some, as the user has removed their lines, or
   * had left them out: they are asked which of these are added. Whoever has now chosen only some of the project's trees is asked
   * about removed lines only. New trees are added without a question, if this device has made the earlier estimate and so knows
   * them. Undefined when that one can't be read.
   */
  private async wantedOf(now: TreesNow): Promise<Tree[] | undefined> {
    const { chosen } = now;
    const leadId = this.leadId();
    if (leadId === 'new') return chosen;
    const answer = await this.drafts.read({
      estimate: { clientId: chosen[0].ti_client_id, leadId },
    });
    if (answer.failure) return void this.ask.tell(answer);
    const lines = answer.data?.estimates_service ?? [];
    const known = new Set(lines.map((line) => Number(line.tree_inventory?.ti_id)));
    const lacking = chosen.filter(({ ti_id }) => !known.has(ti_id));
    if (lacking.length === chosen.length) return chosen;
    const earlier = await this.service.estimatedFor(leadId);
    const areAll = chosen.length === this.ofProject(now).length;
    const asked = areAll ? earlier?.all : earlier?.trees;
    const missing = lacking.filter(({ ti_id }) => !asked || asked.includes(ti_id));
    if (!missing.length) return chosen;
    const added = await new Promise<Tree[]>((add) => {
      const onClose = () => add([]);
      this.modal.show({ component: 'missingTrees', trees: missing, add, onClose });
    });
    return chosen.filter((tree) => !missing.includes(tree) || added.includes(tree));
  }

  /**
   * An earlier estimate for this lead keeps its lines. Asks whether those of trees that aren't chosen now go, and whether the
   * others follow their trees where these have changed.
   */
  private async followTrees(lead: number, client: number, now: TreesNow): Promise<void> {
    const { estimates } = this;
    // the editor tells of a draft that can't be opened
    const draft = await estimates.getDraft(client, lead).catch(() => undefined);
    const others = linesOfOthers(draft?.items ?? [], now.all, now.chosen);
    if (others.length && (await this.isToChange(others, true)))
      for (const { line } of others) estimates.removeItem(line.position!);
    const changedSince = ({ all, catalogue }: TreesNow) =>
      changedTrees(draft?.items ?? [], all, catalogue);
    // a colleague may have changed a tree after `now`: the new lines have that already
    const latest = changedSince(now).length ? await this.readAgain()() : undefined;
    const changed = changedSince(latest ?? now);
    if (!changed.length || !(await this.isToChange(changed))) return;
    for (const { line, now } of changed) {
      if (now) estimates.calculateItem(Object.assign(line, now));
      else estimates.removeItem(line.position!);
    }
  }

  private isToChange(changed: ChangedTree[], areOthers = false): Promise<boolean> {
    return new Promise((resolve) => {
      const [follow, onClose] = [true, false].map((answer) => () => resolve(answer));
      this.modal.show({ component: 'changedTrees', changed, areOthers, follow, onClose });
    });
  }
}
