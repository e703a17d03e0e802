/*
 * Replays changes of contacts that were queued without network, and checks what reaches the server
 * afterwards. The cases keep one order: set the server's answer, go offline, queue changes with
 * what the user had seen, go online, then look at the requests or refusals. The device gets the
 * app's own shared records, so the merge rules for contacts decide the results.
 */
import { TestBed } from '@angular/core/testing';
import type { ComparedPath } from '../../offline/calls';
import { ChangesService } from '../../offline/changes.service';
import { SHARED_RECORDS } from '../../offline/merge/shared-record';
import { Device } from '../../offline/offline.testing';
import { sharedRecords } from '../../shell/shared-records';
import { chosen, contactPayload } from './client-contacts';

const ann = { cc_client_id: 10001, cc_name: 'Ann', cc_primary: 1 };

describe('a primary contact who was chosen without network', () => {
  let device: Device;
  /** Makes the change without network, while the office has this primary contact in the end. */
  const change = async (path: ComparedPath, body: object, primary: string, known = {}) => {
    // The place gives the ids: Ann is 7, Bo 8 and Carl 9. The one named by primary gets cc_print
    // 1.
    const contacts = ['Ann', 'Bo', 'Carl'].map((cc_name, place) => ({
      ...{ cc_id: place + 7, cc_name, cc_print: cc_name === primary ? 1 : 0 },
    }));
    device = new Device([
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    device.server.answer = (asked) =>
      asked.startsWith('/clients/details')
        ? { status: true, data: { contacts } }
        : { status: true };
    await device.online(false);
    await TestBed.inject(ChangesService).update(path, {
      body: { ...body },
      // Olivia has renamed Bo, which the server doesn't know yet
      seen: { ...chosen({ _id: 8, name: 'Bob' }), ...known },
    });
    await device.online(true);
    return device.server.bodiesOf(path);
  };

  // The user saw contact 8 as primary. With Bo the id is still 8, so cc_primary stays 1 although
  // the seen name was Bob; with Carl it is 9, so Ann is added with 0.
  it.each([
    ['Bo', 1],
    ['Carl', 0],
  ])(
    'is added as such only while the office still has the one whom the user saw: %s',
    async (primary, cc_primary) => {
      const sent = await change('/contacts/create', ann, primary);
      expect(sent).toEqual([expect.objectContaining({ ...ann, cc_primary })]);
      expect(sent[0]).not.toHaveProperty('cc_id');
    },
  );

  it('is asked about when they are a known one, and the office has chosen another', async () => {
    const body = { cc_client_id: 10001, cc_primary: 1, ...chosen({ _id: 7, name: 'Ann' }) };
    // The seen cc_primary of 0 makes the 1 in the body a change by the user. Bo's 8 is the id that
    // was seen, so the update is sent; Carl's 9 is neither that nor the wanted 7, so it is
    // refused.
    const changeTo = (primary: string) =>
      change('/contacts/update/7', body, primary, { cc_primary: 0 });
    expect(await changeTo('Bo')).toHaveLength(1);
    expect(await changeTo('Carl')).toEqual([]);
    const [{ note }] = device.replay.refused();
    expect(note.refusal).toContain('c.primary: x.yours Ann, x.savedMeanwhile Carl');
  });

  it('is deleted after changes of their own that have never left the device', async () => {
    device = new Device([
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    const contacts = [
      { cc_id: 7, cc_name: 'Ann', cc_print: 1 },
      { cc_id: 8, cc_name: 'Bo', cc_print: 0 },
    ];
    // The server answers with the old name, Ann, throughout. The deletion has seen Anna, a name
    // that only the device's own queue has made, and that difference must not pass for a
    // colleague's change.
    device.server.answer = () => ({ status: true, data: { contacts } });
    await device.online(false);
    const changes = TestBed.inject(ChangesService);
    const [asSaved, renamed] = ['Ann', 'Anna'].map((name) =>
      contactPayload(10001, { name, isPrimary: 1 }),
    );
    const other = { ...renamed, cc_primary: 0 };
    await changes.update('/contacts/update/7', { body: renamed, seen: asSaved });
    await changes.update('/contacts/update/7', {
      body: { ...renamed, ...chosen({ _id: 7, name: 'Anna' }) },
      seen: { ...other, ...chosen({ _id: 8, name: 'Bo' }) },
    });
    await changes.update('/contacts/delete/7', { body: { cc_client_id: 10001 }, seen: renamed });
    await device.online(true);
    expect(device.replay.refused()).toEqual([]);
    expect(device.server.bodiesOf('/contacts/delete/7')).toHaveLength(1);
  });

  it('is added as such when they were chosen after they had been added, before either was sent', async () => {
    device = new Device([
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    const contacts = [{ cc_id: 8, cc_name: 'Bo', cc_print: 1 }];
    device.server.answer = () => ({ status: true, data: { contacts, contact_id: 9 } });
    await device.online(false);
    const changes = TestBed.inject(ChangesService);
    const bo = chosen({ _id: 8, name: 'Bo' });
    // Ties the two changes together: it is tmp_contact_id in the creation, and both the end of the
    // path and cc_id in the update.
    const id = 1767000000000;
    const added = { ...ann, cc_primary: 0 };
    const body = { ...added, tmp_contact_id: id };
    await changes.update('/contacts/create', { body, seen: bo });
    await changes.update(`/contacts/update/${id}`, {
      body: { ...ann, ...chosen({ _id: id, name: 'Ann' }) },
      seen: { ...added, ...bo },
    });
    await device.online(true);
    const sent = device.server.bodiesOf('/contacts/create');
    // The later choice goes out within the creation, as one request. Its cc_primary stays 1
    // because the server's primary contact is still 8, as seen.
    expect(sent).toEqual([expect.objectContaining({ cc_name: 'Ann', cc_primary: 1 })]);
  });
});
