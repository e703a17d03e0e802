/*
 * Fills the shared `appDialogs` object with loaders, so that a dialog can be opened by its key
 * without a static import of its component. Each value is a function around a dynamic `import()`;
 * calling it fetches the module and resolves to the component class, not to an instance. The keys
 * and classes are also turned into types and merged into the `Dialogs` interface, so one new entry
 * extends both the runtime table and the type checks. The table is filled when this module is
 * first imported, which must happen before a dialog is looked up.
 */
import { appDialogs, type ModalConfig } from '../core/modal/modal-config';

/** The dialogs by the keys that open them. Each is loaded on first use. */
export const dialogRegistry = {
  // The `import()` must stay inside the function; outside it, the dialog would load at startup.
  // The path is a literal, which lets the bundler split the dialog into a chunk of its own. A
  // later call gets the module that is already loaded.
  addCreditCard: async () =>
    (await import('../clients/cards/add-credit-card.dialog')).AddCreditCardModalComponent,
  areaMap: async () => (await import('../maps/area/area-map.dialog')).AreaMapModalComponent,
  calendar: async () =>
    (await import('../formengine/controls/date/date-picker-calendar.dialog'))
      .DatePickerCalendarComponent,
  changeEstimator: async () =>
    (await import('../formengine/controls/estimator/change-estimator.dialog'))
      .ChangeEstimatorModalComponent,
  changeJobStatus: async () =>
    (await import('../fieldwork/job-items/change-job-status.dialog')).ChangeJobStatusComponent,
  changeProjectContact: async () =>
    (await import('../clients/projects/contact/change-project-contact.dialog'))
      .ChangeProjectContactModalComponent,
  changeServiceStatus: async () =>
    (await import('../estimates/dialogs/change-service-status.dialog'))
      .ChangeServiceStatusModalComponent,
  // The key sounds general, but the dialog belongs to a client's projects. Jobs and estimate
  // services have keys of their own above.
  changeStatus: async () =>
    (await import('../clients/projects/status/change-status.dialog')).ChangeStatusModalComponent,
  clashes: async () => (await import('../offline/merge/clashes.dialog')).ClashesModalComponent,
  clientContact: async () =>
    (await import('../clients/contacts/client-contact.dialog')).ClientContactModalComponent,
  clientProjectFilters: async () =>
    (await import('../clients/profile/projects/client-profile-project-filters.dialog'))
      .ClientProfileProjectFiltersComponent,
  communicationNotes: async () =>
    (await import('../clients/projects/communication/communication-notes.dialog'))
      .CommunicationNotesModalComponent,
  copy: async () => (await import('../estimates/copy/copy.dialog')).CopyModalComponent,
  coreClientCreate: async () =>
    (await import('../clients/client-form/core-client-create.component')).CoreClientCreateComponent,
  coreLeadCreate: async () =>
    (await import('../leads/lead-form/core-lead-create.component')).CoreLeadCreateComponent,
  createInvoice: async () =>
    (await import('../clients/invoices/partial-invoice/create-invoice.dialog'))
      .CreateInvoiceModalComponent,
  discount: async () =>
    (await import('../estimates/dialogs/estimate-create-discount.dialog'))
      .EstimateCreateDiscountComponent,
  editNotes: async () => (await import('../workorders/edit-notes.dialog')).EditNotesComponent,
  // The component's name covers SMS as well, though the key names email alone.
  email: async () => (await import('../messaging/email/email-sms.dialog')).EmailSmsModalComponent,
  gallery: async () => (await import('../media/gallery/gallery.dialog')).GalleryComponent,
  imageEditor: async () =>
    (await import('../media/editor/image-editor.dialog')).ImageEditorModalComponent,
  lastEmail: async () =>
    (await import('../messaging/last-email/last-email.dialog')).LastEmailModalComponent,
  leadMapFilters: async () =>
    (await import('../leads/lead-map/lead-map-filters.dialog')).LeadMapFiltersComponent,
  listFilters: async () =>
    (await import('../formengine/filters/list-filters.dialog')).ListFiltersModalComponent,
  mapPicker: async () => (await import('../maps/picker/map-picker.dialog')).MapPickerModalComponent,
  payment: async () => (await import('../clients/payments/payment.dialog')).PaymentModalComponent,
  // Comes from a screen's file. The registry needs just a component class, wherever it is defined.
  pdf: async () => (await import('../media/pdf/pdf-viewer.screen')).PdfViewerComponent,
  // Callers must pass the key in exactly this spelling, so a rename has to reach them too.
  refferedBy: async () =>
    (await import('../leads/referral/referred-by.dialog')).ReferredByModalComponent,
  routes: async () =>
    (await import('../workorders/schedule/routes/routes-optimization.dialog'))
      .RoutesOptimizationModalComponent,
  searchHistory: async () =>
    (await import('../estimatorhome/search/search-history.dialog')).SearchHistoryModalComponent,
  selectClass: async () =>
    (await import('../estimates/line-editor/class/class-select.dialog')).ClassSelectPopupComponent,
  serviceExpenses: async () =>
    (await import('../estimates/line-editor/expenses/service-expenses.dialog'))
      .ServiceExpensesModalComponent,
  servicesSelect: async () =>
    (await import('../formengine/controls/catalogue/services-select.dialog'))
      .ServicesSelectComponent,
  tagsSelect: async () =>
    (await import('../formengine/controls/tags/tags-select.dialog')).TagsSelectModalComponent,
  tax: async () =>
    (await import('../estimates/dialogs/tax-options.dialog')).TaxOptionsModalComponent,
  teamEditor: async () =>
    (await import('../workorders/schedule/team-editor/team-edit.dialog')).TeamEditModalComponent,
  termsConditions: async () =>
    (await import('../estimates/sign/terms-conditions.dialog')).TermsConditionsModalComponent,
  // Stands outside the alphabetical order, which has no effect, as dialogs are found by key.
  changedTrees: async () =>
    (await import('../treeinventory/estimate/changed-trees.dialog')).ChangedTreesComponent,
  missingTrees: async () =>
    (await import('../treeinventory/estimate/missing-trees.dialog')).MissingTreesComponent,
  // Easily mixed up with `treeHistory`, whose component also has `Estimate` in its name but comes
  // from the history folder.
  treeEstimate: async () =>
    (await import('../treeinventory/estimate/tree-inventory-estimate.dialog'))
      .TreeInventoryEstimateComponent,
  // Not to be confused with `treesFilters`, which loads the fieldworker's dialog. Both are valid
  // keys, so the compiler may not notice a mix-up.
  treeFilter: async () =>
    (await import('../treeinventory/filter/tree-inventory-modal-filter.dialog'))
      .TreeInventoryModalFilterComponent,
  treeHistory: async () =>
    (await import('../treeinventory/history/tree-inventory-modal-estimate.dialog'))
      .TreeInventoryModalEstimateComponent,
  treeMarker: async () =>
    (await import('../treeinventory/tree/tree-marker.dialog')).TreeMarkerModalComponent,
  treeProject: async () =>
    (await import('../treeinventory/project/tree-project.dialog')).TreeProjectModalComponent,
  treeWorkHistory: async () =>
    (await import('../treeinventory/fieldworker/fieldworker-tree-history.dialog'))
      .FieldworkerTreeHistoryComponent,
  treesFilters: async () =>
    (await import('../treeinventory/fieldworker/trees-filters.dialog')).TreesFiltersComponent,
  waitingTree: async () =>
    (await import('../treeinventory/tree/waiting-tree.dialog')).WaitingTreeComponent,
  waitingWork: async () =>
    (await import('../offline/waiting/waiting-work.dialog')).WaitingWorkModalComponent,
  workorderSelectDetails: async () =>
    (await import('../workorders/select/workorder-select-details.dialog'))
      .WorkorderSelectDetailsModalComponent,
  workorderSelectFilters: async () =>
    (await import('../workorders/select/workorder-select-filters.dialog'))
      .WorkorderSelectFiltersComponent,
  wform: async () => (await import('../formengine/wform/wform.dialog')).WFormModalComponent,
} satisfies ModalConfig['modals'];

// Adds the loaders to the existing object instead of replacing it, so modules that already hold
// `appDialogs` see them too. An entry already there under the same key is overwritten.
Object.assign(appDialogs, dialogRegistry);

/**
 * `satisfies` checks the loaders above without widening their type, so the exact keys and classes
 * are still known here. A type annotation on the constant would have lost them.
 */
type Registry = typeof dialogRegistry;
/**
 * Unwraps each loader step by step: `ReturnType` gives the promise, `Awaited` the class and
 * `InstanceType` the component. For `areaMap` this ends at `AreaMapModalComponent`.
 */
type RegisteredDialogs = {
  [Key in keyof Registry]: InstanceType<Awaited<ReturnType<Registry[Key]>>>;
};

// `ModalService` checks the options of each dialog by this
declare module '../core/modal/dialog-options' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface Dialogs extends RegisteredDialogs {}
}
