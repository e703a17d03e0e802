/*
 * Lists a client's projects as cards and sends what the user changes on them. The profile's
 * projects get the changes still being sent laid over them, pass the user's filters and then the
 * tab's, and are cut to the number drawn so far. Address and contact edits go through `save`,
 * while answers from the estimator and invoice dialogs are written into the profile's client by
 * `change`. Menus and stage actions get a project with its client added by `withClient`, and
 * `refresh` loads the client again after a stage was made.
 */
import {
  Component,
  computed,
  inject,
  linkedSignal,
  signal,
  ViewEncapsulation,
  type WritableSignal,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectLazy } from '../../../core/inject-lazy';
import { listWhile } from '../../../core/list-while';
import { ModalService } from '../../../core/modal/modal.service';
import { overRestart } from '../../../core/over-restart';
import { areIdsEqual, isTemporaryId } from '../../../core/records';
import { convertAddress } from '../../../core/text';
import { ColonPipe } from '../../../core/ui/colon.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { NearEndDirective } from '../../../core/ui/near-end.directive';
import { EstimateMenuService } from '../../../estimates/estimate-menu.service';
import { isOpenLine } from '../../../estimates/lines/line-states';
import { ViewAddressComponent } from '../../../formengine/controls/address/view-address.component';
import { FilterButtonComponent } from '../../../formengine/controls/list/filter-button.component';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import type { LeadFormRecord } from '../../../leads/lead-form.model';
import { LeadMenuService } from '../../../leads/lead-menu.service';
import { LeadService } from '../../../leads/lead.service';
import type { AddressInfo } from '../../../maps/address.model';
import type { ChangeOutcome } from '../../../offline/changes.service';
import { ConfigService } from '../../../company/config.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ContactModel } from '../../../company/models/contact.model';
import type { EstimateModel } from '../../../company/models/estimate.model';
import type { InvoiceModel } from '../../../company/models/invoice.model';
import type { PersonModel } from '../../../company/models/person.model';
import { WorkorderMenuService } from '../../../workorders/workorder-menu.service';
import { ClientInfoComponent } from '../../client-card/client-info.component';
import { shownContact } from '../../client-card/shown-contact';
import { InvoiceMenuService } from '../../invoices/invoice-menu.service';
import { invoiceTone } from '../../invoices/invoice-tone';
import { ProjectDialogsService } from '../../projects/project-dialogs.service';
import { ProjectStagesService } from '../../projects/project-stages.service';
import type { ProjectStage } from '../../projects/project.model';
import { ProjectService } from '../../projects/project.service';
import { EstimatorNameComponent } from '../../projects/tab-parts/estimator-name.component';
import { ClientProfileService, type ClientProject } from '../client-profile.service';
import { ClientProfileProjectsTotalsComponent } from './client-profile-projects-totals.component';
import { leadsFilter, type ProjectsTab } from './leads-filter';
import { filteredProjects, type ProjectFilters } from './project-filters';
import { ProjectFiltersService } from './project-filters.service';
import { amountsOf, type ProjectStep, stepsOf } from './project-stages';

/** Number of cards that fill a phone. The others are drawn as the user gets to them. */
const FIRST = 2;
/**
 * Each further step adds this many, so 2 cards become 6, then 10.
 */
const PORTION = 4;

const TABS: { name: ProjectsTab; label: string; tone: string }[] = [
  { name: 'inProgress', label: 'cl.tabInProgress', tone: '_warning' },
  { name: 'completed', label: 'cl.tabCompleted', tone: '_ok' },
  { name: 'declined', label: 'cl.tabDeclined', tone: '_danger' },
  { name: 'all', label: 'cl.tabAll', tone: '_info' },
];

/**
 * A lead has no name for adding, because the lead is the project itself and so is there from the
 * start.
 */
const NAMES: Record<ProjectStage, [made: string, add: string]> = {
  lead: ['c.lead', ''],
  estimate: ['c.estimate', 'cl.addEstimate'],
  workorder: ['c.workorder', 'cl.addWorkorder'],
  invoice: ['c.invoice', 'cl.addInvoice'],
};

/** The profile's tab with the client's projects, a card for each. */
@Component({
  selector: 'client-profile-projects',
  imports: [
    ClientInfoComponent,
    ClientProfileProjectsTotalsComponent,
    ColonPipe,
    DateFormatPipe,
    EstimatorNameComponent,
    FilterButtonComponent,
    IconComponent,
    MoneyPipe,
    NearEndDirective,
    PullToRefreshDirective,
    TranslatePipe,
    ViewAddressComponent,
    WSelectComponent,
  ],
  templateUrl: './client-profile-projects.component.html',
  styleUrl: './client-profile-projects.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProfileProjectsComponent {
  private readonly dialogs = inject(ProjectDialogsService);
  private readonly estimateMenus = inject(EstimateMenuService);
  private readonly filtering = inject(ProjectFiltersService);
  private readonly invoiceMenus = inject(InvoiceMenuService);
  private readonly leadMenus = inject(LeadMenuService);
  private readonly leadService = inject(LeadService);
  private readonly modal = inject(ModalService);
  /**
   * Imported on demand, as it is needed only after a project's address has changed.
   */
  private readonly moves = injectLazy(
    async () => (await import('../../moved-projects.service')).MovedProjects,
  );
  private readonly stages = inject(ProjectStagesService);
  private readonly workorderMenus = inject(WorkorderMenuService);
  protected readonly config = inject(ConfigService);
  protected readonly profile = inject(ClientProfileService);
  protected readonly projects = inject(ProjectService);
  /**
   * Templates can't reach globals such as `Math`, so the function is offered as a member.
   */
  protected readonly abs = Math.abs;
  protected readonly toneOf = invoiceTone;

  /**
   * The type is written out because the initializer refers to `tab` itself, which TypeScript can't
   * infer. For the same reason the callback mustn't run before the field is assigned.
   */
  protected readonly tab: WritableSignal<ProjectsTab> = signal(
    overRestart('projectsTab', () => this.tab()) ?? 'inProgress',
  );
  private readonly filters = this.filtering.filters;
  /**
   * Filters that haven't been read yet count as 0.
   */
  protected readonly filtersCount = computed(() => Object.keys(this.filters() ?? {}).length);

  /** Changes that are being sent. They show at once, and disappear after a refusal. */
  private readonly saves = signal<readonly { id: number; changes: Partial<ClientProject> }[]>([]);
  /**
   * Stays empty until the filters are known; otherwise projects that they exclude would show first
   * and then vanish.
   */
  protected readonly leads = computed(() => {
    const filters = this.filters();
    if (!filters) return [];
    // Applies the pending changes in the order they were made, so the later one wins: if project
    // 12 gets city A and then city B while both are being sent, the card shows B.
    const saved = (project: ClientProject) =>
      this.saves().reduce(
        (before, { id, changes }) => (id === project._id ? { ...before, ...changes } : before),
        project,
      );
    // The changes go in before the filtering, so a project is kept or dropped by its new values.
    return filteredProjects(this.profile.projects().map(saved), filters);
  });
  /**
   * Counts all the filtered projects of each tab, and not just the cards drawn so far.
   */
  protected readonly tabs = computed(() =>
    TABS.map((tab) => ({
      ...tab,
      count: leadsFilter(this.leads(), tab.name, this.config).length,
    })),
  );

  private readonly shown = computed(() => leadsFilter(this.leads(), this.tab(), this.config));
  /**
   * Goes back to the first cards whenever the tab changes: after 10 were drawn, another tab starts
   * with 2. New filters leave the number as it is.
   */
  private readonly drawn = linkedSignal({ source: this.tab, computation: () => FIRST });
  protected readonly hasMore = computed(() => this.shown().length > this.drawn());
  /**
   * Cuts the list before mapping it, so steps and amounts are worked out only for cards that are
   * drawn. A project with a temporary id shows no number, and amounts stay empty until there is an
   * estimate and `config.done()` is true.
   */
  protected readonly cards = computed(() =>
    this.shown()
      .slice(0, this.drawn())
      .map((project) => ({
        project,
        no: isTemporaryId(project._id) ? '' : project._id,
        steps: stepsOf(project, this.config),
        canInvoicePart: this.canInvoicePart(project),
        amounts: project.estimate && this.config.done() ? amountsOf(project.estimate) : [],
      })),
  );
  /**
   * Tells a list that is empty for want of filters from one that has no matching projects.
   */
  protected readonly isRead = computed(() => !!this.filters());

  /** Ids of the projects whose invoices are listed. */
  private readonly unfolded = signal<ReadonlySet<number>>(new Set());

  /**
   * A single contact leaves nothing to choose from, hence more than one.
   */
  protected readonly canChooseContact = computed(
    () => this.config.online() && (this.profile.client()?.contacts?.length ?? 0) > 1,
  );
  protected readonly canChangeEstimator = computed(
    () => this.config.online() && !!this.config.permissions().CHNGESTS,
  );

  /** Loads the client anew, unless the profile has been left. */
  readonly refresh = (): void => {
    // The check matters because menus and dialogs may call this long after they were opened.
    if (this.profile.clientId()) void this.profile.load();
  };

  protected drawMore(): void {
    this.drawn.update((count) => count + PORTION);
  }

  protected isSaving({ _id }: ClientProject): boolean {
    return this.saves().some(({ id }) => id === _id);
  }

  // ── the filters ──

  protected openFiltersModal(): void {
    // Gets all of the profile's projects and not the filtered ones, or the addresses on offer
    // would shrink to those already chosen.
    this.modal.show({
      component: 'clientProjectFilters',
      leads: this.profile.projects(),
      filters: this.filters() ?? {},
      filtersChange: (filters: ProjectFilters) => this.filtering.set(filters),
    });
  }

  // ── a project's own fields ──

  protected navigateToLeadProfile(id: number): void {
    void this.projects.openProfile('lead', id);
  }

  protected editLeadAddress(project: ClientProject): void {
    const { address, city, state, zip, country, additionalInfo, latitude, longitude } = project;
    const place = { state, city, zip, country, latitude, longitude };
    const fullAddress = convertAddress(address, city, state, zip, additionalInfo);
    // The map's position is given as numbers, and `changeAddress` turns the picked one back into
    // strings for the project.
    this.modal.show({
      component: 'mapPicker',
      class: '_map-picker _with-map',
      address: { ...place, fullAddress, street: address },
      addresses: this.profile.addresses(),
      latitude: Number(latitude),
      longitude: Number(longitude),
      addressSelected: (picked: AddressInfo) => this.changeAddress(project, picked),
    });
  }

  private async changeAddress(project: ClientProject, picked: AddressInfo): Promise<void> {
    // a place outside of any street has only its name
    const address = picked.address || picked.fullAddress;
    // the map doesn't ask for additional information, such as how to get in
    const additionalInfo = picked.additionalInfo || project.additionalInfo;
    const { city, state, zip, country } = picked;
    const [latitude, longitude] = [String(picked.latitude), String(picked.longitude)];
    const addressInfo = { ...picked, address, additionalInfo };
    // Taken before the first wait, since another client's profile may be open by the time the
    // address is saved, and `followLead` needs the one this project belongs to.
    const clientId = this.profile.clientId();
    // `addressName` is set to undefined on purpose: laid over the project, it hides the old
    // place's name while the change is being sent. Leaving the key out would keep that name on the
    // card.
    const outcome = await this.save(
      project,
      {
        address,
        city,
        state,
        zip,
        country,
        additionalInfo,
        latitude,
        longitude,
        addressName: undefined,
      },
      { addressInfo },
    );
    // A change that failed moved nothing, so there is nothing to reload or to follow.
    if (outcome === 'failed') return;
    // the client's addresses follow
    if (outcome === 'taken') this.refresh();
    // Runs after any outcome but a failure, even when the client isn't reloaded. `project` is
    // still the one from before the change, so the old and the new address are both passed on.
    const moves = await this.moves();
    await moves.followLead({ _id: project._id, addressInfo }, project, clientId);
  }

  protected contactOf({ projectContact, projectContactId }: ClientProject) {
    return shownContact(this.profile.client(), projectContact, projectContactId);
  }

  protected onProjectContactChanged(project: ClientProject, contact?: ContactModel | null): void {
    // Clearing the select or picking the same contact again sends nothing.
    if (!contact || areIdsEqual(contact._id, project.projectContactId)) return;
    // Both fields are set because `contactOf` reads both; with just one, the card could mix the
    // new contact with the old id.
    const changes = { projectContact: contact, projectContactId: contact._id };
    void this.save(project, changes, { projectContact: contact });
  }

  /**
   * Saves a change of a project, which shows at once. `seen`: the project as the user saw it when they began. They are told of
   * a failure.
   */
  private save(
    seen: ClientProject,
    changes: Partial<ClientProject>,
    record: LeadFormRecord,
  ): Promise<ChangeOutcome> {
    const { _id } = seen;
    // The entry stays in `saves` as long as the update runs. After that the card shows the
    // profile's own copy again, whatever the outcome, and `isSaving` turns false.
    return listWhile(this.saves, { id: _id, changes }, () =>
      this.leadService.update({ _id, ...record }, seen),
    );
  }

  /**
   * The estimate takes precedence over the lead: project 12 with estimate 34 is sent as estimate
   * 34, and without an estimate as lead 12. The estimator chosen at the start comes from the same
   * record.
   */
  protected openChangeEstimatorModal({ _id, estimator, estimate }: ClientProject): void {
    this.dialogs.openChangeEstimatorModal({
      type: estimate ? 'estimate' : 'lead',
      entityId: estimate?._id ?? _id,
      estimatorId: [(estimate ?? { estimator }).estimator?._id],
      onEstimatorChange: (picked) => {
        const changed = picked as PersonModel;
        // The estimator is written to the project and to its estimate, so that the two don't
        // differ on screen. A project without an estimate stays without one.
        this.change(_id, (own) => ({
          ...own,
          estimator: changed,
          estimate: own.estimate && { ...own.estimate, estimator: changed },
        }));
      },
    });
  }

  /**
   * Hands `changed` the project as it is now, not as it was when a dialog was opened, so changes
   * made in between are kept. An id that isn't among the open client's projects changes nothing.
   */
  private change(id: number, changed: (project: ClientProject) => ClientProject): void {
    this.profile.update((client) => ({
      ...client,
      leads: client.leads?.map((lead) => (lead._id === id ? changed(lead) : lead)),
    }));
  }

  // ── its stages ──

  /** Opens the record of a project's step, or makes it if there is none. */
  protected open(project: ClientProject, { stage, state }: ProjectStep): void {
    const { _id, estimate } = project;
    // These are the ids of the records themselves, while `openProfile` also gets the project's id.
    // Of several invoices the first is meant.
    const id = {
      lead: _id,
      estimate: estimate?._id,
      workorder: estimate?.workorder?._id,
      invoice: estimate?.invoices?.[0]?._id,
    };
    // Has to come first, since a step for several invoices has no single record to open and no
    // entry in `id`. A lead is opened whatever its state; any other step with the state 'none' is
    // made instead.
    if (stage === 'invoices') this.toggleInvoices(_id);
    else if (state !== 'none' || stage === 'lead')
      void this.projects.openProfile(stage, _id, id[stage]);
    else if (stage === 'estimate') void this.createEstimate(project);
    else if (stage === 'workorder') void this.createWorkorder(project);
    else void this.createInvoice(project);
  }

  protected menu(project: ClientProject, { stage }: ProjectStep): void {
    // Call this only for a step whose record exists: the estimate, work order and invoice are
    // taken without a check. Whatever isn't one of the first three stages opens the menu of the
    // first invoice.
    if (stage === 'lead') this.leadMenu(project);
    else if (stage === 'estimate') this.estimateMenu(project);
    else if (stage === 'workorder') this.workorderMenu(project);
    else this.invoiceMenu(project, project.estimate!.invoices![0]);
  }

  /** Translation key for a step's name, or for what a tap on it will make. */
  protected stageName({ stage, state }: ProjectStep): string {
    // Returned early, as this step has no entry in `NAMES`.
    if (stage === 'invoices') return 'c.invoices';
    return NAMES[stage][state === 'none' ? 1 : 0];
  }

  protected isShowInvoices({ _id }: ClientProject): boolean {
    return this.unfolded().has(_id);
  }

  private toggleInvoices(id: number): void {
    // Built as a new set, because changing the old one in place wouldn't notify the signal's
    // readers. With 12 and 15 unfolded, toggling 12 leaves 15, and toggling it again gives 15 and
    // 12.
    const others = [...this.unfolded()].filter((one) => one !== id);
    this.unfolded.update((ids) => new Set(ids.has(id) ? others : [...others, id]));
  }

  private leadMenu(project: ClientProject): void {
    // The menus get the whole component as `refresh`, so its method of that name has to stay
    // public.
    this.leadMenus.leadMenu(this.withClient(project), {
      changeStatus: { hidden: project.status?.lead_status_name === 'Estimated' },
      refresh: this,
    });
  }

  private estimateMenu(project: ClientProject): void {
    const { estimate } = project;
    this.estimateMenus.estimateMenu(this.client(), this.withClient(project), estimate!, {
      refresh: this,
    });
  }

  private workorderMenu(project: ClientProject): void {
    const estimate = project.estimate!;
    const lead = this.withClient(project);
    this.workorderMenus.workorderMenu(this.client(), lead, estimate, estimate.workorder!, {
      editNotes: { hidden: true },
      refresh: this,
    });
  }

  /**
   * Takes the invoice as an argument, because a project can have several and each needs a menu of
   * its own; `menu` passes the first.
   */
  protected invoiceMenu(project: ClientProject, invoice: InvoiceModel): void {
    const lead = this.withClient(project);
    this.invoiceMenus.invoiceMenu(this.client(), lead, project.estimate, invoice, {
      editNotes: { hidden: true },
      refresh: this,
    });
  }

  /** Whether a part of the project can be invoiced: that needs a work order, and the project mustn't be declined. */
  private canInvoicePart({ statusId, estimate }: ClientProject): boolean {
    // One declined status is enough, be it the lead's or the estimate's.
    const isDeclined =
      this.config.leadStatus(statusId).declined ||
      this.config.estimateStatus(estimate?.statusId).declined;
    const isAsked = !!estimate?.workorder && !isDeclined && this.config.online();
    // At least one line has to be open still. A missing list of lines gives false.
    return isAsked && !!estimate.items?.some(isOpenLine);
  }

  protected openCreatePartialInvoiceModal({ _id }: ClientProject, estimate: EstimateModel): void {
    // Kept for the callback, which compares it with the client who is open when the invoice has
    // been made.
    const clientId = this.profile.clientId();
    this.dialogs.openCreatePartialInvoiceModal({
      estimate,
      workorderId: estimate.workorder!._id,
      leadId: _id,
      onInvoiceCreated: (lineIds, invoiceId) => {
        // the user may have gone on to somebody else
        if (this.profile.clientId() !== clientId) return;
        const invoiced = { invoiceId, statusId: 2 };
        // Marks the chosen lines without waiting for the reload, so they don't look open in the
        // meantime. `estimate` here is the project's current one and hides the outer one that the
        // dialog was opened with. Lines that weren't chosen stay as they are.
        this.change(_id, ({ estimate, ...own }) => ({
          ...own,
          estimate: estimate && {
            ...estimate,
            items: estimate.items?.map((line) =>
              lineIds.includes(line._id!) ? { ...line, ...invoiced } : line,
            ),
          },
        }));
        // Replaces the marks set above with the client as loaded anew.
        this.refresh();
      },
    });
  }

  private async createEstimate(project: ClientProject): Promise<void> {
    // The reload has to wait for this, or it could bring the project without its new estimate. If
    // the call throws, nothing is reloaded.
    await this.stages.createEstimate(this.withClient(project));
    this.refresh();
  }

  private async createWorkorder(project: ClientProject): Promise<void> {
    // Awaited for the same reason as the estimate; the reload then concerns whichever client is
    // open by that time.
    await this.stages.createWorkorder(this.withClient(project));
    this.refresh();
  }

  private async createInvoice(project: ClientProject): Promise<void> {
    await this.stages.createInvoice(this.withClient(project));
    this.refresh();
  }

  private client() {
    return this.profile.client();
  }

  /** Adds the client to a project for the menus and stages, as the projects in a client's record don't name them. */
  private withClient(project: ClientProject): ClientProject {
    const client = this.client();
    // Works on a copy, so the profile's project doesn't get a reference back to its client. The
    // project's own `clientId` wins, and the open client's id fills in when there is none.
    return { ...project, client, clientId: project.clientId ?? client?._id };
  }
}
