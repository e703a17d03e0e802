/*
 * Checks, row by row, how the filters for the map become a request body, including old names for
 * statuses and tags known only by name.
 */
import { workorderSearchBody } from './workorder-search';

/**
 * Gives undefined for 'gone', so that row shows an unknown tag being left out.
 */
const tagId = (name: string) => ({ Oak: 4, Elm: 5 })[name];

describe('the search for work orders', () => {
  // A price filter is expected in each body, empty unless the row has its own: a lower bound of 0
  // is dropped, which leaves { to: 500 }.
  it.each([
    [{}, {}],
    [{ statusIds: [], status_ids: [2], search: '' }, { status_ids: [2] }],
    [{ statusIds: [3], status_ids: [2] }, { status_ids: [3] }],
    [{ tagNames: ['Oak', 'gone', 'Elm'] }, { search_tags: [4, 5] }],
    [{ tagsId: [7], tagNames: ['Oak'] }, { search_tags: [7] }],
    [{ estimatorsId: [null, 12] }, { filter_estimator: [9999, 12] }],
    [{ estimatorsId: [99999, 0] }, { filter_estimator: [9999, 9999] }],
    [{ totalFrom: 0, totalTo: 500 }, { filter_estimate_price: { to: 500 } }],
    [{ isScheduled: true, crewsId: [] }, { filter_schedules: [1] }],
  ])('of %j asks for %j', (filters, body) =>
    expect(workorderSearchBody(filters, tagId)).toEqual({ filter_estimate_price: {}, ...body }),
  );
});
