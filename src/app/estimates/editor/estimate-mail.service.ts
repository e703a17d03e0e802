import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { CLIENT_TEMPLATES, type MailDetails } from '../../messaging/mail';
import { MessageSenderService } from '../../messaging/message-sender.service';
import { MessagesAfterSave } from '../../messaging/messages-after-save.service';
import { contactsSeen } from '../../messaging/present-recipients';
import { unwrittenEmail, type UnwrittenMessage } from '../../messaging/unwritten-message';
import { proposedRecipients } from '../recipients';
import { savedSums } from '../saving/saved-sums';
import type { SaveType, WorkingEstimate } from '../working-estimate.model';

/** Sends an estimate that is being saved, or the invoice that is made of it, to the recipients chosen in the editor. */
@Service()
export class EstimateMail {
  private readonly alert = inject(AlertService);
  private readonly messages = inject(MessagesAfterSave);
  private readonly sender = inject(MessageSenderService);
  private readonly translate = inject(TranslateService);

  /**
   * Sends the messages that the user has chosen, once the estimate is saved. Call it when the device has the save: then it
   * has the messages too before the save leaves. `isPriced`: whether the user sees what the estimate costs.
   */
  send(estimate: WorkingEstimate, type: SaveType, saved: Promise<boolean>, isPriced = true): void {
    const { isSendEmail, isCustomEmail, isSendSms, clientId, leadId } = estimate;
    const id = estimate._id ?? estimate.temporaryId;
    const isInvoice = type === 'invoice';
    const mail: MailDetails = {
      entityType: 'estimate',
      entityId: id,
      clientId,
      leadId,
      // the answer to the save brings the invoice's id
      ...(isInvoice && { invoiceId: estimate.temporaryId }),
      emails: [...estimate.emails],
      phones: [...estimate.phones],
    };
    const templates = CLIENT_TEMPLATES[isInvoice ? 'invoice' : 'estimate'];
    const message: UnwrittenMessage = {
      total: isPriced ? savedSums(estimate).calculation.total! : null,
      letter: { mail, templates },
      seenContacts: contactsSeen(estimate.client, estimate.lead.projectContact),
      // after the first save, the user may have sent one themselves
      ...(!estimate._id && !isInvoice && { lastEmail: null }),
    };
    void this.messages.takeBack(message).catch(console.error);
    if (isSendEmail && isCustomEmail) {
      message.letter.isShow = { email: true, sms: !!isSendSms };
      message.proposed = proposedRecipients(estimate);
      void this.messages.word(message, saved);
      return;
    }
    if (isSendEmail) void this.sendEmail(message, saved);
    if (isSendSms) void this.sender.sendSms(mail.phones!, '', { basis: message, saved });
  }

  private async sendEmail(basis: UnwrittenMessage, saved: Promise<boolean>): Promise<void> {
    if ((await this.sender.sendEmail(unwrittenEmail(basis), { basis, saved })) !== 'sent') return;
    this.alert.success(this.translate.instant('a.emailSuccessfullySent'));
  }
}
