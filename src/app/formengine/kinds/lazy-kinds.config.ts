import type { Type } from '@angular/core';
import type { FieldKind } from './field-kind';

/**
 * The kinds that sign-in doesn't need, in the order of the alphabet. Each is fetched with the first form that has one.
 * Any other name, such as `CreateClient` or `LeadContact`, draws nothing and is validated all the same.
 */
export const lazyKinds: Record<string, () => Promise<Type<FieldKind>>> = {
  Address: async () => (await import('./address.component')).AddressField,
  Assigned: async () => (await import('./people.component')).AssignedField,
  BusyTimes: async () => (await import('./busy-times.component')).BusyTimesField,
  Checkbox: async () => (await import('./checkbox.component')).CheckboxField,
  Client: async () => (await import('./record-pickers.component')).ClientField,
  ClientCreateContacts: async () =>
    (await import('./client-contacts.component')).ClientContactsField,
  ClientLink: async () => (await import('./links.component')).ClientLinkField,
  CreateLead: async () => (await import('./links.component')).CreateLeadField,
  Currency: async () => (await import('./currency.component')).CurrencyField,
  Date: async () => (await import('./date.component')).DateField,
  Email: async () => (await import('./email.component')).EmailField,
  EstimateItems: async () => (await import('./estimate-items.component')).EstimateItemsField,
  Fee: async () => (await import('./fee.component')).FeeField,
  LeadBundles: async () => (await import('./lead-choices.component')).LeadItemsField,
  LeadProducts: async () => (await import('./lead-choices.component')).LeadItemsField,
  LeadServices: async () => (await import('./lead-choices.component')).LeadItemsField,
  Phone: async () => (await import('./phone.component')).PhoneField,
  Photos: async () => (await import('./photos.component')).PhotosField,
  Projects: async () => (await import('./projects.component')).ProjectsField,
  Radio: async () => (await import('./radio.component')).RadioField,
  Select: async () => (await import('./select.component')).SelectField,
  SelectBrand: async () => (await import('./brand.component')).SelectBrandField,
  SelectContact: async () => (await import('./people.component')).SelectContactField,
  SelectEmployee: async () => (await import('./people.component')).SelectEmployeeField,
  SelectEstimator: async () => (await import('./people.component')).SelectEstimatorField,
  SelectLead: async () => (await import('./record-pickers.component')).SelectLeadField,
  Signature: async () => (await import('./signature.component')).SignatureField,
  Tags: async () => (await import('./lead-choices.component')).TagsField,
  Tax: async () => (await import('./tax.component')).TaxField,
  TextArea: async () => (await import('./text-area.component')).TextAreaField,
  TextBlock: async () => (await import('./text-block.component')).TextBlockField,
  Time: async () => (await import('./time.component')).TimeField,
  Users: async () => (await import('./users.component')).UsersField,
  Workorder: async () => (await import('./record-pickers.component')).WorkorderField,
  wText: async () => (await import('./text-area.component')).WTextField,
};
