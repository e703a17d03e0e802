import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Client } from '../../../../server/clients/records';
import { areIdsEqual } from '../../core/records';
import type { MemberNames, PartNames } from '../../offline/merge/asked-members';
import { clashInMembers, Read, SharedRecord } from '../../offline/merge/shared-record';
import { type Clash, type MergeShape, saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { Refused } from '../../offline/replay/outcome';
import type { Call } from '../../offline/queue/temporary-ids';
import { getListedContact } from '../../company/models/contact.model';
import { chosen, contactPayload, withPrimary } from './client-contacts';

const NAMES: Record<string, string> = {
  primary: 'c.primary',
  cc_name: 'cl.contactName',
  cc_title: 'cl.contactTitle',
  cc_email: 'c.email',
  cc_phone: 'c.phone',
} satisfies PartNames<SharedContact> & MemberNames<SharedContactDeletion>;

/** Reads the client's contacts, and who is the primary one. */
async function contactsNow({ body }: Call, read: Read) {
  const { data } = await read<{ data?: Client }>(`/clients/details/${Number(body.cc_client_id)}`);
  const contacts = data?.contacts.map(getListedContact);
  const primary = contacts && chosen(withPrimary(contacts).primaryContact);
  return contacts && { contacts, primary: { ...primary, about: data?.name } };
}

/** Reads the contact as the server has it now; `null` when somebody has deleted it. */
async function contactNow(call: Call, read: Read) {
  const now = await contactsNow(call, read);
  const contact = now?.contacts.find(({ _id }) => areIdsEqual(_id, call.path.split('/').at(-1)));
  if (!contact) return now && null;
  return { ...contactPayload(Number(call.body.cc_client_id), contact), ...now?.primary };
}

/**
 * Merges the change of a client's contact with colleagues' changes. Only what the user has changed is sent. The
 * primary contact is known by their id: the user may have renamed them without network.
 */
@Service()
export class SharedContact implements SharedRecord {
  private readonly translate = inject(TranslateService);

  readonly kind = 'changes';
  readonly shape = {
    fixed: ['cc_client_id'],
    groups: [['primary', 'cc_id', 'cc_primary']],
    derived: ['primary'],
  } as const satisfies MergeShape;

  async read(call: Call, read: Read) {
    const contact = await contactNow(call, read);
    if (contact === null) throw new Refused(this.text('x.contactDeleted'));
    return contact;
  }

  complete({ cc_id: _, primary: __, ...contact }: Payload): Payload {
    return contact;
  }

  describe({ members, ...clash }: Clash) {
    const named = members.filter((member) => member in NAMES);
    return clashInMembers({ ...clash, members: named }, (member) => this.text(NAMES[member]));
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/**
 * Adds a contact. If they were to be the primary one, they are only as long as nobody has chosen another since: Olivia
 * adds Ann without network in place of Bob, and hours later the office has Carl.
 */
@Service()
export class SharedNewContact implements SharedRecord {
  private readonly contact = inject(SharedContact);

  readonly kind = 'whole';
  readonly shape: MergeShape = { fixed: ['cc_id', 'primary'] };

  async read(call: Call, read: Read): Promise<Payload | undefined> {
    const now = await contactsNow(call, read);
    return now?.primary;
  }

  complete(merged: Payload, now: Payload, seen: Payload[]): Payload {
    const { cc_id: _, primary: __, ...contact } = merged;
    const isAsSeen = seen.some((version) => saysSame(version.cc_id, now.cc_id));
    return { ...contact, cc_primary: isAsSeen ? contact.cc_primary : 0 };
  }

  describe(clash: Clash) {
    return this.contact.describe(clash);
  }
}

/** Deletes a contact only while it is still as the user has seen it. */
@Service()
export class SharedContactDeletion implements SharedRecord {
  private readonly contact = inject(SharedContact);

  readonly kind = 'decision';
  // who is the primary contact says nothing of this one
  readonly shape = { fixed: ['cc_client_id', 'cc_primary', 'cc_id', 'primary'] } as const;

  async read(call: Call, read: Read) {
    return (await contactNow(call, read)) ?? undefined;
  }

  describe(clash: Clash) {
    return this.contact.describe(clash);
  }
}
