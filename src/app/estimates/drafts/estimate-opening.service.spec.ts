/*
 * Tests how an estimate is opened by lead, through `EstimateOpening.getDraft`, with the server,
 * the queue and the caches stubbed. `start` sets up the stubs and gives back a switch that lets
 * the lead arrive, so that a test can act while the opening is still under way. Most cases put a
 * draft on the device with `drafts.begin`, change some stubs, call `answer()` and await the
 * opening. They then check the same estimate object that they began with, the one that is
 * returned, or the recorded requests. Stubs have to be changed before `getDraft`, and whatever it
 * waits for has to be released before it is awaited.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../clients/client.service';
import { AlertService } from '../../core/alert/alert.service';
import { HttpService } from '../../core/http.service';
import { placeKey } from '../../formengine/controls/address/address-rules';
import { LeadService } from '../../leads/lead.service';
import { LocalTaxDocuments } from '../../offline/cache/document-stores';
import { HeldFilesService } from '../../offline/files/held-files.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { SyncService } from '../../offline/sync.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ReplayService } from '../../offline/replay/replay.service';
import { AskService } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { UxService } from '../../company/ux.service';
import { EstimateState } from '../estimate-state.service';
import { EstimateCache } from '../list/estimate-cache.service';
import { EstimatePricing, type TaxAddress } from '../pricing/estimate-pricing.service';
import { EstimateDrafts } from './estimate-drafts.service';
import { EstimateOpening } from './estimate-opening.service';
import { blankEstimate } from './opened-estimate';

/**
 * `never` fits every parameter type, so these records can have just the fields that the tests
 * need. The lead's `clientId` equals the client's `_id`; otherwise `readProject` would fetch the
 * lead's own client instead of the one asked for.
 */
const [client, lead] = [{ _id: 5 }, { _id: 7, clientId: 5, tags: [], files: [] }] as never[];
const company = { brandId: 1, formerBrands: [], tax: null, taxes: [] };
const EMAIL = 'ann@oak.example';

/** Prepares an opening that the server answers after `answer()`. `copy`: the cached estimate of the lead. */
function start(copy?: object, answerToEstimate?: object) {
  // The browser's storage outlives a TestBed, so entries of one test would still be there in the
  // next.
  localStorage.clear();
  const calls: string[] = [];
  const bodies: { client_id?: number }[] = [];
  // The executor of a promise runs at once, so after the next line `answer` is already the
  // function that resolves `late`. Calling it lets the stubbed `LeadService.fetch` return the
  // lead; a test that mocks `fetch` itself no longer depends on it.
  let answer = () => undefined as void;
  const late = new Promise<void>((resolve) => (answer = resolve));
  const none = async () => undefined;
  const config = {
    ...{ online: () => true, timezone: () => 'Etc/UTC', url: () => '', addSpinner: () => none },
    ...{ brands: () => [], defaultBrand: () => ({}), defaultTax: () => null, taxes: () => [] },
    autocompleteRestriction: () => 'ca',
  };
  // Records the last part of each path and the body, and gives every request the same answer: a
  // server draft with the note "Gate" and no lines.
  const post = async (path: string, body: object) => {
    calls.push(path.split('/').at(-1)!);
    bodies.push(body);
    const estimate = { estimate_office_notes: 'Gate', estimates_service: [] };
    return { data: { lead: { estimate } } };
  };
  const getFormattedEstimateDraft = () => ({ officeNotes: 'Gate', items: [], clientFiles: [] });
  TestBed.configureTestingModule({
    providers: [
      { provide: AlertService, useValue: { info: none } },
      { provide: AskService, useValue: { post, get: async () => answerToEstimate } },
      {
        provide: ClientService,
        useValue: { fetch: async (_id: number) => ({ _id, primaryContact: { email: EMAIL } }) },
      },
      { provide: ConfigService, useValue: config },
      {
        provide: EstimateCache,
        useValue: {
          // The estimate on the device; undefined unless the test passes a `copy`.
          get: async () => copy,
          remove: none,
          // Gives an id only if there is a copy. The copies in the tests have `_id: 30` to match
          // it.
          idForLead: async () => copy && 30,
          newerThanServer: none,
        },
      },
      {
        provide: EstimatePricing,
        useValue: {
          ...{ calculateEstimate: none, getTravelTime: none, priceAll: none },
          hasLocalTaxes: () => false,
        },
      },
      { provide: ImageBackupService, useValue: { getUniversal: none, removeUniversal: none } },
      { provide: LeadService, useValue: { fetch: () => late.then(() => lead) } },
      { provide: ReplayService, useValue: { waiting: () => [], sync: none } },
      { provide: ServiceCatalogService, useValue: { loaded: () => true, crew: none } },
      { provide: SyncService, useValue: { waitingSave: none } },
      { provide: TranslateService, useValue: { instant: String } },
      { provide: UxService, useValue: { getFormattedEstimateDraft } },
      {
        provide: WaitingWorkService,
        useValue: {
          read: async () => [],
          readAll: async () => ({ entries: [], ids: {} }),
          readToShow: async () => ({ entries: [], ids: {} }),
        },
      },
    ],
  });
  // Once something is injected, the TestBed can't be configured any more. That is why the tests
  // spy on the injected instances or assign to them instead of providing others.
  TestBed.inject(HttpService).set('authorization', 'ann');
  return { answer, bodies, calls, drafts: TestBed.inject(EstimateDrafts) };
}

// With fake timers, delayed work runs only when a test advances the time, while promises go on as
// usual.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('keeps what the user changes while a draft is open but its lead is still on its way', async () => {
  const { answer, calls, drafts } = start();
  drafts.begin(blankEstimate(client, lead, company));
  // Not awaited, as it can't end before `answer()`. `readDraft` opens a known draft before it asks
  // for the lead, so the state has an estimate shortly afterwards.
  const opening = TestBed.inject(EstimateOpening).getDraft(5, 7);
  await vi.advanceTimersByTimeAsync(100);
  const estimate = TestBed.inject(EstimateState).estimate()!;
  const line = { tempId: 1, type: 'service', name: 'Prune', files: [] } as unknown as ServiceModel;
  estimate.items.push(line);
  drafts.setDraftItem(line);
  estimate.officeNotes = 'Gate code 4711';
  void drafts.setDraftField({ estimate_office_notes: estimate.officeNotes });
  // Gives delayed requests time to go out while the lead is still missing. The opening has the
  // draft's turn at the sender, so these changes have to wait for it; joining an answer that lacks
  // them would undo them.
  await vi.advanceTimersByTimeAsync(3000);
  answer();
  await opening;
  // The server's draft is joined into the object that the user has been editing. Both notes
  // remain, the server's "Gate" first, and the line stays although the server's draft has none.
  expect(estimate).toMatchObject({ officeNotes: 'Gate\nGate code 4711', items: [line] });
  await vi.advanceTimersByTimeAsync(3000);
  // How often the draft is read doesn't matter here. Each change must be sent exactly once, the
  // line before the note.
  const changes = calls.filter((call) => call !== 'getDraftEstimate');
  expect(changes).toEqual(['setEstimateDraftService', 'setEstimateDraftField']);
});

it.each([
  ['proposes the client’s contact for a draft', false, [EMAIL]],
  ['leaves out the contact whom the user has removed from a draft', true, []],
])('%s', async (_, isRemoved, expected) => {
  const { answer, drafts } = start();
  // The client in this draft has no contact yet, so the address can only come from the client that
  // is fetched during the opening.
  const { estimate } = drafts.begin(blankEstimate(client, lead, company));
  // An emptied list is a choice too: `complete` puts the user's recipients back if the draft's
  // progress has the field `emails`.
  if (isRemoved) void drafts.setDraftField({ emails: [] }, estimate);
  answer();
  await TestBed.inject(EstimateOpening).getDraft(5, 7);
  expect(estimate.emails).toEqual(expected);
});

it.each([
  ['once it is sent', [], ['uploads/oak.jpg']],
  ['while it waits', ['p1'], ['oak.jpg on the device']],
])('shows a photo of a new lead once in its draft: %s', async (_, waiting, shown) => {
  const { answer, drafts } = start();
  const estimate = blankEstimate(client, lead, company);
  const photo = { uuid: 'p1', file: 'oak.jpg on the device' };
  estimate.clientFiles = [{ ...photo, projectFileData: { entityType: 'lead', entityId: 7 } }];
  drafts.begin(estimate);
  // The server's copy of the photo has another `uuid`, so comparing these can't show that both are
  // the same photo. What counts is whether `p1` is still in the upload queue: if not, the device's
  // copy gives way to the lead's; if so, the lead doesn't have the photo yet and the device's copy
  // stays.
  const files = waiting.length ? [] : [{ uuid: 'other', file: 'uploads/oak.jpg' }];
  const known = { ...(lead as object), files } as unknown as LeadModel;
  vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue(known);
  // `waitingFiles` reads just `item.files[0].uuid` of each entry.
  const queue = waiting.map((uuid) => ({ item: { files: [{ uuid }] } }));
  vi.spyOn(TestBed.inject(WaitingWorkService), 'read').mockResolvedValue(queue as never);
  answer();
  await TestBed.inject(EstimateOpening).getDraft(5, 7);
  expect(estimate.clientFiles.map(({ file }) => file)).toEqual(shown);
});

it('has the local tax of the corrected address in a draft', async () => {
  const { answer, drafts } = start();
  const estimate = blankEstimate(client, lead, company);
  const tax = (value: number) => ({ name: 'Sales tax', title: '', value, isInclude: false });
  Object.assign(estimate, { tax: tax(4), taxByLocation: true });
  drafts.begin(estimate);
  const moved = { ...(lead as object), state: 'VT' } as unknown as LeadModel;
  const ann = { _id: 5, name: 'Ann' } as ClientModel;
  vi.spyOn(TestBed.inject(ClientService), 'fetch').mockResolvedValue(ann);
  vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue(moved);
  // A second switch, for the tax, so that the test can look at the opening while the tax is still
  // being found.
  let find = () => undefined as void;
  const late = new Promise<void>((resolve) => (find = resolve));
  // The tax depends on the state in the address: 6 for VT, otherwise 4, which the draft has
  // already. A final 6 thus proves that the newly read lead was used.
  const taxAt = (_: ClientModel, { state }: TaxAddress) =>
    late.then(() => ({ tax: tax(state === 'VT' ? 6 : 4), taxByLocation: true }));
  const getTravelTime = vi.fn();
  Object.assign(TestBed.inject(EstimatePricing), { taxAt, getTravelTime });
  const info = vi.spyOn(TestBed.inject(AlertService), 'info');
  answer();
  const opening = TestBed.inject(EstimateOpening).getDraft(5, 7);
  // sums and travel time don't wait for the tax
  await vi.waitFor(() => expect(getTravelTime).toHaveBeenCalled());
  // Released only after the travel time was asked for. If the opening waited for the tax before
  // that, the check above would run into its timeout.
  find();
  await opening;
  expect(estimate.tax.value).toBe(6);
  // The client's name has to be on the first line and the tax on a later one, as a dot doesn't
  // match a line break.
  const text = expect.stringMatching(/Ann.*\n.*tax/) as string;
  expect(info).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ text }));
});

it('takes the local tax that has come with another lead at the address, without another question', async () => {
  const { answer, drafts } = start();
  const estimate = blankEstimate(client, lead, { ...company, hasLocalTaxes: true });
  drafts.begin(estimate);
  // Makes sure that the draft starts with an assumed tax; otherwise the last check would prove
  // nothing.
  expect(estimate.tax.isAssumed).toBe(true);
  const tax = { name: 'Sales tax', title: 'Sales tax (6%)', value: 6 };
  // Stored under the key of the lead's own address. The stubbed pricing has no `taxAt` in this
  // test, so the tax can't come from there.
  await TestBed.inject(LocalTaxDocuments).mutate({ id: placeKey(lead), tax });
  answer();
  await TestBed.inject(EstimateOpening).getDraft(5, 7);
  expect(estimate).toMatchObject({ tax: { value: 6 }, taxByLocation: true });
  // `toMatchObject` ignores additional properties and wouldn't notice a mark that is left over.
  expect(estimate.tax.isAssumed).toBeUndefined();
});

it('opens a saved estimate without waiting for the tax of its address', async () => {
  const copy = { _id: 30, items: [], files: [], tax: { name: 'Sales tax', value: 6 } };
  start(copy, { failure: 'silence' }).answer();
  // This promise never settles, so the test would time out if the opening waited for it. The call
  // is still counted, which shows that the tax was asked for.
  const taxAt = vi.fn(() => new Promise(() => undefined));
  Object.assign(TestBed.inject(EstimatePricing), { hasLocalTaxes: () => true, taxAt });
  const estimate = await TestBed.inject(EstimateOpening).getDraft(5, 7);
  expect(estimate?._id).toBe(30);
  expect(taxAt).toHaveBeenCalledOnce();
});

it('opens a lead’s estimate for its own client, whomever the address names', async () => {
  const { answer, bodies } = start();
  answer();
  // The address names client 6, but the lead belongs to 5. `readProject` then fetches client 5,
  // and `readDraft` reads the draft a second time for that client; hence the check of the last
  // body.
  const estimate = await TestBed.inject(EstimateOpening).getDraft(6, 7);
  expect(estimate).toMatchObject({ clientId: 5, officeNotes: 'Gate' });
  expect(bodies.at(-1)).toMatchObject({ client_id: 5 });
});

it.each([
  ['the server says nothing', 'silence', 'Old gate'],
  ['the server says that it is gone', 'refused', 'Gate'],
])(
  'opens the device’s copy of a lead’s estimate unless it is gone: %s',
  async (_, failure, notes) => {
    // The notes tell where the estimate came from: "Old gate" is only in the device's copy, "Gate"
    // only in the server's draft.
    const copy = { _id: 30, officeNotes: 'Old gate', items: [], files: [], tax: {} };
    start(copy, { failure }).answer();
    const estimate = await TestBed.inject(EstimateOpening).getDraft(5, 7);
    expect(estimate?.officeNotes).toBe(notes);
  },
);

it('keeps a photo that is picked while a colleague’s estimate takes the place of the draft', async () => {
  const copy = { _id: 30, officeNotes: '', items: [], files: [], tax: {} };
  const { answer, drafts } = start(copy);
  const draft = blankEstimate(client, lead, company);
  drafts.begin(draft);
  const saved = { ...(lead as object), estimate: { _id: 30 } } as unknown as LeadModel;
  vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue(saved);
  // Picks the photo at the moment when the saved estimate is asked for. `readInPlace` has noted
  // the draft's files by then, so `p1` counts as new and is carried over to the estimate.
  vi.spyOn(TestBed.inject(AskService), 'get').mockImplementation(async () => {
    draft.clientFiles = [
      { uuid: 'p1', file: 'oak.jpg', projectFileData: { entityType: 'estimate' } },
    ];
    return { failure: 'silence' };
  });
  answer();
  const estimate = await TestBed.inject(EstimateOpening).getDraft(5, 7);
  expect(estimate).toMatchObject({ _id: 30, clientFiles: [{ uuid: 'p1' }] });
});

it.each([
  ['to the estimate while that was read', true, false],
  ['to the estimate before the app was started again', false, false],
  // the photo stays in the queue until this device saves the draft
  ['to the draft, which another device has saved since', false, true],
])('shows a photo once that was sent %s', async (_, isSentNow, isSentToDraft) => {
  const sent = { uuid: 'other', file: 'uploads/oak.jpg', filepath: 'uploads/oak.jpg' };
  const copy = { _id: 30, officeNotes: '', items: [], files: [sent], tax: {} };
  const { answer, drafts } = start(copy);
  const draft = blankEstimate(client, lead, company);
  // Only in the last case does the draft's photo know its path on the server. It equals that of
  // the estimate's file, which ties the two together although their `uuid`s differ.
  const filepath = isSentToDraft ? sent.filepath : undefined;
  const projectFileData = { entityType: 'estimate' };
  const photo = { uuid: 'p1', file: 'oak.jpg', filepath, projectFileData };
  draft.clientFiles = [photo];
  draft.items = [{ tempId: 1, type: 'service', files: [] } as unknown as ServiceModel];
  drafts.begin(draft);
  const saved = { ...(lead as object), estimate: { _id: 30 } } as unknown as LeadModel;
  vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue(saved);
  const queue = isSentNow || isSentToDraft ? [{ item: { files: [photo] } }] : [];
  vi.spyOn(TestBed.inject(WaitingWorkService), 'read').mockImplementation(
    async (list) => (list === 'uploadRequests' ? queue : []) as never,
  );
  vi.spyOn(TestBed.inject(AskService), 'get').mockImplementation(async () => {
    const stored = { filepath: 'uploads/oak.jpg' };
    // Reports the upload as ended during the read. The list of held files that `readDraft` took
    // earlier still names `p1`, and yet the photo must not be shown twice.
    if (isSentNow) TestBed.inject(HeldFilesService).ended$.next({ file: photo as never, stored });
    return { failure: 'silence' };
  });
  const remove = vi.spyOn(TestBed.inject(HeldFilesService), 'remove').mockResolvedValue(true);
  answer();
  const estimate = await TestBed.inject(EstimateOpening).getDraft(5, 7);
  expect(estimate).toMatchObject({ items: [{ tempId: 1 }], clientFiles: [{ uuid: 'other' }] });
  // the upload leaves the queue, but a drawing on the photo stays
  const [upload, painting] = ['/estimates/preupload', '/paint/save'];
  const queued = [
    [upload, 'digest'],
    [upload, ''],
    [painting, 'digest'],
  ];
  // The mocked `remove` never runs the condition that it is given, so it is tried here on each
  // entry. `sent` is the note's mark here, not the file above. Without a call of `remove`, nothing
  // counts as removed.
  const isRemoved = ([requestUrl, sent]: string[]) => {
    const item = { uploadRequest: { requestUrl }, files: [photo] };
    return remove.mock.lastCall?.[0]({ item, note: { path: 'uploads/oak.jpg', sent } } as never);
  };
  expect(queued.filter(isRemoved)).toEqual(isSentToDraft ? [queued[0]] : []);
});

it.each([
  // no line tells that the estimate was made of the draft, and the server has deleted the photo
  ['the draft’s only content', false, 404],
  // the server only takes it out of the line
  ['of a line', true, 200],
])(
  'lets go of a photo that another device has deleted from the draft: %s',
  async (_, isOfLine, status) => {
    const line = { tempId: 1, type: 'service', files: [] } as unknown as ServiceModel;
    const copy = { _id: 30, items: [{ ...line, _id: 2 }], files: [], tax: {} };
    const { answer, drafts } = start(
      { ...copy, dateCreated: '2027-01-04 09:00:00' },
      { failure: 'silence' },
    );
    const photo = { uuid: 'p1', file: 'oak.jpg', filepath: 'uploads/oak.jpg' };
    const draft = blankEstimate(client, lead, company);
    if (isOfLine) draft.items = [{ ...line, files: [photo as never] }];
    else draft.clientFiles = [{ ...photo, projectFileData: { entityType: 'estimate' } }];
    const { progress } = drafts.begin(draft);
    if (isOfLine) {
      // The key 1 is the line's `tempId`. Together with `seen`, this says that the server had the
      // line with its photo, so a photo that is missing there now was deleted and not just never
      // sent. The time 1 is long before the estimate's `dateCreated`.
      progress.lines[1] = { time: 1, isSent: true };
      progress.seen![1] = [{ tempId: 1, pre_uploaded_files: [photo] }];
    }
    const saved = { ...(lead as object), estimate: { _id: 30 } } as unknown as LeadModel;
    vi.spyOn(TestBed.inject(LeadService), 'fetch').mockResolvedValue(saved);
    // Answers a direct request for the file: 404 if it is gone, 200 if the server still stores it
    // and only the line has lost it.
    vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(null, { status }));
    const uploadRequest = { requestUrl: '/estimates/preupload' };
    let queue = [
      { item: { uploadRequest, files: [photo] }, note: { path: photo.filepath, sent: 'x' } },
    ];
    vi.spyOn(TestBed.inject(WaitingWorkService), 'read').mockImplementation(
      async (list) => (list === 'uploadRequests' ? queue : []) as never,
    );
    // Unlike in the test above, the condition is applied to the queue, so the last check sees what
    // would still be uploaded.
    vi.spyOn(TestBed.inject(HeldFilesService), 'remove').mockImplementation(async (isGone) => {
      queue = queue.filter((held) => !isGone(held as never));
      return true;
    });
    answer();
    const estimate = await TestBed.inject(EstimateOpening).getDraft(5, 7);
    expect(estimate).toMatchObject({ _id: 30, clientFiles: [], items: [{ _id: 2, files: [] }] });
    expect(queue).toEqual([]);
  },
);
