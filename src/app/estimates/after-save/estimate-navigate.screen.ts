/*
 * Shows what a save has made and offers the next steps for the furthest record, be it an estimate,
 * a work order or an invoice. `open` finds out which save has led here, and `load` fetches its
 * records into `saved`. Links, actions and title are computed from `info`, `saved` and the route,
 * so another `load` after a sync, a status change or a letter renews the screen. A save that the
 * server has refused is found among the replay's entries by its lead; it changes the outcome, and
 * a clash puts a settling step in place of editing.
 */
import { Location } from '@angular/common';
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  linkedSignal,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, NavigationStart, Router, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, merge, take } from 'rxjs';
import { InvoiceService } from '../../clients/invoices/invoice.service';
import {
  ProjectDialogsService,
  StatusChangeOptions,
} from '../../clients/projects/project-dialogs.service';
import type { StageRecords } from '../../clients/projects/project.model';
import { ProjectService } from '../../clients/projects/project.service';
import { mayChangeStatus } from '../../clients/projects/status/may-change-status';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import { ModalService } from '../../core/modal/modal.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { CLIENT_TEMPLATES } from '../../messaging/mail';
import { currentOwner } from '../../offline/cache/own-records';
import { isProjectSave } from '../../offline/queue/offline-request';
import { serverName } from '../../offline/queue/temporary-ids';
import type { Entry } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ReplayService } from '../../offline/replay/replay.service';
import { ConfigService } from '../../company/config.service';
import type { EstimateModel } from '../../company/models/estimate.model';
import { UxService } from '../../company/ux.service';
import { WorkorderService } from '../../workorders/workorder.service';
import { EstimateService } from '../estimate.service';
import { LastSaveService } from '../saving/last-save.service';
import type { NavigationInfo } from '../saving/navigation-info';
import type { SaveType } from '../working-estimate.model';
import { linesNotInvoiced } from './not-invoiced';

const EDITOR = '/estimator/estimate/create';
const SCHEDULE = '/estimator/schedule';

interface RecordLink {
  id: string;
  label: string;
  /** The record's number; empty until the server has given one. */
  no?: string;
  path: string;
}

interface Action {
  id: string;
  icon: string;
  label: string;
  click: () => unknown;
}

const action = (id: string, icon: string, label: string, click: () => unknown): Action => ({
  id,
  icon,
  label,
  click,
});

/** The screen after a save: it shows what was saved, and offers the usual next steps. */
@Component({
  selector: 'estimate-navigate',
  imports: [ColonPipe, IconComponent, RouterLink, TranslatePipe],
  templateUrl: './estimate-navigate.screen.html',
  styleUrl: './estimate-navigate.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateNavigateComponent {
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly dialogs = inject(ProjectDialogsService);
  private readonly estimates = inject(EstimateService);
  private readonly http = inject(HttpService);
  private readonly invoices = inject(InvoiceService);
  private readonly location = inject(Location);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly replay = inject(ReplayService);
  private readonly router = inject(Router);
  private readonly lastSave = inject(LastSaveService);
  private readonly ux = inject(UxService);
  private readonly work = inject(WaitingWorkService);
  private readonly workorders = inject(WorkorderService);
  protected readonly config = inject(ConfigService);

  private readonly path = toSignal(inject(ActivatedRoute).paramMap, { requireSync: true });
  protected readonly entity = computed(() => this.path().get('entity') ?? 'estimate');
  /**
   * Undefined until `open` has found the save. `records`, `load` and `openSendEmail` take it for
   * granted and would throw before that.
   */
  protected readonly info = signal<NavigationInfo | undefined>(undefined);
  /** The save that has led here, if it has waited and the server has refused it. It stays so once the user gives it up. */
  protected readonly refused = linkedSignal<Entry | undefined, Entry | undefined>({
    // `isOfLead` reads `info`, so the search is repeated once `open` has set it.
    source: () => this.replay.refused().find((entry) => this.isOfLead(entry)),
    // `found` is the entry that is refused now, `before` holds the signal's last value. Once the
    // entry is gone from the replay's list, it is kept if `failedHere` has its mark; otherwise the
    // result is undefined, and `outcome` speaks of a created or updated record again.
    computation: (found, before) => {
      const known = before?.value;
      return found ?? (known && this.work.failedHere.has(known.note.mark) ? known : undefined);
    },
  });
  /** The refused save, if a colleague has changed the same. Another "Update" in the editor would only be refused again. */
  private readonly clash = computed(() => {
    // Searches the present list instead of reading `refused`, which also keeps an entry that the
    // user has given up. A save that has left the list is no clash any more.
    const entry = this.replay.refused().find((one) => this.isOfLead(one));
    return this.config.online() && entry?.note.isClash ? entry : undefined;
  });
  protected readonly outcome = computed(() => {
    // A refusal outweighs the route, whose type was set when the save still seemed to succeed.
    if (this.refused()) return 'e.isNotSaved';
    return this.path().get('type') === 'update' ? 'e.isUpdated' : 'e.isCreated';
  });

  /** The saved records: the estimate, and its work order or invoice. */
  private readonly saved = signal<Partial<StageRecords>>({});

  /** The furthest stage that the save has reached: an estimate, a work order or an invoice. */
  protected readonly kind = computed((): SaveType => {
    // An invoice goes before a work order if the info has the ids of both. Without info the kind
    // is "estimate".
    const { invoice_id, workorder_id } = this.info() ?? {};
    return invoice_id ? 'invoice' : workorder_id ? 'workorder' : 'estimate';
  });
  /**
   * Undefined until the record of this stage has been fetched; `actions` offers no change of
   * status until then.
   */
  private readonly record = computed(() => this.saved()[this.kind()]);
  /**
   * `||` instead of `??` lets an id of 0 fall back to the info's too.
   */
  private readonly estimateId = computed(
    () => this.saved().estimate?._id || this.info()?.estimate_id,
  );
  /** Id of the saved record; temporary until the server has it. */
  private readonly recordId = computed(
    () => this.record()?._id ?? this.info()?.[`${this.kind()}_id`] ?? 0,
  );
  /**
   * Goes by the furthest record, not by the estimate. While a new work order has a temporary id,
   * the estimate's link leads to its profile as well, and its number stays hidden.
   */
  private readonly isOnServer = computed(() => !isTemporaryId(this.recordId()));
  private readonly leadId = computed(
    () => this.saved().estimate?.lead?._id ?? this.info()?.lead_id ?? 0,
  );
  private readonly clientId = computed(
    () => this.saved().estimate?.client?._id ?? this.info()?.client_id ?? 0,
  );
  /**
   * The amount of the furthest record that was fetched. It is 0 before the first `load`, which
   * keeps `canPay` false.
   */
  private readonly totalDue = computed(() => {
    const { estimate, workorder, invoice } = this.saved();
    return invoice?.totalDue ?? workorder?.totalDue ?? estimate?.calculation.totalDue ?? 0;
  });

  protected readonly notInvoiced = computed(() => {
    const { invoice, estimate } = this.saved();
    return linesNotInvoiced(invoice, estimate);
  });

  /**
   * May be read only after `open` has set the info.
   */
  protected readonly records = computed((): RecordLink[] => {
    const { estimate_no, workorder_no, invoice_no } = this.info()!;
    const { estimate, workorder, invoice } = this.saved();
    const link = (kind: SaveType, id: string, recordId = 0, no?: string | null): RecordLink => {
      const isThere = this.config.online() && this.isOnServer();
      const place = kind === 'invoice' ? [this.leadId(), recordId] : [this.leadId()];
      // Online, invoice 34 of lead 12 gets "/estimator/client/project/invoice/12/34", and a work
      // order of that lead "/estimator/client/project/workorder/12". Without network, or with a
      // temporary id, the invoice gets "/estimator/invoice/profile/34", where the record's own id
      // suffices.
      const path = isThere
        ? ['/estimator/client/project', kind, ...place]
        : ['/estimator', kind, 'profile', recordId];
      const shown = this.isOnServer() ? (no ?? '') : '';
      return { id, label: `e.${kind}`, no: shown, path: path.join('/') };
    };
    const no = estimate_no ?? estimate?.no;
    const first = link('estimate', 'openEstimate', this.estimateId(), no);
    const kind = this.kind();
    if (kind === 'estimate') return [first];
    const next =
      kind === 'invoice'
        ? link(kind, 'openInvoice', this.recordId(), invoice_no ?? invoice?.no)
        : link(kind, 'openWo', this.recordId(), workorder_no ?? workorder?.no);
    return [first, next];
  });
  protected readonly clientPath = computed(() =>
    this.config.online() ? `/estimator/client/profile/${this.clientId()}` : undefined,
  );

  protected readonly actions = computed((): Action[] => {
    const { estimate, workorder } = this.saved();
    const [id, kind, record] = [this.recordId(), this.kind(), this.record()];
    const ids = { leadId: this.leadId(), clientId: this.clientId() };
    const email = this.config.isSmsEnabled() ? 'b.sendEmailSms' : 'b.sendEmail';
    // Also guards `statusChange` below, which reads the record's fields and would throw without
    // one.
    const mayChange = !!record && mayChangeStatus(this.config, kind, record);
    const schedule = () =>
      this.router.navigate([SCHEDULE], { queryParams: { id, no: workorder?.no } });

    // The lists of all three kinds are built before one is picked, so the entries have to cope
    // with a record of another kind. Entries that don't apply are `false`.
    const all: Record<SaveType, (Action | false)[]> = {
      estimate: [
        action('openEstimatePdf', 'pdf', 'b.estPDF', () => this.estimates.showPdf(ids)),
        action('openSendEmail', 'mail', email, () => this.openSendEmail()),
        mayChange && this.statusChange('openStatus', record),
      ],
      workorder: [
        action('openPDF', 'pdf', 'b.woPDF', () => this.workorders.showPdf(id)),
        action('openScheduleWo', 'trello', 'b.scheduleWo', schedule),
        mayChange && this.statusChange('openChangeStatus', record),
      ],
      invoice: [
        action('openInvPDF', 'pdf', 'b.invPDF', () => this.invoices.showPdf(id)),
        action('openSendEmail', 'mail', email, () => this.openSendEmail()),
        mayChange && this.statusChange('openChangeStatus', record),
        !!this.notInvoiced() && this.partialInvoice(estimate!, this.info()?.workorder_id),
      ],
    };
    const edit = action('openEdit', 'edit', 'b.edit', () => this.openEdit());
    const clash = this.clash();
    // The clash is there whenever this runs, because the action that calls it is added just for a
    // clash.
    const settle = () => this.replay.settleClash(clash!);
    // `flatMap` drops the `false` entries. Without network or a server's id the first part is
    // empty, and what remains is settling a clash or, for a fetched mere estimate, editing. A work
    // order or an invoice without a clash then has no action at all.
    return [
      ...(this.canAsk() ? all[kind].flatMap((one) => one || []) : []),
      ...(clash
        ? [action('openWhatCounts', 'edit', 'x.whatCounts', settle)]
        : kind === 'estimate' && estimate
          ? [edit]
          : []),
    ];
  });

  /**
   * Doesn't ask for network or a server's id, unlike `canPay` and the actions behind `canAsk`. The
   * estimate must have been fetched, though, as its status decides.
   */
  protected readonly canSign = computed(() => {
    const { estimate } = this.saved();
    const isConfirmed = this.config.estimateStatus(estimate?.statusId).confirmed;
    return this.kind() === 'estimate' && !!estimate && !isConfirmed;
  });
  protected readonly canPay = computed(() => this.canAsk() && this.totalDue() > 0);

  constructor() {
    const [frame, translate] = [inject(FrameService), inject(TranslateService)];
    // An effect, because the outcome can change while the screen is open: a replay may refuse the
    // save later on, and the title has to say so.
    effect(() => {
      const title = [`e.${this.entity()}`, this.outcome()].map((key) => translate.instant(key));
      frame.pageTitle.set(title.join(' '));
    });
    this.ux.setIosBack(false);
    // The service outlives this screen, so its setting has to be put back on leaving.
    this.destroyRef.onDestroy(() => this.ux.setIosBack(true));
    // Belongs in the constructor: `takeUntilDestroyed()` without an argument needs an injection
    // context.
    this.leadBackToSaved();
    void this.open();
  }

  protected openSign(): Promise<void> {
    return this.estimates.navigateToSign(this.recordId());
  }

  protected openPayment(): void {
    // Read once, so that the dialog's callback opens the record that was paid for, even if a sync
    // has changed the signals in the meantime.
    const [kind, id] = [this.kind(), this.recordId()];
    this.dialogs.openPaymentModal({
      clientId: this.clientId(),
      entityId: kind === 'workorder' ? this.estimateId() : id,
      // whoever has closed the dialog may be busy with something else
      onPaymentAdded: (isOpen) =>
        isOpen ? this.projects.openProfile(kind, this.leadId(), id) : this.load(),
    });
  }

  private isOfLead({ path, body }: Entry): boolean {
    // Other refused requests for the same lead don't concern this screen. `||` goes on to
    // `tmp_lead_id` if `lead_id` is missing or 0.
    return isProjectSave(path) && this.isOwnLead(body.lead_id || body.tmp_lead_id);
  }

  /** Whether an id is that of the saved estimate's lead. One that was made without network has got another id since. */
  private isOwnLead(leadId: unknown): boolean {
    const ids = this.replay.ids();
    // Both sides are put through the same translation, so a temporary id and the server's id for
    // the same lead can match. Building a name also evens out types: 12 from the info and "12"
    // from an address both become "lead_12".
    const [own, other] = [this.info()?.lead_id, leadId].map((id) => serverName(`lead_${id}`, ids));
    return own === other;
  }

  /**
   * A plain method, but computed signals that call it still track the signals read here.
   */
  private canAsk(): boolean {
    return this.config.online() && this.isOnServer();
  }

  private openSendEmail(): void {
    const { cc_email, cc_phone } = this.info()!;
    // An invoice's id goes into a field of its own, while `entityId` stays that of the estimate
    // for either kind. It also picks the templates.
    const invoiceId = this.kind() === 'invoice' ? this.recordId() : undefined;
    const templates = CLIENT_TEMPLATES[invoiceId ? 'invoice' : 'estimate'];
    this.modal.open({
      component: 'email',
      isInvoice: !!invoiceId,
      templates,
      mail: {
        entityType: this.kind(),
        entityId: this.estimateId(),
        invoiceId,
        clientId: this.clientId(),
        leadId: this.leadId(),
        emails: cc_email ? [cc_email] : [],
        phones: cc_phone ? [cc_phone] : [],
      },
      onClose: () => void this.load(), // the letter changes the status
    });
  }

  private statusChange(id: string, { _id, statusId }: StageRecords[SaveType]): Action {
    const type = this.kind();
    const { estimate } = this.saved();
    // Total and reason are handed over for an estimate only; for the other kinds they stay
    // undefined.
    const own = type === 'estimate' ? estimate : undefined;
    const options: StatusChangeOptions = {
      type,
      entityId: _id,
      leadId: this.leadId(),
      statusId,
      totalDue: this.totalDue(),
      total: own?.calculation.total,
      estimate,
      reasonId: own?.reasonStatusId,
      clientId: this.clientId(),
      estimateId: this.estimateId(),
      // Fetching again sets `saved`, from which `actions` builds new options. Otherwise the next
      // dialog would start from the former status.
      onStatusChanged: () => this.load(),
    };
    return action(id, 'status', 'e.changeStatus', () =>
      this.dialogs.openChangeStatusModal(options),
    );
  }

  private partialInvoice(estimate: EstimateModel, workorderId?: number): Action | false {
    // `actions` drops the `false`, so the step isn't offered if the save's info names no work
    // order.
    if (!workorderId) return false;
    const leadId = this.leadId();
    return action('openPartialInvoice', 'dollar-sign', 'b.createPartialInvoice', () =>
      this.dialogs.openCreatePartialInvoiceModal({ estimate, leadId, workorderId }),
    );
  }

  private openEdit(): void {
    this.estimates.close();
    const ids = { client_id: this.clientId(), lead_id: this.leadId() };
    void this.router.navigate([EDITOR], {
      queryParams: { type: this.entity(), estimate_id: this.estimateId(), ...ids },
    });
  }

  private async open(): Promise<void> {
    const info = await this.ownSave();
    // Has to come before the next check: `ownSave` returns null for a destroyed screen too, and
    // that would be taken for a missing save and send the user to the start page.
    if (this.destroyRef.destroyed) return;
    // Replaces this step of the history, so that "back" doesn't lead to an empty screen again.
    if (!info) return void this.router.navigateByUrl('/', { replaceUrl: true });
    this.info.set(info);
    // the replay brings the server's ids
    merge(this.core.on('sync'), this.core.on('online').pipe(filter(() => !this.record())))
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(() => void this.load());
    // The subscription stands before this first fetch, so a sync in the meantime isn't missed.
    // Coming online fetches again only while the record is lacking.
    await this.load();
  }

  /**
   * What the save has made that has led here. The user may come back after a save for another lead, in this tab or another one,
   * so this step of the tab's history remembers its own.
   */
  private async ownSave(): Promise<NavigationInfo | null> {
    const owner = currentOwner(this.http);
    // A step without state gives null or undefined, hence the empty object.
    const step = (this.location.getState() ?? {}) as { owner?: string; save?: NavigationInfo };
    const last = await this.lastSave.read();
    // After the wait, the current step of the history may belong to another screen, and
    // `replaceState` below would write this save into it.
    if (this.destroyRef.destroyed) return null;
    // A save that was remembered under another owner is ignored.
    const own = step.owner === owner ? step.save : undefined;
    // If the step remembers lead 12 and the last save was for lead 15, the step's own one counts.
    // If both are for lead 12, the last one does, as it may have come after the step was written.
    const save = own && !areIdsEqual(own.lead_id, last?.lead_id) ? own : last;
    // Spreading `step` keeps what else the state holds, such as the router's own entries.
    if (save) this.location.replaceState(this.location.path(), '', { ...step, owner, save });
    return save;
  }

  private async load(): Promise<void> {
    const { invoice_id, workorder_id, estimate_id = 0 } = this.info()!;
    const invoice = invoice_id ? await this.invoices.fetch(invoice_id) : undefined;
    // Not fetched if there is an invoice, so `saved` has a work order or an invoice, but not both.
    const workorder =
      workorder_id && !invoice_id ? await this.workorders.fetch(workorder_id) : undefined;
    const next = invoice ?? workorder;
    // its link has to work without network too
    if (next) void this.estimates.fetch(estimate_id);
    // The estimate that comes with the work order or invoice is preferred; a fetch is awaited only
    // if there is none.
    const estimate = next?.estimate ?? (await this.estimates.fetch(estimate_id));
    // The records are replaced together, so none of an earlier fetch stays beside newer ones. If
    // nothing was found, what is shown stays.
    if (next || estimate) this.saved.set({ estimate, workorder, invoice });
  }

  /** Makes "back" open the saved estimate: the editor's address behind this screen is still that of a new one. */
  private leadBackToSaved(): void {
    this.router.events
      .pipe(
        filter((event) => event instanceof NavigationStart),
        // another lead's estimate may be opened from here, too
        filter(
          ({ url, navigationTrigger }) => navigationTrigger === 'popstate' && url.includes(EDITOR),
        ),
        take(1),
        takeUntilDestroyed(),
      )
      .subscribe(({ url }) => {
        const { queryParams } = this.router.parseUrl(url);
        // Read when the user goes back, not when the screen opens, so an id that the server has
        // given by then is used.
        const estimate_id = this.estimateId();
        // An address that names an estimate already leads to a saved one.
        if (queryParams['estimate_id'] || !estimate_id) return;
        // a jump in the browser's history can lead to the new estimate of another lead
        if (!this.isOwnLead(queryParams['lead_id'])) return;
        // Supersedes the navigation that has just started: with estimate 57, "?lead_id=12" becomes
        // "?lead_id=12&estimate_id=57". `replaceUrl` avoids a further step in the history, and
        // `take(1)` keeps this navigation from being handled again.
        void this.router.navigate([EDITOR], {
          queryParams: { ...queryParams, estimate_id },
          replaceUrl: true,
        });
      });
  }
}
