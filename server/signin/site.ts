/** Stands in for the product's web site and its pages in the app stores, as far as the app links to them. */
import { html } from 'hono/html';
import { bodyOf, type Domain, Refusal, text } from '../core/domain.ts';
import { page } from '../core/page.ts';
import { outbox } from '../messaging/outbox.ts';

/**
 * Each key becomes the last part of an address, so `demo` is served at /site/demo. Renaming a key
 * breaks the links that the app holds to it.
 */
const pages: Record<string, [title: string, text: string]> = {
  android: ['Quorvin for Android', 'The store offers the app, and its newest version, here.'],
  ios: ['Quorvin for iPhone and iPad', 'The store offers the app, and its newest version, here.'],
  'privacy-policy': ['Privacy policy', 'The web site tells here what happens to personal data.'],
  terms: ['Terms and conditions', 'The web site tells here on what terms the app is used.'],
  'request-a-call': ['Request a call', 'Visitors of the web site ask here to be called back.'],
  demo: ['Book a demo', 'Visitors of the web site choose a time here.'],
};

export const siteDomain: Domain = {
  routes(app, { store }) {
    // Inside this loop `text` is the page's paragraph and hides the imported function of that
    // name, which the handler further down uses.
    for (const [name, [title, text]] of Object.entries(pages)) {
      app.get(`/site/${name}`, (c) =>
        page(
          c,
          title,
          html`<p>${text}</p>
            <p>You are on a development server: it has only this placeholder.</p>`,
        ),
      );
    }

    // somebody without a company ID writes to the makers
    app.post('/site/pipedrive-app', async (c) => {
      const body = await bodyOf(c);
      // Trimmed before the checks, so that a name of nothing but blanks counts as missing.
      const [name, phone, email] = [body.name, body.phone, body.email].map((one) =>
        text(one).trim(),
      );
      if (!name || !phone) throw new Refusal(400, 'Tell us your name and phone number');
      if (!/^\S+@\S+$/.test(email ?? ''))
        throw new Refusal(400, 'This e-mail address is not valid');
      // Reached only when the checks have passed, so a refused request leaves no message. The text
      // lists all members of the body, including those that no check looks at.
      store.add(outbox, {
        sent: new Date().toISOString(),
        kind: 'request',
        to: 'the web site',
        subject: `${name} asks for a company ID`,
        text: Object.entries(body)
          .map(([member, value]) => `${member}: ${text(value)}`)
          .join('\n'),
      });
      return c.json({ status: true });
    });
  },
};
