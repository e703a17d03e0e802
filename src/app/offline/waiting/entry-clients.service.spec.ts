/*
 * Queues work of several kinds on a device without a connection, then checks the kind and name
 * that each entry is labelled with. Some clients are known from their own waiting creation, some
 * from cached records, and one from the note of an entry. EntryClients gives the names by the
 * entries' places, and labelOf joins them to the entries' own words.
 */
import { TestBed } from '@angular/core/testing';
import { anyPath } from '../calls';
import { ChangesService } from '../changes.service';
import { ConfigService } from '../../company/config.service';
import { FormattedLeadDocuments, JobDocumentsStore } from '../cache/document-stores';
import { RecordCache } from '../cache/record-cache.store';
import { Device } from '../offline.testing';
import { SyncService } from '../sync.service';
import { EntryClients } from './entry-clients.service';
import { labelOf } from './entry-label';

const [C, L, E] = [1709629200001, 1709629200002, 1709629200003];

it('names the client of what waits, be they new or known', async () => {
  const device = new Device();
  await device.online(false);
  const sync = TestBed.inject(SyncService);
  const change = (path: string, body: object) =>
    TestBed.inject(ChangesService).send(anyPath(path), body);
  const ofTownHall = { _id: 30001, client: { name: 'Town Hall' } };
  const estimates = TestBed.runInInjectionContext(() => new RecordCache('estimate', 300));
  await estimates.put([ofTownHall], () => 30001);
  // Town Hall is cached twice: under estimate 30001 and under lead 20001. The lead change and the
  // status change below each find the name by their own record.
  await TestBed.inject(FormattedLeadDocuments).mutate({ ...ofTownHall, id: 20001 } as never);

  const client = { id: C, client_id: C, tmp_lead_id: L, new_client_name: 'Mill Lofts' };
  await sync.storeRequestOffline('/clients/create', 'post', client);
  const estimate = { _id: E, lead: { tmp_lead_id: L } };
  await sync.processEstimateDraftSAveToSync({ client_id: C }, estimate, 'estimate');
  await sync.storeConfirmedEstPayloads({ data: 'signed', lead_id: L, is_email: 0 });
  // The reff_id is the temporary id of Mill Lofts, who only recommended this client. It is left
  // out of the entry's records, so the name comes from lead 20001.
  await change('/leads/update_lead', { lead_id: 20001, reff_id: C, lead_body: 'Two elms' });
  await change('/estimates/update_status', { estimate_id: 30001 });
  // The list names a lead of Mill Lofts and one of Town Hall. With more than one client found,
  // read gives no name, and the label stays empty.
  await change('/schedule/event/update', { list: [{ lead_id: L }, { lead_id: 20001 }] });
  // Without SCPI the client of a job isn't looked up at all, and the last label would have no
  // name.
  Object.assign(TestBed.inject(ConfigService), { permissions: () => ({ SCPI: 1 }) });
  const jobs = TestBed.inject(JobDocumentsStore);
  await jobs.mutate({ id: 7, client_name: 'Oak Court' } as never);
  await change('/jobs/ride/7', {});
  // This must follow the ride: with the cached job gone, the name can come only from the note kept
  // with the entry.
  await jobs.delete(7); // the office has taken it off the plan
  await device.replay.sync();

  const clients = await TestBed.inject(EntryClients).read();
  const labels = device.replay.waiting().map((entry) => labelOf(entry, clients.get(entry.note.at)));
  expect(labels.map(({ kind, name }) => [kind, name])).toEqual([
    ['c.client', 'Mill Lofts'],
    ['c.estimate', 'Mill Lofts'],
    ['c.signature', 'Mill Lofts'],
    ['c.lead', 'Two elms · Town Hall'],
    ['c.estimate', 'Town Hall'],
    ['w.workorderSchedule', ''],
    ['b.startTravel', 'Oak Court'],
  ]);
});
