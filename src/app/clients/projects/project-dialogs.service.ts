import { inject, Service } from '@angular/core';
import { ModalService } from '../../core/modal/modal.service';
import type { BilledEstimate } from '../invoices/partial-invoice/invoice-sums';
import type { PersonModel } from '../../signin/models/person.model';
import type { LeadModel } from '../../signin/models/lead.model';
import type { ServiceModel } from '../../signin/models/service.model';
import type { ProjectStage } from './project.model';

/** Inputs of the dialog "changeStatus". */
export interface StatusChangeOptions {
  type: ProjectStage;
  entityId: number;
  /** The project's. */
  leadId: number;
  statusId: number;
  /** Of an estimate, with tax: whoever confirms it does so for this sum. */
  total?: number;
  /** Why a lead or an estimate was declined. */
  reasonId?: number | null;
  /** The rest is told for an invoice, which has to be paid before it is completed. */
  clientId?: number;
  estimateId?: number;
  totalDue?: number;
  /** Called once the server has taken the change, or the change waits on the device. */
  onStatusChanged?: (statusId: number, reasonId?: number | null) => unknown;
  /** It wasn't changed, or the answer was lost: somebody else may have changed or deleted the record. */
  onRefused?: () => unknown;
  /** In the place of a change: a lead becomes estimated by its estimate. */
  onChangeToEstimatedStatus?: () => unknown;
}

/** What a record of a known project tells. */
export type StatusChange = Omit<StatusChangeOptions, 'leadId'>;

/** Inputs of the dialog "payment". */
export interface PaymentOptions {
  /** Without one the user chooses. */
  clientId?: number;
  /** The estimate or invoice that is paid for. */
  entityId?: number;
  onPaymentAdded?: (amount: number) => unknown;
}

/** Inputs of the dialog "createInvoice". */
export interface PartialInvoiceOptions {
  estimate: BilledEstimate;
  /** By default all that the estimate has. */
  items?: ServiceModel[];
  leadId: number;
  workorderId: number;
  onInvoiceCreated?: (lineIds: number[], invoiceId: number, invoiceNo?: string | null) => unknown;
}

/** Inputs of the dialog "changeEstimator". */
export interface EstimatorChangeOptions {
  type: 'lead' | 'estimate';
  entityId: number;
  estimatorId: (number | undefined)[];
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
