/*
 * Turns a client's totals into numbers for display: each kind of estimate with its amount and its
 * share in percent, and the sales. Both are recomputed when the client changes, and amounts that
 * are missing or aren't numbers become 0.
 */
import { Component, computed, inject, input, signal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ConfigService } from '../../../company/config.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ClientModel } from '../../../company/models/client.model';
import { FoldHeadComponent } from '../fold-head.component';

/**
 * `as const` keeps each `field` a literal type, so that it can index the totals.
 */
const ESTIMATES = [
  { label: 'c.confirmed', field: 'confirmed', state: '_ok' },
  { label: 'c.pending', field: 'inProgress', state: '_warning' },
  { label: 'c.declined', field: 'declined', state: '_danger' },
] as const;

/** The totals of what a client was offered, and of what was paid. */
@Component({
  selector: 'client-profile-projects-totals',
  imports: [FoldHeadComponent, MoneyPipe, TranslatePipe],
  templateUrl: './client-profile-projects-totals.component.html',
  styleUrl: './client-profile-projects-totals.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProfileProjectsTotalsComponent {
  protected readonly config = inject(ConfigService);

  readonly client = input.required<ClientModel>();

  protected readonly isShowTotals = signal(false);
  protected readonly isShowSales = signal(false);

  protected readonly estimates = computed(() => {
    const totals = this.client().totalEstimates;
    // A missing or zero total becomes 1 to avoid dividing by zero. With 200 in all and 50
    // confirmed the share is 25; without totals it is 0.
    const all = Number(totals?.estimates) || 1;
    return ESTIMATES.map(({ label, field, state }) => {
      const amount = Number(totals?.[field]) || 0;
      return { label, state, amount, share: (amount * 100) / all };
    });
  });
  protected readonly sales = computed(() => {
    // The percentage is rounded down below, so 99.6 gives 99 and not a full 100.
    const { paid, inProgress, paidPercent } = this.client().totalSales ?? {};
    return {
      paid: Number(paid) || 0,
      inProgress: Number(inProgress) || 0,
      paidPercent: Math.floor(Number(paidPercent) || 0),
    };
  });
}
