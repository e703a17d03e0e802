import { inject, Service } from '@angular/core';
import { ModalService } from '../../core/modal/modal.service';
import type { BilledEstimate } from '../invoices/partial-invoice/invoice-sums';
import type { PersonModel } from '../../company/models/person.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import type { FinishedEstimate } from './decisions/shared-finish.service';
import type { ProjectStage } from './project.model';

/** Inputs of the dialog "changeStatus". */
export interface StatusChangeOptions {
  type: ProjectStage;
  entityId: number;
  /** Id of the project's lead. */
  leadId: number;
  statusId: number;
  /** The total of an estimate, with tax: the user confirms the estimate for this sum. */
  total?: number;
  /** The project's estimate as the user sees it: finishing a work order invoices its open lines. */
  estimate?: FinishedEstimate;
  /** Id of the reason why a lead or an estimate was declined. */
  reasonId?: number | null;
  /** Id of the client; like `estimateId` and `totalDue` for an invoice, which has to be paid to be completed. */
  clientId?: number;
  estimateId?: number;
  totalDue?: number;
  /** Called once the server has taken the change, or the change is queued. */
  onStatusChanged?: (statusId: number, reasonId?: number | null) => unknown;
  /** Called when the change failed or got no answer: somebody else may have changed or deleted the record. */
  onRefused?: () => unknown;
  /** Called instead of a change to "estimated", which a lead becomes by its estimate. */
  onChangeToEstimatedStatus?: () => unknown;
}

/** The options of a status change that a record gives, when its project is known. */
export type StatusChange = Omit<StatusChangeOptions, 'leadId'>;

/** Inputs of the dialog "payment". */
export interface PaymentOptions {
  /** Id of the client who pays; without it the user chooses one. */
  clientId?: number;
  /** Id of the estimate or invoice that is paid for. */
  entityId?: number;
  /** Called once the payment is taken. `isOpen`: whether the user hasn't closed the dialog meanwhile. */
  onPaymentAdded?: (isOpen: boolean) => unknown;
}

/** Inputs of the dialog "createInvoice". */
export interface PartialInvoiceOptions {
  estimate: BilledEstimate;
  /** The lines to choose from; by default all that the estimate has. */
  items?: ServiceModel[];
  leadId: number;
  workorderId: number;
  onInvoiceCreated?: (lineIds: number[], invoiceId: number, invoiceNo?: string | null) => unknown;
}

/** Inputs of the dialog "changeEstimator". */
export interface EstimatorChangeOptions {
  type: 'lead' | 'estimate';
  entityId: number;
  estimatorId: (number | null | undefined)[];
  onEstimatorChange?: (estimator: Partial<PersonModel>) => unknown;
}

/** Opens the dialogs that change a project, for its tabs and for the menus of its records. */
@Service()
export class ProjectDialogsService {
  private readonly modal = inject(ModalService);

  openChangeStatusModal(options: StatusChangeOptions): void {
    this.modal.open({ component: 'changeStatus', class: '_popup', ...options });
  }

  openPaymentModal(options: PaymentOptions): void {
    this.modal.open({ component: 'payment', ...options });
  }

  openChangeEstimatorModal(options: EstimatorChangeOptions): void {
    this.modal.open({ component: 'changeEstimator', class: '_popup', ...options });
  }

  openChangeRefferedByLeadModal(lead: LeadModel): void {
    this.modal.open({ component: 'refferedBy', lead });
  }

  openCreatePartialInvoiceModal(options: PartialInvoiceOptions): void {
    this.modal.open({ component: 'createInvoice', ...options });
  }
}
