import { pageOf } from './list-rules';
import { Page, Pager } from './pager';

interface Row {
  _id: number;
}

const page = (ids: number[], hasMore = false): Page<Row> => ({
  rows: ids.map((_id) => ({ _id })),
  total: 57,
  hasMore,
});

function start(stored: number[] = []) {
  const asked: { what: string; answer: (page?: Page<Row>) => Promise<void> }[] = [];
  const device = { online: true };
  const pager = new Pager<Row, string>({
    online: () => device.online,
    page: (query, number) =>
      new Promise((resolve) =>
        asked.push({
          what: `${query} ${number}`,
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
    void pager.more();
    void pager.more();
    await asked[1].answer(page([8, 7]));
    expect(await pager.more()).toBe(false);
    expect(asked.map(({ what }) => what)).toEqual(['oak 1', 'oak 2']);
    expect([ids(), pager.total(), pager.loading()]).toEqual([[9, 8, 7], 57, false]);
  });

  it('lets no late answer, nor its failure, touch a newer query', async () => {
    const { pager, asked, ids } = start();
    const outcomes = ['o', 'oa', 'oak'].map((text) => pager.start(text));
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
    await asked[1].answer(undefined);
    expect([ids(), pager.loading(), pager.failed()]).toEqual([[9], false, true]);
    void pager.more();
    await asked[2].answer(page([4]));
    expect([asked[2].what, ids(), pager.failed()]).toEqual([' 2', [9, 4], false]);
  });

  it('takes the same pages anew, all at once, or none of them', async () => {
    const { pager, asked, ids } = start();
    void pager.start('');
    await asked[0].answer(page([9, 8], true));
    void pager.more();
    await asked[1].answer(page([7, 6], true));

    void pager.refresh();
    await asked[2].answer(page([10, 9], true));
    expect(ids()).toEqual([9, 8, 7, 6]);
    await asked[3].answer(undefined);
    expect([ids(), pager.failed()]).toEqual([[9, 8, 7, 6], true]);
    void pager.more();
    await asked[4].answer(page([10, 9], true));
    await asked[5].answer(page([7, 6], true));
    expect(ids()).toEqual([10, 9, 7, 6]);
    void pager.more();
    expect(asked.map(({ what }) => what)).toEqual([1, 2, 1, 2, 1, 2, 3].map((n) => ` ${n}`));
  });

  it("shows the device's copies without network, and begins anew when it's back", async () => {
    const { pager, asked, device, ids } = start([2, 1]);
    void pager.start('');
    await asked[0].answer(page([9], true));
    device.online = false;
    expect(await pager.more()).toBe(true);
    expect([ids(), pager.total(), asked.length]).toEqual([[2, 1], 2, 1]);
    device.online = true;
    void pager.more();
    expect(asked[1].what).toBe(' 1');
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

it.each([
  [{ total: 57, last_page: 3 }, 2, 57, true],
  [{ total: 57, last_page: 3 }, 3, 57, false],
  [{ total: '57', last_page: 3, has_more_pages: false }, 1, 0, false],
  [{}, 1, 0, false],
])('reads the paging %j of page %i', (paging, number, total, hasMore) => {
  expect(pageOf([1], number, paging)).toMatchObject({ total, hasMore });
});
