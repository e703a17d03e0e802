import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { deepClone, newTemporaryId } from '../../core/records';
import { FileService } from '../../offline/files/file.service';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateDrafts } from '../drafts/estimate-drafts.service';
import { lineDirectory } from '../drafts/picked-files';
import { EstimateState } from '../estimate-state.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import type { PriceOptions } from '../pricing/line-price';
import { linesOfNewBundle, setBundleQuantity } from './bundle';
import { allLines, isInBundle, setItemIndexes, setItemPositions } from './line-order';

export interface AddOptions {
  /** The bundle that gets the line; by default the estimate does. */
  bundle?: ServiceModel;
  /** Whether the editor of a service or product opens. */
  opensEditor?: boolean;
}

/** Milliseconds within which a second tap on the same item counts as a double tap. */
const DOUBLE_TAP = 400;

/** Adds, copies, prices and removes the lines of the estimate that is being edited. */
@Service()
export class EstimateLines {
  private readonly state = inject(EstimateState);
  private readonly drafts = inject(EstimateDrafts);
  private readonly pricing = inject(EstimatePricing);
  private readonly files = inject(FileService);
  private readonly router = inject(Router);

  /** Prices the line, its bundle and the estimate. `isSaved`: the line goes to the draft too. */
  calculateItem(line: ServiceModel, isSaved = true, options?: PriceOptions): void {
    this.pricing.priceLine(line, options);
    // the draft shows its sum in the list, and when it is opened again
    this.pricing.calculateEstimate();
    if (isSaved) this.drafts.setDraftItem(line);
    const bundle = this.bundleOf(line);
    if (bundle) this.calculateItem(bundle);
  }

  /** Adds a new line that is made from an item of the catalogue, or from what the lead asks for. */
  addService(item: Partial<ServiceModel>, { bundle, opensEditor = true }: AddOptions = {}): void {
    const list = bundle ? (bundle.items ??= []) : this.items();
    if (!list || this.isRepeated(list, item)) return;
    const lines = item.items && linesOfNewBundle(item.items);
    const line = newLine({ ...(item as ServiceModel), items: lines });
    list.push(line);
    this.renumber();
    if (opensEditor && line.type !== 'bundle') {
      line.isNewItem = true; // the editor removes it again if the user turns back at once
      if (bundle) this.drafts.setDraftItem(bundle);
      void this.openLine(line);
    } else {
      for (const own of line.items ?? []) this.pricing.priceLine(own);
      this.calculateItem(line);
    }
    this.pricing.calculateEstimate();
  }

  /** Adds a copy at the end of the line's own list. */
  copyItem(line: ServiceModel): void {
    const bundle = this.bundleOf(line);
    const copy = newLine(line);
    (bundle?.items ?? this.items())?.push(copy);
    this.renumber();
    this.calculateItem(copy);
  }

  setBundleQuantity(bundle: ServiceModel, quantity: number): void {
    setBundleQuantity(bundle, quantity);
    for (const own of bundle.items ?? []) this.pricing.priceLine(own);
    this.calculateItem(bundle); // the draft gets its lines with it
  }

  removeItem(position: number): void {
    const items = this.items();
    const line = this.getItemByPosition(position);
    if (!items || !line) return;
    const bundle = this.bundleOf(line);
    this.drafts.deleteDraftItem(line);
    // a saved estimate has the line until it is saved again
    for (const own of this.state.estimate()?._id ? [] : allLines([line])) {
      this.files.removeHeldDirectory(lineDirectory(own)).catch(console.error);
    }
    const list = bundle?.items ?? items;
    list.splice(list.indexOf(line), 1);
    this.renumber();
    if (bundle) this.calculateItem(bundle);
    this.pricing.calculateEstimate();
  }

  getItemByPosition(position: number): ServiceModel | undefined {
    return allLines(this.items() ?? []).find((line) => line.position === position);
  }

  /** Opens the editor of a service or product, in the user's area. */
  openLine(line: ServiceModel): Promise<boolean> {
    const area = this.router.url.startsWith('/fieldworker') ? 'fieldworker' : 'estimator';
    const { _id: estimateId, leadId } = this.state.estimate() ?? {};
    return this.router.navigate([`/${area}/service/${line.type}/${line.position}`], {
      queryParams: { estimateId },
      info: line,
      state: { leadId },
    });
  }

  /** Whether a tap is the second of a double tap, or came while the editor of the line before was still opening. */
  private isRepeated(list: ServiceModel[], { serviceId }: Partial<ServiceModel>): boolean {
    const last = list.at(-1);
    const age = Date.now() - (last?.tempId ?? 0);
    return (last?.serviceId === serviceId && age < DOUBLE_TAP) || !!this.router.currentNavigation();
  }

  private bundleOf(line: ServiceModel): ServiceModel | undefined {
    return isInBundle(line) ? this.items()?.[line.parentIndex!] : undefined;
  }

  private renumber(): void {
    const items = this.items() ?? [];
    setItemIndexes(items);
    setItemPositions(items);
  }

  private items(): ServiceModel[] | undefined {
    return this.state.estimate()?.items;
  }
}

/** Copies a line, with a bundle's lines, as a new one: without ids, files and invoice, and not completed. */
function newLine({ files: _, images: __, ...line }: ServiceModel): ServiceModel {
  const items = line.items?.map(newLine);
  return {
    ...deepClone({ ...line, items: undefined }),
    _id: undefined,
    invoiceId: undefined,
    backupImagesKey: undefined,
    tempId: newTemporaryId(),
    isNewItem: false,
    statusId: line.isOptional && line.optionalType === 'unselected' ? 1 : 0,
    files: [],
    images: [],
    ...(line.type === 'product' && { oldQuantity: line.oldQuantity ?? line.quantity }),
    ...(items && { items }),
  };
}
