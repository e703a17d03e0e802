/*
 * Decides which pins the lead map shows and how many filters its button reports. `mapFilter` turns
 * the filters and today's day into a test for one pin, which first looks at the pin's tab, then at
 * the rules for its kind and last at the search text. The days for tasks come from `taskDays`,
 * which the filter dialog uses as well. Counting is separate and needs no pins.
 */
import { hasAllWords } from '../../core/text';
import { addDays, addMonths, Day, firstOfMonth } from '../../core/calendar';
import { isInDateRange, matchesIdFilter } from '../../offline/lists/list-rules';
import type { LeadFilters, LeadMapFilters } from '../../company/filters/filters.model';
import type { LeadPin } from '../lead-marker';
import type { MapPin, TaskPin } from './map-pins';

// ── the dates of tasks ──

const ANY_DATE = -1;
export const CUSTOM_DATE = 6;

interface DateOption {
  id: number;
  label: string;
  /** The first and the last day of the option, both included. */
  range?: (today: Day) => [from: Day, to: Day];
}

/**
 * Ranges are functions of today, so a stored option moves along with the calendar. Both ends
 * count, which is why seven days go back only six. Options without a `range` have no days of their
 * own.
 */
export const DATE_OPTIONS: readonly DateOption[] = [
  { id: ANY_DATE, label: 'c.notSelected' },
  { id: 0, label: 'c.today', range: (today) => [today, today] },
  { id: 1, label: 'c.yesterday', range: (today) => [addDays(today, -1), addDays(today, -1)] },
  { id: 2, label: 'c.last7Days', range: (today) => [addDays(today, -6), today] },
  { id: 3, label: 'c.last30Days', range: (today) => [addDays(today, -29), today] },
  { id: 4, label: 'e.thisMonth', range: (today) => monthFrom(firstOfMonth(today)) },
  {
    id: 5,
    label: 'e.lastMonth',
    // Goes to the first of the month before stepping back, as that day exists in every month:
    // 2026-03-02 becomes 2026-03-01, then 2026-02-01.
    range: (today) => monthFrom(addMonths(firstOfMonth(today), -1)),
  },
  { id: CUSTOM_DATE, label: 'c.customDate' },
];

/**
 * The last day is the one before the next month begins, whatever the month's length: 2026-02-01
 * leads to 2026-03-01 and back to 2026-02-28.
 */
const monthFrom = (first: Day): [Day, Day] => [first, addDays(addMonths(first, 1), -1)];

/** The first and last day of the tasks to show. "Last 7 days" is counted from today, whenever it was chosen. */
export function taskDays({ dateOption, date }: LeadMapFilters['tasks'], today: Day): Day[] {
  if (dateOption === CUSTOM_DATE) return date ?? [];
  // No option, an unknown one and `ANY_DATE` all end as an empty array, which means no limit on
  // the days.
  return DATE_OPTIONS.find(({ id }) => id === dateOption)?.range?.(today) ?? [];
}

// ── what is shown ──

/** Returns the test that a marker has to pass to be shown. */
export function mapFilter(filters: LeadMapFilters, today: Day): (pin: MapPin) => boolean {
  const { tabs, leads, tasks, search } = filters;
  // Worked out once for all pins, so a test kept past midnight still uses the old day.
  const days = taskDays(tasks, today);
  const isFound = ({ no, address, clientName }: LeadPin | TaskPin) =>
    !search || hasAllWords([no, address, clientName], search);
  return (pin) => {
    switch (pin.tab) {
      case 'lead':
        return tabs.leads && leadPasses(pin, leads) && isFound(pin);
      case 'task':
        return tabs.tasks && taskPasses(pin, tasks, days) && isFound(pin);
      // Users have neither number nor address to search, so only their tab decides.
      case 'user':
        return tabs.users;
    }
  };
}

function leadPasses(pin: LeadPin, filters: LeadFilters): boolean {
  const { dateFrom, dateTo } = filters;
  // Dates exclude a lead only if both ends and its creation date are known.
  const hasRange = !!dateFrom && !!dateTo && !!pin.date_created;
  // Every filter has to pass. Bundles and products are looked up in `pin.services` too, as a pin
  // keeps all its items there. An estimator of -1 becomes `null`, the value that the dialog stores
  // for "not assigned".
  return (
    matchesIdFilter(filters.bundlesId, pin.services) &&
    matchesIdFilter(filters.productsId, pin.services) &&
    matchesIdFilter(filters.servicesId, pin.services) &&
    matchesIdFilter(filters.tagsId, pin.tags) &&
    matchesIdFilter(filters.estimatorsId, [pin.estimatorId === -1 ? null : pin.estimatorId]) &&
    matchesIdFilter(filters.status_ids, [pin.statusId]) &&
    (!filters.priority || filters.priority === pin.priority) &&
    (!hasRange || isInDateRange(pin.date_created, filters))
  );
}

function taskPasses(
  pin: TaskPin,
  { estimator, categories }: LeadMapFilters['tasks'],
  [from, to]: Day[],
): boolean {
  // The first ten characters are the day, and days written this way sort as text. The task has to
  // lie wholly within the range: one that runs from 2026-03-01 to 2026-03-02 fails for 2026-03-01
  // alone. Empty `days` leave `from` and `to` undefined, so the dates are not checked.
  const { task_start_date: start, task_end_date: end } = pin;
  const hasRange = !!from && !!to && !!start && !!end;
  return (
    matchesIdFilter(estimator, [pin.ass_id]) &&
    matchesIdFilter(categories, [pin.task_category]) &&
    (!hasRange || (start.slice(0, 10) >= from && end.slice(0, 10) <= to))
  );
}

// ── the count on the filters' button ──

/** Counts the active filters, on request only those of the kinds that are shown. A range of days counts once. */
export function countMapFilters(
  filters: LeadMapFilters | null | undefined,
  onlyShown = false,
): number {
  if (!filters) return 0;
  const { tabs, leads, tasks } = filters;
  const lists = [leads.servicesId, leads.productsId, leads.bundlesId, leads.estimatorsId];
  const ofLeads = [
    ...[...lists, leads.tagsId, leads.status_ids].map((ids) => ids?.length),
    leads.priority,
    leads.period,
    leads.dateFrom || leads.dateTo,
  ];
  // The comparison is needed because "today" has the id 0, which would be lost as falsy below.
  const ofTasks = [
    tasks.estimator?.length,
    tasks.categories?.length,
    (tasks.dateOption ?? ANY_DATE) !== ANY_DATE,
  ];
  // A list gives its length, so it counts once however many ids it holds, and an empty one drops
  // out.
  return [
    ...(!onlyShown || tabs.leads ? ofLeads : []),
    ...(!onlyShown || tabs.tasks ? ofTasks : []),
  ].filter(Boolean).length;
}
