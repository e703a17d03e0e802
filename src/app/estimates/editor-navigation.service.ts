import { Location } from '@angular/common';
import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { DataStoreService } from '../core/data-store.service';
import { areIdsEqual, isTemporaryId } from '../core/records';
import { FrameService } from '../core/frame.service';
import { UxService } from '../company/ux.service';
import { LeadService } from '../leads/lead.service';
import { EstimateState } from './estimate-state.service';
import type { SaveType, WorkingEstimate } from './working-estimate.model';

/** Storage key of the address at which the editor was open last. */
const ADDRESS_KEY = 'editor_address';
/** Key in `sessionStorage` of whether this tab has shown the editor. Like the tab's history, it outlasts a reload, but not the app. */
const SHOWN_KEY = 'editor_shown';

/** Opens the editor from anywhere in the estimator's area. */
@Service()
export class EditorNavigation {
  private readonly frame = inject(FrameService);
  private readonly state = inject(EstimateState);
  private readonly leads = inject(LeadService);
  private readonly location = inject(Location);
  private readonly router = inject(Router);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly store = inject(DataStoreService);
  private readonly ux = inject(UxService);

  /** Remembers the editor's address, for `returnToEditor`. */
  noteAddress(url: string): void {
    void this.store.set(ADDRESS_KEY, url);
    try {
      sessionStorage.setItem(SHOWN_KEY, '1');
    } catch (error) {
      console.error(error); // the device is full
    }
  }

  /**
   * Whether a screen that belongs to the editor shows the estimate from which it was opened. The browser's history can lead to it
   * straight from another client's estimate, which is open then.
   */
  hasOwnEstimate(): boolean {
    const estimate = this.state.estimate();
    const { leadId } = (this.location.getState() ?? {}) as { leadId?: number };
    // a lead that was made without network has got another id since
    const isKnown = !!leadId && !isTemporaryId(leadId);
    return !!estimate && (!isKnown || areIdsEqual(estimate.leadId, leadId));
  }

  /**
   * Leads back to the editor from a screen that belongs to it, such as that of a line, when the app has started anew there. The
   * editor opens the estimate again. After a reload it is the screen before; the address may then be that of an estimate in
   * another tab. Once the app has ended, there is no screen before.
   */
  async returnToEditor(): Promise<void> {
    const isReload = !!sessionStorage.getItem(SHOWN_KEY);
    const editor = isReload ? undefined : await this.store.get(ADDRESS_KEY);
    if (editor) await this.router.navigateByUrl(editor, { replaceUrl: true });
    else this.ux.historyBack();
  }

  /** Opens the editor with a saved estimate, or without an `estimateId` with the lead's draft. */
  async open(leadId: number, clientId: number, type: SaveType, estimateId?: number): Promise<void> {
    this.state.open(undefined);
    await this.router.navigate(['/estimator/estimate/create'], {
      queryParams: { type, client_id: clientId, lead_id: leadId, estimate_id: estimateId },
    });
  }

  /** Shows the editor with an estimate that has been opened already. */
  async show({ _id, leadId, clientId }: WorkingEstimate, type: SaveType): Promise<void> {
    await this.router.navigate(['/estimator/estimate/create'], {
      queryParams: { type, client_id: clientId, lead_id: leadId, estimate_id: _id },
      replaceUrl: true,
    });
  }

  /** Opens the editor for a lead whose client isn't known yet. */
  async openDraftOf(leadId: number, type: SaveType): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    this.alert.loading({ text: text('a.waitDraftLoading'), timeout: 0 });
    const isHere = this.frame.whileHere();
    const lead = await this.leads.fetch(leadId);
    if (!isHere()) return;
    this.alert.destroyLoading();
    const clientId = Number(lead?.client?._id ?? lead?.clientId);
    if (clientId) await this.open(leadId, clientId, type);
    else this.alert.error(text('a.somethingWrong'));
  }
}
