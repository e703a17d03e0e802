/**
 * Replaces the external service on which a company designs its forms and stores filled ones. It accepts only its own
 * tokens.
 */
import { randomBytes } from 'node:crypto';
import type { Context } from 'hono';
import { html } from 'hono/html';
import {
  BODY_LIMITS,
  type Body,
  bodyOf,
  type Domain,
  type Env,
  existing,
  Refusal,
} from '../../core/domain.ts';
import { objectOf } from '../../core/fields.ts';
import { type Row, type Store, table } from '../../core/store.ts';
import { once } from '../../offline/marks.ts';
import { sessions } from '../../signin/session.ts';
import { type User, users } from '../../signin/users.ts';
import type { FormDefinition, FormSubmission } from '../records.ts';
import { missingIn } from './answers.ts';
import { type CompanyForm, type FilledForm, filledFormOf, filledForms, formOf } from './tables.ts';

/** The tokens for the form service. Each lasts as long as its user's session. */
const tokens = table<Row & { token: string; session: number }>('form_tokens', {
  purpose: 'session',
  indexes: ['token', 'session'],
});

/**
 * The web address has to end with a slash, as none is added here.
 */
export const projectUrl = (web: string) => `${web}forms`;

/**
 * A session has one token: later calls return the one already stored. A new token is 24 random
 * bytes, written as 48 hexadecimal digits.
 */
export function formToken(store: Store, session: number): string {
  const known = store.find(tokens, { session });
  return (known ?? store.add(tokens, { session, token: randomBytes(24).toString('hex') })).token;
}

/**
 * Goes from the token to its session and on to the user. Since the session is looked up on each
 * request, a token stops working once its session is gone, and the reply is 401.
 */
function userOf(store: Store, c: Context): User {
  const token = c.req.header('x-jwt-token');
  const found = token && store.find(tokens, { token });
  const session = found && store.get(sessions, found.session);
  if (!session) throw new Refusal(401, 'Unauthorized');
  return store.need(users, session.user);
}

const formIn = (store: Store, c: Context) =>
  existing(formOf(store, c.req.param('form') ?? ''), 'form');

/**
 * Only a form for PDF display gets the page address. The settings are spread last, so they would
 * replace settings in the definition.
 */
function definitionOf({ descriptor, definition }: CompanyForm, web: string): FormDefinition {
  const { form_id } = descriptor;
  const src = `${projectUrl(web)}/pdf/${form_id}.html`;
  const settings = definition.display === 'pdf' ? { settings: { pdf: { src } } } : {};
  return { _id: form_id, ...definition, ...settings };
}

/**
 * Outside, a filled form is known by its random key; the numeric id of the row isn't sent.
 */
function submissionOf({ key, form, data, created, modified }: FilledForm): FormSubmission {
  return { _id: key, form, data, created, modified };
}

/**
 * Returns the data as sent if no required field that is shown lacks an answer. Otherwise the
 * refusal carries one detail for each such field, with its label and key.
 */
function checkedData({ definition }: CompanyForm, body: Body): Body {
  const data = objectOf(body.data);
  const details = missingIn(definition.components, data);
  if (details.length) throw new Refusal(400, 'ValidationError', { details });
  return data;
}

function submissionIn(store: Store, c: Context): FilledForm {
  const ref = {
    form_id: c.req.param('form') ?? '',
    submission_id: c.req.param('submission') ?? '',
  };
  return existing(filledFormOf(store, ref), 'submission');
}

export const formServiceDomain: Domain = {
  routes(app, { store }) {
    const submissions = '/forms/form/:form/submission';

    app.get('/forms/form/:form', (c) => {
      // Called only for its refusal; the user isn't needed here.
      userOf(store, c);
      return c.json(definitionOf(formIn(store, c), c.var.web));
    });

    // any page may frame it, and a frame can't send a token
    app.get('/forms/pdf/:file{.+\\.html}', (c) => {
      // The route matches the name with its ending, which has to go before the form can be found.
      const id = c.req.param('file').replace('.html', '');
      const { title } = existing(formOf(store, id), 'form').definition;
      return c.html(
        html`<!doctype html>
          <html lang="en">
            <meta charset="utf-8" />
            <meta name="viewport" content="width=device-width" />
            <meta name="color-scheme" content="light dark" />
            <title>${title}</title>
            <body style="padding: 1rem; font: 1rem/1.5 system-ui, sans-serif">
              <h1>${title}</h1>
              <p>The fields of this form are filled in form display.</p>
            </body>
          </html>`,
      );
    });

    /** Runs `work`, or returns the earlier reply if the request is a repetition. */
    async function save(
      c: Context<Env>,
      status: 200 | 201,
      work: (body: Body) => FilledForm,
    ): Promise<Response> {
      // The token is checked before the body is read, so a request without a valid one gets 401
      // whatever it sends.
      const user = userOf(store, c);
      const body = await bodyOf(c, BODY_LIMITS.user);
      // The path is passed along with the body, whose mark identifies a repetition. The form is
      // looked up and its data checked inside the callback.
      return c.json(
        once({ store, user, body }, c.req.path, () => submissionOf(work(body))),
        status,
      );
    }

    // The arguments are evaluated before the store is called, so a form with missing answers is
    // refused and leaves no record.
    app.post(submissions, (c) =>
      save(c, 201, (body) => {
        const form = formIn(store, c);
        // One value for both times, so a new form has equal ones.
        const time = new Date().toISOString();
        return store.add(filledForms, {
          key: randomBytes(12).toString('hex'),
          form: form.descriptor.form_id,
          data: checkedData(form, body),
          created: time,
          modified: time,
        });
      }),
    );

    app.get(`${submissions}/:submission`, (c) => {
      userOf(store, c);
      return c.json(submissionOf(submissionIn(store, c)));
    });

    // Replaces the data as a whole after the same check as for a new form. The key, the form and
    // the time of creation stay as they are.
    app.put(`${submissions}/:submission`, (c) =>
      save(c, 200, (body) =>
        store.change(filledForms, submissionIn(store, c).id, {
          data: checkedData(formIn(store, c), body),
          modified: new Date().toISOString(),
        }),
      ),
    );
  },
};
