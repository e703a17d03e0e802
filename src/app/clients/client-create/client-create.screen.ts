import { Location } from '@angular/common';
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { whenChosenAgain } from '../../core/chosen-again';
import { newTemporaryId } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { CoreLeadCreateComponent } from '../../leads/lead-form/core-lead-create.component';
import type { LeadFormRecord } from '../../leads/lead-form.model';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { UxService } from '../../company/ux.service';
import { ClientDetailsService } from '../client-details.service';
import { CoreClientCreateComponent } from '../client-form/core-client-create.component';
import type { ClientFormRecord } from '../client-payload';
import { ClientService } from '../client.service';
import { ClientContactsService } from '../contacts/client-contacts.service';
import { MovedProjects } from '../moved-projects.service';

/** The address's `step` for the lead: "back" leads from it to the client, and a reload or a PDF back to the lead. */
const LEAD_STEP = 'lead';

/** The address's parameter for a user who has begun a lead and needs a new client for it. */
const WITH_LEAD = 'with_lead';

/** The form for a new client with the first lead, in two steps, or for the client that `client_id` names. */
@Component({
  selector: 'client-create',
  imports: [CoreClientCreateComponent, CoreLeadCreateComponent, IconComponent, TranslatePipe],
  templateUrl: './client-create.screen.html',
})
export class ClientCreateComponent {
  private readonly clients = inject(ClientService);
  private readonly contacts = inject(ClientContactsService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly details = inject(ClientDetailsService);
  private readonly input = inject(KeptInputService);
  private readonly location = inject(Location);
  private readonly movedProjects = inject(MovedProjects);
  private readonly router = inject(Router);
  private readonly ux = inject(UxService);

  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
  protected readonly clientId = computed(() => Number(this.query().get('client_id')) || 0);
  private readonly navigatedFrom = computed(() => this.query().get('from'));
  private readonly step = computed(() => this.query().get('step'));

  /** The visible form. Both stay while the user goes from one to the other, so that uploads go on. */
  protected readonly tab = signal<'client' | 'lead'>('client');
  /** The record that the form begins with: undefined while it is loaded, null for a new client. */
  protected readonly client = signal<ClientFormRecord | null | undefined>(undefined);
  protected readonly isMissing = signal(false);
  /** The new client, once their form is complete and the lead comes next. */
  protected readonly made = signal<ClientFormRecord | undefined>(undefined);
  /** The name under which the lead's input is kept. A user who began with the lead goes on with what they typed. */
  protected readonly leadRecord = computed(() =>
    this.query().has(WITH_LEAD) ? '' : 'of a new client',
  );
  /** Temporary id of the new client. It stays for each retry, so that the server makes them only once. */
  protected readonly newId = signal(0);
  private newLeadId = 0;

  private readonly clientForm = viewChild(CoreClientCreateComponent);
  private readonly leadForm = viewChild(CoreLeadCreateComponent);
  /**
   * Identifies the forms. It is replaced when the address names another client, and when the user begins the next one while
   * the last is still being sent.
   */
  protected readonly visit = signal({});
  private readonly untilSent = whenChosenAgain(() => void this.open(this.clientId()));
  private isDone = false;

  constructor() {
    const { pageTitle } = inject(FrameService);
    const translate = inject(TranslateService);
    // also when the texts come, or change: the form stays as it is then
    effect(() =>
      pageTitle.set(translate.instant(this.clientId() ? 'cl.editClient' : 'cl.newClient')),
    );
    effect(() => {
      const id = this.clientId();
      untracked(() => void this.open(id));
    });
    effect(() => {
      const step = this.step();
      untracked(() => this.follow(step));
    });
  }

  protected async onSubmitClient(client: ClientFormRecord): Promise<void> {
    if (client._id) return this.update(client);
    this.clientForm()!.clearSubmition();
    this.made.set(client);
    this.tab.set('lead');
    const state = { isAfterClient: true };
    await this.router.navigate([], {
      queryParams: { step: LEAD_STEP },
      queryParamsHandling: 'merge',
      state,
    });
  }

  protected onCancelClient(): void {
    void this.returnToProfile(this.client()?._id);
  }

  /** Shows the lead again after a reload, or on the way back from a PDF. */
  protected resume(): void {
    if (!this.clientForm()!.isRestored()) void this.forgetLead();
    if (this.step() !== LEAD_STEP || this.made()) return;
    const client = this.clientForm()!.complete();
    if (!client) return this.dropStep();
    this.made.set(client);
    this.tab.set('lead');
  }

  /** Forgets the lead that was begun for the last new client, once the form is empty for the next one. */
  private async forgetLead(): Promise<void> {
    const record = this.leadRecord();
    if (this.clientId() || !record) return;
    this.leadForm()?.finish();
    this.made.set(undefined);
    const lead = `formLead ${record}`;
    // what was typed in a tab that is closed by now can be deleted only once this tab has taken it over
    await this.input.read(lead);
    await this.input.drop(lead);
  }

  protected async onSubmitLead(lead: LeadFormRecord): Promise<void> {
    const visit = this.visit();
    const [clientForm, leadForm] = [this.clientForm()!, this.leadForm()!];
    // an address that was typed before the user took it back isn't shown any more
    const addressInfo = lead.isDifferentAddress ? lead.addressInfo : undefined;
    // the input of both forms must be gone once the creation is queued: the app may end before the answer
    clientForm.markSubmitted();
    const made = await this.untilSent(
      this.clients.create(
        { ...this.made(), _id: this.newId() },
        { ...lead, addressInfo, tmp_lead_id: this.newLeadId },
        () => this.isLeft(visit),
      ),
    );
    if (!made) {
      clientForm.clearSubmition();
      return leadForm.clearSubmition();
    }
    leadForm.finish();
    clientForm.finish();
    // who has gone on to another screen stays there
    if (this.isLeft(visit)) return;
    const from = this.navigatedFrom();
    await this.leaveStep();
    if (this.isLeft(visit)) return;
    const client_id = made.client_id;
    if (!from) return this.openProfile(client_id);
    const lead_id = made.lead_id || this.newLeadId;
    const queryParams = { lead_id, client_id, clientId: client_id, client_created: true };
    const { isAfterForm } = (this.location.getState() ?? {}) as { isAfterForm?: boolean };
    await this.router.navigate([from], { queryParams, replaceUrl: true, state: { isAfterForm } });
  }

  protected onCancelLead(): void {
    this.tab.set('client');
    if (this.isAfterClient()) this.location.back();
    else this.dropStep();
  }

  private async open(id: number): Promise<void> {
    const visit = {};
    this.visit.set(visit);
    this.tab.set(this.step() === LEAD_STEP ? 'lead' : 'client');
    this.isMissing.set(false);
    this.client.set(undefined);
    this.made.set(undefined);
    if (id) {
      const client = await this.clients.fetch(id);
      if (this.isLeft(visit)) return;
      this.client.set(client);
      this.isMissing.set(!client);
      return;
    }
    this.newId.set(newTemporaryId());
    this.newLeadId = newTemporaryId();
    this.client.set(null);
  }

  /** Shows the form for the address's step, after the user has gone through the browser's history. */
  private follow(step: string | null): void {
    if (this.isDone) return;
    if (step !== LEAD_STEP) this.tab.set('client');
    // the user has gone forward to the lead, but may have changed the client since
    else if (this.tab() === 'client' && this.made()) this.dropStep();
  }

  /** Whether the step before this one in the browser's history is the client's form or profile. */
  private isAfterClient(): boolean {
    return !!(this.location.getState() as { isAfterClient?: boolean } | null)?.isAfterClient;
  }

  /** Goes one step back in the browser's history, so that what opens next replaces the finished forms. */
  private async leaveStep(): Promise<void> {
    if (!this.isAfterClient()) return;
    this.isDone = true;
    await this.ux.stepBack();
  }

  /** Goes back to the client's profile, so that it doesn't stand twice in the browser's history. */
  private async returnToProfile(id: number | undefined): Promise<void> {
    if (this.isDone) return; // a double tap
    await this.leaveStep();
    await this.openProfile(id);
  }

  private openProfile(id: number | undefined): Promise<void> {
    return this.details.navigateToProfile(id, { replaceUrl: true });
  }

  private dropStep(): void {
    void this.router.navigate([], {
      queryParams: { step: null },
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }

  private async update(client: ClientFormRecord): Promise<void> {
    const visit = this.visit();
    const form = this.clientForm()!;
    const seen = form.seen();
    const outcome = await this.clients.update(client, seen);
    if (outcome === 'failed') return form.clearSubmition();
    form.finish();
    if (seen?.name && client.name !== seen.name)
      await this.contacts.followName(client._id!, seen.name);
    await this.movedProjects.follow(client, seen?.addressInfo);
    if (!this.isLeft(visit)) await this.returnToProfile(client._id);
  }

  private readonly isLeft = (visit: object) => this.visit() !== visit || this.destroyRef.destroyed;
}
