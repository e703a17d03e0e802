/*
 * Brings together the controls and dialogs with which a user chooses something: tags, catalogue
 * items, estimators and list filters. The controls sit in the template, while the dialogs are
 * opened through the modal service with a callback among their options. Whatever is chosen ends up
 * in the reports, except for the second product control, which is there with its required mark and
 * fault text. The buttons for single leads come from the lead service, which is asked to load them
 * when the page is created.
 */
import { Component, inject, viewChild } from '@angular/core';
import { ModalService } from '../app/core/modal/modal.service';
import { SelectServiceComponent } from '../app/formengine/controls/catalogue/select-service.component';
import { SelectorTagComponent } from '../app/formengine/controls/tags/selector-tag.component';
import { LeadService } from '../app/leads/lead.service';
import type { ListFilters, ListType } from '../app/signin/filters/filters.model';
import { FiltersService } from '../app/signin/filters/filters.service';
import type { LeadModel } from '../app/signin/models/lead.model';
import type { ServiceModel } from '../app/signin/models/service.model';
import { ReportsComponent } from './reports.component';

@Component({
  selector: 'bench-choosers',
  imports: [ReportsComponent, SelectorTagComponent, SelectServiceComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      <selector-tag label="Tags" (selectedChange)="reports.add('tags', $event)" />
      <div class="form-row">
        <select-service
          type="all"
          label="Catalogue"
          [showDisableServicesToggle]="true"
          (selectedChange)="reports.add('catalogue', $event)"
        />
        <select-service
          type="products"
          label="Products"
          fault="Choose a product"
          [requiredIcon]="true"
        />
      </div>
      <p class="tags">
        <button type="button" class="tag" (click)="addLine()">Add a line</button>
        <button type="button" class="tag" (click)="chooseSeveral()">Several estimators</button>
        @for (page of pages; track page) {
          <button type="button" class="tag" (click)="filter(page)">Filter {{ page }}s</button>
        }
      </p>
      <p id="leads" class="tags">
        @for (lead of leads.leadList(); track lead._id) {
          <button type="button" class="tag" (click)="assign(lead)">
            {{ lead.no }}, {{ lead.priority }}, {{ lead.estimator.fullName }}
          </button>
        }
      </p>
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class ChoosersScreen {
  private readonly modal = inject(ModalService);
  private readonly saved = inject(FiltersService);
  /**
   * The same component as `#reports` in the template; the callbacks of the dialogs need it from
   * the class. It is read when a callback runs, by which time the view exists.
   */
  private readonly reported = viewChild.required(ReportsComponent);

  protected readonly leads = inject(LeadService);
  /**
   * The literal types let the template pass each name on as a list type. The button labels add an
   * 's', so 'lead' becomes 'Filter leads'.
   */
  protected readonly pages = ['lead', 'client', 'estimate', 'workorder', 'invoice'] as const;

  constructor() {
    // Not awaited: the page shows at once, and the lead buttons follow when the list has rows.
    void this.leads.loadLeadsWithFilters(true);
  }

  protected addLine(): void {
    this.modal.show({
      component: 'servicesSelect',
      class: '_popup',
      type: 'services',
      estimateSelector: true,
      toolsVisible: false,
      // Only the name is reported, not the whole service.
      addService: ({ name }: ServiceModel) => this.reported().add('line', name),
    });
  }

  /**
   * Opens the estimator dialog for several choices, starting with null next to an id, so that the
   * mixed case can be seen. There is no `entityId`, as the choice belongs to no lead.
   */
  protected chooseSeveral(): void {
    this.modal.show({
      component: 'changeEstimator',
      class: '_popup',
      multiple: true,
      useAssignToMe: false,
      showInactiveUsersToggle: true,
      estimatorId: [null, 10],
      // Typed as unknown because it is only passed on to the reports, in whatever form the dialog
      // gives it.
      onEstimatorChange: (chosen: unknown) => this.reported().add('estimators', chosen),
    });
  }

  /**
   * The same dialog for a single lead. The current estimator still goes in as a list, here with
   * one member.
   */
  protected assign(lead: LeadModel): void {
    this.modal.show({
      component: 'changeEstimator',
      class: '_popup',
      entityId: lead._id,
      estimatorId: [lead.estimatorId],
      // Reports the choice under 'estimator', which tells it apart from the 'estimators' of the
      // dialog for several.
      onEstimatorChange: (chosen: unknown) => this.reported().add('estimator', chosen),
    });
  }

  protected filter(page: ListType): void {
    this.modal.show({
      component: 'listFilters',
      page,
      filters: this.saved.getFilters(page),
      // The dialog starts from the saved filters of that list, but what it applies is only
      // reported here and not saved by this callback.
      apply: (filters: ListFilters) => this.reported().add(page, filters),
    });
  }
}
