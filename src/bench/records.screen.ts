import { Component, inject, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { ClientService } from '../app/clients/client.service';
import { SelectClientComponent } from '../app/formengine/controls/records/select-client.component';
import { SelectLeadComponent } from '../app/formengine/controls/records/select-lead.component';
import { FormComponent } from '../app/formengine/form.component';
import { WFormService } from '../app/formengine/form.service';
import type { LeadModel } from '../app/signin/models/lead.model';
import { ReportsComponent } from './reports.component';

const settings = (values: object) =>
  Object.entries(values).map(([name, value]) => ({ name, value }));

/** `?client=10001` is the form's client at the start. */
@Component({
  selector: 'bench-records',
  imports: [FormComponent, ReportsComponent, SelectClientComponent, SelectLeadComponent],
  template: `<div class="scroll-box">
    <div class="pad form">
      <select-client
        returnType="id"
        [createClient]="true"
        [clearable]="true"
        (wChangeClient)="reports.add('client', $event); showLeadsOf($any($event))"
      />
      <select-lead
        title="His leads"
        [items]="leads()"
        [disabled]="!leads().length"
        (wChangeLead)="reports.add('lead', $event?.no)"
      />
      <wnform
        [config]="form"
        [submition]="values"
        (wSubmit)="reports.add('submit', summary()); form.clearSubmition()"
      />
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class RecordsScreen {
  private readonly clients = inject(ClientService);

  protected readonly leads = signal<LeadModel[]>([]);
  protected readonly values: { payer?: { name: string }; lead?: LeadModel; workorder?: string } =
    {};
  protected readonly form = inject(WFormService).getForm('records', {
    components: [
      {
        name: 'Client',
        key: 'payer',
        required: true,
        fields: settings({
          Label: 'Payer',
          Fault: 'Choose who pays',
          selected: inject(ActivatedRoute).snapshot.queryParams['client'],
        }),
      },
      { name: 'SelectLead', key: 'lead' },
      { name: 'Workorder', key: 'workorder' },
      { name: 'Button', fields: settings({ Label: 'Save' }) },
    ],
  });

  protected async showLeadsOf(clientId?: number): Promise<void> {
    this.leads.set([]);
    if (clientId) this.leads.set((await this.clients.fetch(clientId))?.leads ?? []);
  }

  protected summary(): unknown[] {
    const { payer, lead, workorder } = this.values;
    return [payer?.name, lead?.no, workorder];
  }
}
