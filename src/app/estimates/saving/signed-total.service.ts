import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { isTemporaryId } from '../../core/records';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { RawEstimate } from '../../company/models/estimate.model';
import type { ServiceModel } from '../../company/models/service.model';
import { UxService } from '../../company/ux.service';
import { withLineStatus } from '../lines/line-states';
import { savedSums, type Summed } from './saved-sums';
import { type Signed, answerOf, signedTotalQuestion } from './client-answer';

/** Asks the user before they change the total that the client has signed. */
@Service()
export class SignedTotalService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  /**
   * The question before a change; undefined when it isn't needed. If the client's total has changed since the user saw the
   * estimate, the sums on the screen are old: then `answeredSince` asks right before the change is sent, with those of now.
   */
  async question(id: number | undefined, estimate: Summed & Signed): Promise<string | undefined> {
    const totals = [Number(estimate.calculation.total), savedSums(estimate).calculation.total];
    if (!estimate.signedAt || totals[0] === totals[1]) return undefined;
    if (await this.isOutdated(id, estimate)) return undefined;
    return signedTotalQuestion(totals, this.translate, this.money);
  }

  /** Whether the user goes on after the question, if there is one. `isWanted`: whether they still want the change by then. */
  async isSure(
    id: number | undefined,
    estimate: Summed & Signed,
    isWanted = () => true,
  ): Promise<boolean> {
    const question = await this.question(id, estimate);
    if (!isWanted()) return false;
    return !question || this.alert.confirm(question, undefined, undefined, READING_TIME);
  }

  /** The same before a line gets another status on a screen that doesn't show the estimate. */
  async isSureOfStatus(
    { _id, estimateId }: Pick<ServiceModel, '_id' | 'estimateId'>,
    statusId: number,
    isWanted: () => boolean,
  ): Promise<boolean> {
    const { data } = await this.ask.get<RawEstimate>(`/estimates/fetch/${estimateId}`);
    const estimate = this.ux.getFormattedEstimate(data);
    if (!estimate) return isWanted();
    const items = withLineStatus(estimate.items ?? [], _id, statusId);
    // it has just been read, so its total needn't be looked up by its id
    return this.isSure(undefined, { ...estimate, items }, isWanted);
  }

  private async isOutdated(id: number | undefined, estimate: Signed): Promise<boolean> {
    if (!id || isTemporaryId(id) || !this.config.online()) return false;
    const end = this.config.addSpinner();
    const { data } = await this.ask.get<RawEstimate>(`/estimates/fetch/${id}`).finally(end);
    const now = data && this.ux.getFormattedEstimate(data);
    return !!now && answerOf(now).signed_total !== answerOf(estimate).signed_total;
  }
}
