import type { Webform } from '@formio/js/form';
import { deepCopy } from '../../../core/deep-copy';

type Loose = Record<string, unknown>;

/** A row of an edit grid that the user has opened and not saved yet: the form's values lack what was typed there. */
export interface OpenRow {
  /** Path of the edit grid, such as "defects" or "trucks[0].defects". */
  grid: string;
  index: number;
  isNew: boolean;
  values: Loose;
}

interface EditRow {
  state: string;
  data: Loose;
}
export interface EditGrid {
  type: string;
  path: string;
  component: { defaultValue?: unknown; customDefaultValue?: unknown };
  dataValue: unknown;
  editRows: EditRow[];
  isOpen(row: EditRow): boolean;
  addRow(): EditRow;
  editRow(index: number): Promise<unknown>;
  restoreRowContext(row: EditRow): void;
}

/** The edit grids of a form, each before those in its rows. */
function editGridsOf(form: Webform): EditGrid[] {
  const grids: EditGrid[] = [];
  form.everyComponent((component: EditGrid) => {
    if (component.type === 'editgrid') grids.push(component);
  });
  return grids.sort((one, other) => one.path.length - other.path.length);
}

export const openRowsOf = (form: Webform): OpenRow[] => editGridsOf(form).flatMap(openRowsIn);

export const openRowsIn = (grid: EditGrid): OpenRow[] =>
  grid.editRows.flatMap((row, index) =>
    grid.isOpen(row)
      ? {
          ...{ grid: grid.path, index, isNew: row.state === 'new' },
          values: deepCopy(row.data),
        }
      : [],
  );

/** Opens rows again as they were. A row whose grid the form no longer has is left out. */
export async function reopenRows(form: Webform, rows: OpenRow[]): Promise<void> {
  for (const { grid: path, index, isNew, values } of rows) {
    const grid = editGridsOf(form).find((one) => one.path === path);
    if (!grid) continue;
    const isThere = !!grid.editRows[index] && (!isNew || grid.isOpen(grid.editRows[index]));
    if (isThere) await grid.editRow(index);
    const row = isThere ? grid.editRows[index] : grid.addRow();
    row.data = deepCopy(values);
    grid.restoreRowContext(row);
  }
}

/** Whether a value has no text, no number and no ticked box, however deep it is. */
const isBlank = (value: unknown): boolean =>
  value && typeof value === 'object' ? Object.values(value).every(isBlank) : !value;

/** Opens the rows with which a grid that must have some begins: closed, they show nothing that could be filled in. */
export async function openEmptyRows(form: Webform): Promise<void> {
  for (const grid of editGridsOf(form)) {
    const { defaultValue, customDefaultValue } = grid.component;
    // The grid's own values count, and not those of its fields: today's date alone doesn't make a new row complete.
    const given = (customDefaultValue ? grid.dataValue : defaultValue) as Loose[] | null;
    for (const index of grid.editRows.keys()) {
      if (isBlank(given?.[index])) await grid.editRow(index);
    }
  }
}
