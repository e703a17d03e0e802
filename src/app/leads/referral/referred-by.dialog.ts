/*
 * Lets the user pick another source for a lead and the client, employee or comment that goes with
 * it. The lead fills writable signals, which the user's choices overwrite, and one referral is
 * computed from them. That referral decides whether saving is allowed and is also what gets sent.
 * Once the update has an outcome other than a failure, the referral is copied into the lead object
 * and the dialog closes.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { areIdsEqual } from '../../core/records';
import { SelectClientComponent } from '../../formengine/controls/records/select-client.component';
import { DialogFieldComponent } from '../../formengine/controls/select/dialog-field.component';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { ConfigService } from '../../company/config.service';
import type { PersonModel } from '../../company/models/person.model';
import { UserService } from '../../signin/user.service';
import type { LeadFormRecord } from '../lead-form.model';
import { referralOf } from '../lead-payload';
import { LeadService } from '../lead.service';
import { hasReferrer, Referral } from './referral';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { inSignals, keepInput } from '../../formengine/kept-input.effect';

/** The dialog that changes where a lead came from. The lead's record changes once that is sent or queued. */
@Component({
  selector: 'app-reffered-lead',
  imports: [
    DialogFieldComponent,
    IncompleteDirective,
    SelectClientComponent,
    TranslatePipe,
    WSelectComponent,
    WTextareaComponent,
  ],
  templateUrl: './referred-by.dialog.html',
})
export class ReferredByModalComponent {
  private readonly isWanted = injectIsWanted();
  private readonly leads = inject(LeadService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  protected readonly config = inject(ConfigService);

  readonly lead = input.required<LeadFormRecord>();
  readonly close = input.required<() => void>();

  /**
   * A missing, empty or zero source becomes undefined, which matches no reference, so nothing can
   * be saved until a source is chosen.
   */
  protected readonly sourceId = linkedSignal(() => Number(this.lead().refferedBy) || undefined);
  protected readonly clientId = linkedSignal(() => this.lead().refferedClientId);
  protected readonly comment = linkedSignal(() => this.lead().refferedComment ?? '');
  private readonly employeeId = linkedSignal(() => this.lead().refferedEmployeeId);

  protected readonly source = computed(() =>
    this.config.clientReferences().find(({ id }) => id === this.sourceId()),
  );
  /**
   * Inactive users are searched too, so that an employee who has become inactive still shows as
   * the referrer. An id found in neither list gives undefined.
   */
  protected readonly employee = computed(() =>
    [...this.users.users(), ...this.users.inactiveUsers()].find(({ id }) =>
      areIdsEqual(id, this.employeeId()),
    ),
  );
  private readonly referral = computed((): Referral => {
    const [refferedBy, reference] = [this.sourceId(), this.source()];
    const given = {
      refferedClientId: this.clientId(),
      refferedEmployeeId: this.employee()?.id,
      refferedComment: this.comment().trim(),
    };
    // The spread comes last, so whatever referralOf returns wins over the two members above it.
    return {
      refferedBy,
      reference,
      ...referralOf({ ...given, refferedBy, reference }, this.config),
    };
  });
  /**
   * Judges the computed referral and not the raw input: a comment of three spaces is trimmed to an
   * empty one, and a source that asks for a comment then can't be saved.
   */
  protected readonly canSave = computed(() => {
    const [source, referral] = [this.source(), this.referral()];
    const hasComment = !source?.isComment || !!referral.refferedComment;
    return !!source && hasComment && hasReferrer(referral);
  });
  protected readonly isSaving = signal(false);
  /**
   * The lead's id is part of the name, which keeps the input for one lead apart from that for
   * another.
   */
  private readonly kept = keepInput({
    name: () => `referral ${this.lead()._id}`,
    ...inSignals({
      source: this.sourceId,
      client: this.clientId,
      comment: this.comment,
      employee: this.employeeId,
    }),
    seen: () => ({ ...this.lead() }),
    isSending: this.isSaving,
  });

  protected chooseSource(id: number): void {
    // Choosing the current source again must not wipe the client and comment that belong to it.
    if (id === this.sourceId()) return;
    this.sourceId.set(id);
    this.clientId.set(null);
    this.comment.set('');
  }

  protected chooseEmployee(field: DialogFieldComponent): void {
    field.open({
      component: 'changeEstimator',
      class: '_popup',
      title: this.translate.instant('cl.employee'),
      type: null,
      showAllUsers: true,
      useAssignToMe: false,
      estimatorId: [this.employeeId()],
      onEstimatorChange: ({ _id }: PersonModel) => this.employeeId.set(_id ?? null),
    });
  }

  protected async save(): Promise<void> {
    if (this.isSaving()) return;
    // Both are read before the wait, so that what is copied into the lead afterwards is exactly
    // what was sent, even if the signals change meanwhile.
    const [lead, referral] = [this.lead(), this.referral()];
    this.isSaving.set(true);
    const record = { _id: lead._id, ...referral };
    const outcome = await this.leads.update(record, this.kept.seen(), true, this.isWanted);
    this.isSaving.set(false);
    // After a failure the dialog stays open with its input, and the lead keeps its old referral.
    if (outcome === 'failed') return;
    Object.assign(lead, referral);
    this.close()();
  }
}
