/*
 * Shows one tab of the open project, or a message in its place. `shown` turns the state held by
 * `ProjectService` into a single key, and the switch in the template renders what belongs to that
 * key: a tab, the loading text, the retry panel or the empty message. No state is kept here, so
 * the key is worked out anew when the signals that it read change. A new try goes back to the
 * service through `load`.
 */
import { Component, computed, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { NetworkService } from '../../../core/network.service';
import { IconComponent } from '../../../core/ui/icon.component';
import { LoadFailureComponent } from '../../../core/ui/load-failure.component';
import { ClientProjectEstimateComponent } from '../estimate-tab/client-project-estimate.component';
import { ClientProjectInvoiceComponent } from '../invoice-tab/client-project-invoice.component';
import { ClientProjectInvoicesComponent } from '../invoices-tab/client-project-invoices.component';
import { ClientProjectLeadComponent } from '../lead-tab/client-project-lead.component';
import { ClientProjectNoteComponent } from '../notes-tab/client-project-note.component';
import { ClientProjectPaymentComponent } from '../payments-tab/client-project-payment.component';
import { ProjectService } from '../project.service';
import { ClientProjectWorkorderComponent } from '../workorder-tab/client-project-workorder.component';

/** The chosen tab of the open project, or a message that its content isn't there. */
@Component({
  selector: 'project-tabs',
  imports: [
    ClientProjectEstimateComponent,
    ClientProjectInvoiceComponent,
    ClientProjectInvoicesComponent,
    ClientProjectLeadComponent,
    ClientProjectNoteComponent,
    ClientProjectPaymentComponent,
    ClientProjectWorkorderComponent,
    IconComponent,
    LoadFailureComponent,
    TranslatePipe,
  ],
  template: `
    @switch (shown()) {
      @case ('lead') {
        <app-client-project-lead />
      }
      @case ('estimate') {
        <app-client-project-estimate />
      }
      @case ('workorder') {
        <app-client-project-workorder />
      }
      @case ('invoice') {
        <app-client-project-invoice />
      }
      @case ('invoices') {
        <app-client-project-invoices />
      }
      @case ('payments') {
        <app-client-project-payment />
      }
      @case ('notes') {
        <app-client-project-note [client]="projects.client()!" [lead]="projects.lead()!" />
      }
      @case ('loading') {
        <p class="loading" role="status">{{ 'c.loading' | translate }}</p>
      }
      @case ('failed') {
        <load-failure (retry)="projects.load(undefined, true)" />
      }
      @case ('none') {
        <div class="empty" role="status">
          <app-icon name="search-off" />{{
            (projects.project() ? 'c.notFound' : 'a.projectNotAvailable') | translate
          }}
          <!-- For a record that is shown alone, it isn't known whether it is gone or the server has failed. -->
          @if (!projects.projectId() && online()) {
            <button type="button" class="btn _secondary" (click)="projects.load(undefined, true)">
              {{ 'c.tryAgain' | translate }}
            </button>
          }
        </div>
      }
    }
  `,
})
export class ProjectTabsComponent {
  protected readonly projects = inject(ProjectService);
  protected readonly online = inject(NetworkService).isOnline;

  /**
   * Checks the project first and the record second, so that a tab is rendered once the record it
   * is about is there. With an estimate but no work order, the tab 'workorder' gives 'none', or
   * 'failed' if `mayRetry` is set.
   */
  protected readonly shown = computed(() => {
    const { project, tab, estimate, workorder, invoice, invoiceId } = this.projects;
    if (!project()) {
      // Until the service reports the project as missing, its absence counts as loading.
      // `mayRetry` is looked at after that, or a failure could show during a read.
      if (!this.projects.isMissing()) return 'loading';
      return this.projects.mayRetry() ? 'failed' : 'none';
    }
    // A falsy entry keeps its tab from being rendered. The list of invoices depends on the
    // estimate, not on there being invoices. The notes need the client, which the template passes
    // on with a non-null assertion.
    const records = {
      lead: true,
      estimate: estimate(),
      workorder: workorder(),
      invoice: invoice(),
      invoices: estimate(),
      payments: true,
      notes: project()?.client,
    };
    // a link may name no invoice
    const wanted = tab() === 'invoice' && !invoiceId() ? 'invoices' : tab();
    // Without a tab in the address `wanted` is undefined, and ends below like a missing record.
    if (wanted && records[wanted]) return wanted;
    // the record may be newer than the project that is shown
    return this.projects.mayRetry() ? 'failed' : 'none';
  });
}
