import { Components } from '@formio/js/form';
import { latinDigits } from '../../../core/text';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/** Whether an element is a text control of a form's field. Others, such as check boxes, have no selection. */
const isTextControl = (element: Element | null): element is TextControl =>
  (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) &&
  element.selectionStart !== null &&
  !!element.name;

const namesakes = (part: HTMLElement, name: string): TextControl[] =>
  [...part.querySelectorAll<TextControl>('input, textarea')].filter((one) => one.name === name);

/**
 * Keeps what is typed while the renderer draws a part of the form anew, as it does soon after a tick that makes a field
 * required. It would write the last known value: without the latest digit, and 12.00 for "12." on the way to 12.5.
 */
export function keepTypedText(): void {
  const component = Components.components.component.prototype;
  const { redraw } = component;
  component.redraw = function (this: { element?: HTMLElement }) {
    const typed = document.activeElement;
    const { element } = this;
    if (!element?.contains(typed) || !isTextControl(typed)) return redraw.call(this);
    const { name, value, selectionStart, selectionEnd } = typed;
    const place = namesakes(element, name).indexOf(typed);
    const drawn = redraw.call(this);
    const control = this.element && namesakes(this.element, name)[place];
    if (control) {
      if (control.value !== value) {
        control.value = value;
        control.dispatchEvent(new Event('input', { bubbles: true }));
      }
      control.focus({ preventScroll: true });
      control.setSelectionRange(selectionStart, selectionEnd);
    }
    return drawn;
  };
}

/** Takes the digits of an Arabic keyboard for Latin ones where a text has to fit a pattern or a mask. */
export function takeLatinDigits(): void {
  const text = Components.components.textfield.prototype;
  const { getValueAt } = text;
  text.getValueAt = function (this: { component: { hasLatinDigits?: boolean } }, index: number) {
    const value: unknown = getValueAt.call(this, index);
    const isNumber = this.component.hasLatinDigits && typeof value === 'string';
    return isNumber ? latinDigits(value) : value;
  };
}
