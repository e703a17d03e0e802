import { inject, Service } from '@angular/core';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import type { Payload } from '../../offline/offline-request';
import { SyncService } from '../../offline/sync.service';
import { AskService, isUnanswered } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import type { RawEstimateDraft } from '../../signin/models/estimate-draft.model';
import type { RawEstimate } from '../../signin/models/estimate.model';
import type { LeadModel } from '../../signin/models/lead.model';
import { UxService } from '../../signin/ux.service';
import { EstimateCopies } from '../list/estimate-copies.service';
import type { StoredEstimate } from '../working-estimate.model';
import { SavedEstimate, storedEstimate, withChanges } from './opened-estimate';

/** The estimates that were saved before, for those who change them. */
@Service()
export class SavedEstimates {
  private readonly copies = inject(EstimateCopies);
  private readonly config = inject(ConfigService);
  private readonly sync = inject(SyncService);
  private readonly ask = inject(AskService);
  private readonly ux = inject(UxService);

  /** The estimate that a lead has: one whose save waits on this device, or the server's. */
  async idFor(clientId: number, lead: LeadModel): Promise<number | undefined> {
    const leadId = lead._id || lead.tmp_lead_id!;
    const known = (await this.waiting(clientId, leadId))?._id ?? lead.estimate?._id;
    if (known) return known;
    const copy = (await this.copies.ofLead(lead._id))?._id;
    if (!copy || !this.config.online() || isTemporaryId(copy)) return copy;
    // The lead is the server's, and its estimate is gone; or the server hasn't answered, and the lead is an old copy.
    const answer = await this.ask.get(`/estimates/fetch/${copy}`);
    return answer.data || isUnanswered(answer) ? copy : undefined;
  }

  /** As the editor takes it. Fails when neither the server nor the device gives it. */
  async read(
    id: number,
    clientId: number,
    leadId: number,
    lead: LeadModel,
  ): Promise<SavedEstimate> {
    const waiting = await this.waiting(clientId, leadId);
    if (waiting?._id === id) return waiting;
    const saved = await this.readSaved(id, lead);
    const save = await this.sync.waitingSave(clientId, leadId);
    const isChanged = !!save && areIdsEqual(save.estimate_id, saved._id);
    return isChanged ? withChanges(saved, this.fromSave(save)) : saved;
  }

  private async readSaved(id: number, lead: LeadModel): Promise<SavedEstimate> {
    // it was made without network, and the server may have it by now
    const serverId = isTemporaryId(id) ? lead.estimate?._id : id;
    const newer = serverId && (await this.copies.newerThanServer(serverId));
    if (newer) return storedEstimate(newer);
    if (serverId && this.config.online()) {
      const answer = await this.ask.get<RawEstimate>(`/estimates/fetch/${serverId}`);
      if (answer.data) return this.fromServer(answer.data, answer.reply);
      if (!isUnanswered(answer)) throw new Error(answer.message ?? 'The estimate cannot be read');
    }
    const copy = (await this.copies.get(id)) ?? (serverId && (await this.copies.get(serverId)));
    if (!copy) throw new Error('The device has no copy of the estimate');
    return storedEstimate(copy);
  }

  /** With network too a save may wait, or be refused: then the device knows more than the server. */
  private async waiting(clientId: number, leadId: number): Promise<SavedEstimate | undefined> {
    const save = await this.sync.waitingSave(clientId, leadId);
    if (!save) return undefined;
    const id = Number(save.estimate_id || save.tmpEstId);
    const copy: StoredEstimate | undefined = await this.copies.get(id);
    if (copy && copy.temporaryId === Number(save.tmpEstId)) return storedEstimate(copy);
    return save.estimate_id ? undefined : this.fromSave(save);
  }

  /** A sign-out removes the device's copy, but not the queued save, whose place the next one takes. */
  private fromSave(save: Payload): SavedEstimate {
    const { estimate_tax_value: tax_value, estimate_tax_rate: tax_rate, lead_tags } = save;
    const tags = ((lead_tags ?? []) as string[]).map((name) => ({ name }));
    const draft = { ...save, tax_value, tax_rate, tags } as unknown as RawEstimateDraft;
    const estimate = this.ux.getFormattedEstimateDraft({ draft });
    return { ...estimate, _id: Number(save.tmpEstId) };
  }

  private fromServer(raw: RawEstimate, reply: unknown): SavedEstimate {
    const draft = raw as RawEstimateDraft;
    const estimate = this.ux.getFormattedEstimateDraft({
      ...{ draft, setFiles: true, useLeadContact: true },
    });
    const { IsTaxRecomendationWarning: local } = reply as {
      IsTaxRecomendationWarning?: { name: string; value: number } | null;
    };
    const { name, value } = estimate.tax ?? {};
    return {
      ...estimate,
      taxByLocation: !!local && local.name === name && Number(local.value) === value,
      calculation: this.ux.getFormattedEstimate(raw).calculation,
    };
  }
}
