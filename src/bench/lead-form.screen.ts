/*
 * Shows the lead form embedded in the page and opens it, the client form and the referral dialog
 * through the modal service. The lead is fetched on creation, and the buttons appear once it has
 * arrived; the embedded form doesn't wait for it. Submissions of a lead, wherever they come from,
 * pass through `take`, which reports them and answers whether they are accepted.
 */
import { Component, inject, signal, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { ClientFormRecord } from '../app/clients/client-payload';
import { ModalService } from '../app/core/modal/modal.service';
import type { LeadFormRecord } from '../app/leads/lead-form.model';
import { CoreLeadCreateComponent } from '../app/leads/lead-form/lead-form.component';
import { LeadService } from '../app/leads/lead.service';
import type { LeadModel } from '../app/signin/models/lead.model';
import { ReportsComponent } from './reports.component';

/** One of the seed's. */
const LEAD = 20002;

/**
 * The views of the lead form that other screens open, and the referral dialog, for the lead that `?lead=` names; the
 * dialog for a new client. A description or a name of "refuse" isn't taken.
 */
@Component({
  selector: 'bench-lead-form',
  imports: [CoreLeadCreateComponent, ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      @if (lead(); as lead) {
        <p class="tags">
          <button type="button" class="tag" (click)="edit(lead)">Edit {{ lead.no }}</button>
          <button type="button" class="tag" (click)="create()">New lead</button>
          <button type="button" class="tag" (click)="changeReferral(lead)">Referral</button>
          <button type="button" class="tag" (click)="createClient()">New client</button>
        </p>
      }
      <core-lead-create
        view="form"
        cancelButtonTitle="c.back"
        [hideClient]="true"
        [isShowCancelButton]="true"
        [requestPayloadClientId]="client"
        (wSubmit)="take('submit', $event) || form().clearSubmition()"
        (wCancel)="take('cancel', $event)"
      />
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class LeadFormScreen {
  private readonly leads = inject(LeadService);
  private readonly modal = inject(ModalService);
  private readonly reported = viewChild.required(ReportsComponent);
  /**
   * Needed by the template's submit handler: `take` runs first, and only when it returns false
   * does `||` go on to clear the form's submission. An accepted lead leaves it as it is.
   */
  protected readonly form = viewChild.required(CoreLeadCreateComponent);

  /**
   * The time in milliseconds when the screen is created. It is stored in a field, so the number
   * stays the same during the screen's life and normally differs on the next visit.
   */
  protected readonly client = Date.now();
  protected readonly lead = signal<LeadModel | undefined>(undefined);

  constructor() {
    // The id is a string when it comes from the address and a number when the default is used;
    // `fetch` is called with either.
    const id = inject(ActivatedRoute).snapshot.queryParamMap.get('lead') ?? LEAD;
    void this.leads.fetch(id).then((lead) => this.lead.set(lead));
  }

  /**
   * Passes the fetched lead itself with `isEditing` set; `create` leaves both out, along with the
   * titles, so the dialog falls back on its own.
   */
  protected edit(lead: LeadModel): void {
    this.modal.show({
      component: 'coreLeadCreate',
      view: 'modal',
      title: 'e.editLead',
      submitButtonTitle: 'c.apply',
      hideClient: true,
      isEditing: true,
      lead,
      // The arrow function returns what `take` answers, so the dialog learns whether the change
      // was accepted. With braces and no `return` that answer would be lost.
      onSubmit: (changed: LeadFormRecord) => this.take('edit', changed),
    });
  }

  protected create(): void {
    this.modal.show({
      component: 'coreLeadCreate',
      view: 'modal',
      hideClient: true,
      onSubmit: (lead: LeadFormRecord) => this.take('create', lead),
    });
  }

  protected createClient(): void {
    this.modal.show({
      component: 'coreClientCreate',
      // A client record has other fields than a lead, so it doesn't go through `take`; the name is
      // reported and tested here under the same rule.
      onSubmit: ({ name }: ClientFormRecord) => {
        this.reported().add('client', name);
        return name !== 'refuse';
      },
    });
  }

  protected changeReferral(lead: LeadModel): void {
    this.modal.show({ component: 'refferedBy', lead });
  }

  /**
   * Reports a fixed choice of fields in a fixed order, so the place in the list tells which is
   * which, with undefined for a missing one. The report is made before the verdict, so a refused
   * lead is listed too. Cancelling also comes through here, but the template ignores the result.
   */
  protected take(name: string, lead: LeadFormRecord): boolean {
    const { description, refferedBy, priority, servicesId, files, addressInfo } = lead;
    // An entry is either a path already or an object with a name: 'a/oak.jpg' and a file called
    // plan.pdf give ['a/oak.jpg', 'plan.pdf']. Without `files` the result is undefined, not an
    // empty list.
    const paths = files?.map((file) => (typeof file === 'string' ? file : file.name));
    this.reported().add(name, [
      description,
      refferedBy,
      priority,
      servicesId,
      paths,
      addressInfo?.fullAddress,
    ]);
    return description !== 'refuse';
  }
}
