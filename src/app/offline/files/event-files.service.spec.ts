/*
 * Runs the service with stubbed `fetch` and object URLs, and keeps two records: the addresses
 * asked for and the object URLs still held. The service changes file records in place and doesn't
 * wait for their contents, so the tests let a timer pass before they look at them.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
import type { EventWithFiles, ServiceFile } from './event-files';
import { EventFilesService } from './event-files.service';

const WEB = 'https://oak.example/';

describe('the files of a job', () => {
  let service: EventFilesService;
  let fetched: string[];
  /** Object URLs that have been made and not released. */
  let live: Set<string>;

  // The stubbed replies settle in microtasks, which run out before a timer fires, so fetches begun
  // earlier have ended by then.
  const arrival = () => new Promise((resolve) => setTimeout(resolve));

  beforeEach(() => {
    fetched = [];
    live = new Set();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    vi.stubGlobal('fetch', async (address: string) => {
      fetched.push(address);
      const headers = new Headers();
      return {
        ok: !address.includes('gone'),
        headers,
        blob: async () => address.split('/').at(-1),
      };
    });
    vi.stubGlobal('URL', {
      createObjectURL: (name: string) => live.add(`blob:${name}`) && `blob:${name}`,
      revokeObjectURL: (address: string) => live.delete(address),
    });
    TestBed.overrideProvider(ConfigService, { useValue: { url: () => WEB } });
    service = TestBed.inject(EventFilesService);
  });
  afterEach(() => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });

  it('are fetched once, those in bundles too, and again after they were released', async () => {
    const files: ServiceFile[] = ['a', 'gone'].map((name) => ({ full_path: `uploads/${name}` }));
    const bundle = { is_bundle: 1, items: [{ files: [files[0]] }] };
    const job = { services: [bundle, { files: [files[1]] }, {}] };
    const shown = () => files.map(({ serverUrl }) => serverUrl);

    // The job comes twice, yet there are two fetches, not four: a file whose fetch is running is
    // passed over.
    await service.attachObjectUrlsToAllEventsFiles([job, job]);
    await arrival();
    await service.attachObjectUrlsToEventFiles({ services: [bundle] });
    expect(shown()).toEqual(['blob:a', `${WEB}uploads/gone`]);
    expect([fetched.length, service.arrivals()]).toEqual([2, 2]);

    service.revokeObjectUrlsFromEventFiles(job);
    expect([shown()[0], live.size]).toEqual([`${WEB}uploads/a`, 0]);

    // the job is opened, and left before its file is here
    void service.attachObjectUrlsToEventFiles(job);
    // Both files are fetched again, hence 4 in all. This call drops the running fetches, so the
    // object URL that comes later is released at once.
    service.revokeObjectUrlsFromEventFiles(job);
    await arrival();
    expect([fetched.length, live.size]).toEqual([4, 0]);
  });

  it('turn from paths into records, and stay when that is asked for twice', async () => {
    const job: EventWithFiles = {
      files: ['https://old.example/uploads/clients/12/job/oak.1.png', 'blob:1', 'elsewhere.png'],
    };
    // Of the three entries one becomes a record: an object URL is skipped, and a path outside
    // uploads throws, which is logged. The second call keeps the record as it is.
    await service.convertEventsFilesToImage([job]);
    await service.convertEventsFilesToImage([job]);
    await arrival();
    expect(job.files).toMatchObject([
      {
        client_id: 12,
        name: 'oak.1',
        mime_type: 'image/png',
        url: `${WEB}uploads/clients/12/job/oak.1.png`,
        serverUrl: 'blob:oak.1.png',
      },
    ]);
  });
});
