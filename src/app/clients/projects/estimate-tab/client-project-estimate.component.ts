/*
 * Shows a project's estimate with its status, estimator, drawing and notes, and opens the dialogs
 * and the menu that act on it. Most values are computed from the estimate and the configuration,
 * so they follow whenever the project is loaded or changed. The notes on talks with the client are
 * the exception: they come by a request of their own, after each load and when the device goes
 * online, and are emptied when another project opens. Several values and all actions need an
 * estimate to be there and would throw without one.
 */
import {
  Component,
  computed,
  effect,
  inject,
  linkedSignal,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { isTemporaryId } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { SafeUrlPipe } from '../../../core/ui/safe-url.pipe';
import { EstimateMenuService } from '../../../estimates/estimate-menu.service';
import { estimateTone } from '../../../estimates/estimate-tone';
import { EstimateService } from '../../../estimates/estimate.service';
import { SeenPictureDirective } from '../../../media/gallery/seen-picture.directive';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { Note } from '../../../../../server/messaging/records';
import type { PersonModel } from '../../../company/models/person.model';
import type { Raw } from '../../../company/models/raw';
import type { NoteModel } from '../../../company/models/note.model';
import { fullAddress } from '../../../company/models/server-image';
import { AskService } from '../../../offline/ask.service';
import { UxService } from '../../../company/ux.service';
import { ProjectFilesComponent } from '../files/project-files.component';
import { ClientProjectEstimateItemsComponent } from '../lines/client-project-estimate-items.component';
import { mayChangeStatus } from '../status/may-change-status';
import { ProjectTabBase } from '../project-tab.base';
import { ClassificationFactComponent } from '../tab-parts/classification-fact.component';
import { EmailFactComponent } from '../tab-parts/email-fact.component';
import { EstimatorNameComponent } from '../tab-parts/estimator-name.component';
import { PaidRowComponent } from '../tab-parts/paid-row.component';
import { PlaceFactsComponent } from '../tab-parts/place-facts.component';
import { RecordNotesComponent } from '../tab-parts/record-notes.component';
import { ClientProjectCalculationComponent } from '../totals/client-project-calculation.component';
import { RecordPageComponent } from '../tab-parts/record-page.component';
import { StatusButtonComponent } from '../tab-parts/status-button.component';

/** The project's tab with the estimate, and how far the client is with it. */
@Component({
  selector: 'app-client-project-estimate',
  imports: [
    ClassificationFactComponent,
    ClientProjectCalculationComponent,
    ClientProjectEstimateItemsComponent,
    DateFormatPipe,
    EmailFactComponent,
    EstimatorNameComponent,
    IconComponent,
    MoneyPipe,
    PaidRowComponent,
    PlaceFactsComponent,
    ProjectFilesComponent,
    RecordNotesComponent,
    RecordPageComponent,
    SafeUrlPipe,
    SeenPictureDirective,
    StatusButtonComponent,
    TranslatePipe,
  ],
  templateUrl: './client-project-estimate.component.html',
  styleUrl: './client-project-estimate.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProjectEstimateComponent extends ProjectTabBase {
  private readonly menus = inject(EstimateMenuService);
  private readonly ask = inject(AskService);
  private readonly ux = inject(UxService);
  protected readonly estimates = inject(EstimateService);

  protected readonly showSchema = signal(true);

  /**
   * A temporary number is shown as none; so is a missing one.
   */
  protected readonly no = computed(() => {
    const no = this.estimate()?.no;
    return no && !isTemporaryId(no) ? no : '';
  });
  private readonly status = computed(() => this.config.estimateStatus(this.estimate()?.statusId));
  protected readonly isDeclined = computed(() => !!this.status().declined);
  /**
   * The label and colour of the status. The configured name goes first, and the name in the record
   * stands in if that is empty.
   */
  protected readonly state = computed(() => {
    const { name, declined } = this.status();
    const { statusName, reasonStatusId } = this.estimate()!;
    // The reason counts only for a declined status, even if the record still carries one:
    // "Declined" with the reason "Too dear" becomes "Declined (Too dear)".
    const reason = declined && this.config.estimateDeclinedReason(reasonStatusId).name;
    return {
      name: (name || statusName) + (reason ? ` (${reason})` : ''),
      tone: estimateTone(this.status()),
    };
  });

  /**
   * Depends on the day the estimate was created, not on its status.
   */
  protected readonly isFinancialLocked = computed(() =>
    this.config.financialLocked(this.estimate()!.dateCreated),
  );
  /**
   * Both must hold: the project can be asked about at the moment, and the rules for estimates let
   * this user change the status.
   */
  protected readonly canChangeStatus = computed(
    () => this.projects.canAsk() && mayChangeStatus(this.config, 'estimate', this.estimate()!),
  );
  /**
   * Needs a permission of its own, apart from the one for the status.
   */
  protected readonly canChangeEstimator = computed(
    () => this.projects.canAsk() && !!this.config.permissions().CHNGESTS,
  );
  /**
   * A signature makes sense only while the decision is open, so a confirmed or declined estimate
   * takes none.
   */
  protected readonly canSign = computed(() => !this.status().confirmed && !this.isDeclined());

  /**
   * The drawing's path is completed with the configured server address, so it follows if that
   * changes.
   */
  protected readonly scheme = computed(() =>
    fullAddress(this.estimate()?.scheme, this.config.url()),
  );

  /** Notes on talks with the client about this project, the newest first. After a failed load the known ones stay. */
  protected readonly communicationNotes = linkedSignal<unknown, NoteModel[]>({
    source: this.projects.projectId,
    // Runs anew when the project id changes, so the notes of one project never stay under the
    // next. Between such changes the list holds what was last set.
    computation: () => [],
  });

  constructor() {
    super();
    // Reading loads() makes the effect run after each load, and online() when the connection
    // returns. The request reads client and lead before its first await; without untracked they
    // would become triggers too, and changes to them would send more requests.
    effect(() => {
      this.projects.loads();
      if (this.config.online()) void untracked(() => this.getCommunicationNotes());
    });
  }

  /**
   * An arrow function in a field, as the menu gets it as a callback and it must keep its this.
   */
  private readonly getCommunicationNotes = async (): Promise<void> => {
    // Taken before the request, to tell afterwards whether the answer still belongs to the open
    // project.
    const [client_id, lead_id] = [this.client()?._id, this.lead()?._id];
    // Without a client there is nobody to ask about, and the list stays as it is.
    if (!client_id) return;
    const body = { client_id, lead_id, log_name: 'client_info' };
    const { reply } = await this.ask.post('/clientsNotes/getNotes', body);
    const notes = (reply as { notes?: { data?: Raw<Note>[] } } | undefined)?.notes?.data;
    // Without a list in the reply the known notes stay, while an empty list does clear them. An
    // answer that comes after the user has moved on to another lead is dropped, or it would appear
    // under the wrong project.
    if (!notes || this.lead()?._id !== lead_id) return;
    this.communicationNotes.set(notes.map((note) => this.ux.getFormattedNote(note)));
  };

  protected openChangeStatusModal(): void {
    // The present status, reason and total go along, so the dialog starts from what the tab shows.
    const { _id: entityId, statusId, reasonStatusId: reasonId, calculation } = this.estimate()!;
    const { total } = calculation;
    this.changeStatus({ type: 'estimate', entityId, statusId, total, reasonId });
  }

  protected openChangeEstimatorModal(): void {
    // The id is fixed when the dialog opens, so a later choice goes to this estimate even if the
    // tab shows another by then.
    const { _id: entityId, estimator } = this.estimate()!;
    this.dialogs.openChangeEstimatorModal({
      type: 'estimate',
      entityId,
      estimatorId: [estimator?._id],
      // The choice is put into the held project first, then a refresh is started without waiting
      // for it.
      onEstimatorChange: (picked) => {
        this.projects.change('estimate', entityId, { estimator: picked as PersonModel });
        void this.refresh();
      },
    });
  }

  /**
   * Hides the entries for the estimate's and the client's profile. The notes entry needs a
   * connection; it gets the notes already loaded, and the loader as its callback, so that a new
   * note brings a fresh list.
   */
  protected menu(): void {
    this.menus.estimateMenu(this.client(), this.lead(), this.estimate()!, {
      estimateProfile: { hidden: true },
      clientProfile: { hidden: true },
      communicationNotes: {
        hidden: !this.config.online(),
        clickParam_notes: this.communicationNotes(),
        clickParam_onNoteCreated: this.getCommunicationNotes,
      },
    });
  }
}
