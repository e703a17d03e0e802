/*
 * Holds the values of the repair form, their conversion into a request body, and the description
 * of the fields for the form engine. The equipment select is the involved part: its items come
 * page by page from the screen, which also does the searching, while the chosen machine is stored
 * in the form itself. `repairFields` therefore reads and writes the same `form` object that the
 * screen later passes to `repairRequest`.
 */
import type { RepairType } from '../../../../server/fieldwork/records';
import type { MediaFile } from '../../core/media-file';
import type { FormConfig } from '../../formengine/form.model';
import { settings } from '../../formengine/reactive';
import { recordForm } from '../../formengine/record-form';
import { photoRequestOf } from '../../offline/files/held-file';
import type { EquipmentPage } from './report-lists.service';

/** Server path for repair requests. */
export const REPAIR = '/equipment/repairs/ajax_create_repair';

/** The values of the repair form. */
export interface RepairForm {
  eq_id: number | null;
  /** The chosen equipment, stored because its page of the list may not be loaded when the form opens again. */
  equipment?: EquipmentPage['data'][number];
  /**
   * Null until the types have loaded; the screen then sets the first one. It isn't required for
   * sending.
   */
  repair_type_id: number | null;
  /**
   * The numbers match the ids of the priority select below: 1 is labelled general and 2 emergency.
   */
  repair_priority: 1 | 2;
  repair_description: string;
  /** Whether the equipment can't be used. */
  eq_repair: boolean;
  tmp_files: MediaFile[];
}

export const startRepair = (): RepairForm => ({
  eq_id: null,
  repair_type_id: null,
  repair_priority: 1,
  repair_description: '',
  eq_repair: false,
  tmp_files: [],
});

/** The body of the repair request, without photos. */
export function repairRequest({
  tmp_files: _,
  equipment: __,
  ...form
}: RepairForm): Record<string, unknown> {
  // `eq_repair` has to follow the spread, so that the text "on" or "off" replaces the boolean. The
  // photos and the stored equipment were taken out above, which leaves `eq_id` to identify the
  // machine.
  return { ...form, eq_repair: form.eq_repair ? 'on' : 'off' };
}

/** Data and callbacks for the form's fields. The functions are called again when a signal in them changes. */
interface RepairFormParts {
  form: RepairForm;
  equipment(): EquipmentPage['data'];
  types(): RepairType[];
  text(key: string): string;
  search(query: string): void;
  loadMore(): void;
}

export function repairFields(parts: RepairFormParts): FormConfig {
  const { form, text } = parts;
  const label = (key: string) => ({ Label: () => text(key) });
  // Keeps the chosen machine among the items when the loaded pages or the current search don't
  // contain it. With machine 7 chosen, loaded ids 1 and 2 become 7, 1, 2, while 7 and 8 stay as
  // they are, so that it doesn't appear twice.
  const offered = () => {
    const [found, chosen] = [parts.equipment(), form.equipment];
    return !chosen || found.some(({ eq_id }) => eq_id === chosen.eq_id)
      ? found
      : [chosen, ...found];
  };
  const machine = [
    {
      name: 'Select',
      key: 'eq_id',
      required: true,
      fields: settings(
        {
          name: 'eq_name',
          value: 'eq_id',
          searchable: true,
          disableSearchPipe: true,
          onSearchChange: parts.search,
          loadMore: parts.loadMore,
          // Looks in `offered()` rather than in the loaded pages, as the machine may be there only
          // because it was chosen before. A null id finds nothing, which clears the stored
          // machine.
          onChange: (id: number | null) => {
            form.equipment = offered().find(({ eq_id }) => eq_id === id);
          },
        },
        {
          ...label('s.equipment'),
          Placeholder: () => text('c.notSelected'),
          items: offered,
        },
      ),
    },
    {
      name: 'Select',
      key: 'repair_type_id',
      fields: settings(
        { name: 'repair_type_name', value: 'repair_type_id' },
        { ...label('cl.type'), items: parts.types },
      ),
    },
    {
      name: 'Select',
      key: 'repair_priority',
      fields: settings(
        {},
        {
          ...label('c.priority'),
          // Functions of `text`, like the labels, so the names are translated when the items are
          // read; the ids are what the form stores.
          items: () => [
            { id: 1, name: text('s.general') },
            { id: 2, name: text('x.emergency') },
          ],
        },
      ),
    },
  ];
  const details = [
    {
      name: 'TextArea',
      key: 'repair_description',
      fields: settings({}, { ...label('e.description'), Placeholder: () => text('c.typeHere') }),
    },
    { name: 'Checkbox', key: 'eq_repair', fields: settings({}, label('s.equipmentCanNotBeUsed')) },
    {
      name: 'Photos',
      key: 'tmp_files',
      fields: settings({ uploadRequest: photoRequestOf(REPAIR) }),
    },
  ];
  const send = { name: 'Button', key: 'form_sumbit_button', fields: settings({}, label('c.send')) };
  return {
    ...recordForm('page', [machine, details], [send]),
    // Only the machine is needed to send; the description and the photos may stay empty.
    submitDisabled: () => !form.eq_id,
  };
}
