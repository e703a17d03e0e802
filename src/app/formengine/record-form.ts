import type { FormComponentSpec, FormConfig } from './form.model';

/** Whether a record's form fills a page, is a part of one, or fills a dialog. */
export type RecordFormView = 'page' | 'form' | 'modal';

/**
 * The layout of a record's form: columns of fields, and the buttons below them. Its styles are in `record-form.css`.
 */
export function recordForm(
  view: RecordFormView,
  fields: FormComponentSpec[][],
  buttons: FormComponentSpec[],
): Pick<FormConfig, 'class' | 'components'> {
  const columns = fields.map((components) => ({ class: 'col', components }));
  const frames: Record<RecordFormView, FormComponentSpec[]> = {
    page: [
      { class: 'scroll-box', components: [{ class: 'pad cols', components: columns }] },
      { class: 'dock', components: buttons },
    ],
    form: [...columns, { class: 'record-form-buttons', components: buttons }],
    modal: [
      { class: 'modal-scroll', components: fields.flat() },
      { class: 'modal-footer', components: buttons },
    ],
  };
  const classes: Record<RecordFormView, string> = {
    page: 'record-form form-page',
    form: 'record-form _inner cols',
    modal: 'record-form',
  };
  return {
    class: classes[view],
    components: frames[view],
  };
}
