/** Which form is used for what, and who has filled it. The forms themselves are stored by the form service. */
import { createHash } from 'node:crypto';
import { forEverybody } from '../../core/access.ts';
import { type Domain, Refusal, text } from '../../core/domain.ts';
import { type Row, type Store, table } from '../../core/store.ts';
import { signedIn } from '../../signin/session.ts';
import { users } from '../../signin/users.ts';
import type { FormComponent, FormDescriptor, FormServiceConfig } from '../records.ts';
import { type SeedForm, seedForms } from './definitions.ts';
import { formToken, projectUrl } from './form-service.ts';
import { companyForms, filledFormOf } from './tables.ts';

const reports = table<Row & { submission: string; user: number; entity: string; usedAs: string }>(
  'form_reports',
  { indexes: ['submission'] },
);

/** The forms that belong to jobs: the safety form and the finish form. */
export const jobForms = (store: Store): FormDescriptor[] =>
  store
    .list(companyForms)
    .map(({ descriptor }) => descriptor)
    .filter(({ entity }) => entity === 'event');

function formsOf(store: Store, user: number): FormServiceConfig['forms'] {
  const forms: FormServiceConfig['forms'] = {};
  for (const { descriptor, user: owner } of store.list(companyForms)) {
    const { entity } = descriptor;
    if (entity === 'event' || (owner ?? user) !== user) continue;
    (forms[entity] ??= []).push(descriptor);
  }
  return forms;
}

function checkFilled(store: Store, form_id: string, submission_id: string): void {
  if (filledFormOf(store, { form_id, submission_id })) return;
  throw new Refusal(400, 'This form has not been filled in', { details: [] });
}

function addForm(
  store: Store,
  { title, entity, used_as, mandatory, user, display, components }: SeedForm,
): void {
  const path = title.toLowerCase().replaceAll(' ', '-');
  // devices cache forms by their ids, so these are the same in every new seed
  const form_id = createHash('sha256').update(path).digest('hex').slice(0, 24);
  const email = `${user}@example.com`;
  store.add(companyForms, {
    descriptor: { form_id, form_title: title, used_as, entity, mandatory },
    user: user ? (store.find(users, { email })?.id ?? null) : null,
    definition: {
      title,
      path,
      name: path.replaceAll('-', ''),
      type: 'form',
      display: display ?? 'form',
      components,
      properties: {},
    },
  });
}

/** Gives a general form other fields, and adds it if there is none of this title. Without fields it is deleted. */
export function setGeneralForm(store: Store, title: string, components?: FormComponent[]): void {
  const known = store.list(companyForms).find(({ definition }) => definition.title === title);
  if (known && components)
    store.change(companyForms, known.id, { definition: { ...known.definition, components } });
  else if (known) store.remove(companyForms, known.id);
  else if (components)
    addForm(store, { title, entity: 'general', used_as: null, mandatory: false, components });
}

export const formsDomain: Domain = {
  calls: {
    'POST /formio/submission': forEverybody(({ store, user, body }) => {
      const submission = text(body.submission_id);
      checkFilled(store, text(body.form_id), submission);
      if (store.find(reports, { submission })) return;
      const [entity, usedAs] = [text(body.entity), text(body.used_as)];
      store.add(reports, { submission, user: user.id, entity, usedAs });
    }),

    // a job's documents are written when they are asked for, so there is none to throw away
    'POST /formio/deleteCache': forEverybody(({ store, body }) =>
      checkFilled(store, text(body.formId), text(body.submissionId)),
    ),
  },

  routes(app, { store }) {
    app.get('/app/formio_config', (c) => {
      const { session, user } = signedIn(store, c);
      const config: FormServiceConfig = {
        projectUrl: projectUrl(c.var.web),
        token: formToken(store, session.id),
        forms: formsOf(store, user.id),
        formProperties: { company: 'Fernhollow Tree Care' },
      };
      return c.json(config);
    });
  },

  seed(store) {
    for (const form of seedForms) addForm(store, form);
  },
};
