import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { MARK } from '../../offline/replay/outcome';
import { AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import type { ServiceModel } from '../../signin/models/service.model';
import { EstimateService } from '../estimate.service';
import type { WorkingEstimate } from '../working-estimate.model';

/** What a crew adds: a bundle counts once it has lines. */
export const isAdded = ({ _id, type, items }: ServiceModel) =>
  !_id && (type !== 'bundle' || !!items?.length);

/** Brings the lines that a crew has added to the estimate and to the job. */
@Service()
export class AdditionalWork {
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly estimates = inject(EstimateService);

  /** A call without an answer may have been carried out: the same lines go again under the same mark. */
  private unanswered?: { lines: string; mark: string };

  /** False when the lines weren't added; the user has been told. Until then nothing else can be changed. */
  async add(estimate: WorkingEstimate, jobId: string): Promise<boolean> {
    this.config.modalSpinner.set(true);
    try {
      return await this.send(estimate, jobId);
    } finally {
      this.config.modalSpinner.set(false);
    }
  }

  private async send({ _id, items }: WorkingEstimate, jobId: string): Promise<boolean> {
    const body = {
      estimate_id: _id,
      schedule_event_id: jobId,
      estimates_service: items
        .filter(isAdded)
        .map((line) => ({ ...this.estimates.itemForBackend(line), is_additional_work: true })),
    };
    const lines = JSON.stringify(body);
    const mark = this.unanswered?.lines === lines ? this.unanswered.mark : this.core.UUID();
    this.unanswered = { lines, mark };
    const path = '/estimatesservices/add_additional_services';
    const answer = await this.ask.post(path, { ...body, [MARK]: mark });
    if (answer.failure !== 'silence') this.unanswered = undefined;
    if (answer.failure) this.ask.tell(answer);
    return !answer.failure;
  }
}
