/*
 * Runs the draft service, with its real storing and sending code, against a faked server and a
 * faked clock. `start` opens an estimate of which the server lacks the first line; a case then
 * changes lines or fields, lets time pass or flushes, and compares the calls that the server got.
 * Reading those calls with `heard` empties the log, so each expectation covers what came since the
 * one before. Where overlapping calls matter, a case puts an open promise into `server.answer` and
 * resolves it by hand.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { HttpService } from '../../core/http.service';
import { FileService } from '../../offline/files/file.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { Answer, AskService } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { FileModel } from '../../company/models/file.model';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateState } from '../estimate-state.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { isAhead } from './draft';
import { DraftJoining } from './draft-joining.service';
import { DraftSender } from './draft-sender.service';
import { EstimateDrafts } from './estimate-drafts.service';

const lineOf = (tempId: number, name: string): ServiceModel =>
  ({ tempId, name, type: 'service', serviceIndex: tempId - 1, files: [] }) as never;

/** Opens an estimate with three lines, of which the server has two. */
function start() {
  // Drafts live in local storage, so one from an earlier case would turn up in `all` and
  // `sendLeft`.
  localStorage.clear();
  const calls: [call: string, body: Record<string, unknown>][] = [];
  // `splice(0)` empties the log as it returns it. Reads of the server's draft are left out, as
  // they change nothing.
  const changes = () => calls.splice(0).filter(([call]) => call !== 'getDraftEstimate');
  const server = {
    calls,
    answer: {} as Answer<unknown> | Promise<Answer<unknown>>,
    lines: [{ tempId: 2 }, { tempId: 3 }],
    files: [] as FileModel[],
    hasCatalogue: true,
    hasDraft: true,
    /** The leads that were made without network, with the ids that the server has given them. */
    settled: [] as { item: { name: string; id: number } }[],
    /** The changes since `heard` was last called, each as one word. */
    heard: () =>
      changes().map(([call, { estimates_service: line, criteria, ...fields }]) => {
        // A changed line is told by its name, a removed one by its index on the server, crew notes
        // by their text, and any other change by the name of its call. `??` keeps an index of 0.
        const { service_name } = (line ?? {}) as { service_name?: string };
        const { serviceIndex } = (criteria ?? {}) as { serviceIndex?: number };
        return service_name ?? serviceIndex ?? (fields['estimate_crew_notes'] as string) ?? call;
      }),
  };
  const post = async (path: string, body: Record<string, unknown>) => {
    // Logged before the answer is awaited, so a call that is still on its way is already heard.
    calls.push([path.split('/').at(-1)!, body]);
    if (!path.endsWith('getDraftEstimate')) {
      const answer = await server.answer;
      // The first change that succeeds gives the server a draft; a later failure doesn't take it
      // away.
      server.hasDraft ||= !answer.failure;
      return answer;
    }
    if (!server.hasDraft) return {};
    const { lines: estimates_service, files: pre_uploaded_client_files } = server;
    return { data: { lead: { estimate: { estimates_service, pre_uploaded_client_files } } } };
  };
  const none = async () => undefined;
  /** The files on the device that wait for the network, by their upload paths. */
  const held = new Map<string, string>();
  const files = {
    uploadRequests: async () =>
      [...held].map(([uuid, requestUrl]) => ({ uploadRequest: { requestUrl }, files: [{ uuid }] })),
    removeHeldFile: async (uuid: string) => held.delete(uuid),
    // With no upload under way, `delete` ends before it would call `takeBack`, which this object
    // lacks.
    isUnderWay: () => false,
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: AlertService, useValue: {} },
      { provide: AskService, useValue: { post } },
      { provide: ConfigService, useValue: { online: () => true, timezone: () => 'Etc/UTC' } },
      { provide: DraftJoining, useValue: { dropDeleted: none, joinContent: none, rowOf: none } },
      { provide: EstimatePricing, useValue: {} },
      { provide: FileService, useValue: files },
      { provide: ImageBackupService, useValue: { getUniversal: none, removeUniversal: none } },
      {
        provide: ServiceCatalogService,
        useValue: { crew: none, getAllServices: none, loaded: () => server.hasCatalogue },
      },
      { provide: TranslateService, useValue: {} },
      { provide: WaitingWorkService, useValue: { read: async () => server.settled } },
    ],
  });
  // Draft keys end with their owner, and without an owner `all` would find no draft.
  TestBed.inject(HttpService).set('authorization', 'ann');
  const estimate = {
    ...{ leadId: 7, clientId: 5, client: {}, scheme: {}, clientFiles: [] },
    items: [lineOf(1, 'Prune'), lineOf(2, 'Fell'), lineOf(3, 'Grind')],
  } as unknown as WorkingEstimate;
  const drafts = TestBed.inject(EstimateDrafts);
  drafts.begin(estimate).progress.lines = {
    2: { time: 2, isSent: true },
    3: { time: 3, isSent: true },
  };
  // This must be the very object that the draft holds: changes count only while the draft's
  // estimate is identical to the open one.
  TestBed.inject(EstimateState).open(estimate);
  return { drafts, estimate, server, held };
}

// The faked clock covers both the pause of 1000 ms and the date.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('sends after a pause what has changed, each line once and in its order', async () => {
  const { drafts, estimate, server } = start();
  const [prune, , grind] = estimate.items;
  for (const name of ['Grind s', 'Grind stump']) {
    grind.name = name;
    drafts.setDraftItem(grind);
    // 900 ms is short of the pause, and the next change starts it anew. So 1800 ms after the first
    // change nothing has been sent.
    await vi.advanceTimersByTimeAsync(900);
  }
  void drafts.setDraftField({ estimate_crew_notes: 'Mats' });
  drafts.setDraftItem(prune);
  expect(server.heard()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  // Lines go in the estimate's order, not that of the changes, and fields follow. A line's note
  // holds just a time, so its name is taken at the sending and 'Grind s' never goes out.
  expect(server.heard()).toEqual(['Prune', 'Grind stump', 'Mats']);
  expect(await drafts.flush()).toBe(true);
  expect(server.heard()).toEqual([]);
});

it('removes a line at the place that it has on the server, and drops what waited for it', async () => {
  const { drafts, estimate, server } = start();
  const [, , grind] = estimate.items;
  drafts.setDraftItem(grind);
  drafts.deleteDraftItem(grind);
  estimate.items.pop();
  await vi.advanceTimersByTimeAsync(1000);
  expect(server.heard()).toEqual([1, 'Prune']);
});

it('goes on later with what the server has not taken, also after a restart', async () => {
  const { drafts, server } = start();
  void drafts.setDraftField({ estimate_crew_notes: 'Mats' });
  server.answer = { failure: 'silence' };
  expect(await drafts.flush()).toBe(false);
  // The notes were not tried: sending stops at the first call that fails.
  expect(server.heard()).toEqual(['Prune']);
  await vi.advanceTimersByTimeAsync(5000);
  // Drops what was tried during the wait, so that the last check counts only calls made after the
  // server answers again.
  server.heard();

  const [stored] = await drafts.all();
  expect(stored.progress).toMatchObject({
    fields: { estimate_crew_notes: { value: 'Mats' } },
    lines: { 2: { isSent: true } },
  });
  expect(stored.progress.seen![1][0]).toBe(null); // the server may lack the line
  server.answer = {};
  expect(await drafts.flush()).toBe(true);
  expect(server.heard()).toEqual(['Prune', 'Mats']);
});

it('lets a save go before what is still to be sent, and goes on afterwards', async () => {
  const { drafts, estimate, server } = start();
  drafts.setDraftItem(estimate.items[1]);
  const sending = drafts.flush();
  // Plays the save: it returns what the server has heard by the time its turn comes.
  const heard = async () => server.heard();
  // The empty list shows that the save ran before any call of the flush that was begun earlier.
  // That flush then ends with false, as its lines still wait.
  expect(await TestBed.inject(DraftSender).inTurn(drafts.begin(estimate), heard, true)).toEqual([]);
  expect(await sending).toBe(false);
  expect(await drafts.flush()).toBe(true);
  expect(server.heard()).toEqual(['Prune', 'Fell']);
});

it('sends its files with those of another device, but not those that were removed here', async () => {
  const { drafts, estimate, server } = start();
  const [oak, ash, elm] = ['oak', 'ash', 'elm'].map((uuid) => ({
    ...{ uuid, filepath: `uploads/${uuid}.png` },
  }));
  const name = 'pre_uploaded_client_files';
  const send = async (...files: FileModel[]) => {
    estimate.clientFiles = files;
    void drafts.setDraftField({ [name]: files });
    await drafts.flush();
    // The log isn't emptied in this case, so the last call with this field is the one just made.
    const [, sent] = server.calls.filter(([, body]) => name in body).at(-1)!;
    expect(sent[name]).toEqual(estimate.clientFiles);
    return estimate.clientFiles;
  };
  server.files = [ash];
  expect(await send(oak)).toEqual([oak, ash]);
  server.files = [oak, ash, elm];
  // Oak was in the list that this device sent before and is missing now, so it was removed here
  // and stays out. Elm was never known here, so it comes from another device and is added.
  expect(await send(ash)).toEqual([ash, elm]);
});

it('sends a draft that was left once the catalogue is there, by which its lines name their crews', async () => {
  const { drafts, estimate, server } = start();
  await drafts.saveDraft();
  // `sendLeft` passes over the open estimate, so another lead has to be open for this draft to
  // count as left.
  TestBed.inject(EstimateState).open({ ...estimate, leadId: 8 });
  server.hasCatalogue = false;
  await drafts.sendLeft();
  expect(server.heard()).toEqual([]);
  server.hasCatalogue = true;
  await drafts.sendLeft();
  expect(server.heard()).toEqual(['Prune']);
});

it('sends a draft that was left again after its first call was lost, which nobody has saved then', async () => {
  const { drafts, estimate, server } = start();
  drafts.setDraftItem(estimate.items[0]);
  await drafts.saveDraft();
  const { createdAt } = estimate;
  // Moves the date on by a day without firing timers, so the pause begun by `setDraftItem` sends
  // nothing here.
  vi.setSystemTime(Date.now() + 24 * 3600_000);
  TestBed.inject(EstimateState).open({ ...estimate, leadId: 8 });
  Object.assign(server, { hasDraft: false, answer: { failure: 'silence' } });
  await drafts.sendLeft();
  expect(server.heard()).toEqual(['Prune']);
  server.answer = {};
  await drafts.sendLeft();
  expect(server.heard()).toEqual(['Prune', 'Fell', 'Grind']);

  const [stored] = await drafts.all();
  expect(isAhead(stored)).toBe(false);
  // its date is that of the user's last work on it
  expect(stored.estimate.createdAt).toBe(createdAt);
});

it('lets the save of another estimate go before the rest of a draft that was left', async () => {
  const { drafts, estimate, server } = start();
  for (const line of estimate.items) drafts.setDraftItem(line);
  await drafts.saveDraft();
  const other = { ...estimate, leadId: 8, items: [lineOf(4, 'Spray')] };
  const draft = drafts.begin(other);
  TestBed.inject(EstimateState).open(other);
  let answer = (_: Answer<unknown>): void => undefined;
  // Keeps the first call open until `answer` is called. The promise sets `answer` at once, so it
  // can be used right after.
  server.answer = new Promise((resolve) => (answer = resolve));
  const sending = drafts.sendLeft();
  // Advancing by 0 ms lets the waiting promises run until the first call hangs on its answer.
  await vi.advanceTimersByTimeAsync(0);
  void drafts.flush();
  const heard = async () => server.heard();
  const saving = TestBed.inject(DraftSender).inTurn(draft, heard, true);
  answer({});
  // The call that was on its way is finished, then the save takes its turn ahead of Fell and
  // Grind. `sendLeft` notices the interruption and sends those two afterwards.
  expect(await saving).toEqual(['Prune']);
  await sending;
  expect(server.heard()).toEqual(['Fell', 'Grind']);
});

it('leaves a saved estimate alone, and one whose draft was removed', async () => {
  const { drafts, estimate, server } = start();
  // An estimate with an `_id` is a saved one, for which no draft is found, so both changes are
  // dropped.
  estimate._id = 9;
  const change = () => {
    drafts.setDraftItem(estimate.items[0]);
    void drafts.setDraftField({ estimate_crew_notes: 'Mats' });
  };
  change();
  delete estimate._id;
  await drafts.removeEstimateDrafts(estimate);
  // The estimate is still open and has no `_id` now, but its draft is gone, and a change doesn't
  // begin a new one.
  change();
  await vi.advanceTimersByTimeAsync(2000);
  expect([server.heard(), await drafts.all()]).toEqual([[], []]);
});

it('sends nothing more of a draft that is deleted, nor its photos', async () => {
  const { drafts, estimate, server, held } = start();
  // Four files wait: two of this draft, one uploaded for the lead itself, and one with a draft's
  // path that this estimate doesn't list.
  held.set('of draft', '/estimates/preupload').set('of line', '/estimates/services/preupload');
  held.set('of lead', '/leads/upload').set('of another', '/estimates/preupload');
  const fileOf = (uuid: string) => ({ uuid, name: '', ext: 'png', show_client: true });
  estimate.clientFiles = [fileOf('of lead'), fileOf('of draft')];
  estimate.items[0].files = [fileOf('of line')];
  void drafts.setDraftField({ estimate_crew_notes: 'Mats' });
  let answer = (_: Answer<unknown>): void => undefined;
  server.answer = new Promise((resolve) => (answer = resolve));
  const sending = drafts.flush();
  await vi.advanceTimersByTimeAsync(0);
  expect(server.heard()).toEqual(['Prune']);

  // The draft goes while its first call is still unanswered. The late answer must neither send the
  // notes nor write the draft back.
  await drafts.delete(estimate);
  answer({});
  await sending;
  expect([server.heard(), await drafts.all()]).toEqual([[], []]);
  // A file is removed only if its path is that of a draft's upload and the estimate lists it. 'of
  // lead' fails the first condition, 'of another' the second.
  expect([...held.keys()]).toEqual(['of lead', 'of another']);
});

it('goes on once, and whole, under the id that its lead has got meanwhile', async () => {
  const { drafts, estimate, server } = start();
  const former = 1_700_000_000_000;
  const own = { ...estimate, leadId: former } as WorkingEstimate;
  drafts.begin(own);
  TestBed.inject(EstimateState).open(own);
  void drafts.setDraftField({ estimate_crew_notes: 'Mats' });
  void drafts.flush(); // the editor is left while this is on its way
  // Changed after the flush has begun, so this note shows whether the move takes along the latest
  // state.
  void drafts.setDraftField({ estimate_office_notes: 'Gate' });

  // The name is split at the underscore into the kind and the temporary id, which leads from the
  // former id to 8.
  server.settled = [{ item: { name: `lead_${former}`, id: 8 } }];
  // Writes and drops the draft under the former id first, then finds nothing stored under 8 and
  // moves the former one there.
  const found = await drafts.find(8);
  expect(found?.progress.fields).toMatchObject({ estimate_office_notes: { value: 'Gate' } });
  await vi.advanceTimersByTimeAsync(5000);
  // The flush begun under the former id has had time to end, and its late writes must not bring
  // back a second draft.
  expect((await drafts.all()).map(({ estimate: { leadId } }) => leadId)).toEqual([8]);

  // the app has ended before it removed the former one
  const [key, text] = Object.entries(localStorage).find(([name]) => name.includes('Draft_8_'))!;
  // Puts a copy back under the former key, as an interrupted move leaves it.
  localStorage.setItem(key.replace('_8_', `_${former}_`), text as string);
  // Given just the new id, the removal has to look up the former ones too; otherwise the next
  // opening would move the copy to 8 again.
  await drafts.removeEstimateDrafts({ leadId: 8 });
  expect(await drafts.all()).toEqual([]);
});
