import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { EmailTemplate } from '../../../../server/messaging/records';
import { AlertService } from '../../core/alert/alert.service';
import { ModalService } from '../../core/modal/modal.service';
import { companyTextIn } from '../../messaging/company-text';
import { CLIENT_TEMPLATES, contentOf, emailPayload, MailDetails } from '../../messaging/mail';
import {
  emailTemplate,
  MessageSenderService,
  smsTemplate,
} from '../../messaging/message-sender.service';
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
    const template = emailTemplate({ system_label, client_id, id, invoice_id });
    const { data } = await this.sender.fetch<EmailTemplate>(template);
    if (!data) return this.fail('a.emailNotSent');
    const payload = emailPayload({ ...contentOf(data), ...mail }, system_label);
    const letter = { mail, templates: { email: [system_label] } };
    const basis = { ...companyTextIn(data), template, letter };
    if ((await this.sender.sendEmail(payload, { basis, look: 'same' })) !== 'sent') return;
    this.alert.success(this.translate.instant('a.emailSuccessfullySent'));
  }

  private async sendSms(mail: MailDetails, label: string): Promise<void> {
    const { entityId, invoiceId, emails, phones = [] } = mail;
    const template = smsTemplate(label, invoiceId ?? entityId, emails);
    const { data } = await this.sender.fetch<{ sms_text?: string }>(template);
    if (!data?.sms_text) return this.fail('a.smsNotSent');
    const letter = { mail, templates: { sms: [label] } };
    const basis = { ...companyTextIn(data), template, letter };
    await this.sender.sendSms(phones, data.sms_text, { basis, look: 'same' });
  }

  private fail(key: string): void {
    this.alert.error(this.translate.instant(key));
  }
}
