import type { ListType } from '../../signin/filters/filters.model';
import type { WFormConfig, WFormElementSpec } from '../wform/wform.model';
import type { FilterFields } from './filter-fields';

/** What the form is made of. The functions are asked again when a signal in them changes. */
export interface FiltersFormParts {
  page: ListType;
  values: FilterFields;
  text(key: string): string;
  online(): boolean;
  offersEstimators(): boolean;
  taxes: string[];
  clientTypes: string[];
  priorities: string[];
  brands: object[];
  statuses: object[];
  disabledStatuses(): number[];
  clear(): void;
}

/** The server's words, by the keys of their texts. */
const WORDS: Record<string, string> = {
  Any: 'c.any',
  Residential: 'x.residential',
  Commercial: 'x.commercial',
  Municipal: 'x.municipal',
  Regular: 'x.regular',
  Priority: 'x.urgent',
  Emergency: 'x.emergency',
};

/** Every list has all controls, and shows those that suit it. */
export function filtersForm(parts: FiltersFormParts): WFormConfig {
  const { page, values, text, online, taxes } = parts;
  const on = (...pages: ListType[]) => pages.includes(page);
  const onlineOn = (only: ListType) => () => on(only) && online();
  const named = (id: string, word: string) => ({ id, name: text(WORDS[word] ?? word) });

  const when = (isShown: () => boolean, entry: WFormElementSpec): WFormElementSpec =>
    Object.defineProperty(entry, 'hidden', { get: () => !isShown() });
  const field = (input: keyof FilterFields, label: string, more: WFormElementSpec) => ({
    input,
    label: text(label),
    set: values[input],
    ...more,
  });
  const select = (input: keyof FilterFields, label: string, more: WFormElementSpec) =>
    field(input, label, { module: 'wselect', filtersClearBtn: true, ...more });
  const checkbox = (input: keyof FilterFields, label: string) =>
    field(input, label, { module: 'winput', type: 'checkbox' });

  const several = { multiple: true, searchable: true };
  const status = select('status_ids', 'c.status', { ...several, items: parts.statuses });
  Object.defineProperty(status, 'disabledItems', { get: parts.disabledStatuses });

  const fields = [
    when(() => !on('client') || online(), { custom: 'dateSelect' }),
    when(
      () => on('client'),
      select('clientsTaxes', 'cl.clientTax', { multiple: true, items: taxes }),
    ),
    when(
      () => on('invoice'),
      select('leadsTaxes', 'cl.projectTax', { multiple: true, items: taxes }),
    ),
    when(
      () => on('client'),
      select('userType', 'cl.clientType', {
        items: parts.clientTypes.map((type, place) => named(String(place), type)),
      }),
    ),
    when(() => on('estimate') || (on('client') && online()), { custom: 'price' }),
    when(parts.offersEstimators, { custom: 'estimator' }),
    when(
      () => on('lead'),
      select('priority', 'c.priority', { items: parts.priorities.map((one) => named(one, one)) }),
    ),
    when(
      () => parts.brands.length > 1,
      select('brandsIds', 'c.brands', { ...several, items: parts.brands }),
    ),
    when(() => on('lead', 'estimate', 'workorder'), { custom: 'selectServices' }),
    when(() => !on('client'), status),
    { custom: 'selectTags' },
    when(onlineOn('client'), checkbox('isConfirmed', 'l.onlyConfirmedEst')),
    when(() => on('invoice'), checkbox('isOverpaid', 'l.onlyOverpaid')),
    when(onlineOn('workorder'), checkbox('isScheduled', 'l.onlyScheduled')),
    when(onlineOn('workorder'), { custom: 'suggestDateFrom' }),
    when(onlineOn('workorder'), { custom: 'suggestDateTo' }),
    when(
      onlineOn('workorder'),
      field('workorderDescription', 'x.serviceDescription', {
        module: 'winput',
        placeholder: text('x.searchForDescription'),
      }),
    ),
  ];
  const buttons: WFormElementSpec[] = [
    { module: 'wbutton', type: 'light', label: text('c.clear'), click: parts.clear },
    { module: 'wbutton', type: 'primary', label: text('c.apply') },
  ];
  return {
    components: [
      { boxclass: 'modal-scroll', components: fields },
      { boxclass: 'modal-footer', components: buttons },
    ],
  };
}
