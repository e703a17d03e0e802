import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { NetworkService } from '../../core/network.service';
import { isTemporaryId } from '../../core/records';
import { StoreService } from '../../core/store.service';
import { contentOf, emailPayload, MailDetails } from '../../messaging/mail';
import { MessageSenderService } from '../../messaging/message-sender.service';
import { ChangesService } from '../../offline/changes.service';
import { ProjectCopies } from '../../offline/lists/project-copies.service';
import { isProjectSave, pathOf } from '../../offline/offline-request';
import { refusalMessage } from '../../offline/replay/outcome';
import { RequestQueueService } from '../../offline/request-queue.service';
import { notKeptText } from '../../offline/stored-work';
import { SyncService } from '../../offline/sync.service';
import type { EstimateConfirmation } from '../../offline/waiting-work';
import { WaitingWorkService } from '../../offline/waiting-work.service';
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
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly copies = inject(EstimateCopies);
  private readonly network = inject(NetworkService);
  private readonly projects = inject(ProjectCopies);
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
    const edited = emails.length ? await this.editedMail() : undefined;
    // the estimate may still wait to be saved: then its signature waits behind it
    const isNow = this.network.isOnline() && (await this.work.callForNow(CONFIRM, confirmation));
    const outcome = isNow
      ? await this.changes.send(CONFIRM, confirmation, undefined, (reply) => this.refuse(reply))
      : await this.keep(estimate, confirmation, edited);
    if (outcome === 'failed') return false;
    // a mail that is edited from now on belongs to another estimate
    this.forgetMail();
    await this.markConfirmed(estimate);
    if (outcome !== 'taken') {
      this.alert.destroy();
      this.alert.success(this.translate.instant('a.estimateConfirmed'));
    }
    if (emails.length && outcome !== 'mailed by the save') void this.mail(estimate, emails, edited);
    return true;
  }

  private refuse(reply: unknown): boolean {
    const words = [this.translate.instant('a.estimateNotConfirmed'), refusalMessage(reply)];
    this.alert.destroy();
    this.alert.error(words.filter(Boolean).join(': '));
    return true;
  }

  private async keep(
    estimate: EstimateModel,
    confirmation: EstimateConfirmation,
    edited?: MailDetails,
  ): Promise<'waiting' | 'mailed by the save' | 'failed'> {
    try {
      // with the save the server mails the estimate in its own words, unless the user has chosen others
      const isEmail = edited ? 0 : confirmation.is_email;
      const isInSave = await this.signSave(estimate, { ...confirmation, is_email: isEmail });
      await this.sync.storeConfirmedEstPayloads(confirmation);
      return isInSave && isEmail ? 'mailed by the save' : 'waiting';
    } catch (error) {
      console.error('Error while estimate confirmation data store: ', error);
      this.alert.destroy();
      this.alert.error(this.translate.instant(notKeptText(error)));
      return 'failed';
    }
  }

  /** A lead that was made without network is made by the save of its estimate, which then brings the signature along. */
  private async signSave(
    { lead }: EstimateModel,
    { data, is_email, emails }: EstimateConfirmation,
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
      await this.projects.change(estimate.lead?._id ?? 0, (project) => ({
        ...project,
        estimate: project.estimate && { ...project.estimate, ...confirmed },
      }));
    } catch (error) {
      console.error(error);
    }
  }

  private async mail(
    estimate: EstimateModel,
    emails: string[],
    edited?: MailDetails,
  ): Promise<void> {
    const mail = edited ?? (await this.templateFor(estimate));
    if (!mail) return;
    const record: MailDetails = {
      entityType: 'estimate',
      entityId: estimate._id ?? undefined,
      leadId: estimate.lead?._id,
      clientId: estimate.client?._id,
      emails,
    };
    await this.sender.sendEmail(emailPayload({ ...mail, ...record }, TEMPLATE));
  }

  private async editedMail(): Promise<MailDetails | undefined> {
    const edited = await this.store.getJsonAsync<MailDetails>(CUSTOMIZED);
    return edited && Object.keys(edited).length ? edited : undefined;
  }

  /** Nothing when there is none. The user hears that no mail goes out, unless they have signed out. */
  private async templateFor(estimate: EstimateModel): Promise<MailDetails | undefined> {
    const { data, failure } = await this.sender.fetchEmail({
      system_label: TEMPLATE,
      client_id: estimate.client?._id,
      id: estimate._id ?? undefined,
    });
    if (!data) {
      if (failure !== 'left') this.alert.error(this.translate.instant('a.emailNotSent'));
      return undefined;
    }
    const brand = this.config.brand(estimate.brandId);
    const from = data.email_static_sender || brand.contact?.email || data.email_from;
    return { ...contentOf(data), from };
  }
}
