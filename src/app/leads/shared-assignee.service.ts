import { inject, Service } from '@angular/core';
import type { Read, SharedRecord } from '../offline/merge/shared-record';
import type { Clash } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import type { Call } from '../offline/queue/temporary-ids';
import type { RawEstimate } from '../company/models/estimate.model';
import { NOT_ASSIGNED } from '../signin/user.model';
import { SharedLead } from './shared-lead.service';

const idOrNull = (id: unknown) => (id === NOT_ASSIGNED ? null : Number(id) || null);

/** Gives a lead to an estimator. If a colleague has given it to somebody else meanwhile, the user is asked. */
@Service()
export class SharedLeadAssignee implements SharedRecord {
  private readonly lead = inject(SharedLead);

  readonly kind = 'whole';
  readonly shape = { fixed: ['lead_id'] };

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    const lead = await this.lead.read(call, read, []);
    return lead && { lead_estimator: idOrNull(lead.lead_estimator), about: lead.about };
  }

  describe(clash: Clash) {
    return this.lead.describe(clash);
  }
}

/** Gives an estimate, which may have another estimator than its lead, to somebody in the same way. */
@Service()
export class SharedEstimateAssignee implements SharedRecord {
  private readonly lead = inject(SharedLead);

  readonly kind = 'whole';
  readonly shape = { fixed: ['estimate_id'] };

  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    const { data } = await read<{ data?: RawEstimate }>(`/estimates/fetch/${body.estimate_id}`);
    return data && { estimator_id: idOrNull(data.user?.id), about: data.client?.name };
  }

  describe({ mine, theirs, ...clash }: Clash) {
    const asLead = (version?: Payload) => ({ lead_estimator: version?.estimator_id });
    const members = ['lead_estimator'];
    return this.lead.describe({ ...clash, members, mine: asLead(mine), theirs: asLead(theirs) });
  }
}
