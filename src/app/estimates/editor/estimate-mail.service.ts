import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { ModalService } from '../../core/modal/modal.service';
import { CLIENT_TEMPLATES, contentOf, emailPayload, MailDetails } from '../../messaging/mail';
import { MessageSenderService } from '../../messaging/message-sender.service';
import type { WorkingEstimate } from '../working-estimate.model';

/** Sends a saved estimate, or the invoice that was made of it, to the recipients that were chosen in the editor. */
@Service()
export class EstimateMail {
  private readonly alert = inject(AlertService);
  private readonly modal = inject(ModalService);
  private readonly sender = inject(MessageSenderService);
  private readonly translate = inject(TranslateService);

  /** Sends the messages that the user has chosen. Without an `estimateId` the save is queued, and nothing is sent. */
  send(estimate: WorkingEstimate, estimateId?: number, invoiceId?: number): void {
    const { isSendEmail, isCustomEmail, isSendSms, clientId } = estimate;
    if (!isSendEmail && !isSendSms) return;
    if (!estimateId) return this.fail(isSendEmail ? 'a.emailNotSent' : 'a.smsNotSent');
    const mail: MailDetails = {
      entityType: 'estimate',
      entityId: estimateId,
      clientId,
      leadId: estimate.leadId,
      ...(invoiceId && { invoiceId }),
      emails: [...estimate.emails],
      phones: [...estimate.phones],
    };
    const templates = CLIENT_TEMPLATES[invoiceId ? 'invoice' : 'estimate'];
    if (isSendEmail && isCustomEmail) {
      this.modal.show({
        component: 'email',
        templates,
        isShow: { email: true, sms: !!isSendSms },
        mail,
      });
      return;
    }
    if (isSendEmail) void this.sendEmail(mail, templates.email[0]);
    if (isSendSms) void this.sendSms(mail, templates.sms[0]);
  }

  private async sendEmail(mail: MailDetails, system_label: string): Promise<void> {
    const { clientId: client_id, entityId: id, invoiceId: invoice_id } = mail;
    const { data } = await this.sender.fetchEmail({ system_label, client_id, id, invoice_id });
    if (!data) return this.fail('a.emailNotSent');
    const payload = emailPayload({ ...contentOf(data), ...mail }, system_label);
    if ((await this.sender.sendEmail(payload)) !== 'sent') return;
    this.alert.success(this.translate.instant('a.emailSuccessfullySent'));
  }

  private async sendSms(mail: MailDetails, label: string): Promise<void> {
    const { entityId, invoiceId, emails, phones = [] } = mail;
    const { data } = await this.sender.fetchSms(label, invoiceId ?? entityId, emails);
    if (data?.sms_text) await this.sender.sendSms(phones, data.sms_text);
    else this.fail('a.smsNotSent');
  }

  private fail(key: string): void {
    this.alert.error(this.translate.instant(key));
  }
}
