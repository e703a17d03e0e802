/*
 * Builds the menu for one line and carries out what is chosen. Entries that don't apply stay in
 * the list, marked as hidden. Choices that alter fields go through `change`, which edits the line
 * in place and then updates draft and sum; copying, editing and removing are left to the estimate
 * service.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { questionAbout } from '../../core/text';
import type { MenuItem } from '../../core/ui/menu-actions';
import { ConfigService } from '../../company/config.service';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';
import { isInBundle } from './line-order';
import { isSettled, LineState, SavedLines, setLineState, stateOf } from './line-states';

/** The menu of a line of the estimate that is being edited, with all that can be done with it. */
@Service()
export class LineMenuService {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);
  private readonly translate = inject(TranslateService);

  open(line: ServiceModel, saved: SavedLines): void {
    const isBundle = line.type === 'bundle';
    const settled = isSettled(line, saved);
    // The active state is taken when the menu opens. A line of a bundle gets no choice of its own,
    // since the client decides on the bundle as a whole.
    const state = (name: LineState): MenuItem => ({
      name,
      activeState: stateOf(line) === name,
      hidden: settled || isInBundle(line),
      click: () => this.change(line, () => setLineState(line, name)),
    });
    // Flags come in pairs with opposite conditions, so at most one of each pair is visible: a
    // taxable line offers `noTax`, and `withTax` once that was chosen.
    const flag = (name: MenuItem['name'], fields: Partial<ServiceModel>, hidden: boolean) => ({
      name,
      hidden,
      click: () => this.change(line, () => Object.assign(line, fields)),
    });

    const items: MenuItem[] = [
      state('optMandatory'),
      state('optSelected'),
      { ...state('optUnselected'), class: '_border-bottom' },
      { name: 'edit', hidden: isBundle, click: () => this.estimates.openLine(line) },
      { name: 'copy', click: () => this.estimates.copyItem(line) },
      flag('withTax', { nonTaxable: false }, settled || isBundle || !line.nonTaxable),
      flag('noTax', { nonTaxable: true }, settled || isBundle || !!line.nonTaxable),
      flag('showInPDF', { isViewInPdf: true }, !isBundle || !!line.isViewInPdf),
      flag('hideInPDF', { isViewInPdf: false }, !isBundle || !line.isViewInPdf),
      { name: 'delete', hidden: settled, click: () => this.remove(line) },
    ];
    this.config.openMenu(items, line.name);
  }

  /**
   * The edit has to come first, because the draft and the sum are both made from the changed line.
   */
  private change(line: ServiceModel, edit: () => void): void {
    edit();
    this.estimates.setDraftItem(line);
    this.estimates.calculateEstimate();
  }

  private async remove(line: ServiceModel): Promise<void> {
    const question = questionAbout(this.translate.instant('a.confirmDeletion'), line.name);
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return;
    // the lines may have been loaded anew meanwhile
    const { position = -1 } = line;
    // Comparing the objects makes sure that the position still belongs to the line that was
    // confirmed; otherwise nothing is removed. The default of -1 matches no line, as positions
    // start at 0.
    if (this.estimates.getItemByPosition(position) === line) this.estimates.removeItem(position);
  }
}
