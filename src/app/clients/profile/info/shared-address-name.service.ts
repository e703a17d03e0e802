/*
 * Lets a queued renaming of an address be compared with what the server has now. `read` fetches
 * the current name and full address, and `describe` words a clash as the full address followed by
 * the translated label of the member.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { ClientAddress } from '../../../../../server/clients/records';
import type { MemberNames } from '../../../offline/merge/asked-members';
import { clashInMembers, type Read, type SharedRecord } from '../../../offline/merge/shared-record';
import type { Clash } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/queue/offline-request';
import type { Call } from '../../../offline/queue/temporary-ids';

const NAMES: Record<string, string> = {
  name: 'cl.projectAddressName',
} satisfies MemberNames<SharedAddressName>;

/** Names one of a client's addresses. What the user saw also says whose it is. */
@Service()
export class SharedAddressName implements SharedRecord {
  private readonly translate = inject(TranslateService);

  readonly kind = 'whole';
  readonly shape = { fixed: ['id', 'client_id', 'full_address'] } as const;

  /**
   * The body holds just the address's id and name, while addresses are listed by client, so
   * `client_id` has to come from what the user saw.
   */
  async read({ body }: Call, read: Read, [{ client_id }]: Payload[]) {
    const path = '/leads/addresses';
    const { addresses } = await read<{ addresses?: ClientAddress[] }>(path, { client_id });
    const address = addresses?.find(({ id }) => id === body.id);
    // Gives undefined when the client's list no longer has the address.
    return address && { name: address.name, full_address: address.full_address };
  }

  describe(clash: Clash) {
    const where = String(clash.theirs?.full_address ?? '');
    return clashInMembers(clash, (member) =>
      [where, this.translate.instant(NAMES[member])].join(': '),
    );
  }
}
