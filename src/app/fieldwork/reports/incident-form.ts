/*
 * Describes the incident form to the form engine: a group of fields about time and place, a group
 * about what happened, and a send button. Field keys are property names of `IncidentForm`, while
 * the hidden, disabled and submit conditions read the `form` passed in. It therefore has to be the
 * very object that the screen hands to the engine as its values. Changes of date, site or job go
 * out through the callbacks, which update that object and the jobs.
 */
import type { IncidentJob } from '../../../../server/fieldwork/records';
import type { FormConfig } from '../../formengine/form.model';
import { settings } from '../../formengine/reactive';
import { recordForm } from '../../formengine/record-form';
import { photoRequestOf } from '../../offline/files/held-file';
import { INCIDENT, type IncidentForm, isIncidentComplete } from './incident';

/** Data and callbacks for the form's fields. The functions are called again when a signal in them changes. */
interface IncidentFormParts {
  form: IncidentForm;
  jobs(): IncidentJob[];
  text(key: string): string;
  chooseDate(): void;
  chooseSite(): void;
  /**
   * The id is null when the user goes back to "not selected"; the screen then finds no job, which
   * clears the job and the address that came from it.
   */
  chooseJob(id: number | null): void;
}

export function incidentFields(parts: IncidentFormParts): FormConfig {
  const { form, text } = parts;
  const label = (key: string) => ({ Label: () => text(key) });
  const typed = (key: string) => ({ ...label(key), Placeholder: () => text('c.typeHere') });
  // Builds a required radio group from stored values and translation keys: `yesOrNo` gives `{
  // value: 'Yes', name: text('c.yes') }`, so the report holds the same value in every language.
  // Only `on_site` gets a change callback, as the job and the location depend on it.
  const choice = (key: keyof IncidentForm, title: string, names: Record<string, string>) => ({
    name: 'Radio',
    key,
    required: true,
    fields: settings(key === 'on_site' ? { onChange: parts.chooseSite } : {}, {
      ...label(title),
      items: () => Object.entries(names).map(([value, name]) => ({ value, name: text(name) })),
    }),
  });
  const yesOrNo = { Yes: 'c.yes', No: 'c.no' };
  const isElsewhere = () => form.on_site === 'No';

  const place = [
    {
      class: 'form-row',
      components: [
        {
          name: 'Date',
          key: 'date',
          required: true,
          keepsInitial: true,
          fields: settings({ onChange: parts.chooseDate }, label('c.date')),
        },
        {
          name: 'Time',
          key: 'time',
          required: true,
          keepsInitial: true,
          fields: settings({}, label('c.time')),
        },
      ],
    },
    choice('type', 's.reportType', { 'Near Miss': 's.nearMiss', Incident: 's.incident' }),
    choice('on_site', 's.didOccurSite', yesOrNo),
    {
      name: 'Select',
      key: 'job_id',
      hidden: isElsewhere,
      fields: settings(
        { allowNotSelected: true, templateDom: 'workorder', onChange: parts.chooseJob },
        {
          ...label('c.workorder'),
          Placeholder: () => text('c.notSelected'),
          // The name is what tells jobs apart, such as "20029-W - 61 Elm Street". The copied `id`
          // is needed to find the job again in `chooseJob`.
          items: () =>
            parts.jobs().map((job) => ({
              ...job,
              name: `${job.workorder_no} - ${job.lead_address}`,
            })),
        },
      ),
    },
    {
      name: 'Address',
      key: 'location',
      required: true,
      // The address is locked only while a job supplies it. On site without a job, `job_id` is
      // null and the user types the place.
      disabled: () => !isElsewhere() && !!form.job_id,
      fields: settings({ hideDetails: true }, label('c.address')),
    },
  ];
  const events = [
    {
      name: 'TextArea',
      key: 'injury',
      required: true,
      fields: settings({}, typed('s.describeInjury')),
    },
    { name: 'TextArea', key: 'description', fields: settings({}, typed('s.discribeHowHappened')) },
    choice('preIdentified_hazard', 's.wasHazardIdentified', yesOrNo),
    choice('recurring', 's.isThisRecurringProblem', yesOrNo),
    {
      name: 'Photos',
      key: 'uploads',
      fields: settings({ uploadRequest: photoRequestOf(INCIDENT) }),
    },
    { name: 'Signature', key: 'sign', required: true, fields: settings({}, label('c.signature')) },
  ];
  const send = { name: 'Button', key: 'send', fields: settings({}, label('c.send')) };
  return {
    ...recordForm('page', [place, events], [send]),
    submitDisabled: () => !isIncidentComplete(form),
  };
}
