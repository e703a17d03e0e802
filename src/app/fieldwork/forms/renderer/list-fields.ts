import { Components } from '@formio/js/form';

/** The parts of the renderer's list field that are used here. */
interface ListField {
  element?: HTMLElement;
  selectOptions: { id?: string }[];
  /** The opened list, for fields that take several choices. */
  choices?: { dropdown: { element: HTMLElement } };
  /** Says why the choices are missing. */
  note?: HTMLElement;
  isEmpty(value: unknown): boolean;
  triggerUpdate(search: null, isForced: boolean): void;
}

let entries = 0;

/** Prepares the renderer's list field: for choices that are records, and for those from the company's server. */
export function prepareLists(): void {
  const list = Components.components.select.prototype;
  const { addOption, getValueAsString, handleLoadingError, setDropdownPosition, setItems } = list;

  // The renderer finds the chosen record by an id, which it first takes for a place in the list. Only an id of the entry's
  // own, which is no number, leads to the right record.
  list.addOption = function (this: ListField, value: unknown, label: string, attributes?: object) {
    const id = `entry${++entries}`;
    const { length } = this.selectOptions;
    addOption.call(this, value, label, attributes, id);
    const added = this.selectOptions[length];
    if (added) added.id = id;
  };
  // In a saved row, the renderer would write `{"value":""}` for an answer that is missing.
  list.getValueAsString = function (this: ListField, value: unknown, options?: object) {
    return this.isEmpty(value) ? '' : getValueAsString.call(this, value, options);
  };
  // In the rows of a table, the opened list is placed as if for the window, but its place counts from the form's corner.
  list.setDropdownPosition = function (this: ListField) {
    setDropdownPosition.call(this);
    const opened = this.choices?.dropdown.element;
    const form = opened?.closest('.form-host')?.getBoundingClientRect();
    if (!opened || !form) return;
    opened.style.top = `${parseFloat(opened.style.top) - form.top}px`;
    opened.style.left = `${parseFloat(opened.style.left) - form.left}px`;
  };
  list.handleLoadingError = function (this: ListField, error: Error) {
    handleLoadingError.call(this, error);
    this.note ??= document.createElement('div');
    this.note.className = 'form-text';
    this.note.textContent = error.message;
    this.element?.append(this.note);
  };
  list.setItems = function (this: ListField, items: unknown, isSearch?: boolean) {
    this.note?.remove();
    this.note = undefined;
    setItems.call(this, items, isSearch);
  };
}

/** Asks again for the choices that couldn't be loaded. */
export function reloadLists(form: { everyComponent(visit: (field: ListField) => void): void }) {
  form.everyComponent((field) => {
    if (field.note) field.triggerUpdate(null, true);
  });
}
