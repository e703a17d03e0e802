/*
 * Lets the user choose a client and one of the client's leads, or an address for a new lead, and
 * then opens the estimate editor. The query parameters start `begin`, which resets the choice and
 * loads the client through `chooseClient`; setting `client` makes the lead and the address choose
 * themselves anew. `confirm` stores the chosen lead or creates one, and navigates with its id.
 * `clientId` is set before anything loads, and late answers are checked against it with
 * `isChosen`, so an earlier choice can't overwrite a later one.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { ClientAddress as RawAddress } from '../../../../server/clients/records';
import { ClientService } from '../../clients/client.service';
import { AlertService } from '../../core/alert/alert.service';
import { FrameService } from '../../core/frame.service';
import { SelectorAddressComponent } from '../../formengine/controls/address/selector-address.component';
import { TypedAddresses } from '../../formengine/controls/address/typed-addresses.service';
import { SelectClientComponent } from '../../formengine/controls/records/select-client.component';
import { SelectLeadComponent } from '../../formengine/controls/records/select-lead.component';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { keepInput } from '../../formengine/kept-input.effect';
import { addressOf } from '../../leads/lead-form/lead-form-rules';
import { LeadService } from '../../leads/lead.service';
import { type AddressInfo, createEmptyAddress } from '../../maps/address.model';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { isEstimated } from '../../company/lead-statuses';
import type { ClientAddress, ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { EstimateService } from '../estimate.service';
import { EstimateCache } from '../list/estimate-cache.service';
import type { SaveType } from '../working-estimate.model';
import { hasEstimate, isAddressComplete } from './fill-rules';

/**
 * Also serves as the list of valid types: `type` accepts a path parameter only if it is a key
 * here.
 */
const TITLES: Record<SaveType, string> = {
  estimate: 'e.createEstimate',
  workorder: 'e.createWorkorder',
  invoice: 'e.createInvoice',
};

/** Milliseconds before the loading notice shows: most clients are there before anybody could read it. */
const NOTICE_DELAY = 400;

/** Asks whom a new estimate, work order or invoice is for, and for which of the client's leads. */
@Component({
  selector: 'estimate-fill',
  imports: [
    IncompleteDirective,
    SelectClientComponent,
    SelectLeadComponent,
    SelectorAddressComponent,
    TranslatePipe,
  ],
  templateUrl: './estimate-fill.screen.html',
})
export class EstimateFillComponent {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly clients = inject(ClientService);
  private readonly typed = inject(TypedAddresses);
  private readonly destroyRef = inject(DestroyRef);
  private readonly estimates = inject(EstimateService);
  private readonly cache = inject(EstimateCache);
  private readonly input = inject(KeptInputService);
  private readonly leads = inject(LeadService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  private readonly config = inject(ConfigService);
  private readonly frame = inject(FrameService);

  private readonly router = inject(Router);
  private readonly route = inject(ActivatedRoute);
  /**
   * The route emits its parameters on subscription, so `requireSync` holds and the signal has a
   * value from the start.
   */
  private readonly path = toSignal(this.route.paramMap, { requireSync: true });
  private readonly query = toSignal(this.route.queryParamMap, { requireSync: true });
  private readonly type = computed(() => {
    const type = this.path().get('type') ?? '';
    // `Object.hasOwn` keeps out inherited names: with `in`, a path such as "constructor" would
    // pass as a type. An unknown or absent type becomes "estimate".
    return (Object.hasOwn(TITLES, type) ? type : 'estimate') as SaveType;
  });

  /** Whether the client comes from the page's address, and could be loaded. */
  protected readonly isClientGiven = signal(false);
  /**
   * Changes at once with each choice, whereas `client` stays null until the record has loaded.
   * Between the two, the button is disabled.
   */
  protected readonly clientId = signal<number | undefined>(undefined);
  protected readonly client = signal<ClientModel | null>(null);
  protected readonly clientLeads = computed(() => this.client()?.leads ?? []);
  /** The client's leads of which the device has an estimate: its copy of the client may be older than that. */
  private readonly estimatedHere = signal(new Set<LeadModel>());
  /**
   * Ids of the leads that already have an estimate. Unlike `lead`, this follows the network and
   * the lead statuses as they change.
   */
  protected readonly estimated = computed(() =>
    this.clientLeads()
      .filter((lead) => this.hasEstimate(lead))
      .map(({ _id }) => _id),
  );
  /** The chosen lead; undefined when a new one will be made. */
  protected readonly lead = linkedSignal<LeadModel[], LeadModel | undefined>({
    source: this.clientLeads,
    // a choice outlasts a change of the network
    computation: (leads) => untracked(() => leads.find((lead) => !this.hasEstimate(lead))),
  });

  protected readonly isDifferentAddress = signal(false);
  protected readonly addresses = signal<ClientAddress[]>([]);
  /**
   * Starts anew whenever `client` is set, also when it becomes null, so an address that should
   * last must be set after the client.
   */
  protected readonly address = linkedSignal<ClientModel | null, AddressInfo>({
    source: this.client,
    // another address was the last client's
    computation: (client) =>
      client && !untracked(this.isDifferentAddress) ? addressOf(client) : createEmptyAddress(),
  });
  protected readonly isBusy = signal(false);
  /**
   * A chosen lead brings its own address and the client's address is taken as it is, so only a
   * different address for a new lead has to be complete.
   */
  private readonly hasAddress = computed(
    () =>
      !!this.lead() ||
      !this.isDifferentAddress() ||
      isAddressComplete(this.address(), this.config.isZipCodeMandatory()),
  );
  /** Whether the button is enabled. Without network it stays so, and says what is missing. */
  protected readonly canConfirm = computed(
    () => !!this.client() && (this.hasAddress() || !this.config.online()),
  );

  private readonly kept = keepInput({
    // Input is kept apart for each given client: `client_id=12` gives "estimateFor 12". The name
    // without a client is the one that `begin` drops.
    name: () => `estimateFor ${this.query().get('client_id') ?? 'anybody'}`,
    values: () => ({
      client: this.clientId(),
      isDifferent: this.isDifferentAddress(),
      address: this.isDifferentAddress() && this.address(),
    }),
    // The order matters: choosing the client resets `address`, so the kept address has to come
    // last. A client from the page's address is loaded by `begin` and isn't chosen again here.
    restore: async ({ client, isDifferent, address }) => {
      if (client && !this.isClientGiven()) await this.chooseClient(client as number);
      this.isDifferentAddress.set(!!isDifferent);
      if (address) this.address.set(address as AddressInfo);
    },
  });

  constructor() {
    // the menu leads from one type to another while this screen stays
    effect(() => this.frame.pageTitle.set(this.translate.instant(TITLES[this.type()])));
    // Only the query may start this again. `begin` reads the router's navigation signals before
    // its first wait; if they were tracked, each navigation would reset the choice. An absent
    // `client_id` becomes 0, which counts as no client.
    effect(() => {
      const query = this.query();
      untracked(() => void this.begin(Number(query.get('client_id')), query.has('client_created')));
    });
  }

  private async begin(clientId: number, isCreated: boolean): Promise<void> {
    this.isClientGiven.set(!!clientId);
    this.isDifferentAddress.set(false);
    // who was made on the way takes the place of whoever was chosen before
    if (isCreated) void this.input.drop('estimateFor anybody');
    // The current navigation is null once it has ended, so the last successful one tells how the
    // user got here.
    const { currentNavigation, lastSuccessfulNavigation } = this.router;
    // who comes back from the editor wants to change something
    const isBack = (currentNavigation() ?? lastSuccessfulNavigation())?.trigger === 'popstate';
    await this.chooseClient(clientId || undefined);
    // A client who was just created needs no further choice, so the editor opens directly. Coming
    // back must not do this, or the user would be sent forward again at once. If the client
    // couldn't be loaded, `confirm` does nothing.
    if (isCreated && !isBack) await this.confirm();
  }

  protected async chooseClient(id: number | undefined): Promise<void> {
    // Set first, because `isChosen` compares with it: from here on, whatever still loads for an
    // earlier client is ignored.
    this.clientId.set(id);
    this.client.set(null);
    this.addresses.set([]);
    if (!id) return;
    const notice = setTimeout(() => {
      // The timer of an earlier choice can run out while a later one is loading, and must not show
      // its notice then.
      if (!this.isChosen(id)) return;
      this.alert.loading({ text: this.translate.instant('a.loadingClientData'), timeout: 0 });
    }, NOTICE_DELAY);
    // Not awaited: the client can be shown and confirmed before the list of addresses is there.
    void this.loadAddresses(id);
    const [client, estimateOf] = await Promise.all([this.clients.fetch(id), this.cache.byLead()]);
    // Stopped before the check below, so that an outdated choice leaves no timer behind either.
    clearTimeout(notice);
    // the last choice counts
    if (!this.isChosen(id)) return;
    this.alert.destroyLoading();
    const leads = client?.leads ?? [];
    // Has to come before `client` is set: `lead` picks the first lead without an estimate at that
    // moment and reads this set untracked, so a later change wouldn't correct the choice. The set
    // compares objects, so it must hold the very leads of this client.
    this.estimatedHere.set(new Set(leads.filter((lead) => estimateOf(lead._id))));
    this.client.set(client);
    if (client) return;
    // A client who couldn't be loaded is no choice: the id is cleared, and the screen no longer
    // treats the client as given.
    this.clientId.set(undefined);
    this.isClientGiven.set(false);
    this.alert.error(this.translate.instant('a.cantFetchClient'));
  }

  protected async confirm(): Promise<void> {
    const client = this.client();
    // `isBusy` keeps a second tap from creating a second lead while the first is on its way.
    if (!client || this.isBusy()) return;
    // The button can be enabled without network although the address is incomplete, so this has to
    // be checked again here.
    if (!this.hasAddress()) {
      return this.alert.warning(this.translate.instant('a.pleaseFillInTheValidAddress'));
    }
    this.isBusy.set(true);
    await this.typed.located();
    // Read after the wait above, so a lead that was changed meanwhile counts.
    const chosen = this.lead();
    // without network the editor reads the lead from the device
    if (chosen) await this.leads.storeLeads([{ ...chosen, clientId: client._id }]);
    // Without an id no lead was made: the kept input then stays, no editor opens, and the user can
    // try again.
    const leadId = chosen?._id ?? (await this.createLead(client));
    // The input has served its purpose once there is a lead, even if the user has left the screen
    // meanwhile.
    if (leadId) this.kept.end();
    // who has gone on to another screen stays there
    if (leadId && !this.destroyRef.destroyed) {
      await this.estimates.navigateToEstimateCreating(leadId, client._id, this.type());
    }
    this.isBusy.set(false);
  }

  private createLead(client: ClientModel): Promise<number | undefined> {
    const isDifferentAddress = this.isDifferentAddress();
    return this.leads.create({
      client,
      clientId: client._id,
      addressInfo: this.address(),
      isDifferentAddress,
      priority: 'Regular',
      isCallClient: 2,
      description: '',
      isDraft: true,
      pending: true,
      estimatorId: this.users.UserId(),
      // the save of the estimate would make the lead, but at the client's address
      sync: isDifferentAddress,
    });
  }

  private async loadAddresses(client_id: number): Promise<void> {
    // Without a reply the list simply stays empty, and the user isn't told.
    const { reply } = await this.ask.post('/leads/addresses', { client_id });
    const { addresses = [] } = (reply ?? {}) as { addresses?: RawAddress[] };
    if (!this.isChosen(client_id)) return;
    this.addresses.set(addresses.map((one) => this.ux.getFormattedClientAddress(one)));
  }

  /**
   * False also after the screen has been destroyed, so answers that arrive then show no notice and
   * change nothing.
   */
  private readonly isChosen = (id: number) => this.clientId() === id && !this.destroyRef.destroyed;

  /**
   * Calls the imported rule of the same name, not itself. The device's own estimates count only
   * without network; with it, the lead's status and `leadEstimated` decide.
   */
  private hasEstimate(lead: LeadModel): boolean {
    return hasEstimate(lead, {
      isEstimated: (id) => isEstimated(this.config, id),
      leadEstimated: (one) =>
        this.leads.leadEstimated(one) || (!this.config.online() && this.estimatedHere().has(one)),
    });
  }
}
