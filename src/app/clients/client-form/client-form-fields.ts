/*
 * Builds the configuration of the client's form from the parts that its caller supplies. The
 * fields, a group for contacts or for address and tags, and the buttons are put together here,
 * while the caller keeps the record, the texts and the decision whether the form can be submitted.
 * Whether the record has an _id decides the layout: a new client gets contacts, a known one a
 * cancel button.
 */
import type { FormComponentSpec, FormConfig } from '../../formengine/form.model';
import { settings } from '../../formengine/reactive';
import { recordForm, RecordFormView } from '../../formengine/record-form';
import type { ConfigService } from '../../company/config.service';
import type { ClientFormRecord } from '../client-payload';

/** What the client's form is made of. Its functions are called again when a signal in them changes. */
export interface ClientFormParts {
  client: ClientFormRecord;
  view: RecordFormView;
  types: { value: number; name: string }[];
  config: ConfigService;
  text(key: string): string;
  canSubmit(): boolean;
  /**
   * This function and cancel are handed on without their object, so an implementation that uses
   * "this" must be bound or an arrow function.
   */
  submitTitle(): string;
  cancel(): void;
}

export function clientForm(parts: ClientFormParts): FormConfig {
  // For a known client, splice(-2) below moves the last two fields, address and tags, out of this
  // list into the second group. A field added at the end of ownFields would change what is moved.
  const own = ownFields(parts);
  // the contacts of a known client have calls of their own: the profile edits them
  const others = parts.client._id ? own.splice(-2) : [contactsField(parts)];
  return {
    ...recordForm(parts.view, [own, others], buttons(parts)),
    // Stands after the spread, so that it wins over a value of the same name from recordForm.
    submitDisabled: () => !parts.canSubmit(),
  };
}

function ownFields({ client, types, config, text }: ClientFormParts): FormComponentSpec[] {
  return [
    {
      name: 'Text',
      key: 'name',
      required: true,
      focused: !client._id,
      fields: settings(
        { capitalize: true },
        { Label: () => text('cl.name'), Placeholder: () => text('c.typeHere') },
      ),
    },
    {
      name: 'Select',
      key: 'type',
      fields: settings(
        { value: 'value', required: true, keepOnEnter: true },
        {
          Label: () => text('cl.type'),
          Placeholder: () => text('c.notSelected'),
          // The key comes from the type's name in lower case: "Commercial" gives 'x.commercial'.
          items: () =>
            types.map(({ value, name }) => ({ value, name: text(`x.${name.toLowerCase()}`) })),
        },
      ),
    },
    {
      name: 'Tax',
      key: 'tax',
      fields: settings({ required: true }, { Label: () => text('cl.clientTax') }),
    },
    {
      name: 'SelectBrand',
      key: 'brandId',
      // With one brand or none there is nothing to choose.
      hidden: () => config.notDeletedBrands().length <= 1,
      fields: settings({ selected: client.brandId }),
    },
    {
      name: 'Address',
      key: 'addressInfo',
      fields: settings({ required: true, showAdditionalInfo: true }),
    },
    { name: 'Tags', key: 'tags', fields: settings({ selected: client.tags }) },
  ];
}

const contactsField = ({ client }: ClientFormParts): FormComponentSpec => ({
  name: 'ClientCreateContacts',
  key: 'contacts',
  fields: settings({ client }),
});

function buttons(parts: ClientFormParts): FormComponentSpec[] {
  const { client, text } = parts;
  return [
    {
      name: 'Button',
      key: 'createClientCancel',
      hidden: !client._id,
      fields: settings(
        { InnerClass: '_light', defaultButton: true, onClick: parts.cancel },
        { Label: () => text('c.cancel') },
      ),
    },
    {
      name: 'Button',
      key: 'createClientNext',
      fields: settings({}, { Label: parts.submitTitle }),
    },
  ];
}
