/*
 * Shows the client card with real services behind it, for a lead taken from the address or a fixed
 * one. The lead is fetched first and then its client, so the card appears with the lead alone and
 * gets the client later. Opening the card and choosing another contact are reported below it.
 */
import { Component, inject, signal, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { ClientInfoComponent } from '../app/clients/client-card/client-info.component';
import { ClientService } from '../app/clients/client.service';
import { LeadService } from '../app/leads/lead.service';
import type { ClientModel } from '../app/signin/models/client.model';
import type { LeadModel } from '../app/signin/models/lead.model';
import { ReportsComponent } from './reports.component';

/** One of the seed's. */
const LEAD = 20002;

/** The client card, for the lead that `?lead=` names. */
@Component({
  selector: 'bench-client-card',
  imports: [ClientInfoComponent, ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      @if (lead(); as lead) {
        <client-info
          [client]="client()"
          [leadId]="lead._id"
          [leadAddress]="lead"
          [projectContactId]="lead.projectContactId"
          [projectContact]="lead.projectContact"
          [isShowAllContacts]="true"
          [projectContactChanged]="report"
          (expandStateChanged)="reports.add('expanded', $event)"
        />
      }
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class ClientCardScreen {
  /**
   * While this is undefined the template leaves out the card, so its inputs can rely on a lead.
   */
  protected readonly lead = signal<LeadModel | undefined>(undefined);
  private readonly reports = viewChild.required(ReportsComponent);
  /**
   * An arrow function, because the card gets it as an input and calls it without this object;
   * `this` would be lost with a plain method.
   */
  protected readonly report = (id: number) => this.reports().add('contact', id);
  /**
   * Null until the client has arrived, and it stays null for a lead without a client.
   */
  protected readonly client = signal<ClientModel | null>(null);

  constructor() {
    // Injected here and not in the callback below, since `inject` works only while the constructor
    // itself runs.
    const clients = inject(ClientService);
    // A string when it comes from the address, a number when it is the default; the fixed lead is
    // used only if the parameter is absent.
    const id = inject(ActivatedRoute).snapshot.queryParamMap.get('lead') ?? LEAD;
    void inject(LeadService)
      .fetch(id)
      .then(async (lead) => {
        // Set before the client is awaited, so that a slow client doesn't hold back the card.
        this.lead.set(lead);
        if (lead?.clientId) this.client.set(await clients.fetch(lead.clientId));
      });
  }
}
