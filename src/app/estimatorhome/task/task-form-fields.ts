/*
 * Describes the task form as data: its fields, their labels and when they are hidden, disabled or
 * marked. `taskForm` joins two sections and the submit button; `whatAndWhen` holds the task and
 * its times, `where` the client, lead and address. Fields report changes through the callbacks in
 * `TaskFormParts`, and the owner of the form adapts `values`. Conditions read that same object
 * when they are called, so another category can change which fields are shown.
 */
import type { FormComponentSpec, FormConfig } from '../../formengine/form.model';
import { settings } from '../../formengine/reactive';
import { recordForm } from '../../formengine/record-form';
import type { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import { type TaskValues, variantOf } from './task-rules';

/** Data and callbacks for the form's fields. The functions are called again when a signal in them changes. */
export interface TaskFormParts {
  /**
   * Shared with the owner of the form. It must stay the same object as long as the form is open,
   * or the conditions would look at old values.
   */
  values: TaskValues;
  isEditing: boolean;
  /** Whether the client is given by the page's URL. */
  isClientGiven: boolean;
  isLeadGiven(): boolean;
  config: ConfigService;
  text(key: string): string;
  leads(): LeadModel[];
  leadId(): number | undefined;
  busyTimes(): { start: string; end: string }[];
  isLoadingTimes(): boolean;
  /**
   * Both time fields, the busy times and the submit button follow this, so a clash is marked and
   * blocks saving at the same moment.
   */
  isOverlapping(): boolean;
  chooseCategory(id: number): void;
  chooseStart(time: string): void;
  chooseClient(client: ClientModel | null): void;
  chooseLead(lead: LeadModel | null): void;
  createLead(): void;
  setOfficeTask(isOn: boolean): void;
}

export function taskForm(parts: TaskFormParts): FormConfig {
  const { text, isEditing } = parts;
  const submit: FormComponentSpec = {
    name: 'Button',
    key: 'submit',
    fields: settings({}, { Label: () => text(isEditing ? 't.saveTask' : 't.addTask') }),
  };
  // `submitDisabled` gets the function and not its result, so the button is released once the
  // times no longer clash.
  return {
    ...recordForm('page', [whatAndWhen(parts), where(parts)], [submit]),
    submitDisabled: parts.isOverlapping,
  };
}

function whatAndWhen(parts: TaskFormParts): FormComponentSpec[] {
  const { config, text } = parts;
  // Builds both time fields. The start alone gets an `onChange`, with which the owner moves the
  // end along; a changed end leaves the start as it is.
  const time = (key: string, label: string, onChange?: (time: string) => void) => ({
    name: 'Time',
    key,
    required: true,
    fields: settings(
      { onChange },
      { Label: () => text(label), innerClass: () => (parts.isOverlapping() ? '_error' : '') },
    ),
  });
  return [
    {
      class: 'form-row',
      components: [
        {
          name: 'Select',
          key: 'type',
          fields: settings(
            { onChange: parts.chooseCategory },
            {
              Label: () => text('c.taskCategory'),
              Placeholder: () => text('c.taskCategory'),
              items: config.taskCategories,
            },
          ),
        },
        {
          name: 'Assigned',
          key: 'assigned_id',
          required: true,
          // Permissions are read when this is called, not when the form is built.
          disabled: () => !config.permissions().CHNGESTS,
        },
      ],
    },
    {
      name: 'wText',
      key: 'details',
      fields: settings(
        {},
        { Label: () => text('c.details'), Placeholder: () => text('c.typeHere') },
      ),
    },
    {
      name: 'Date',
      key: 'start_date',
      required: true,
      fields: settings({}, { Label: () => text('c.date') }),
    },
    {
      class: 'form-row',
      components: [
        time('start_time', 't.startTime', parts.chooseStart),
        time('end_time', 't.finishTime'),
      ],
    },
    {
      name: 'BusyTimes',
      key: 'busy_times',
      fields: settings(
        {},
        {
          tasks: parts.busyTimes,
          innerClass: parts.isOverlapping,
          loading: parts.isLoadingTimes,
          online: config.online,
        },
      ),
    },
  ];
}

function where(parts: TaskFormParts): FormComponentSpec[] {
  const { values, text, isClientGiven } = parts;
  // A function, as the variant depends on the values and can change while the form is open.
  const variant = () => variantOf(values);
  return [
    {
      name: 'Client',
      key: 'client',
      // The other fields of this section need the variant `client` or `default`, so for `busy` the
      // whole section is empty.
      hidden: () => variant() === 'busy',
      disabled: isClientGiven,
      fields: settings(
        { createClient: true, onChange: parts.chooseClient },
        { Placeholder: () => text('c.client') },
      ),
    },
    {
      class: 'form-row',
      hidden: () => variant() !== 'client',
      components: [
        {
          name: 'SelectLead',
          key: 'lead',
          disabled: parts.isLeadGiven,
          fields: settings(
            {
              Placeholder: 'c.lead',
              searchBy: ['no', 'address', 'city', 'state', 'zip', 'additionalInfo'],
              onChange: parts.chooseLead,
            },
            { items: parts.leads, selected: parts.leadId },
          ),
        },
        {
          name: 'CreateLead',
          key: 'create_lead',
          hidden: parts.isLeadGiven,
          fields: settings({ click: parts.createLead }),
        },
      ],
    },
    {
      name: 'Checkbox',
      key: 'office_task',
      // The client field stays visible in this variant, so a task that isn't a visit can still
      // name a client.
      hidden: () => variant() !== 'default',
      fields: settings({ onChange: parts.setOfficeTask }, { Label: () => text('t.officeTask') }),
    },
    {
      name: 'Address',
      key: 'address',
      required: true,
      hidden: () => variant() !== 'default',
      // While the box is ticked, the field holds the office's address. Anything typed over it
      // would be lost on unticking, which brings back the earlier address.
      disabled: () => values.office_task,
      fields: settings({}, { Label: () => text('c.address') }),
    },
  ];
}
