import { Location } from '@angular/common';
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import { injectLazy } from '../../core/inject-lazy';
import { NetworkService } from '../../core/network.service';
import { areIdsEqual, deepEqual, isTemporaryId } from '../../core/records';
import {
  companyTextIn,
  type LetterBasis,
  rewrittenSince,
  type TemplateReply,
  withNews,
} from '../../messaging/company-text';
import { emailPayload, type MailDetails } from '../../messaging/mail';
import { MessageSenderService } from '../../messaging/message-sender.service';
import { contactsSeen } from '../../messaging/present-recipients';
import { saveAndSend } from '../../messaging/save-and-send';
import { unwrittenEmail, type UnwrittenMessage } from '../../messaging/unwritten-message';
import { anyPath } from '../../offline/calls';
import type { ChangeOutcome } from '../../offline/changes.service';
import { HeldCallsService } from '../../offline/queue/held-calls.service';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { ProjectCache } from '../../offline/cache/project-cache.service';
import type { ClashText } from '../../offline/merge/shared-record';
import { isProjectSave, pathOf } from '../../offline/queue/offline-request';
import { refusalMessage } from '../../offline/replay/outcome';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import { notKeptText } from '../../offline/queue/stored-work';
import { SyncService } from '../../offline/sync.service';
import { serverName } from '../../offline/queue/temporary-ids';
import type { Entry, EstimateConfirmation } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { type Answer, AskService, isUnanswered } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { EstimateModel, RawEstimate } from '../../company/models/estimate.model';
import { UxService } from '../../company/ux.service';
import { EstimateCache } from '../list/estimate-cache.service';
import { SharedSignature } from './shared-signature.service';
import { contactOf } from './sign-rules';
import { signedContent, type SignedContent } from './signed-content';

const CONFIRM = '/estimates/confirm';
const TEMPLATE = 'confirmed_estimate';

/** An estimate that has changed since the client has seen it: as it is now, and what has changed. */
export interface Outdated {
  estimate: EstimateModel;
  changes: ClashText[];
}

type Sent = Answer<unknown> & { outdated?: Outdated };

/** Confirms an estimate with the client's signature: at once, or when the network is back. */
@Service()
export class EstimateSigning {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly config = inject(ConfigService);
  private readonly cache = inject(EstimateCache);
  private readonly core = inject(CoreService);
  private readonly kept = inject(KeptInputService);
  private readonly location = inject(Location);
  private readonly network = inject(NetworkService);
  private readonly projects = inject(ProjectCache);
  private readonly queue = inject(RequestQueueService);
  private readonly sender = inject(MessageSenderService);
  private readonly signatures = inject(SharedSignature);
  private readonly sync = inject(SyncService);
  private readonly taxes = injectLazy(
    async () => (await import('../../clients/moved-tax.service')).MovedTax,
  );
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  private readonly work = inject(WaitingWorkService);

  /** Key under which the e-mail dialog keeps the mail for a signature. */
  letterOf({ _id }: EstimateModel): string {
    return `mail_details_${_id}`;
  }

  /** Puts the company's present words into a mail that the user has edited, as the total may have changed since. */
  async renewLetter(estimate: EstimateModel): Promise<void> {
    const name = this.letterOf(estimate);
    const letter = await this.kept.read<MailDetails>(name);
    const before = letter?.basis as LetterBasis | undefined;
    if (!letter || !before) return;
    const { data } = await this.sender.fetch<TemplateReply>(before.template);
    const now = data && companyTextIn(data);
    if (!now || !rewrittenSince(before, now).length) return;
    // the user may have edited it once more, or sent it, meanwhile
    if (!deepEqual(await this.kept.read(name), letter)) return;
    const subject = letter.subject === before.subject ? now.subject : letter.subject;
    let hasClash = false;
    const text = withNews(letter.text ?? '', before.text, now.text, () => (hasClash = true));
    // they have reworded what is outdated now: the mail waits until they have seen that
    if (hasClash) return;
    await this.kept.keep(name, { ...letter, subject, text, basis: { ...before, ...now } });
  }

  /**
   * Confirms the `estimate` as the client has seen it, and then mails it to `emails`. False when the signature was
   * neither taken nor kept; of that the user has been told. `Outdated` when it wasn't sent, and the client has to sign
   * anew.
   */
  async confirm(
    estimate: EstimateModel,
    data: string,
    emails: string[],
  ): Promise<boolean | Outdated> {
    const confirmation: EstimateConfirmation = {
      data,
      lead_id: estimate.lead?._id || estimate.lead?.tmp_lead_id,
      is_email: emails.length ? 1 : 0,
      emails,
    };
    // from its address a signature that isn't taken later leads back to the client
    const seen = { ...signedContent(estimate, this.config), address: this.location.path() };
    const letter = this.letterOf(estimate);
    const edited = emails.length ? await this.kept.read<MailDetails>(letter) : undefined;
    const former = await this.signaturesOf(confirmation.lead_id);
    // refused signatures would hold the new one back
    if (this.network.isOnline())
      await this.drop(former.filter(({ note }) => note.refusal !== undefined));
    // the estimate may still wait to be saved: then its signature waits behind it
    const isNow = this.network.isOnline() && (await this.work.callForNow(CONFIRM, confirmation));
    const outcome = await saveAndSend(
      async (onStored) =>
        isNow
          ? this.send(estimate, confirmation, seen, onStored)
          : this.keep(estimate, confirmation, seen, edited),
      (saved) => emails.length && void this.mail(estimate, emails, saved, edited),
      (outcome) => outcome === 'taken' || outcome === 'waiting',
    );
    if (typeof outcome === 'object') return outcome;
    if (outcome === 'failed') return false;
    await this.drop(former);
    void this.kept.drop(letter);
    await this.markConfirmed(estimate);
    if (outcome === 'waiting' && estimate.tax.isAssumed)
      await (await this.taxes()).noteSigned(estimate);
    if (outcome !== 'taken') {
      this.alert.destroy();
      this.alert.success(this.translate.instant('a.estimateConfirmed'));
    }
    return true;
  }

  private async send(
    shown: EstimateModel,
    confirmation: EstimateConfirmation,
    seen: SignedContent,
    onStored: () => void,
  ): Promise<ChangeOutcome | Outdated> {
    const answer = await this.calls.tryOrHold<Sent>(
      { url: CONFIRM, doc: confirmation },
      (path, body, [known]) =>
        this.attempt(path, body as EstimateConfirmation, known as SignedContent, shown),
      { note: { seen: [seen] }, onStored },
    );
    if (typeof answer === 'string') return answer;
    if (answer.outdated) return answer.outdated;
    if (!answer.failure) {
      this.core.emit('serverChanged');
      return 'taken';
    }
    const words = [this.translate.instant('a.estimateNotConfirmed'), refusalMessage(answer.reply)];
    this.alert.destroy();
    this.alert.error(readable(words.filter(Boolean).join(': ')));
    return 'failed';
  }

  /** Sends a signature if the estimate is still what the client has seen, and its e-mail goes to the project's contact. */
  private async attempt(
    path: string,
    body: EstimateConfirmation,
    seen: SignedContent,
    shown: EstimateModel,
  ): Promise<Sent | undefined> {
    const isSilent = (answer: Sent) => isUnanswered(answer) || answer.failure === 'left';
    const found = await this.ask.get<RawEstimate>(`/estimates/fetch/${seen.estimate_id}`);
    if (found.failure) return isSilent(found) ? undefined : found;
    const estimate = this.ux.getFormattedEstimate(found.data)!;
    const changes = [
      ...this.signatures.changesSince(seen, estimate),
      ...this.newContact(body.emails ?? [], shown, estimate),
    ];
    if (changes.length) return { outdated: { estimate, changes } };
    const answer = await this.ask.post(anyPath(path), body);
    return isSilent(answer) ? undefined : answer;
  }

  /** The address of the contact whom a colleague has chosen for the project since, if `emails` still go to the former one. */
  private newContact(emails: string[], shown: EstimateModel, now: EstimateModel): ClashText[] {
    const [before, present] = [shown, now].map(contactOf);
    const { _id, email } = before ?? {};
    // one that was made without network has got another id since
    const isSame = areIdsEqual(_id, present?._id) || email === present?.email;
    if (!_id || !email || !emails.includes(email) || isSame) return [];
    const name = this.translate.instant('c.emailTo');
    return [{ name, mine: email, theirs: present?.email ?? '' }];
  }

  /** Whether a signature of this estimate waits on the device. */
  async isWaiting(estimateId: number | string): Promise<boolean> {
    const { entries } = await this.work.readToShow();
    return entries.some(
      ({ path, note }) =>
        path === CONFIRM &&
        note.seen?.some(({ estimate_id }) => `${estimate_id}` === `${estimateId}`),
    );
  }

  /** The queued signatures of the same estimate. A new one takes their place: they may be for another sum. */
  private async signaturesOf(leadId?: number): Promise<Entry[]> {
    const { entries, ids } = await this.work.readToShow();
    const nameOf = (id: unknown) => serverName(`lead_${id}`, ids);
    return entries.filter(
      ({ path, body }) => path === CONFIRM && nameOf(body.lead_id) === nameOf(leadId),
    );
  }

  private async drop(signatures: Entry[]): Promise<void> {
    for (const { list, note } of signatures)
      await this.work.remove(list, (it) => it.note.mark === note.mark).catch(console.error);
  }

  private async keep(
    estimate: EstimateModel,
    confirmation: EstimateConfirmation,
    seen: SignedContent,
    edited?: MailDetails,
  ): Promise<'waiting' | 'mailed by the save' | 'failed'> {
    try {
      // with the save the server mails the estimate in its own words, unless the user has chosen others
      const isEmail = edited ? 0 : confirmation.is_email;
      const isInSave = await this.signSave(estimate, { ...confirmation, is_email: isEmail });
      // also if only this device has the lead: once that is sent, a colleague may make its estimate
      await this.sync.storeConfirmedEstPayloads(confirmation, seen);
      return isInSave && isEmail ? 'mailed by the save' : 'waiting';
    } catch (error) {
      console.error('Error while estimate confirmation data store: ', error);
      this.alert.destroy();
      this.alert.error(readable(this.translate.instant(notKeptText(error))));
      return 'failed';
    }
  }

  /**
   * Adds the signature to the estimate's queued save, if that waits for its lead to be made. False without such a save.
   * Once the server has the lead, it may have the estimate too: a changed save would then undo what colleagues have changed
   * in it since, and the signature would count for a total that the client hasn't seen.
   */
  private async signSave(
    { lead }: EstimateModel,
    { data, is_email, emails }: EstimateConfirmation,
  ): Promise<boolean> {
    const leadId = [lead?.tmp_lead_id, lead?._id].find((id) => isTemporaryId(id));
    if (!leadId) return false;
    const { ids } = await this.work.readToShow();
    const name = `lead_${leadId}`;
    if (serverName(name, ids) !== name) return false;
    const saves = (await this.queue.read()).filter(
      ({ url, obj }) => isProjectSave(pathOf(url)) && Number(obj?.tmp_lead_id) === Number(leadId),
    );
    const signed = saves.map(({ id }) =>
      this.queue.editRequest(id, ({ obj }) => ({ obj: { ...obj, data, is_email, emails } })),
    );
    return (await Promise.all(signed)).some(Boolean);
  }

  /** Marks the estimate as confirmed in the caches, until the server's next answer replaces it there. */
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
      const signedAt = DateTz.getDateTimeInTz(this.config.timezone());
      await this.cache.put([{ ...estimate, ...confirmed, signedAt }], ({ _id }) => _id);
      await this.projects.change(estimate.lead?._id ?? 0, (project) => ({
        ...project,
        estimate: project.estimate && { ...project.estimate, ...confirmed },
      }));
    } catch (error) {
      console.error(error);
    }
  }

  /** Mails the confirmed estimate, in the company's words unless the user has `edited` them. */
  private async mail(
    { _id, lead, client, brandId, calculation }: EstimateModel,
    emails: string[],
    saved: Promise<boolean>,
    edited?: MailDetails,
  ): Promise<void> {
    const mail: MailDetails = {
      entityType: 'estimate',
      entityId: _id ?? undefined,
      leadId: lead?._id,
      clientId: client?._id,
      emails,
    };
    const seenContacts = contactsSeen(client, lead?.projectContact);
    if (edited) {
      const known = edited.basis as LetterBasis | undefined;
      const basis = known && { ...known, seenContacts };
      await this.sender.sendEmail(emailPayload({ ...edited, ...mail }, TEMPLATE), { basis, saved });
      return;
    }
    const basis: UnwrittenMessage = {
      total: Number(calculation.total),
      letter: { mail, templates: { email: [TEMPLATE] } },
      from: this.config.brand(brandId).contact?.email ?? '',
      seenContacts,
    };
    await this.sender.sendEmail(unwrittenEmail(basis), { basis, saved });
  }
}
