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
import { newTemporaryId } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { UiService } from '../../core/ui/ui.service';
import { CoreLeadCreateComponent } from '../../leads/lead-form/core-lead-create.component';
import type { LeadFormRecord } from '../../leads/lead-form.model';
import { UxService } from '../../signin/ux.service';
import { ClientDetailsService } from '../client-details.service';
import { CoreClientCreateComponent } from '../client-form/core-client-create.component';
import type { ClientFormRecord } from '../client-payload';
import { ClientService } from '../client.service';

/** In the address, so that every way back leads from the lead to the client, and a reload or a PDF back to the lead. */
const LEAD_STEP = 'lead';

/** In the address of who comes from a new lead. */
const WITH_LEAD = 'with_lead';

/** Takes on a client together with the first lead, in two steps, or changes the client that `client_id` names. */
@Component({
  selector: 'client-create',
  imports: [CoreClientCreateComponent, CoreLeadCreateComponent, IconComponent, TranslatePipe],
  templateUrl: './client-create.screen.html',
})
export class ClientCreateComponent {
  private readonly clients = inject(ClientService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly details = inject(ClientDetailsService);
  private readonly location = inject(Location);
  private readonly router = inject(Router);
  private readonly ux = inject(UxService);

  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
  protected readonly clientId = computed(() => Number(this.query().get('client_id')) || 0);
  private readonly navigatedFrom = computed(() => this.query().get('from'));
  private readonly step = computed(() => this.query().get('step'));

  /** Both forms stay while the user goes from one to the other, and the uploads go on. */
  protected readonly tab = signal<'client' | 'lead'>('client');
  /** What the form begins with: undefined while it is loaded, null for a new client. */
  protected readonly client = signal<ClientFormRecord | null | undefined>(undefined);
  protected readonly isMissing = signal(false);
  /** The new client, once all that is needed is known: the lead comes next. */
  protected readonly made = signal<ClientFormRecord | undefined>(undefined);
  /** Who has begun a lead and then found that its client is a new one goes on with that lead. */
  protected readonly leadRecord = computed(() =>
    this.query().has(WITH_LEAD) ? '' : 'of a new client',
  );
  /** Of the client and the lead that are made: however often that is tried, the server makes them once. */
  protected readonly newId = signal(0);
  private newLeadId = 0;

  private readonly clientForm = viewChild(CoreClientCreateComponent);
  private readonly leadForm = viewChild(CoreLeadCreateComponent);
  /** Another one once the address names another client. */
  private visit = {};
  private isDone = false;

  constructor() {
    const { pageTitle } = inject(UiService);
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

  /** A reload, or a way back from a PDF, leads to the lead again. */
  protected resume(): void {
    if (this.step() !== LEAD_STEP || this.made()) return;
    const client = this.clientForm()!.complete();
    if (!client) return this.dropStep();
    this.made.set(client);
    this.tab.set('lead');
  }

  protected async onSubmitLead(lead: LeadFormRecord): Promise<void> {
    const { visit } = this;
    const [clientForm, leadForm] = [this.clientForm()!, this.leadForm()!];
    // an address that was typed before the user took it back isn't shown any more
    const addressInfo = lead.isDifferentAddress ? lead.addressInfo : undefined;
    const made = await this.clients.create(
      { ...this.made(), _id: this.newId() },
      { ...lead, addressInfo, tmp_lead_id: this.newLeadId },
    );
    if (!made) return leadForm.clearSubmition();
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
    const visit = (this.visit = {});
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

  /** After a step in the browser's history. */
  private follow(step: string | null): void {
    if (this.isDone) return;
    if (step !== LEAD_STEP) this.tab.set('client');
    // forward, past whatever has been changed in the client since
    else if (this.tab() === 'client' && this.made()) this.dropStep();
  }

  /** The step before this one in the browser's history is the client's form, or the client's profile. */
  private isAfterClient(): boolean {
    return !!(this.location.getState() as { isAfterClient?: boolean } | null)?.isAfterClient;
  }

  /** A form that is done is no step to go back to: what opens next takes the place of both. */
  private async leaveStep(): Promise<void> {
    if (!this.isAfterClient()) return;
    this.isDone = true;
    await this.ux.stepBack();
  }

  /** Opened anew, it would stand twice in the browser's history. */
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
    const { visit } = this;
    const form = this.clientForm()!;
    const outcome = await this.clients.update(client, form.seen());
    if (outcome === 'failed') return form.clearSubmition();
    form.finish();
    if (!this.isLeft(visit)) await this.returnToProfile(client._id);
  }

  private readonly isLeft = (visit: object) => this.visit !== visit || this.destroyRef.destroyed;
}
