import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { ModalService } from '../core/modal/modal.service';
import { areIdsEqual } from '../core/records';
import { ScreensService } from '../core/screens.service';
import type { MenuItem } from '../core/ui/menu-actions';
import { LeadService } from '../leads/lead.service';
import { ConfigService } from '../signin/config.service';
import type { EstimateModel } from '../signin/models/estimate.model';
import { EstimateService } from './estimate.service';

const PROJECT = '/estimator/client/project/estimate';
const PROFILE = '/estimator/estimate/profile';
const EDITOR = '/estimator/estimate/create';
const SIGN = '/estimator/estimate/sign';

/** What can be done with a saved estimate, and the ways to it. */
@Service()
export class EstimateMenuService {
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);
  private readonly leads = inject(LeadService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly screens = inject(ScreensService);
  private readonly translate = inject(TranslateService);

  /** Opens its project, or without network its copy; until they have a screen, its menu. */
  openEstimate(estimate: EstimateModel, changed?: () => unknown): void {
    const { _id, lead } = estimate;
    const path = this.config.online() ? `${PROJECT}/${lead?._id}` : `${PROFILE}/${_id}`;
    if (this.screens.hasScreen(path)) void this.router.navigateByUrl(path);
    else this.estimateMenu(estimate, changed);
  }

  /** An entry whose screen or dialog doesn't exist yet is left out. `changed` is called after each change from the menu. */
  estimateMenu(estimate: EstimateModel, changed?: () => unknown): void {
    this.config.menu.set(this.entries(estimate, changed));
  }

  private entries(estimate: EstimateModel, changed?: () => unknown): MenuItem[] {
    const { _id, client, lead, dateCreated, portalUrl } = estimate;
    const { declined, confirmed } = this.config.estimateStatus(estimate.statusId);
    const phone = lead?.projectContact?.phone || client?.primaryContact?.phone;
    const isOffline = !this.config.online();
    const lacks = (path: string) => !this.screens.hasScreen(path);

    return [
      { name: 'edit', hidden: lacks(EDITOR), click: () => this.edit(estimate) },
      {
        name: 'signEstimate',
        hidden: declined || confirmed || lacks(`${SIGN}/${_id}`),
        click: () => this.estimates.navigateToSign(_id),
      },
      {
        name: 'copy',
        hidden: isOffline || !this.modal.has('copy'),
        click: () =>
          this.modal.show({
            component: 'copy',
            type: 'estimate',
            estimateId: _id,
            clientId: client?._id,
            onChange: changed,
          }),
      },
      { name: 'call', hidden: !phone, click: () => this.config.contactPhone(phone!) },
      {
        name: 'estimatePDF',
        hidden: isOffline || !lead || !client,
        click: () => this.estimates.showPdf({ leadId: lead!._id, clientId: client!._id }),
      },
      {
        name: 'ride',
        hidden: isOffline || !lead?.address,
        click: () => this.showAddress(estimate),
      },
      {
        name: 'estimatePortal',
        hidden: !portalUrl,
        click: () =>
          this.config.contactLink(portalUrl!, this.translate.instant('e.estimatePortalPage')),
      },
      {
        name: 'delete',
        hidden:
          isOffline ||
          !this.config.permissions().isADPC ||
          this.config.financialLocked(dateCreated),
        click: () => this.delete(estimate, changed),
      },
    ];
  }

  private edit({ _id, client, lead }: EstimateModel): void {
    this.estimates.close();
    const ids = { client_id: client?._id, lead_id: lead?._id, estimate_id: _id };
    void this.router.navigate([EDITOR], { queryParams: { type: 'estimate', ...ids } });
  }

  private async delete({ _id, lead }: EstimateModel, changed?: () => unknown): Promise<void> {
    if (!(await this.estimates.delete(_id))) return;
    const isOther = (id: number) =>
      ![lead?._id, lead?.tmp_lead_id].some((own) => areIdsEqual(own, id));
    this.leads.estimatedLeadsIds.update((ids) => ids.filter(isOther));
    changed?.();
  }

  private showAddress({ lead }: EstimateModel): void {
    const { address, city, state, zip, latitude, longitude } = lead!;
    this.config.contactAddress(address ?? '', city, state, zip, latitude, longitude);
  }
}
