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

/** Translation keys of the fields that can conflict. `cc_primary` can't be changed in two ways. */
const NAMES: Record<string, string> = {
  cc_name: 'cl.contactName',
  cc_title: 'cl.contactTitle',
  cc_email: 'c.email',
  cc_phone: 'c.phone',
};

/** Reads the contact as the server has it now; `null` when somebody has deleted it. */
async function contactNow({ path, body }: Call, read: Read): Promise<Payload | null | undefined> {
  const id = Number(body.cc_client_id);
  const { data } = await read<{ data?: Client }>(`/clients/details/${id}`);
  const contact = data?.contacts.find(({ cc_id }) => areIdsEqual(cc_id, path.split('/').at(-1)));
  return contact ? contactPayload(id, getListedContact(contact)) : data && null;
}

/** Merges the change of a client's contact with colleagues' changes. Only what the user has changed is sent. */
@Service()
export class SharedContact implements SharedRecord {
  private readonly translate = inject(TranslateService);

  readonly kind = 'changes';
  readonly shape: MergeShape = { fixed: ['cc_client_id'] };

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    const contact = await contactNow(call, read);
    if (contact === null) throw new Refused(this.text('x.contactDeleted'));
    return contact;
  }

  describe(clash: Clash) {
    return clashInMembers(clash, (member) => this.text(NAMES[member]));
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/** Deletes a contact only while it is still as the user has seen it. */
@Service()
export class SharedContactDeletion implements SharedRecord {
  private readonly contact = inject(SharedContact);

  readonly kind = 'decision';
  readonly shape: MergeShape = { fixed: ['cc_client_id', 'cc_primary'] };

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    return (await contactNow(call, read)) ?? undefined;
  }

  describe(clash: Clash) {
    return this.contact.describe(clash);
  }
}
