import { Components, Utils } from '@formio/js/form';

/**
 * Writes dates that the form proposes or works out by the device's clock, as those that the user picks. The renderer writes
 * them in UTC: "today" would then be tomorrow on a document, if the form is opened in a Canadian evening.
 */
export function prepareDates(): void {
  const field = Components.components.datetime.prototype;
  const { get } = Object.getOwnPropertyDescriptor(field, 'defaultValue')!;
  Object.defineProperty(field, 'defaultValue', {
    get(): unknown {
      return withOffset(get!.call(this));
    },
  });
  const { doValueCalculation } = field;
  field.doValueCalculation = function (this: unknown, ...given: unknown[]) {
    return withOffset(doValueCalculation.apply(this, given));
  };
}

const withOffset = (date: unknown): unknown =>
  typeof date === 'string' && /T.*Z$/.test(date) ? Utils.moment(date).format() : date;
