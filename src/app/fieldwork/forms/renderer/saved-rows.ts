import { Components } from '@formio/js/form';
import type { FormComponent } from '../../../../../server/fieldwork/records';
import { LAYOUTS, nestedOf } from './safe-definition';

/** What the renderer gives to the template of a saved row, or of the head above them all. */
interface RowContext {
  components?: FormComponent[];
  flattenedComponents?: Record<string, { visible: boolean; dataValue?: object } | undefined>;
  getView?(component: FormComponent): unknown;
}

/** Kinds of fields whose answer is a list. */
const LISTS = ['datagrid', 'datamap', 'editgrid'];

/** The fields that a row consists of, without what arranges them. A tab has no type. */
const fieldsOf = (components: FormComponent[]): FormComponent[] =>
  components.flatMap((field) => {
    if (!field.type || field.type === 'container' || LAYOUTS.includes(field.type))
      return nestedOf(field).flatMap(fieldsOf);
    const { components: _, ...alone } = field;
    return { ...alone, tableView: true } as FormComponent;
  });

/**
 * Lets the saved rows of an edit grid show all answers. The renderer leaves out those in panels and columns, and writes
 * "[Complex Data]" for a list, whose number of entries stands there now.
 */
export function showWholeRows(): void {
  const grid = Components.components.editgrid.prototype;
  const { renderString } = grid;
  grid.renderString = function (this: unknown, template: unknown, context: RowContext) {
    const { components, flattenedComponents, getView } = context;
    if (!components) return renderString.call(this, template, context);
    const viewOf = (component: FormComponent) => {
      const field = flattenedComponents?.[component.key];
      if (!field?.visible) return '';
      if (!LISTS.includes(component.type)) return getView?.(component);
      return Object.keys(field.dataValue ?? {}).length || '';
    };
    const whole = { ...context, components: fieldsOf(components), getView: viewOf };
    return renderString.call(this, template, whole);
  };
}
