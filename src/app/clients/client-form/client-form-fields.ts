import type { FormComponentSpec, FormConfig, FormFieldSetting } from '../../formengine/form.model';
import { reactiveSetting } from '../../formengine/reactive';
import type { ConfigService } from '../../signin/config.service';
import type { ClientFormRecord } from '../client-payload';

export type ClientFormView = 'page' | 'form' | 'modal';

/** What the form is made of. The functions are asked again when a signal in them changes. */
export interface ClientFormParts {
  client: ClientFormRecord;
  view: ClientFormView;
  types: { value: number; name: string }[];
  config: ConfigService;
  text(key: string): string;
  canSubmit(): boolean;
  submitTitle(): string;
  cancel(): void;
}

const settings = (
  fixed: Record<string, unknown>,
  live: Record<string, () => unknown> = {},
): FormFieldSetting[] => [
  ...Object.entries(fixed).map(([name, value]) => ({ name, value })),
  ...Object.entries(live).map(([name, read]) => reactiveSetting(name, read)),
];

export function clientForm(parts: ClientFormParts): FormConfig {
  const { view } = parts;
  const own = ownFields(parts);
  // the contacts of a known client have calls of their own: the profile edits them
  const others = parts.client._id ? own.splice(-2) : [contactsField(parts)];
  const columns = [own, others].map((components) => ({ class: 'col', components }));
  const frames: Record<ClientFormView, FormComponentSpec[]> = {
    page: [
      { class: 'scroll-box', components: [{ class: 'pad cols', components: columns }] },
      { class: 'dock', components: buttons(parts) },
    ],
    form: [...columns, { class: 'record-form-buttons', components: buttons(parts) }],
    modal: [
      { class: 'modal-scroll', components: columns.flatMap(({ components }) => components) },
      { class: 'modal-footer', components: buttons(parts) },
    ],
  };
  return {
    class: view === 'form' ? 'record-form _inner cols' : 'record-form',
    components: frames[view],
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
