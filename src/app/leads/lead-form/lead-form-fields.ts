import type { FormComponentSpec, FormConfig } from '../../formengine/form.model';
import { settings } from '../../formengine/reactive';
import { recordForm, RecordFormView } from '../../formengine/record-form';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import type { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import type { ConfigService } from '../../company/config.service';
import type { ClientAddress, ClientModel } from '../../company/models/client.model';
import type { ContactModel } from '../../company/models/contact.model';
import { priorityNames } from '../../company/models/lead.model';
import type { LeadFormRecord } from '../lead-form.model';

/** What the lead's form is made of. Its functions are called again when a signal in them changes. */
export interface LeadFormParts {
  lead: LeadFormRecord;
  view: RecordFormView;
  hideClient: boolean;
  isEditing: boolean;
  config: ConfigService;
  catalogue: ServiceCatalogService;
  text(key: string): string;
  /** Whether the client comes from the page's address. */
  isClientGiven(): boolean;
  /** Id of the client who was filled in as their own referrer, which the form needn't show. */
  returningClient(): number | undefined;
  knownAddresses(): ClientAddress[];
  uploadRequest(): UploadRequest;
  canSubmit(): boolean;
  submitTitle(): string;
  cancelTitle(): string;
  hasCancel(): boolean;
  chooseClient(client: ClientModel | null): void;
  chooseSource(id: number): void;
  cancel(): void;
}

/** Translation keys of the ways to reach a client, by their values. */
const CHANNELS: Record<number, string> = { 0: 'c.email', 1: 'x.phoneCall' };

/** The ways to reach a client, with their names in the user's language. */
export const channelsOf = (
  config: Pick<ConfigService, 'callOptions'>,
  text: LeadFormParts['text'],
) =>
  config.callOptions().map(({ name, value }) => ({
    value,
    name: CHANNELS[value] ? text(CHANNELS[value]) : name,
  }));

/** The form for a lead. Its fields' `required` is only a mark: `canSubmit` decides whether it can be sent. */
export function leadForm(parts: LeadFormParts): FormConfig {
  const fields = [clientFields(parts), workFields(parts)];
  return {
    ...recordForm(parts.view, fields, buttons(parts)),
    submitDisabled: () => !parts.canSubmit(),
  };
}

/** The fields about the client: who they are, who sent them, where the work is, and which estimator they get. */
function clientFields(parts: LeadFormParts): FormComponentSpec[] {
  const { lead, hideClient, config, text } = parts;
  const isNew = !lead._id;
  const needsSource = () => isNew && config.needsReference();
  const hasClient = () => !hideClient && !!lead.client?._id;
  return [
    {
      name: 'Client',
      key: 'client',
      hidden: hideClient,
      disabled: parts.isClientGiven,
      focused: !parts.isClientGiven(),
      fields: settings(
        { required: true, createClient: true, onChange: parts.chooseClient },
        { Placeholder: () => text('c.notSelected') },
      ),
    },
    {
      name: 'Select',
      key: 'refferedBy',
      focused: hideClient || parts.isClientGiven(),
      fields: settings(
        {
          keepOnEnter: true,
          onChange: parts.chooseSource,
        },
        {
          Label: () => text('cl.referencedBy'),
          Placeholder: () => text('c.notSelected'),
          items: config.clientReferences,
          required: needsSource,
        },
      ),
    },
    {
      name: 'Client',
      key: 'refferedClientId',
      hidden: () =>
        !lead.reference?.isClient ||
        (!!lead.refferedClientId && lead.refferedClientId === parts.returningClient()),
      fields: settings(
        { required: true, returnType: 'id' },
        { Label: () => text('cl.referencedClient'), Placeholder: () => text('c.notSelected') },
      ),
    },
    {
      name: 'SelectEmployee',
      key: 'refferedEmployeeId',
      hidden: () => !lead.reference?.isEmployee,
      fields: settings(
        { required: true, returnType: 'id' },
        { Label: () => text('cl.referencedEmployee') },
      ),
    },
    {
      name: 'TextArea',
      key: 'refferedComment',
      hidden: () => !lead.reference?.isComment,
      fields: settings(
        {},
        { Label: () => text('cl.referencedComment'), Placeholder: () => text('c.typeHere') },
      ),
    },
    {
      name: 'Tax',
      key: 'tax',
      hidden: !isNew,
      fields: settings({ required: true }, { Label: () => text('cl.projectTax') }),
    },
    {
      name: 'Checkbox',
      key: 'isDifferentAddress',
      hidden: !isNew,
      fields: settings({}, { Label: () => text('cl.laedAddressDif') }),
    },
    {
      name: 'Address',
      key: 'addressInfo',
      hidden: () => isNew && !lead.isDifferentAddress,
      fields: settings({ showAdditionalInfo: true }, { addresses: parts.knownAddresses }),
    },
    {
      name: 'SelectContact',
      key: 'projectContactId',
      hidden: () => !hasClient(),
      fields: settings(
        {
          required: true,
          onChange: (contact: ContactModel | null) => {
            lead.projectContact = contact ?? undefined;
            lead.projectContactId = contact?._id;
          },
        },
        { items: () => lead.contacts, selected: () => lead.projectContact },
      ),
    },
    {
      name: 'TextBlock',
      class: 'fault',
      hidden: () => !hasClient() || !!lead.contacts?.length,
      fields: settings({ innerText: 'x.clientWithoutContacts' }),
    },
    {
      name: 'SelectEstimator',
      key: 'estimatorId',
      disabled: () => !config.permissions().CHNGESTS,
    },
  ];
}

/** The fields about the work: what is to be done, and how to answer the client. */
function workFields(parts: LeadFormParts): FormComponentSpec[] {
  const { lead, hideClient, isEditing, config, catalogue, text } = parts;
  const items = (
    name: 'LeadServices' | 'LeadProducts' | 'LeadBundles',
    kind: 'services' | 'products' | 'bundles',
  ): FormComponentSpec => ({
    name,
    key: `${kind}Id`,
    // until the catalogue is there, it most likely has some
    hidden: () => catalogue.loaded() && !catalogue[kind]().length,
    fields: settings({ selected: lead[`${kind}Id`] ?? lead[kind] }),
  });
  let hadClient = hideClient;
  return [
    items('LeadServices', 'services'),
    items('LeadProducts', 'products'),
    items('LeadBundles', 'bundles'),
    { name: 'Tags', key: 'tags', fields: settings({ selected: lead.tags }) },
    {
      name: 'TextArea',
      key: 'description',
      fields: settings(
        {},
        { Label: () => text('s.leadInfo'), Placeholder: () => text('c.typeHere') },
      ),
    },
    {
      name: 'Photos',
      key: 'files',
      // the field stays when the client is cleared, as an upload that is under way would end with it
      hidden: () => isEditing || !(hadClient ||= !!lead.client?._id),
      fields: settings(
        { showProjectEntity: true, entityType: 'lead' },
        { uploadRequest: parts.uploadRequest },
      ),
    },
    {
      name: 'Radio',
      key: 'priority',
      fields: settings(
        {},
        {
          Label: () => text('c.priority'),
          items: () =>
            Object.entries(priorityNames).map(([value, key]) => ({ value, name: text(key) })),
        },
      ),
    },
    {
      name: 'Radio',
      key: 'isCallClient',
      fields: settings(
        {},
        {
          Label: () => text('c.callTheClient'),
          items: () => channelsOf(config, text),
        },
      ),
    },
  ];
}

function buttons(parts: LeadFormParts): FormComponentSpec[] {
  return [
    {
      name: 'Button',
      key: 'createLeadCancel',
      hidden: () => !parts.hasCancel(),
      fields: settings(
        { InnerClass: '_light', defaultButton: true, onClick: parts.cancel },
        { Label: parts.cancelTitle },
      ),
    },
    {
      name: 'Button',
      key: 'createLeadCreate',
      fields: settings({}, { Label: parts.submitTitle }),
    },
  ];
}
