import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Client } from '../../../../server/clients/records';
import { areIdsEqual } from '../../core/records';
import { clashInMembers, Read, SharedRecord } from '../../offline/merge/shared-record';
import type { Clash, MergeShape } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/offline-request';
import { Refused } from '../../offline/replay/outcome';
import type { Call } from '../../offline/temporary-ids';
import { getListedContact } from '../../signin/models/contact.model';
import { contactPayload } from './client-contacts';

/** Who is primary can't be changed in two ways. */
const NAMES: Record<string, string> = {
  cc_name: 'cl.contactName',
  cc_title: 'cl.contactTitle',
  cc_email: 'c.email',
  cc_phone: 'c.phone',
};

/** A client's contact, of whom only what the user has changed is sent. */
@Service()
export class SharedContact implements SharedRecord {
  private readonly translate = inject(TranslateService);

  readonly kind = 'changes';
  readonly shape: MergeShape = { fixed: ['cc_client_id'] };

  async read({ path, body }: Call, read: Read): Promise<Payload | undefined> {
    const id = Number(body.cc_client_id);
    const { data } = await read<{ data?: Client }>(`/clients/details/${id}`);
    const contact = data?.contacts.find(({ cc_id }) => areIdsEqual(cc_id, path.split('/').at(-1)));
    if (data && !contact) throw new Refused(this.text('x.contactDeleted'));
    return contact && contactPayload(id, getListedContact(contact));
  }

  describe(clash: Clash) {
    return clashInMembers(clash, (member) => this.text(NAMES[member]));
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
