/*
 * Exercises the merge of two people's edits to one crew, from request bodies to a request body
 * again. Each case turns the seen, own and colleague's bodies into keyed rows with `withItems`,
 * merges them, and converts the result back with `withItemLists`, which also restores a chosen
 * leader or driver. The last test covers which removed members are reported as staying.
 */
import { mergeThree } from '../../../offline/merge/three-way';
import type { TeamModel } from '../../../company/models/schedule.model';
import { teamPayload } from '../schedule-payload';
import { keptByColleague, withItemLists, withItems } from './crew-items';

/**
 * The first member and the truck share the id 4 on purpose: rows must be told apart as "user 4"
 * and "equipment 4", not by the number alone.
 */
const [DIEGO, NIA, AMIR, TRUCK, SAW] = [4, 5, 8, 4, 30];

/** Builds a crew from a text such as "4 [4<5] 8": members 4 and 8, and between them machine 4, driven by member 5. */
const crew = (items: string, more: Partial<TeamModel> = {}) =>
  teamPayload(
    {
      ...{ _id: 7, leaderId: DIEGO, tools: [], ...more },
      items: items.split(' ').map((item) => {
        // A plain number doesn't match, so `machine` is undefined and the item is a member; "[4<]"
        // gives an empty driver, which becomes undefined.
        const [, machine, driver] = /^\[(\d+)<(\d*)\]$/.exec(item) ?? [];
        return machine
          ? { _id: Number(machine), type: 'equipment', driverId: Number(driver) || undefined }
          : { _id: Number(item), type: 'user' };
      }),
    },
    '2026-03-05',
  );
const tools = (...ids: number[]) => ({ tools: ids.map((_id) => ({ _id })) });
const seen = crew(`${DIEGO} ${NIA} [${TRUCK}<${NIA}]`, tools(SAW));

it.each<[string, ReturnType<typeof crew>, ReturnType<typeof crew>, ReturnType<typeof crew>]>([
  [
    'one who has joined, and another order',
    crew(`[${TRUCK}<${NIA}] ${DIEGO} ${NIA}`, tools(SAW)),
    crew(`${DIEGO} ${NIA} [${TRUCK}<${NIA}] ${AMIR}`, tools(SAW)),
    crew(`[${TRUCK}<${NIA}] ${AMIR} ${DIEGO} ${NIA}`, tools(SAW)),
  ],
  [
    'another driver, and a second saw',
    crew(`${DIEGO} ${NIA} [${TRUCK}<${DIEGO}]`, tools(SAW)),
    crew(`${DIEGO} ${NIA} [${TRUCK}<${NIA}]`, tools(SAW, SAW)),
    crew(`${DIEGO} ${NIA} [${TRUCK}<${DIEGO}]`, tools(SAW, SAW)),
  ],
  [
    'a leader whom the other has taken out',
    crew(`${DIEGO} ${NIA} [${TRUCK}<${NIA}]`, { leaderId: NIA, ...tools(SAW) }),
    crew(`${DIEGO} [${TRUCK}<]`, tools(SAW)),
    crew(`${DIEGO} [${TRUCK}<] ${NIA}`, { leaderId: NIA, ...tools(SAW) }),
  ],
])('two people change a crew: %s', (_, mine, theirs, expected) => {
  // Rows are matched by `item`; a second saw is "tool 30 1" beside "tool 30 0", so it counts as an
  // added row.
  const shape = { rows: { items: { id: 'item' }, tools: { id: 'item' } } };
  const [before, own, saved] = [seen, mine, theirs].map((body) => withItems({ ...body }));
  const { merged, clashes } = mergeThree([before], own, saved, shape);
  expect(clashes).toEqual([]);
  expect(withItemLists(merged, saved)).toEqual({ ...expected });
});

it('tells who stays although the user has removed them, and not whom the user has chosen', () => {
  const without = withItems({ ...crew(`${DIEGO}`), team_leader_user_id: NIA });
  const led = withItems({ ...crew(`${DIEGO} ${NIA}`, { leaderId: NIA }) });
  expect(keptByColleague(without, led)).toEqual([NIA]);
  // Here the colleague's crew lacks member 5 too, so nobody was kept against the user's wish.
  expect(keptByColleague(without, withItems({ ...crew(`${DIEGO}`) }))).toEqual([]);
});
