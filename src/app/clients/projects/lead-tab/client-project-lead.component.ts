/*
 * Shows a project's lead and lets the user change its status, estimator, tax and contact channel.
 * What is displayed derives from the `lead` signal, together with the configuration's statuses,
 * permissions and online state. Tax and channel changes take one path through `saveLead` and the
 * shared `projects` store, while status and estimator are handed to modals. The handlers that
 * assert `this.lead()!` need a loaded lead, so the template must not offer them earlier.
 */
import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { isTemporaryId } from '../../../core/records';
import { CleanHtmlPipe } from '../../../core/ui/clean-html.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { ViewAddressComponent } from '../../../formengine/controls/address/view-address.component';
import { channelsOf } from '../../../leads/lead-form/lead-form-fields';
import { LeadMenuService } from '../../../leads/lead-menu.service';
import { LeadPriorityComponent } from '../../../leads/lead-priority.component';
import { LeadService } from '../../../leads/lead.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { unsentLeadStatus } from '../../../company/lead-statuses';
import type { LeadModel } from '../../../company/models/lead.model';
import type { TaxModel } from '../../../company/configuration.model';
import { ProjectFilesComponent } from '../files/project-files.component';
import { ProjectStagesService } from '../project-stages.service';
import { ProjectTabBase } from '../project-tab.base';
import { SelectTaxComponent } from '../totals/select-tax.component';
import { EstimatorNameComponent } from '../tab-parts/estimator-name.component';
import { RecordPageComponent } from '../tab-parts/record-page.component';
import { StatusButtonComponent } from '../tab-parts/status-button.component';

/** The project's tab with the lead: what the client has asked for. */
@Component({
  selector: 'app-client-project-lead',
  imports: [
    CleanHtmlPipe,
    DateFormatPipe,
    EstimatorNameComponent,
    IconComponent,
    LeadPriorityComponent,
    ProjectFilesComponent,
    RecordPageComponent,
    RouterLink,
    SelectTaxComponent,
    StatusButtonComponent,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './client-project-lead.component.html',
  styleUrl: './client-project-lead.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProjectLeadComponent extends ProjectTabBase {
  private readonly leads = inject(LeadService);
  private readonly menus = inject(LeadMenuService);
  private readonly stages = inject(ProjectStagesService);
  private readonly translate = inject(TranslateService);

  /**
   * False for a lead without a number and for one whose number is still a temporary id.
   */
  protected readonly isNumbered = computed(() => {
    const no = this.lead()?.no;
    return !!no && !isTemporaryId(no);
  });

  protected readonly isEstimated = computed(() => {
    const lead = this.lead();
    return !!lead && this.leads.isEstimated(lead);
  });
  protected readonly state = computed(() => {
    const { statusId, statusName, reasonStatusId } = this.lead() ?? {};
    // A lead without a status id takes the status given by `unsentLeadStatus`; if there is none,
    // the lookup below still runs, with an undefined id.
    const unsent = statusId ? undefined : unsentLeadStatus(this.config);
    const { id, name, declined } = unsent ?? this.config.leadStatus(statusId);
    // The configured name wins only if the status found has a positive id. Otherwise the name
    // stored on the lead comes first: a status with id 0 named "Unknown" and a lead with
    // `statusName` "New" show "New". For the tone, declined is tested before estimated, so a
    // declined lead is `_danger` even if it has been estimated.
    return {
      name: (id > 0 && name) || statusName || name,
      tone: declined ? '_danger' : this.isEstimated() ? '_ok' : '_warning',
      reason: declined ? this.config.leadDeclinedReason(reasonStatusId).name : '',
    };
  });
  /**
   * An estimated lead can no longer change its status here, whereas the estimator below stays
   * changeable, since that change can be aimed at the estimate.
   */
  protected readonly canChangeStatus = computed(
    () => this.config.online() && !this.isEstimated() && !!this.config.permissions().isADPC,
  );
  protected readonly canChangeEstimator = computed(
    () => this.config.online() && !!this.config.permissions().CHNGESTS,
  );

  /**
   * Keeps only the groups that have items, so a lead with two services and no bundles or products
   * yields a single group. The defaults cover undefined lists and a lead that isn't loaded yet.
   */
  protected readonly wishes = computed(() => {
    const { bundles = [], services = [], products = [] } = this.lead() ?? {};
    return [
      { label: 'c.bundles', items: bundles },
      { label: 'c.services', items: services },
      { label: 'c.products', items: products },
    ].filter(({ items }) => items.length);
  });
  /**
   * The cast narrows the option's value for the compiler, so that `updateLead` accepts it; nothing
   * is checked at run time.
   */
  protected readonly channels = computed(() =>
    channelsOf(this.config, (key) => this.translate.instant(key)).map(({ name, value }) => ({
      name,
      value: value as LeadModel['isCallClient'],
    })),
  );

  protected menu(): void {
    const lead = this.lead();
    // Unlike the handlers that assert a lead, this one does nothing until the lead is there.
    if (!lead) return;
    this.menus.leadMenu(
      { ...lead, client: this.client() ?? lead.client },
      {
        leadProfile: { hidden: true },
        clientProfile: { hidden: true },
        delete: { navigateToClientProfile: true },
      },
    );
  }

  /**
   * Waits for the save before it refreshes, as a reload sent earlier could bring back the old tax.
   * Every outcome but 'failed' leads to the refresh.
   */
  protected async onChangeTax(tax: TaxModel): Promise<void> {
    if ((await this.saveLead({ tax })) !== 'failed') await this.refresh();
  }

  /**
   * Choosing the channel that is already set sends nothing. The save isn't awaited and no refresh
   * follows it.
   */
  protected updateLead(isCallClient: LeadModel['isCallClient']): void {
    if (isCallClient !== this.lead()!.isCallClient) void this.saveLead({ isCallClient });
  }

  protected openChangeStatusModal(): void {
    const { _id, statusId, reasonStatusId } = this.lead()!;
    this.changeStatus({
      type: 'lead',
      entityId: _id,
      statusId,
      reasonId: reasonStatusId,
      // Moving a lead to the estimated status is carried out by creating its estimate, through the
      // same method that the tab itself can call.
      onChangeToEstimatedStatus: () => this.createEstimate(),
    });
  }

  protected openChangeEstimatorModal(): void {
    const [lead, estimate] = [this.lead()!, this.estimate()];
    // Both conditions are needed: a lead can count as estimated while no estimate is loaded, and
    // the modal then works on the lead. The type, the id and the current estimator must all come
    // from the same record, which is why one flag decides all three.
    const isEstimate = this.isEstimated() && !!estimate;
    this.dialogs.openChangeEstimatorModal({
      type: isEstimate ? 'estimate' : 'lead',
      entityId: isEstimate ? estimate._id : lead._id,
      estimatorId: [(isEstimate ? estimate : lead).estimator?._id],
      onEstimatorChange: this.refresh,
    });
  }

  protected openChangeRefferedByModal(): void {
    // Passes a shallow copy, so fields assigned by the modal don't alter the lead held in the
    // shared state; nested objects are still shared.
    this.dialogs.openChangeRefferedByLeadModal({ ...this.lead()! });
  }

  protected createEstimate(): void {
    void this.stages.createEstimate();
  }

  protected openAddress(): void {
    const { address, city, state, zip, latitude, longitude } = this.lead()!;
    this.config.contactAddress(address, city, state, zip, latitude, longitude);
  }

  /**
   * Accepts only the two fields that this tab saves directly, and returns the outcome from
   * `projects.save` for callers that need it.
   */
  private saveLead(changes: Partial<Pick<LeadModel, 'tax' | 'isCallClient'>>) {
    const lead = this.lead()!;
    // Wrapped in a function so that `projects.save` decides when the request goes out. The lead is
    // read once above, so the request keeps its id and its previous values even if another lead is
    // loaded meanwhile. Only the id and the changed fields are sent as the update.
    const send = () => this.leads.update({ _id: lead._id, ...changes }, lead, false);
    return this.projects.save('lead', lead, changes, send);
  }
}
