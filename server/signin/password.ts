/** A forgotten password: a link by e-mail leads to a page that takes a new one. */
import { html } from 'hono/html';
import { bodyOf, type Domain, Refusal, text } from '../core/domain.ts';
import { page } from '../core/page.ts';
import { sendEmail } from '../messaging/outbox.ts';
import { endLinks, linkCode, linkOwner } from './links.ts';
import { endSessions } from './session.ts';
import { hashPassword, users } from './users.ts';

/**
 * Lets a user who can't sign in set a new password. A request mails a link with a code, GET on
 * that link shows the form, and POST to the same address stores the hash. Both look the code up
 * anew, as it may expire while the form is open.
 */
const shortest = 8;

export const passwordDomain: Domain = {
  routes(app, server) {
    const { store } = server;

    app.post('/app/reset-request', async (c) => {
      const email = text((await bodyOf(c)).username)
        .trim()
        .toLowerCase();
      if (!email) throw new Refusal(400, 'Enter your e-mail address first');
      const user = store.find(users, { email, inactive: false });
      if (user) {
        const link = `${c.var.web}password?code=${linkCode(store, 'password', user)}`;
        sendEmail(store, email, 'A new password', `Set it here within an hour: ${link}`);
      }
      // the same for everybody, so that nobody can find out who works here
      const message = 'If we know this address, an e-mail with a link is on its way';
      return c.json({ status: true, message });
    });

    const gone = html`<p>This link no longer holds. Ask for a new one where you sign in.</p>`;

    app.get('/password', (c) => {
      const user = linkOwner(store, 'password', c.req.query('code') ?? '');
      if (!user) return page(c, 'A new password', gone, 404);
      return page(
        c,
        'A new password',
        html`<form method="post">
          <p>For ${user.email}</p>
          <label>
            New password, at least ${shortest} characters
            <input
              type="password"
              name="password"
              minlength="${shortest}"
              autocomplete="new-password"
              required
              autofocus
            />
          </label>
          <button>Save</button>
        </form>`,
      );
    });

    app.post('/password', async (c) => {
      const password = text((await bodyOf(c)).password);
      // The form has no action, so the browser posts to the page's own address and the code comes
      // along in the query.
      const user = linkOwner(store, 'password', c.req.query('code') ?? '');
      if (!user) return page(c, 'A new password', gone, 404);
      // The form's `minlength` binds only browsers, so the length is checked here too. This
      // happens before the link is ended: after "short", with 5 characters, the same link still
      // takes a longer password.
      if (password.length < shortest) throw new Refusal(422, 'This password is too short');
      // The three belong together: a new password must not leave older links or sessions in force.
      store.transaction(() => {
        store.change(users, user.id, { password: hashPassword(password) });
        endLinks(store, 'password', user);
        endSessions(server, user.id);
      });
      return page(c, 'A new password', html`<p>It is saved. You can sign in with it now.</p>`);
    });
  },
};
