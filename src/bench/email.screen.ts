/*
 * Offers a button for each entry of a table of option builders. A click runs the builder of that
 * name, merges its result into one call of the modal service and adds callbacks that write to the
 * report list. The page therefore shows both how the dialog is configured for a kind of record and
 * what it calls back.
 */
import { Component, inject, viewChild } from '@angular/core';
import { ModalService } from '../app/core/modal/modal.service';
import { ConfigService } from '../app/signin/config.service';
import { ReportsComponent } from './reports.component';

/** Opens the e-mail dialog as the screens do, about records of the development server's seed. */
@Component({
  selector: 'bench-email',
  imports: [ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad form">
      @for (name of names; track name) {
        <button type="button" class="btn _secondary" (click)="open(name)">{{ name }}</button>
      }
      <bench-reports />
    </div>
  </div>`,
})
export default class EmailScreen {
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);

  /**
   * A required view child can be read only once the view exists, so it is read inside the
   * callbacks and not while the fields are set up.
   */
  private readonly reports = viewChild.required(ReportsComponent);

  private readonly estimate = {
    entityType: 'estimate',
    entityId: 30046,
    clientId: 10047,
    leadId: 20047,
    emails: ['jamal.carter@example.com'],
    phones: ['7055550176'],
  };
  /**
   * The phone list holds a null rather than being empty, so the dialog gets an entry without a
   * number while `clientPhone` does have one.
   */
  private readonly task = {
    entityType: 'task',
    entityId: 70005,
    clientId: 10030,
    emails: ['karen.boyle@example.com'],
    phones: [null],
    clientEmail: 'karen.boyle@example.com',
    clientPhone: '7055550159',
    estimatorEmail: 'olivia.hart@example.com',
    estimatorPhone: '7055550111',
  };
  private readonly appointments = ['client_schedule_appointment', 'estimator_schedule_appointment'];

  /**
   * The values are functions so that the options are built anew on each click. `Client` depends on
   * this: it reads the templates that the configuration holds at that moment, and keeps the ids of
   * those without a system label.
   */
  private readonly openers: Record<string, () => object> = {
    Client: () => ({
      templates: {
        ids: this.config
          .emailTemplates()
          .filter(({ systemLabel }) => !systemLabel)
          .map(({ _id }) => _id),
      },
      mail: {
        _id: 10001,
        clientId: 10001,
        entityType: 'client',
        emails: ['priya.raman@example.com'],
        phones: ['7055550130'],
      },
    }),
    // The record is spread into a new object, so replacing a field of `mail` leaves the shared
    // `estimate` as it was for the other entries that use it.
    Estimate: () => ({
      templates: { email: ['new_estimate_for'], sms: ['new_estimate_sms'] },
      mail: { ...this.estimate },
    }),
    Invoice: () => ({
      templates: { email: ['invoice_for_tree_services'], sms: ['new_invoice_sms'] },
      isInvoice: true,
      isShow: { email: true, sms: true },
      mail: {
        entityType: 'invoice',
        entityId: 30017,
        invoiceId: 50024,
        leadId: 20017,
        clientId: 10017,
        emails: ['colin.macrae@example.com'],
        phones: ['7055550146'],
      },
    }),
    Task: () => ({
      templates: { email: this.appointments, sms: this.appointments },
      mail: { ...this.task },
    }),
    Customize: () => ({
      templates: { email: ['confirmed_estimate'] },
      isCustomize: true,
      isHide: { sms: true },
      mail: { ...this.estimate },
    }),
    Ride: () => ({
      templates: { email: ['tree_services_schedule'], sms: ['crews_on_the_way_sms'] },
      mail: { ...this.estimate, leadAddress: '5 Gravel Pit Road' },
    }),
  };
  /**
   * Has to stay below `openers`, since fields are initialised in order. The keys give the button
   * captions and their order, Client first and Ride last.
   */
  protected readonly names = Object.keys(this.openers);

  protected open(name: string): void {
    const ride = () => this.reports().add('ride');
    // Later properties win, so the callbacks below replace any of the same name from the builder.
    // `ride` is added as a key for the Ride entry alone; for the others it is absent, not
    // undefined.
    this.modal.show({
      component: 'email',
      ...this.openers[name](),
      ...(name === 'Ride' ? { ride } : {}),
      onChange: () => this.reports().add('change'),
      onClose: (isDone?: true) => this.reports().add('close', isDone),
      onEmailsChanged: (emails: string[]) => this.reports().add('emails', emails),
    });
  }
}
