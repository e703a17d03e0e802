// Part of the app's interface, not used by its screens.

import { Component, inject, input, linkedSignal, signal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectIsWanted } from '../../../core/modal/open-dialog';
import { areIdsEqual } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { PhoneComponent } from '../../../formengine/controls/phone/phone.component';
import { LeadService } from '../../../leads/lead.service';
import type { ContactModel } from '../../../company/models/contact.model';
import { isFlagSet } from '../../../company/models/raw';
import { IncompleteDirective } from '../../../formengine/incomplete.directive';
import { keepInput } from '../../../formengine/kept-input.effect';

/** The dialog that chooses which of the client's contacts to call about a project. */
@Component({
  selector: 'app-change-project-contact',
  imports: [IconComponent, IncompleteDirective, PhoneComponent, TranslatePipe],
  templateUrl: './change-project-contact.dialog.html',
  styleUrl: './change-project-contact.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class ChangeProjectContactModalComponent {
  /**
   * Goes along with the save to `changeContact`; the dialog itself doesn't evaluate it.
   */
  private readonly isWanted = injectIsWanted();
  private readonly leads = inject(LeadService);

  readonly contacts = input.required<ContactModel[]>();
  readonly selectedContactId = input<number | null>();
  readonly leadId = input.required<number>();
  /** Called once the server has taken the change, or the change is queued. */
  readonly onProjectContactChanged = input<(id: number) => unknown>();
  readonly close = input.required<() => void>();

  protected readonly isPrimary = ({ isPrimary }: ContactModel) => isFlagSet(isPrimary);
  /**
   * The project's contact wins over the primary one: of 7, 8 (primary) and 9, a selected 9 gives
   * 9, and no selection gives 8. It is undefined if neither is found. A choice that was set by
   * hand lasts until `contacts` or `selectedContactId` changes, as the signal is then computed
   * anew.
   */
  protected readonly chosen = linkedSignal(
    () =>
      this.contacts().find(({ _id }) => areIdsEqual(_id, this.selectedContactId())) ??
      this.contacts().find(this.isPrimary),
  );
  /**
   * Keeps a second save from starting, and tells `keepInput` that one is under way.
   */
  protected readonly isSaving = signal(false);

  constructor() {
    keepInput({ values: () => ({ contact: this.chosen()?._id }), isSending: this.isSaving });
  }

  protected async changeProjectContact(): Promise<void> {
    const contact = this.chosen();
    if (!contact || this.isSaving()) return;
    this.isSaving.set(true);
    // The contact that the project had according to the inputs, not the one just chosen.
    // `changeContact` gets both, and this one is undefined if the list doesn't have it.
    const seen = this.contacts().find(({ _id }) => areIdsEqual(_id, this.selectedContactId()));
    const taken = await this.leads.changeContact(this.leadId(), contact, seen, this.isWanted);
    // Has to come before the check below, so that the user can try again after a refusal.
    this.isSaving.set(false);
    if (!taken?._id) return;
    // Reports the id that came back from the service, and does so before the dialog closes.
    this.onProjectContactChanged()?.(taken._id);
    this.close()();
  }
}
