/*
 * Maps the name of a kind to a function that imports its module and resolves to the component
 * class. Nothing is fetched until such a function is called, and a module that is already loaded
 * isn't fetched again. The imports at the top are types only; importing a class there as a value
 * would load its module together with this map.
 */
import type { Type } from '@angular/core';
import type { FieldKind } from './field-kind';

/**
 * The kinds of fields that are loaded with the first form that needs them, in alphabetical order. Unknown names, such
 * as `CreateClient` or `LeadContact`, render nothing, but are validated.
 */
export const lazyKinds: Record<string, () => Promise<Type<FieldKind>>> = {
  Address: async () => (await import('./address-field.component')).AddressField,
  // Shares its module with `SelectContact`, `SelectEmployee` and `SelectEstimator`: whichever is
  // needed first loads the code of all four.
  Assigned: async () => (await import('./people-fields.component')).AssignedField,
  BusyTimes: async () => (await import('./busy-times-field.component')).BusyTimesField,
  Checkbox: async () => (await import('./checkbox-field.component')).CheckboxField,
  Client: async () => (await import('./record-picker-fields.component')).ClientField,
  ClientCreateContacts: async () =>
    (await import('./client-contacts-field.component')).ClientContactsField,
  // This kind and `CreateLead` hold no value: one leads to another page, the other calls a
  // setting.
  ClientLink: async () => (await import('./link-fields.component')).ClientLinkField,
  CreateLead: async () => (await import('./link-fields.component')).CreateLeadField,
  Currency: async () => (await import('./currency-field.component')).CurrencyField,
  Date: async () => (await import('./date-field.component')).DateField,
  Email: async () => (await import('./email-field.component')).EmailField,
  EstimateItems: async () => (await import('./estimate-items-field.component')).EstimateItemsField,
  Fee: async () => (await import('./fee-field.component')).FeeField,
  // The three catalogue kinds share one class, which finds out by the component's name what to
  // offer: `LeadProducts` gives `products`. Another name for this class also needs an entry in its
  // `CATALOGUE_KINDS`, or its type is undefined.
  LeadBundles: async () => (await import('./lead-choice-fields.component')).LeadItemsField,
  LeadProducts: async () => (await import('./lead-choice-fields.component')).LeadItemsField,
  LeadServices: async () => (await import('./lead-choice-fields.component')).LeadItemsField,
  Phone: async () => (await import('./phone-field.component')).PhoneField,
  Photos: async () => (await import('./photos-field.component')).PhotosField,
  Projects: async () => (await import('./projects-field.component')).ProjectsField,
  Radio: async () => (await import('./radio-field.component')).RadioField,
  Select: async () => (await import('./select-field.component')).SelectField,
  SelectBrand: async () => (await import('./select-brand-field.component')).SelectBrandField,
  SelectContact: async () => (await import('./people-fields.component')).SelectContactField,
  SelectEmployee: async () => (await import('./people-fields.component')).SelectEmployeeField,
  SelectEstimator: async () => (await import('./people-fields.component')).SelectEstimatorField,
  SelectLead: async () => (await import('./record-picker-fields.component')).SelectLeadField,
  Signature: async () => (await import('./signature-field.component')).SignatureField,
  // In one module with the catalogue kinds, because both extend the same base for lists.
  Tags: async () => (await import('./lead-choice-fields.component')).TagsField,
  Tax: async () => (await import('./tax-field.component')).TaxField,
  TextArea: async () => (await import('./text-area-fields.component')).TextAreaField,
  TextBlock: async () => (await import('./text-block-field.component')).TextBlockField,
  Time: async () => (await import('./time-field.component')).TimeField,
  Users: async () => (await import('./users-field.component')).UsersField,
  Workorder: async () => (await import('./record-picker-fields.component')).WorkorderField,
  // Keys are case-sensitive, so a form has to write this name with its small w. Capitals sort
  // before small letters, which puts it last.
  wText: async () => (await import('./text-area-fields.component')).WTextField,
};
