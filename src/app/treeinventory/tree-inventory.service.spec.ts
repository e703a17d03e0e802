/*
 * Runs the tree inventory service on a simulated device and checks what is shown, what reaches the
 * server and what stays queued when the network goes, answers are lost or colleagues make changes.
 * `beforeEach` sets up a small server that keeps its trees in `points`; replies put into `answers`
 * go before its own. Tests switch the network through `device`, then look at `shown()`, `saves()`
 * and the stored queues. The estimate tests replace the server's answers altogether and compare
 * the idempotency keys of the requests.
 */
import { TestBed } from '@angular/core/testing';
import type { Tree, TreeInventoryData } from '../../../server/treeinventory/records';
import { AlertService } from '../core/alert/alert.service';
import { pickedFile } from '../offline/files/uploads.testing';
import { SHARED_RECORDS } from '../offline/merge/shared-record';
import { Answer, Device, stored } from '../offline/offline.testing';
import type { Payload } from '../offline/queue/offline-request';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { MARK } from '../offline/replay/outcome';
import { AskService } from '../offline/ask.service';
import { SharedTree, SharedTreeDeletion } from './shared-trees.service';
import { TreeInventoryService } from './tree-inventory.service';
import { type ProjectFields, savedTree, type TreeFields } from './tree-payload';
import type { WaitingTree } from './waiting-trees';

const SAVE = '/treeinventory/save';
const [CLIENT, PROJECT] = [10001, 90001];

/**
 * `changes` is spread last and so replaces any default. The defaults matter to the tests: latitude
 * 44 and a price of 0 are what later changes are compared with.
 */
const tree = (changes: Partial<Tree>): Tree => ({
  ...{ ti_id: 0, ti_client_id: CLIENT, ti_tis_id: PROJECT, ti_tree_number: '1' },
  ...{ ti_lat: 44, ti_lng: -79, ti_tree_type: 0, ti_tree_priority: 'low', ti_size: '' },
  ...{ ti_remark: '', ti_cost: 0, ti_stump_cost: 0, ti_file: '', ti_files: [], tree_type: null },
  ...{ work_types: [], ...changes },
});

// The titles of the tests go on from this word, as in "trees can swap their numbers without
// network".
describe('trees', () => {
  let device: Device;
  // Replies for the next saves, in their order. 0 is a lost answer, and a promise keeps the
  // request open until it is resolved.
  let answers: (Answer | Promise<Answer>)[];
  /** The trees on the server. */
  let points: Tree[];
  /** Whether the network has let the code come that merges trees. */
  let isCodeThere: boolean;
  // Looked up at each use and not kept, so that a test that starts the device again gets the
  // current instance.
  const service = () => TestBed.inject(TreeInventoryService);
  // This is more than a look: it calls `fetch`, which asks the server and renews the cache if
  // there is an answer. Tests about what the cache knows by itself must not call it in between.
  const shown = async (): Promise<WaitingTree[]> =>
    (await service().fetch(CLIENT)).data!.client.schemes[0].points;
  const saves = () => device.server.bodiesOf(SAVE);
  // Records a tree as if the user had typed its number: without `proposed`, a number in use is
  // refused and not replaced. `ti_id` is left out, as the service takes a tree without one for
  // new.
  const record = (number: string, ...photos: string[]) => {
    const { ti_id: _, ...fields } = savedTree(tree({ ti_tree_number: number }));
    return service().saveTree(
      fields,
      photos.map((name) => pickedFile(name)),
    );
  };
  /** Adds a tree whose number only the app has proposed. */
  const add = (proposed: string) => {
    // Latitude 45 sets these trees apart from the default 44. Trees with the same number are told
    // from each other by their place.
    const { ti_id: _, ...fields } = savedTree(tree({ ti_tree_number: proposed, ti_lat: 45 }));
    return service().saveTree(fields, [], [], undefined, proposed);
  };
  // Passes the tree as it was before as the version seen, so that just the members in `changes`
  // count as the user's own.
  const change = (before: Tree, changes: Partial<TreeFields>, ...photos: string[]) => {
    const fields = savedTree(before);
    const added = photos.map((name) => pickedFile(name));
    return service().saveTree({ ...fields, ...changes }, added, [fields]);
  };

  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    // The fixed address makes a queued photo recognisable in `ti_file`.
    vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:photo');
    points = [tree({ ti_id: 21 }), tree({ ti_id: 22, ti_tree_number: '2' })];
    answers = [];
    isCodeThere = true;
    const shared = {
      // Can fail on demand, like code that is loaded when it is first needed and finds no network.
      [SAVE]: () => (isCodeThere ? Promise.resolve(SharedTree) : Promise.reject(new Error())),
      '/treeinventory/delete': async () => SharedTreeDeletion,
    };
    device = new Device([{ provide: SHARED_RECORDS, useValue: () => Promise.resolve(shared) }]);
    // Answers all confirmations with yes, so that `deleteTree` goes on to delete.
    Object.assign(TestBed.inject(AlertService), { confirm: async () => true });
    device.server.answer = (path, body) => {
      if (path === SAVE) {
        const given = answers.shift();
        // An object or a promise is returned at once, and the tree isn't saved. A 0 is falsy and
        // goes on: the server saves the tree, and `given ??` below still returns 0. So the tree
        // exists, but the device hasn't been told.
        if (given) return given;
        // A changed tree keeps its id, and a new one gets 20 plus its number: tree 3 becomes 23.
        const id = Number(body.ti_id) || 20 + Number(body.ti_tree_number);
        const other = points.find((it) => it.ti_tree_number === body.ti_tree_number);
        // the server knows a tree that it has made already
        const isIt = body.ti_id
          ? Number(other?.ti_id) === id
          : Number(other?.ti_lat) === Number(body.ti_lat);
        if (other && !isIt) return { status: false, message: 'Taken' };
        const saved = tree({ ...body, ti_id: id, ti_tis_id: PROJECT, work_types: [] });
        // The saved tree goes to the end: after a change of 21, the order is 22, 21. Tests that
        // look at positions after a save depend on this.
        points = [...points.filter(({ ti_id }) => ti_id !== id), saved];
        return given ?? { status: true, data: saved };
      }
      if (path.endsWith('delete')) points = points.filter(({ ti_id }) => ti_id !== body.ti_id);
      const schemes = [{ tis_id: PROJECT, points }];
      const data = { client: { schemes }, trees: [], work_types: [] } as unknown;
      // A copy, as the service adds pictures to the trees it has received, which must not change
      // those on the server.
      return { status: true, data: structuredClone(data as TreeInventoryData) };
    };
    // Fills the cache, without which nothing could be shown once the network is gone.
    await shown();
  });
  afterEach(() => vi.restoreAllMocks());

  it('are recorded, changed and deleted without network, and reach the server as they are in the end', async () => {
    await device.online(false);
    expect(await record('3', 'oak.png')).toBe('waiting');
    expect(await record('4')).toBe('waiting');
    // The server's trees come first, then the queued ones in the order in which they were
    // recorded.
    const [first, second, made, wrong] = await shown();
    expect(made).toMatchObject({ waits: 'to be sent', ti_file: 'blob:photo' });
    await change(made, { ti_cost: 80 }, 'nest.png');
    await change(first, { ti_size: '30 cm' });
    // The version seen includes the size changed just before, as the screen would show it by then.
    await change({ ...first, ti_size: '30 cm' }, { ti_remark: 'Ivy' });
    await service().deleteTree(wrong);
    await change(second, { ti_cost: 5 });
    await service().deleteTree({ ...second, ti_cost: 5 });

    // Starts the app again, so that what follows depends on what the device has stored.
    device.start();
    expect((await shown()).map(({ ti_tree_number }) => ti_tree_number)).toEqual(['1', '3']);
    points[0] = tree({ ti_id: 21, ti_cost: 500 }); // a colleague's
    await device.online(true);
    // Tree 4 was deleted before it left and isn't sent at all, and 22 is deleted without a save.
    // The two changes of 21 go as one, with the colleague's 500: the user had seen a price of 0
    // and left it alone.
    expect(saves()).toMatchObject([
      { ti_tree_number: '3', ti_cost: '80', 'files[]': expect.anything() },
      { ti_id: '21', ti_size: '30 cm', ti_remark: 'Ivy', ti_cost: '500' },
    ]);
    expect(await shown()).toMatchObject([{ ti_id: 23 }, { ti_id: 21 }]);
    expect([stored('post_requests'), stored('uploadRequests')]).toEqual([null, null]);
  });

  it('keep their photos when they are changed just as they are about to leave', async () => {
    await device.online(false);
    await record('3', 'oak.png');
    const [, , made] = await shown();
    const work = TestBed.inject(WaitingWorkService);
    const note = work.addReceipts.bind(work);
    // The real method is bound before the spy replaces it, so that a change can slip in just
    // before its first call, when sending has already begun. The tree must then leave once, with
    // the new price and the photo recorded earlier.
    vi.spyOn(work, 'addReceipts').mockImplementationOnce(async (...receipts) => {
      await change(made, { ti_cost: 80 });
      await note(...receipts);
    });
    await device.online(true);
    await vi.waitFor(() => expect(stored('post_requests')).toBeNull());
    expect(saves()).toMatchObject([{ ti_cost: '80', 'files[]': 'oak.png' }]);
  });

  it('that may have arrived are changed where the server has them', async () => {
    // The server makes tree 23, but the device can't know whether it did.
    answers = [0];
    expect(await record('3', 'oak.png')).toBe('waiting');
    device.cutOff();
    const made = (await shown()).find(({ ti_tree_number }) => ti_tree_number === '3')!;
    await change(made, { ti_cost: 80 }, 'nest.png');
    device.start();
    await device.online(true);
    // The repeated creation has the new price but still the first photo alone. The server
    // recognises the tree by its place and answers with 23, and the second photo follows as a
    // change of that tree.
    expect(saves().map(({ ti_id, ti_cost, ...more }) => [ti_id, ti_cost, more['files[]']])).toEqual(
      [
        [undefined, '0', 'oak.png'],
        [undefined, '80', 'oak.png'],
        ['23', '80', 'nest.png'],
      ],
    );
  });

  it('whose answer was lost are shown once, and are gone when they are deleted', async () => {
    let answer!: (reply: Answer) => void;
    // The first save is carried out and its answer lost. The repeat stays open until the test
    // calls `answer`, so that the tree can be deleted while its creation is on its way.
    answers = [0, new Promise((resolve) => (answer = resolve))];
    await record('3', 'oak.png');
    const [, , made, ...others] = await shown();
    // The server lists the tree too by now, but it must not appear a second time beside the queued
    // one.
    expect([made, others]).toMatchObject([{ ti_tree_number: '3', waits: 'to be sent' }, []]);
    await service().deleteTree(made);
    expect(await shown()).toHaveLength(2);
    // Tells the device the tree's id. The deletion must then reach tree 23, or it would stay on
    // the server.
    answer({ status: true, data: { ti_id: 23 } });
    await vi.waitFor(() => expect(stored('post_requests')).toBeNull());
    expect(points).toMatchObject([{ ti_id: 21 }, { ti_id: 22 }]);
  });

  it('whose answer was lost are shown once also after their number was changed', async () => {
    // The second reply doesn't come at all, so the tree waits until the end of the test. The
    // server has it as number 3 and the device as 5: matched by number, it would be shown twice.
    answers = [0, new Promise(() => undefined)];
    await record('3');
    await change((await shown())[2], { ti_tree_number: '5' });
    expect((await shown()).map(({ ti_tree_number }) => ti_tree_number)).toEqual(['1', '2', '5']);
  });

  it('that are refused stand beside the one that has their number', async () => {
    // The first try makes tree 23 and the repeat is refused, so both the server's tree and the
    // refused one are to be seen.
    answers = [0, { status: false, message: 'There is a tree 3 already' }];
    await record('3');
    await vi.waitFor(async () =>
      expect(await shown()).toMatchObject([{}, {}, { ti_id: 23 }, { waits: 'refused' }]),
    );
  });

  it('are there with a change that was refused at first, also when nobody has looked at them since', async () => {
    await device.online(false);
    await change(points[0], { ti_cost: 80 });
    answers = [{ status: false, message: 'Not now' }];
    await device.online(true);
    expect(await shown()).toMatchObject([{ ti_cost: 80, waits: 'refused' }, {}]);
    // `answers` is empty by now, so this try succeeds. Nothing loads the trees before the network
    // goes, so the price of 80 has to come from the cache, which the service updates when a
    // refusal is over.
    await device.replay.sync();
    await device.online(false);
    expect(await shown()).toMatchObject([{ ti_cost: 80 }, {}]);
  });

  it('are deleted although changes with photos had waited', async () => {
    // The merge code for saves can't be loaded until this is set back, so both changes are queued
    // without it. The deletion must still get through and leave neither of them in the queue.
    isCodeThere = false;
    device.start();
    await device.online(false);
    const [, second] = points;
    await change(second, { ti_cost: 5 }, 'nest.png');
    await change({ ...second, ti_cost: 5 }, { ti_cost: 6 }, 'fork.png');
    isCodeThere = true;
    await service().removeTree({ ...second, ti_cost: 6 });
    await device.online(true);
    expect([stored('post_requests'), points]).toMatchObject([null, [{ ti_id: 21 }]]);
  });

  it('are there when the network goes again, though nobody has looked at them since', async () => {
    await record('3');
    await device.online(false);
    await record('4');
    await service().deleteTree(points[0]);
    // The queue is sent here, but `shown()` isn't called before the network goes again. The cache
    // must know by itself that 21 is gone and that the tree recorded offline, queued with a
    // temporary id, is now 24.
    await device.online(true);
    await device.online(false);
    const ids = (await shown()).map(({ ti_id, waits }) => [ti_id, waits]);
    expect(ids).toEqual([22, 23, 24].map((id) => [id, undefined]));
  });

  it('are shown at their new place while they are moved, and where they were when that is refused', async () => {
    answers = [{ status: false, message: 'Not yours' }];
    const answer = device.server.waitWith(SAVE);
    // Not awaited, as it can't end before the held request is answered.
    const moving = change(points[0], { ti_lat: 45 });
    await vi.waitFor(() => expect(device.server.paths).toContain(SAVE));
    expect(await shown()).toMatchObject([{ ti_lat: 45, waits: undefined }, {}]);
    answer({ status: false, message: 'Not yours' });
    expect([await moving, device.told]).toEqual(['failed', ['Not yours']]);
    expect(await shown()).toMatchObject([{ ti_lat: 44 }, {}]);
  });

  it('keep a corrected price when the same tree is moved on a screen that is still older', async () => {
    await device.online(false);
    const [before] = await shown();
    await change(before, { ti_cost: 900 });
    // Holds the save with the price of 900, so that the later changes are made while it is on its
    // way.
    const answer = device.server.waitWith(SAVE);
    const sending = device.online(true);
    await vi.waitFor(() => expect(device.server.paths).toContain(SAVE));
    const [old] = await shown();
    expect(await change(old, { ti_cost: 950 })).toBe('waiting');
    // without asking the server
    const now = await service().known(CLIENT);
    expect(now!.client.schemes[0].points).toMatchObject([{ ti_cost: 950 }, {}]);
    // `old` still has the price of 900, but here just the note differs from it. The 950 entered in
    // between must therefore stay.
    await change(old, { ti_remark: 'Ivy' });
    points[0] = tree({ ti_id: 21, ti_cost: 900 });
    answer({ status: true, data: points[0] });
    await sending;
    await vi.waitFor(() => expect(stored('post_requests')).toBeNull());
    // Ids from a request are text, hence the conversion.
    const saved = points.find(({ ti_id }) => Number(ti_id) === 21);
    expect(saved).toMatchObject({ ti_cost: '950', ti_remark: 'Ivy' });
  });

  it('get the next free number where a colleague has used the proposed one, also after they have waited', async () => {
    points.push(tree({ ti_id: 23, ti_tree_number: '3' }));
    expect(await add('3')).toBe('taken');
    await device.online(false);
    await add('5');
    await add('6');
    await record('7');
    points.push(tree({ ti_id: 25, ti_tree_number: '5' }));
    // Latitude 46 marks it as a colleague's: at 44, it would pass for the user's own tree 7 from
    // an earlier try.
    points.push(tree({ ti_id: 27, ti_tree_number: '7', ti_lat: 46 }));
    await device.online(true);
    const own = points.filter(({ ti_lat }) => Number(ti_lat) === 45);
    // The 3 was in use, which gave 4. After the wait, the server has 1 to 5 and 7, so the tree
    // proposed as 5 becomes 6. The next one then finds both 6 and 7 in use and becomes 8.
    expect(own.map(({ ti_tree_number }) => ti_tree_number)).toEqual(['4', '6', '8']);
    // this one was typed
    expect((await shown()).filter(({ waits }) => waits)).toMatchObject([{ ti_tree_number: '7' }]);
    // what belongs together stays in one line
    const told = device.told.join().replaceAll('\u00a0', ' ');
    expect(told).toContain('#3 → #4');
    expect(told).toContain('#5 → #6');
  });

  it('can swap their numbers without network', async () => {
    await device.online(false);
    // Takes the tree as it is shown now, so that each change starts from the number given last.
    const rename = async (id: number, ti_tree_number: string) => {
      const known = (await shown()).find(({ ti_id }) => ti_id === id)!;
      await change(known, { ti_tree_number });
    };
    // The server refuses a number in use, so 21 can't become 2 while 22 still has it. This free
    // number makes room for the swap, and must not get lost when queued changes are put together.
    await rename(21, '999');
    await rename(22, '1');
    await rename(21, '2');
    await rename(22, '50'); // a slip
    await rename(22, '1');
    await device.online(true);
    expect(stored('post_requests')).toBeNull();
    const numbers = points.map(({ ti_id, ti_tree_number }) => [Number(ti_id), ti_tree_number]);
    // Compared by id, as each save moves a tree to the end of `points`.
    expect(Object.fromEntries(numbers)).toEqual({ 21: '2', 22: '1' });
  });

  it('have one project and one estimate, also when these are saved again after a lost answer', async () => {
    const post = vi.spyOn(TestBed.inject(AskService), 'post');
    const project = { tis_name: 'Oak Hill', tis_client_id: CLIENT } as ProjectFields;
    const creations = [
      (tis_lat: number) => service().saveProject({ ...project, tis_lat }),
      () => service().createEstimate(points, 'new', ''),
    ];
    for (const create of creations) {
      post.mockClear();
      // No answer and a fault of the server are equally unclear: either way, the project or
      // estimate may have been made.
      for (const failure of [0, 500]) {
        device.server.answer = () => failure;
        await create(0);
      }
      device.server.answer = () => ({ status: true });
      await create(44);
      await create(44);
      const marks = post.mock.calls.map(([, body]) =>
        body instanceof FormData ? body.get(MARK) : (body as Payload)[MARK],
      );
      // Both failures and the first success share one key. The clear answer ends it, so that the
      // fourth call makes another record.
      expect(marks).toEqual([
        expect.any(String),
        marks[0],
        marks[0],
        expect.not.stringMatching(`${marks[0]}`),
      ]);
    }
  });

  it('have one estimate, also when a price was corrected after the answer for the first try was lost', async () => {
    const post = vi.spyOn(TestBed.inject(AskService), 'post');
    device.server.answer = () => 0;
    const answers = [];
    // The key depends on the lead, the project and the ids of the trees, not on prices. The second
    // try is thus a repeat, and `isRetry` tells that the estimate may have the price of 450.
    for (const ti_cost of [450, 540])
      answers.push(await service().createEstimate([tree({ ti_id: 21, ti_cost })], 'new', ''));
    const [first, second] = post.mock.calls.map(([, body]) => (body as Payload)[MARK]);
    expect(second).toBe(first);
    expect(answers).toMatchObject([{ isRetry: false }, { isRetry: true }]);
  });

  it('are in one estimate, also when some were added after the answer for the first try was lost', async () => {
    const post = vi.spyOn(TestBed.inject(AskService), 'post');
    const make = (...ids: number[]) =>
      service().createEstimate(
        ids.map((ti_id) => tree({ ti_id })),
        'new',
        '',
      );
    const sent = () =>
      post.mock.calls.splice(0).map(([, body]) => {
        const { lead_id, ti_ids, [MARK]: mark } = body as Payload;
        return { lead_id, ti_ids, mark };
      });
    device.server.answer = () => 0;
    await make(21, 22);
    const [{ mark }] = sent();
    const first = { lead_id: 'new', ti_ids: '[21, 22]', mark };
    device.server.answer = () => ({ status: true, data: { client_id: CLIENT, lead_id: 7 } });
    // an estimate for another lead comes in between
    await service().createEstimate([tree({ ti_id: 31 })], 5, '');
    sent();
    const made = await make(21, 22, 23);
    expect(made).toMatchObject({ data: { lead_id: 7 }, isRetry: true });
    // The first request is repeated as it was, with its key, and yields lead 7. The second then
    // sends all three trees to that lead, where one request for them would have made another lead.
    expect(sent()).toMatchObject([first, { lead_id: 7, ti_ids: '[21, 22, 23]' }]);
    // Tree 24 has nothing in common with the estimate begun before, so it gets a new lead.
    await make(24);
    expect(sent()).toMatchObject([{ lead_id: 'new', ti_ids: '[24]' }]);
  });

  it('can be in a second estimate once the user has found the first one, whose answer was lost', async () => {
    const post = vi.spyOn(TestBed.inject(AskService), 'post');
    device.server.answer = () => 0;
    await service().createEstimate(points, 'new', '');
    device.server.answer = () => ({ status: true, data: { client_id: CLIENT, lead_id: 7 } });
    // Success for an existing lead with the same trees settles the unclear try, so that its key is
    // forgotten.
    await service().createEstimate(points, 7, '');
    expect(await service().createEstimate(points, 'new', '')).toMatchObject({ isRetry: false });
    // Skips the request for lead 7 in the middle.
    const [first, , second] = post.mock.calls.map(([, body]) => (body as Payload)[MARK]);
    expect(second).not.toBe(first);
  });

  it('are in another new estimate once the first one, which never opened here, was saved elsewhere', async () => {
    device.server.answer = () => ({ status: true, data: { client_id: CLIENT, lead_id: 7 } });
    await service().createEstimate(points, 'new', '');
    // Lead 7 is still remembered, as no editor has shown its estimate. The service tries it first,
    // is refused, forgets it and begins anew, which gives lead 8 and no retry.
    device.server.answer = (_, body) =>
      (body as Payload).lead_id === 7
        ? { status: false, message: 'This lead has an estimate already' }
        : { status: true, data: { client_id: CLIENT, lead_id: 8 } };
    const next = await service().createEstimate(points, 'new', '');
    expect(next).toMatchObject({ data: { lead_id: 8 }, isRetry: false });
  });
});
