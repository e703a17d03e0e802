import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { NetworkService } from '../../core/network.service';
import { isTemporaryId } from '../../core/records';
import { StoreService } from '../../core/store.service';
import { contentOf, emailPayload, MailDetails } from '../../messaging/mail';
import { MessageSenderService } from '../../messaging/message-sender.service';
import { isProjectSave, pathOf } from '../../offline/offline-request';
import { RequestQueueService } from '../../offline/request-queue.service';
import { notKeptText } from '../../offline/stored-work';
import { SyncService } from '../../offline/sync.service';
import type { EstimateConfirmation } from '../../offline/waiting-work';
import { WaitingWorkService } from '../../offline/waiting-work.service';
import { AskService, isUnanswered } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import type { EstimateModel } from '../../signin/models/estimate.model';
import { EstimateCopies } from '../list/estimate-copies.service';

const CONFIRM = '/estimates/confirm';
const TEMPLATE = 'confirmed_estimate';
/** Here the e-mail dialog leaves a mail that was edited for its opener to send. */
const CUSTOMIZED = 'mail_details';

/** The client's signature confirms an estimate: at once, or when the network is back. */
@Service()
export class EstimateSigning {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly copies = inject(EstimateCopies);
  private readonly documents = inject(DataStoreService);
  private readonly network = inject(NetworkService);
  private readonly queue = inject(RequestQueueService);
  private readonly sender = inject(MessageSenderService);
  private readonly store = inject(StoreService);
  private readonly sync = inject(SyncService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /** A mail that was edited for another estimate doesn't go out with the next one. */
  forgetMail(): void {
    this.store.remove(CUSTOMIZED);
  }

  /**
   * The confirmed estimate goes to `emails`. False when the signature was neither taken nor kept; of that the user has been
   * told.
   */
  async confirm(estimate: EstimateModel, data: string, emails: string[]): Promise<boolean> {
    const confirmation: EstimateConfirmation = {
      data,
      lead_id: estimate.lead?._id || estimate.lead?.tmp_lead_id,
      is_email: emails.length ? 1 : 0,
      emails,
    };
    // the estimate may still wait to be saved: then its signature waits behind it
    const now = this.network.isOnline() && (await this.work.callForNow(CONFIRM, confirmation));
    const answer = now ? await this.ask.post(now.path, now.body) : { failure: 'offline' as const };
    if (answer.failure === 'left') return false;
    // the server takes the same signature twice, so one without an answer may wait too
    if (isUnanswered(answer)) return this.keep(estimate, confirmation);
    if (answer.failure) {
      const words = [this.translate.instant('a.estimateNotConfirmed'), answer.message];
      this.alert.destroy();
      this.alert.error(words.filter(Boolean).join(': '));
      return false;
    }
    await this.markConfirmed(estimate);
    if (emails.length) void this.mail(estimate, emails);
    return true;
  }

  private async keep(estimate: EstimateModel, confirmation: EstimateConfirmation) {
    const { emails = [] } = confirmation;
    const mail = emails.length ? await this.contentFor(estimate) : undefined;
    let isMailed = !emails.length;
    try {
      // without a mail of ours, the server writes its own when it gets the save
      const signature = { ...confirmation, is_email: mail ? 0 : confirmation.is_email };
      const isInSave = await this.signSave(estimate, signature);
      await this.sync.storeConfirmedEstPayloads(confirmation);
      isMailed ||= isInSave && !mail;
    } catch (error) {
      console.error('Error while estimate confirmation data store: ', error);
      this.alert.destroy();
      this.alert.error(this.translate.instant(notKeptText(error)));
      return false;
    }
    await this.markConfirmed(estimate);
    this.alert.destroy();
    this.alert.success(this.translate.instant('a.estimateConfirmed'));
    if (!isMailed) void this.mail(estimate, emails, mail);
    return true;
  }

  /** A lead that was made without network is made by the save of its estimate, which then brings the signature along. */
  private async signSave(
    { lead }: EstimateModel,
    {
      data,
      is_email,
      emails,
    }: Pick<EstimateConfirmation, 'data' | 'emails'> & { is_email: number },
  ): Promise<boolean> {
    const leadId = [lead?.tmp_lead_id, lead?._id].find((id) => isTemporaryId(id));
    if (!leadId) return false;
    const saves = (await this.queue.read()).filter(
      ({ url, obj }) => isProjectSave(pathOf(url)) && Number(obj?.tmp_lead_id) === Number(leadId),
    );
    const signed = saves.map(({ id }) =>
      this.queue.editRequest(id, ({ obj }) => ({ obj: { ...obj, data, is_email, emails } })),
    );
    return (await Promise.all(signed)).some(Boolean);
  }

  /** In the device's copies; the next answer of the server takes their place. */
  private async markConfirmed(estimate: EstimateModel): Promise<void> {
    const status = this.config
      .estimateStatuses()
      .filter(({ confirmed }) => confirmed)
      .at(-1);
    if (!status) return;
    const confirmed = {
      statusId: status.id,
      statusName: status.name,
      statuses: { confirmed: '1' },
    };
    try {
      await this.copies.put([{ ...estimate, ...confirmed }], ({ _id }) => _id);
      const key = `project_${estimate.lead?._id}`;
      const project = await this.documents.getJsonAsync<{ estimate?: object }>(key);
      if (!project?.estimate) return;
      const signed = { ...project, estimate: { ...project.estimate, ...confirmed } };
      await this.documents.setJson(key, signed);
    } catch (error) {
      console.error(error);
    }
  }

  private async mail(
    estimate: EstimateModel,
    emails: string[],
    content?: MailDetails,
  ): Promise<void> {
    const mail = content ?? (await this.contentFor(estimate));
    if (!mail) return this.alert.error(this.translate.instant('a.emailNotSent'));
    const record: MailDetails = {
      entityType: 'estimate',
      entityId: estimate._id ?? undefined,
      leadId: estimate.lead?._id,
      clientId: estimate.client?._id,
      emails,
    };
    await this.sender.sendEmail(emailPayload({ ...mail, ...record }, TEMPLATE));
    this.forgetMail();
  }

  /** As the user has edited it, else by the company's template. */
  private async contentFor(estimate: EstimateModel): Promise<MailDetails | undefined> {
    const edited = await this.store.getJsonAsync<MailDetails>(CUSTOMIZED);
    if (edited && Object.keys(edited).length) return edited;
    const { data } = await this.sender.fetchEmail({
      system_label: TEMPLATE,
      client_id: estimate.client?._id,
      id: estimate._id ?? undefined,
    });
    if (!data) return undefined;
    const brand = this.config.brand(estimate.brandId);
    const from = data.email_static_sender || brand.contact?.email || data.email_from;
    return { ...contentOf(data), from };
  }
}
