/*
 * Checks which clients and leads `VisitClientsService` fetches for visits, and in which order, by
 * spying on the `fetch` methods. The tasks are dated today in the time zone of the configuration,
 * because `keep` passes over days other than today and tomorrow. As `keep` returns nothing to wait
 * for, the tests poll until the expected calls have been made.
 */
import { TestBed } from '@angular/core/testing';
import { ClientService } from '../../clients/client.service';
import { ConfigService } from '../../company/config.service';
import { task } from '../../company/models/records.testing';
import { UxService } from '../../company/ux.service';
import { DateTz } from '../../core/dates';
import { placeKey } from '../../formengine/controls/address/address-rules';
import { LeadService } from '../../leads/lead.service';
import { LocalTaxDocuments } from '../../offline/cache/document-stores';
import { startLists } from '../../offline/lists/lists.testing';
import { VisitClientsService } from './visit-clients.service';

it('loads the clients of further visits after one who can’t be read', async () => {
  startLists();
  const task_date = DateTz.getDateInTz(TestBed.inject(ConfigService).timezone());
  const fetch = vi.spyOn(TestBed.inject(ClientService), 'fetch');
  // Only the first client fails. Null will do for the others, as the test looks at the calls and
  // not at the answers.
  fetch.mockRejectedValueOnce(new Error('An answer that nobody can read')).mockResolvedValue(null);
  // The service logs the rejected load with `console.error`, which is silenced here.
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const visits = TestBed.inject(VisitClientsService);
  visits.keep([10001, 10002].map((client_id) => ({ ...task, task_date, client_id })));
  // A second call joins the same queue, so 10003 has to come after both earlier clients, including
  // the failed one.
  visits.keep([{ ...task, task_date, client_id: 10003 }]);
  await vi.waitFor(() => expect(fetch.mock.calls).toEqual([[10001], [10002], [10003]]));
  error.mockRestore();
});

it('loads the local tax of each visit once, also for a client whom the device knows', async () => {
  startLists();
  const config = TestBed.inject(ConfigService);
  config.autocompleteRestriction.set('us');
  config.auto_tax.set(1);
  const task_date = DateTz.getDateInTz(config.timezone());
  vi.spyOn(TestBed.inject(ClientService), 'fetch').mockResolvedValue(null);
  const visits = [1, 2].map((lead_id) => ({
    ...{ ...task, task_date, client_id: 10001 },
    lead: { ...task.lead, lead_id, address: `${lead_id} Main Street` },
  }));
  const known = placeKey(TestBed.inject(UxService).getFormattedLead(visits[0].lead)!);
  // A record whose tax is null still counts as known, so only lead 2 is left to fetch.
  await TestBed.inject(LocalTaxDocuments).mutate({ id: known, tax: null });
  const fetch = vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue(undefined);
  TestBed.inject(VisitClientsService).keep(visits as never);
  await vi.waitFor(() => expect(fetch.mock.calls).toEqual([[2]]));
});
