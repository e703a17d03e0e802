/*
 * Shows the choices for e-mail and SMS with their recipients, and writes each one to the open
 * estimate through `EstimateEditing`. The template reads the `estimate` signal, so the component
 * keeps no copy of the choices between changes. Switching a channel also fills its recipient list
 * if that is empty, and then has `EstimateOpening` correct the recipients. `missing()` is meant to
 * be asked before a save and needs an open estimate.
 */
import { Component, computed, inject, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { SelectEmailComponent } from '../../formengine/controls/email/select-email.component';
import { SelectPhoneComponent } from '../../formengine/controls/phone/select-phone.component';
import { ConfigService } from '../../company/config.service';
import { EstimateOpening } from '../drafts/estimate-opening.service';
import { EstimateService } from '../estimate.service';
import { EstimateEditing } from './estimate-editing.service';
import { emailsOf, phonesOf } from '../recipients';

/** The choice whether the estimate goes to its client once it is saved, and to whom. Sending needs the network. */
@Component({
  selector: 'estimate-sending',
  imports: [SelectEmailComponent, SelectPhoneComponent, TranslatePipe],
  template: `
    @if (estimate(); as estimate) {
      <section class="card card-in">
        <label class="check">
          <input
            #email
            type="checkbox"
            id="estimateSendEmail"
            [checked]="estimate.isSendEmail"
            (change)="sendEmail(email.checked)"
          />{{ 'b.sendEmail' | translate }}
        </label>
        @if (estimate.isSendEmail) {
          <select-email [emails]="emails()" (wChange)="editing.change({ emails: $event })" />
          <label class="check">
            <input
              #custom
              type="checkbox"
              id="estimateCustomEmail"
              [checked]="estimate.isCustomEmail"
              (change)="editing.change({ isCustomEmail: custom.checked })"
            />{{ 'e.customEmail' | translate }}
          </label>
        }
        @if (config.isSmsEnabled()) {
          <label class="check">
            <input
              #sms
              type="checkbox"
              id="estimateSendSms"
              [checked]="estimate.isSendSms"
              (change)="sendSms(sms.checked)"
            />{{ 'c.sendSMS' | translate }}
          </label>
          @if (estimate.isSendSms) {
            <select-phone
              [global]="true"
              [phones]="phones()"
              (wChange)="editing.change({ phones: $event })"
            />
          }
        }
      </section>
    }
  `,
})
export class EstimateSendingComponent {
  private readonly opening = inject(EstimateOpening);
  private readonly estimates = inject(EstimateService);
  protected readonly config = inject(ConfigService);
  protected readonly editing = inject(EstimateEditing);

  protected readonly estimate = this.estimates.estimate;
  // the controls change their lists in place
  protected readonly emails = computed(() => [...(this.estimate()?.emails ?? [])]);
  /**
   * What a control does to its copy reaches the estimate only through `wChange`. Without an open
   * estimate the list is empty.
   */
  protected readonly phones = computed(() => [...(this.estimate()?.phones ?? [])]);

  /**
   * Undefined while `isSendEmail` is off, because the template then doesn't render the control;
   * hence the `?.` in `missing()`.
   */
  private readonly address = viewChild(SelectEmailComponent);

  /** Translation key of what the user has to put right before a save; undefined when nothing is wrong. */
  missing(): string | undefined {
    const { isSendEmail, emails, isSendSms, phones } = this.estimate()!;
    // An empty list and an address that the control finds wrong give the same message. E-mail
    // comes first, so if both channels lack a recipient, the user hears of the phone only after
    // the e-mail is put right.
    if (isSendEmail && (!emails.length || this.address()?.hasWrong())) {
      return 'a.fillLeadEmailField';
    }
    // An estimate can have `isSendSms` set while SMS is off for the company. Its checkbox is
    // hidden then, so a missing phone must not block the save: the user couldn't put it right.
    const isSms = isSendSms && this.config.isSmsEnabled();
    return isSms && !phones.length ? 'a.pleaseFillLeadPhoneField' : undefined;
  }

  protected sendEmail(isSendEmail: boolean): void {
    const estimate = this.estimate()!;
    // Read before the change below, which may alter this same estimate in place.
    const isToFill = !estimate.emails.length;
    // Spreading `false` adds nothing, so a list that has entries isn't overwritten: with one
    // address the change is just `{ isSendEmail }`, with none it carries `emails` as well. This
    // holds for clearing the checkbox, too.
    this.editing.change({ isSendEmail, ...(isToFill && { emails: emailsOf(estimate) }) });
    // Not awaited: the checkbox responds at once, and the correction runs on by itself.
    void this.opening.correctRecipients(estimate);
  }

  protected sendSms(isSendSms: boolean): void {
    const estimate = this.estimate()!;
    const isToFill = !estimate.phones.length;
    // The phones follow the same rule as the addresses: only an empty list is filled, so numbers
    // that the user picked survive switching SMS off and on.
    this.editing.change({ isSendSms, ...(isToFill && { phones: phonesOf(estimate) }) });
    void this.opening.correctRecipients(estimate);
  }
}
