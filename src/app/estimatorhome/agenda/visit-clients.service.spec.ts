import { TestBed } from '@angular/core/testing';
import { ClientService } from '../../clients/client.service';
import { ConfigService } from '../../company/config.service';
import { task } from '../../company/models/records.testing';
import { DateTz } from '../../core/dates';
import { startLists } from '../../offline/lists/lists.testing';
import { VisitClientsService } from './visit-clients.service';

it('loads the clients of further visits after one who can’t be read', async () => {
  startLists();
  const task_date = DateTz.getDateInTz(TestBed.inject(ConfigService).timezone());
  const fetch = vi.spyOn(TestBed.inject(ClientService), 'fetch');
  fetch.mockRejectedValueOnce(new Error('An answer that nobody can read')).mockResolvedValue(null);
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const visits = TestBed.inject(VisitClientsService);
  visits.keep([10001, 10002].map((client_id) => ({ ...task, task_date, client_id })));
  visits.keep([{ ...task, task_date, client_id: 10003 }]);
  await vi.waitFor(() => expect(fetch.mock.calls).toEqual([[10001], [10002], [10003]]));
  error.mockRestore();
});
