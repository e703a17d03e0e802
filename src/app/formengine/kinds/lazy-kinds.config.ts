import type { Type } from '@angular/core';
import type { FieldKind } from './field-kind';

/** The kinds that sign-in doesn't need, in the order of the alphabet. Each is fetched with the first form that has one. */
export const lazyKinds: Record<string, () => Promise<Type<FieldKind>>> = {
  Address: async () => (await import('./address.component')).AddressField,
  Email: async () => (await import('./email.component')).EmailField,
  Phone: async () => (await import('./phone.component')).PhoneField,
  TextArea: async () => (await import('./text-area.component')).TextAreaField,
};
