import { computed } from '@angular/core';
import type { ListType } from '../../company/filters/filters.model';
import { priorityNames } from '../../company/models/lead.model';
import type { WFormConfig, WFormElementSpec } from '../wform/wform.model';
import type { FilterFields } from './filter-fields';

/** Data and callbacks for the filters' form. The functions are called again when a signal in them changes. */
export interface FiltersFormParts {
  page: ListType;
  values: FilterFields;
  text(key: string): string;
  online(): boolean;
  offersEstimators(): boolean;
  taxes(): string[];
  clientTypes: string[];
  priorities(): string[];
  brands(): object[];
  statuses(): object[];
  disabledStatuses(): number[];
  clear(): void;
}

/** Translation keys of the words that the server uses. */
const WORDS: Record<string, string> = {
  Any: 'c.any',
  Residential: 'x.residential',
  Commercial: 'x.commercial',
  Municipal: 'x.municipal',
  ...priorityNames,
};

/** Functions for the members of an entry that change with signals. */
type Live = { [Member in keyof WFormElementSpec]?: () => WFormElementSpec[Member] };

/**
 * Creates an entry whose members follow signals. The entry object stays the same, so that open menus and typed text
 * survive when translations or the configuration arrive.
 */
function entry(fixed: WFormElementSpec, live: Live, isShown = () => true): WFormElementSpec {
  for (const [member, read] of Object.entries({ ...live, hidden: () => !isShown() })) {
    Object.defineProperty(fixed, member, { get: computed<unknown>(read) });
  }
  return fixed;
}

/** The form with the filters of a list. It always contains all controls, and shows those that suit the list. */
export function filtersForm(parts: FiltersFormParts): WFormConfig {
  const { page, values, text, online, taxes, brands } = parts;
  const on =
    (...pages: ListType[]) =>
    () =>
      pages.includes(page);
  const onlineOn = (only: ListType) => () => page === only && online();
  const named = (id: string, word: string) => ({ id, name: text(WORDS[word] ?? word) });
  const clientTypes = () => parts.clientTypes.map((type, place) => named(String(place), type));
  const priorities = () => parts.priorities().map((priority) => named(priority, priority));

  const slot = (custom: string, isShown?: () => boolean) => entry({ custom }, {}, isShown);
  const control =
    (kind: WFormElementSpec) =>
    (input: keyof FilterFields, label: string, isShown: () => boolean, live: Live = {}) =>
      entry({ ...kind, input, set: values[input] }, { ...live, label: () => text(label) }, isShown);
  const select: WFormElementSpec = { module: 'wselect', filtersClearBtn: true };
  const one = control(select);
  const several = control({ ...select, multiple: true });
  const searched = control({ ...select, multiple: true, searchable: true });
  const checkbox = control({ module: 'winput', type: 'checkbox' });
  const line = control({ module: 'winput' });

  const fields = [
    slot('dateSelect', () => page !== 'client' || online()),
    several('clientsTaxes', 'cl.clientTax', on('client'), { items: taxes }),
    several('leadsTaxes', 'cl.projectTax', on('invoice'), { items: taxes }),
    one('userType', 'cl.clientType', on('client'), { items: clientTypes }),
    slot('price', () => page === 'estimate' || (page === 'client' && online())),
    slot('estimator', parts.offersEstimators),
    one('priority', 'c.priority', on('lead'), { items: priorities }),
    searched('brandsIds', 'c.brands', () => brands().length > 1, { items: brands }),
    slot('selectServices', on('lead', 'estimate', 'workorder')),
    searched('status_ids', 'c.status', () => page !== 'client', {
      items: parts.statuses,
      disabledItems: parts.disabledStatuses,
    }),
    slot('selectTags'),
    checkbox('isConfirmed', 'l.onlyConfirmedEst', onlineOn('client')),
    checkbox('isOverpaid', 'l.onlyOverpaid', on('invoice')),
    checkbox('isScheduled', 'l.onlyScheduled', onlineOn('workorder')),
    slot('suggestDateFrom', onlineOn('workorder')),
    slot('suggestDateTo', onlineOn('workorder')),
    line('workorderDescription', 'x.serviceDescription', onlineOn('workorder'), {
      placeholder: () => text('x.searchForDescription'),
    }),
  ];
  const buttons = [
    entry(
      { module: 'wbutton', type: 'light', click: parts.clear },
      { label: () => text('c.clear') },
    ),
    entry({ module: 'wbutton', type: 'primary' }, { label: () => text('c.apply') }),
  ];
  return {
    components: [
      { boxclass: 'modal-scroll', components: fields },
      { boxclass: 'modal-footer', components: buttons },
    ],
  };
}
