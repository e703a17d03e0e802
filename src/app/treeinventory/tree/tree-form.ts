/*
 * Turns a tree into the values of an editable form and describes the fields that show them. The
 * field keys repeat the property names of `TreeForm`, so a renamed property has to change in both
 * places. The marker dialog runs `treeForm` over the tree it edits and over the state seen
 * earlier, so both get the same defaults and a gap doesn't look like a change.
 */
import type {
  Tree,
  TreeInventoryData,
  TreePriority,
} from '../../../../server/treeinventory/records';
import type { MediaFile } from '../../core/media-file';
import type { FormComponentSpec } from '../../formengine/form.model';
import { settings } from '../../formengine/reactive';
import { PRIORITIES, speciesName } from '../trees';

/** The values of the tree form. */
export interface TreeForm {
  ti_tree_number: string;
  ti_tree_priority: TreePriority;
  /** The photos that are added in this form. */
  files: MediaFile[];
  /**
   * Id of the species. 0 means none, and matches the `Empty` item that `treeFields` puts first.
   */
  ti_tree_type: number;
  ti_size: string;
  ti_work_types: number[];
  ti_remark: string;
  /**
   * Null is saved as 0, as it is for `ti_cost`.
   */
  ti_stump_cost: number | null;
  ti_cost: number | null;
}

/**
 * Given only the number '7', this yields priority 'medium', species 0, no work types and costs of
 * 0. `files` starts empty even for a tree with photos, as it holds just the additions;
 * `treeFields` gets the existing ones separately.
 */
export const treeForm = (tree: Partial<Tree> & Pick<Tree, 'ti_tree_number'>): TreeForm => ({
  ti_tree_number: tree.ti_tree_number,
  ti_tree_priority: tree.ti_tree_priority ?? 'medium',
  files: [],
  ti_tree_type: tree.ti_tree_type ?? 0,
  ti_size: tree.ti_size ?? '',
  ti_work_types: (tree.work_types ?? []).map(({ tiwt_work_type_id }) => tiwt_work_type_id),
  ti_remark: tree.ti_remark ?? '',
  ti_stump_cost: tree.ti_stump_cost ?? 0,
  ti_cost: tree.ti_cost ?? 0,
});

/** A form field for photos, which stay on the device until the record is saved. */
export const photosField = (
  key: string,
  more: Record<string, unknown> = {},
): FormComponentSpec => ({
  name: 'Photos',
  key,
  fields: settings({
    upload: false,
    addInput: true,
    allowedFileTypes: {},
    hostComponent: 'treeInventory',
    galleryActions: {
      allowDownload: true,
      allowEditing: false,
      allowDelete: false,
      allowHide: false,
    },
    ...more,
  }),
});

export function treeFields(
  { trees, work_types }: Pick<TreeInventoryData, 'trees' | 'work_types'>,
  photos: string[],
  text: (key: string) => string,
): FormComponentSpec[] {
  const typed = (name: string, key: string, label: string, required = false) => ({
    name,
    key,
    required,
    fields: settings({}, { Label: () => text(label), Placeholder: () => text('c.typeHere') }),
  });
  // `fixed` holds the settings that need no translation, such as the items. Label and placeholder
  // are functions, which look up their text when called.
  const choice = (
    key: string,
    label: string,
    fixed: Record<string, unknown>,
    required = false,
  ) => ({
    name: 'Select',
    key,
    required,
    fields: settings(fixed, { Label: () => text(label), Placeholder: () => text('c.notSelected') }),
  });
  const money = (key: string, label: string) => ({
    name: 'Currency',
    key,
    fields: settings({}, { Label: () => text(label) }),
  });
  // These ids become `ti_tree_type`, so none may be 0. Work types keep their own property names,
  // which their field gives as `value` and `name`.
  const species = trees.map((one) => ({ id: one.trees_id, name: speciesName(one) }));
  return [
    typed('Text', 'ti_tree_number', 's.treeNum', true),
    choice('ti_tree_priority', 'c.priority', { items: PRIORITIES }, true),
    photosField('files', { selected: photos }),
    choice('ti_tree_type', 's.treeSpecies', {
      items: [{ id: 0, name: 'Empty' }, ...species],
      searchable: true,
    }),
    typed('Text', 'ti_size', 's.dbh'),
    choice('ti_work_types', 's.workType', {
      items: work_types,
      value: 'ip_id',
      name: 'ip_name',
      searchable: true,
      multiple: true,
    }),
    typed('TextArea', 'ti_remark', 'c.note'),
    money('ti_stump_cost', 's.stump'),
    money('ti_cost', 's.cost'),
  ];
}
