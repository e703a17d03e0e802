/** Synchronises the company's schedule with a user's own calendar. This page stands in for the calendar's provider. */
import { html } from 'hono/html';
import { forEverybody } from '../core/access.ts';
import { type Domain, flag, Reply } from '../core/domain.ts';
import { page } from '../core/page.ts';
import { endLinks, linkCode, linkOwner } from './links.ts';
import { users } from './users.ts';

/**
 * Switches a user's `googleSync` flag through a page that needs no sign-in, only a code. A
 * signed-in call hands out the address with the code; GET on it shows the present state, and POST
 * flips the flag and ends the user's calendar links. The status call then reports the flag.
 */
export const calendarDomain: Domain = {
  calls: {
    'GET /users/getGoogleAuthUrl': forEverybody(({ store, user, web }) => {
      const url = `${web}calendar/authorize?code=${linkCode(store, 'calendar', user)}`;
      return new Reply({ status: true, url });
    }),
    'GET /users/getGoogleSyncStatus': forEverybody(
      ({ user }) => new Reply({ status: true, google_synchronisation: flag(user.googleSync) }),
    ),
  },

  routes(app, { store }) {
    const title = 'Your calendar';

    app.on(['GET', 'POST'], '/calendar/authorize', (c) => {
      const user = linkOwner(store, 'calendar', c.req.query('code') ?? '');
      if (!user) {
        return page(c, title, html`<p>This link no longer holds. Start again in the app.</p>`, 404);
      }
      // GET leaves both flag and link alone, so opening or reloading the page doesn't use the link
      // up.
      if (c.req.method === 'GET') {
        const [state, action] = user.googleSync
          ? ['is connected', 'Disconnect']
          : ['is not connected', 'Connect'];
        const content = html`<p>
            The company's schedule ${state}. This page only keeps the choice: no calendar is
            touched.
          </p>
          <form method="post"><button>${action}</button></form>`;
        return page(c, title, content);
      }
      store.transaction(() => {
        store.change(users, user.id, { googleSync: !user.googleSync });
        endLinks(store, 'calendar', user);
      });
      // `user` was looked up before the change, and the wording counts on it still holding the old
      // flag: true here means that it has just been disconnected.
      const state = user.googleSync ? 'disconnected' : 'connected';
      return page(c, title, html`<p>It is ${state}. You may close this window.</p>`);
    });
  },
};
