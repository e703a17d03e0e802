/*
 * Drives the pager with in-memory sources and checks what it asks for and which rows it then
 * shows. In most tests a request hangs until the test answers it, so answers can come late, out of
 * order or as failures; two longer tests use a source that computes its pages at once. The cases
 * cover scrolling, changed queries, both kinds of refresh and the switch between server and device
 * copies. A table at the end checks how paging fields of a reply are read.
 */
import { pageOf } from './list-rules';
import { Page, Pager } from './pager';

interface Row {
  _id: number;
}

const page = (ids: number[], hasMore = false, total = 57): Page<Row> => ({
  rows: ids.map((_id) => ({ _id })),
  total,
  hasMore,
});

/**
 * Requests land in `asked` in the order they are made and stay open until their `answer` is
 * called; calling it without a page stands for one that didn't come. `stored` holds the ids of the
 * device's copies, and `device.online` is read anew at each call, so a test can cut the network
 * halfway.
 */
function start(stored: number[] = []) {
  const asked: { what: string; answer: (page?: Page<Row>) => Promise<void> }[] = [];
  const device = { online: true };
  const pager = new Pager<Row, string>({
    online: () => device.online,
    page: (query, number) =>
      new Promise((resolve) =>
        asked.push({
          what: `${query} ${number}`,
          // The timer fires only after the pending promise callbacks have run, so once `answer` is
          // awaited the pager has updated its signals and made any follow-up request.
          answer: (page) => (resolve(page), new Promise((done) => setTimeout(done))),
        }),
      ),
    stored: async () => page(stored).rows,
  });
  return { pager, asked, device, ids: () => pager.rows().map(({ _id }) => _id) };
}

describe('Pager', () => {
  it('asks for each page once, lists each record once, and stops at the end', async () => {
    const { pager, asked, ids } = start();
    void pager.start('oak');
    void pager.more();
    await asked[0].answer(page([9, 8], true));
    // Both calls come before the answer and share one load, which is why "oak 2" is listed once
    // below.
    void pager.more();
    void pager.more();
    await asked[1].answer(page([8, 7]));
    expect(await pager.more()).toBe(false);
    expect(asked.map(({ what }) => what)).toEqual(['oak 1', 'oak 2']);
    expect([ids(), pager.total(), pager.loading()]).toEqual([[9, 8, 7], 57, false]);
  });

  it.each([
    ['a colleague', () => undefined],
    ['the user', (pager: Pager<Row, string>) => pager.remove(9)],
  ])(
    'skips no row that has moved to a page before, as %s has deleted one above',
    async (_, act) => {
      const { pager, asked, ids } = start();
      void pager.start('');
      await asked[0].answer(page([9, 8], true));
      act(pager);
      const left = ids();
      void pager.more();
      // The total falls from 57 to 56, so one record is gone and row 7 has moved up to page 1. The
      // pager therefore loads page 1 again before it joins page 2. `remove` lowers only the shown
      // total, not the server's count, so the user's own deletion is noticed in the same way.
      await asked[1].answer(page([6, 5], true, 56));
      await asked[2]?.answer(page([8, 7], true, 56));
      expect([ids(), pager.total()]).toEqual([[...left, 7, 6, 5], 56]);
      void pager.more();
      expect(asked.map(({ what }) => what)).toEqual([' 1', ' 2', ' 1', ' 3']);
    },
  );

  it('lets no late answer, nor its failure, touch a newer query', async () => {
    const { pager, asked, ids } = start();
    const outcomes = ['o', 'oa', 'oak'].map((text) => pager.start(text));
    // The failed first query falls back on the stored records, but is no longer wanted by then. It
    // must not end the loading state of the newest one.
    await asked[0].answer(undefined);
    expect([pager.loading(), pager.failed()]).toEqual([true, false]);
    await asked[2].answer(page([3]));
    await asked[1].answer(page([1, 2], true));
    expect([ids(), pager.hasMore()]).toEqual([[3], false]);
    expect(await Promise.all(outcomes)).toEqual([false, false, true]);
  });

  it('keeps its rows after a failure, and asks for the same page again', async () => {
    const { pager, asked, ids } = start([1]);
    void pager.start('');
    await asked[0].answer(page([9], true));
    void pager.more();
    // The stored copy 1 must not replace row 9, because the listed rows already answer this query.
    await asked[1].answer(undefined);
    expect([ids(), pager.loading(), pager.failed()]).toEqual([[9], false, true]);
    void pager.more();
    await asked[2].answer(page([4]));
    expect([asked[2].what, ids(), pager.failed()]).toEqual([' 2', [9, 4], false]);
  });

  it('refreshes the newest rows and those in view, all at once or not at all', async () => {
    // the server's list, in pages of ten
    let ids = Array.from({ length: 1000 }, (_, place) => 5000 - place);
    let asked: number[] = [];
    let fails = false;
    const pager = new Pager<Row, string>({
      online: () => true,
      page: async (_, number) => {
        asked.push(number);
        // Page 1 still comes, so the refresh breaks off halfway and the test can see that no part
        // of it is shown.
        if (fails && number > 1) return undefined;
        const rows = ids.slice((number - 1) * 10, number * 10).map((_id) => ({ _id }));
        return { rows, total: ids.length, hasMore: number * 10 < ids.length };
      },
      stored: async () => [],
    });
    const listed = () => pager.rows().map(({ _id }) => _id);
    await pager.start('');
    while (listed().length < 500) await pager.more();
    const { 0: first, length } = listed();
    const beginning = pager.beginning();

    pager.seen = [303, 308];
    // `seen` includes its last place while `slice` excludes its end, hence 309 for 308.
    const inView = listed().slice(303, 309);
    // two are made; of those that were there one above, one in view and one below are gone
    ids = [5002, 5001, ...ids].filter(
      (id) => ![first - 100, inView[2], inView[5] - 50].includes(id),
    );
    asked = [];
    fails = true;
    expect([await pager.refresh(), listed().length]).toEqual([false, length]);
    fails = false;
    asked = [];
    // The failed refresh is still pending in the pager, so `more` repeats it instead of loading
    // the next page. Page 1 reaches the old top row; the seen rows are then sought from place 303
    // - 1 = 302, which is page 31. Two requests are enough, where reading all the way down would
    // take 31.
    expect(await pager.more()).toBe(true);
    expect(asked.length).toBeLessThan(4);
    expect(listed().slice(0, 3)).toEqual([5002, 5001, 5000]);
    expect(listed().filter((id) => inView.includes(id))).toEqual(
      inView.filter((id) => id !== inView[2]),
    );
    // 1000 records, two more and three fewer, make 999.
    expect([pager.total(), pager.beginning() === beginning]).toEqual([999, true]);

    const end = listed().at(-1)!;
    await pager.more();
    expect(listed().slice(-11)).toEqual(ids.slice(ids.indexOf(end)).slice(0, 11));
  });

  it('refreshes without a sign for a user who has not asked, and goes on when they scroll meanwhile', async () => {
    const { pager, asked, ids } = start();
    void pager.start('');
    expect(await pager.refreshQuietly()).toBe(false); // the first page is on its way
    await asked[0].answer(page([9, 8], true));

    void pager.refreshQuietly();
    expect([pager.loading(), asked.length]).toEqual([false, 2]);
    // A quiet failure puts the former run back, so the list can still go on from page 2.
    await asked[1].answer(undefined);
    expect([ids(), pager.loading(), pager.failed(), pager.hasMore()]).toEqual([
      ...[[9, 8], false, false, true],
    ]);

    void pager.refreshQuietly();
    // Scrolling turns the quiet refresh into a visible one that also loads the page after it,
    // hence the request for page 2 below.
    void pager.more();
    expect(pager.loading()).toBe(true);
    await asked[2].answer(page([10, 9, 8], true));
    await asked[3].answer(page([7]));
    expect(asked.map(({ what }) => what)).toEqual([' 1', ' 1', ' 1', ' 2']);
    expect([ids(), pager.loading()]).toEqual([[10, 9, 8, 7], false]);
  });

  it("shows the device's copies without network, and begins anew when it's back", async () => {
    const { pager, asked, device, ids } = start([2, 1]);
    void pager.start('');
    await asked[0].answer(page([9], true));
    device.online = false;
    expect(await pager.more()).toBe(true);
    expect([ids(), pager.total(), asked.length]).toEqual([[2, 1], 2, 1]);
    device.online = true;
    // Showing copies sets the next page back to 1, so `more` asks again although `hasMore` is
    // false.
    void pager.more();
    expect(asked[1].what).toBe(' 1');
  });

  it.each([
    ['stays where the user is', [7, 6], true],
    ['begins anew if the row that the user saw is gone', [6, 5], false],
  ])("when the network is back a refresh of the device's copies %s", async (_, second, stays) => {
    const { pager, asked, device, ids } = start([9, 7, 6]);
    void pager.start('');
    await asked[0].answer(page([9, 8], true));
    device.online = false;
    await pager.refresh();
    const beginning = pager.beginning();
    // Places 1 and 2 are the copies 7 and 6. Pages are loaded until one reaches down to id 6, and
    // the place is kept only if row 7 is among them.
    pager.seen = [1, 2];
    device.online = true;
    void pager.refresh();
    await asked[1].answer(page([9, 8], true));
    await asked[2].answer(page(second, true));
    expect([ids(), pager.beginning() === beginning]).toEqual([[9, 8, ...second], stays]);
  });

  it('is loaded soon when the network is back, although the user sees the copy of a very old record', async () => {
    let [isOnline, asked] = [true, 0];
    const pager = new Pager<Row, string>({
      online: () => isOnline,
      page: async (_, number) => {
        asked++;
        const newest = 10_000 - number * 20;
        return page(
          Array.from({ length: 20 }, (_, place) => newest - place),
          newest > 20,
        );
      },
      stored: async () => page([9980, 9979, 5]).rows,
    });
    await pager.start('');
    isOnline = false;
    await pager.refresh();
    // The last row in view is record 5, which the server lists on page 499. Loading stops at 100
    // rows instead, after five pages of 20.
    pager.seen = [0, 2];
    [isOnline, asked] = [true, 0];
    await pager.refresh();
    expect(asked).toBeLessThan(10);
    expect([pager.rows()[0]._id, pager.hasMore()]).toEqual([9980, true]);
  });

  it("shows the device's copies for a query that the server doesn't answer", async () => {
    const { pager, asked, ids } = start([2, 1]);
    void pager.start('');
    await asked[0].answer(page([9], true));
    void pager.start('elm');
    await asked[1].answer(undefined);
    expect([ids(), pager.failed()]).toEqual([[2, 1], true]);
    void pager.more();
    expect(asked[2].what).toBe('elm 1');
  });
});

// A total that isn't an integer, such as the text '57', counts as 0. `has_more_pages` wins over
// the comparison with `last_page`, and without either there is no further page.
it.each([
  [{ total: 57, last_page: 3 }, 2, 57, true],
  [{ total: 57, last_page: 3 }, 3, 57, false],
  [{ total: '57', last_page: 3, has_more_pages: false }, 1, 0, false],
  [{}, 1, 0, false],
])('reads the paging %j of page %i', (paging, number, total, hasMore) => {
  expect(pageOf([1], number, paging)).toMatchObject({ total, hasMore });
});
