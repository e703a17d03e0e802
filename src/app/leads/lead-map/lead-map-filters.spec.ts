/*
 * Runs the map's filter rules against a fixed day and four pins: two leads, a task and a user.
 * Each case names only what differs from the default filters, and `filtersWith` fills in the rest.
 * The tables check which pins pass, which days a date option stands for and how many filters are
 * counted.
 */
import { defaultLeadFilters, type LeadMapFilters } from '../../company/filters/filters.model';
import { countMapFilters, mapFilter, taskDays } from './lead-map-filters';
import type { MapPin } from './map-pins';

/**
 * Passed in as today, so the expected days don't depend on the clock.
 */
const TODAY = '2026-03-02';

type Changes = { [Part in keyof LeadMapFilters]?: Partial<LeadMapFilters[Part]> };

/**
 * Merges within each part, so a case that hides one tab leaves the others at their defaults.
 */
function filtersWith({ tabs, leads, tasks, search = '' }: Changes): LeadMapFilters {
  const all = defaultLeadFilters();
  return {
    tabs: { ...all.tabs, ...tabs },
    leads: { ...all.leads, ...leads },
    tasks: { ...all.tasks, ...tasks },
    search,
  };
}

/**
 * The first lead has an estimator and the second has -1, for none. The task falls wholly on the
 * day before `TODAY`, so "yesterday" finds it and "today" does not.
 */
const pins = [
  {
    id: 'oak',
    tab: 'lead',
    no: '20001-L',
    address: '305 Elm Street',
    clientName: 'ليلى حداد',
    estimatorId: 1,
    statusId: 1,
    date_created: '2026-03-01',
    services: [101, 125],
    tags: [4],
    priority: 'Emergency',
  },
  {
    id: 'elm',
    tab: 'lead',
    no: '20002-L',
    address: '88 Willow Bend',
    clientName: 'Hélène Bélanger',
    estimatorId: -1,
    statusId: 2,
    date_created: '2026-02-10',
    services: [],
    tags: [],
    priority: 'Regular',
  },
  {
    id: 'visit',
    tab: 'task',
    no: '20002-L',
    address: '88 Willow Bend',
    clientName: 'Hélène Bélanger',
    task_category: 3,
    task_start_date: '2026-03-01 09:00:00',
    task_end_date: '2026-03-01 10:00:00',
    ass_id: 2,
  },
  { id: 'Olivia', tab: 'user' },
] satisfies MapPin[];

// Ids within one list are alternatives, while different lists must all match: services 125 or 9
// find the first lead, but service 125 with bundle 9 finds no lead. Search ignores accents and may
// spread its words over several fields. It leaves users alone, so the last pin is missing only
// where its tab is off. A range with one end does not filter.
it.each<[Changes, string]>([
  [{}, 'oak elm visit Olivia'],
  [{ tabs: { leads: false, users: false } }, 'visit'],
  [{ tabs: { tasks: false, users: false } }, 'oak elm'],
  [{ search: 'helene 20002' }, 'elm visit Olivia'],
  [{ search: 'حداد' }, 'oak Olivia'],
  [{ search: 'priority' }, 'Olivia'],
  [{ leads: { servicesId: [125, 9] } }, 'oak visit Olivia'],
  [{ leads: { servicesId: [125], bundlesId: [9] } }, 'visit Olivia'],
  [{ leads: { tagsId: [4] } }, 'oak visit Olivia'],
  [{ leads: { priority: 'Regular' } }, 'elm visit Olivia'],
  [{ leads: { estimatorsId: [null] } }, 'elm visit Olivia'],
  [{ leads: { estimatorsId: [null, 1] } }, 'oak elm visit Olivia'],
  [{ leads: { status_ids: [2] } }, 'elm visit Olivia'],
  [{ leads: { dateFrom: '2026-02-01', dateTo: '2026-02-10' } }, 'elm visit Olivia'],
  [{ leads: { dateFrom: '2026-02-20' } }, 'oak elm visit Olivia'],
  [{ tasks: { estimator: [1] } }, 'oak elm Olivia'],
  [{ tasks: { categories: [3, 4], estimator: [2] } }, 'oak elm visit Olivia'],
  [{ tasks: { dateOption: 0 } }, 'oak elm Olivia'],
  [{ tasks: { dateOption: 1 } }, 'oak elm visit Olivia'],
  [{ tasks: { dateOption: 6, date: ['2026-03-01', '2026-03-01'] } }, 'oak elm visit Olivia'],
])('with %j the map shows %s', (changes, shown) => {
  const passing = pins.filter(mapFilter(filtersWith(changes), TODAY));
  expect(passing.map(({ id }) => id).join(' ')).toBe(shown);
});

// Both ends count: seven days up to 2026-03-02 begin on 2026-02-24. The stored days of 2020 must
// not show through, as only the custom option uses them.
it.each([
  [2, ['2026-02-24', '2026-03-02']],
  [3, ['2026-02-01', '2026-03-02']],
  [4, ['2026-03-01', '2026-03-31']],
  [5, ['2026-02-01', '2026-02-28']],
  [-1, []],
])('the date option %d means %j, whatever was stored with it', (dateOption, days) => {
  const tasks = { ...defaultLeadFilters().tasks, dateOption, date: ['2020-01-01', '2020-01-02'] };
  expect(taskDays(tasks, TODAY)).toEqual(days);
});

// In the third case the category and the day count as two although tasks are hidden, and as none
// when only shown kinds count. The search text is not counted.
it.each<[Changes, number, number]>([
  [{}, 0, 0],
  [{ leads: { dateFrom: '2026-02-01', dateTo: '2026-02-10' } }, 1, 1],
  [{ tabs: { tasks: false }, tasks: { categories: [3], dateOption: 0 }, search: 'oak' }, 2, 0],
  [{ tabs: { leads: false }, leads: { priority: 'Regular', tagsId: [4] } }, 2, 0],
])('%j counts as %d filters, %d of them for what is shown', (changes, all, shown) => {
  const filters = filtersWith(changes);
  expect([countMapFilters(filters), countMapFilters(filters, true)]).toEqual([all, shown]);
});
