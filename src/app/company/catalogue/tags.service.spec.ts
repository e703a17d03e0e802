/*
 * Checks where the company's tags come from: a faked server, or the copy that the device keeps in
 * localStorage. A test first sets the network state and the stored entries, then catches the
 * request for the tags and answers it by hand. What happens between request and answer, such as a
 * sign-out, can thus be checked too.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { UserService } from '../../signin/user.service';
import { TagsService } from './tags.service';

const storm = { id: 3, name: 'Storm' };
const kept = { quorvin_offline_tags: JSON.stringify([storm]) };

describe('TagsService', () => {
  let server: HttpTestingController;
  let tags: TagsService;

  const start = (isOnline: boolean, device: Record<string, string> = {}) => {
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);
    server = startApp({ ...signedIn(), ...device });
    tags = TestBed.inject(TagsService);
  };
  // The request leaves only after load has tried the cache, so expectOne throws at first and is
  // repeated until it finds one.
  const asked = () => vi.waitFor(() => server.expectOne(COMPANY + '/tags'));

  beforeEach(() => {
    localStorage.clear();
    vi.spyOn(console, 'error').mockReturnValue();
  });
  afterEach(() => vi.restoreAllMocks());

  it('come with the configuration, and are there without network after a restart', async () => {
    start(true);
    TestBed.inject(CoreService).emit('config', true);
    // The server may send the id as text: '3' has to come out as the number 3 of storm.
    (await asked()).flush({ status: true, data: { tags: [{ tag_id: '3', name: 'Storm' }] } });
    // The second start can only find what has been written by then.
    await vi.waitFor(() => expect(localStorage['quorvin_offline_tags']).toBeDefined());

    start(false);
    await tags.load();
    expect(tags.getTags([9, 3])).toEqual([undefined, storm]);
    expect([tags.tagByName('Storm'), tags.tagByName({ name: 'Storm' })]).toEqual([storm, storm]);
  });

  it('are asked for again once waiting work was sent, which may have brought new ones', async () => {
    start(true, kept);
    TestBed.inject(CoreService).emit('sync', true);
    (await asked()).flush({ status: true, data: { tags: [{ tag_id: 4, name: 'Oak wilt' }] } });
    await vi.waitFor(() => expect(tags.tagByName('Oak wilt')).toBeDefined());
  });

  it('stay while the server is slow, and when it fails', async () => {
    start(true, kept);
    const loading = tags.load();
    const call = await asked();
    expect(tags.tags()).toEqual([storm]);
    // Without rows, load returns before it touches the signal, so storm stays.
    call.flush({}, { status: 500, statusText: 'Broken' });
    await loading;
    expect(tags.tags()).toEqual([storm]);
  });

  it('leave with the user, also those still on their way', async () => {
    start(true, kept);
    await TestBed.inject(UserService).restored;
    const loading = tags.load();
    const call = await asked();
    TestBed.inject(CoreService).emit('logout');
    // Flushing a cancelled request throws; one that is still open gets its late answer, which must
    // not bring tags back.
    if (!call.cancelled)
      call.flush({ status: true, data: { tags: [{ tag_id: 4, name: 'Late' }] } });
    await loading;
    expect(tags.tags()).toEqual([]);
    await vi.waitFor(() => expect(localStorage['quorvin_offline_tags']).toBeUndefined());
  });
});
