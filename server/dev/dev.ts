/** Aids for developers and tests, served to this machine only. */
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import { html } from 'hono/html';
import { addManyClients } from '../clients/clients.seed.ts';
import { clients } from '../clients/tables.ts';
import { changeSettings } from '../company/company.ts';
import { bodyOf, type Domain, existing, Refusal, text } from '../core/domain.ts';
import { dayOf, idOf, objectOf } from '../core/fields.ts';
import { page } from '../core/page.ts';
import { addLongDraft } from '../estimates/drafts.seed.ts';
import { addManyEstimates } from '../estimates/estimates.seed.ts';
import { setGeneralForm } from '../fieldwork/forms/forms.ts';
import type { FormComponent } from '../fieldwork/records.ts';
import { addManyLeads } from '../leads/leads.seed.ts';
import { leads } from '../leads/tables.ts';
import { addManyMessages } from '../messaging/chat.seed.ts';
import { plainText } from '../messaging/mail.ts';
import { outbox } from '../messaging/outbox.ts';
import { type Push, sendPush } from '../messaging/push.ts';
import { expireTokens, setInactive } from '../signin/session.ts';
import { users } from '../signin/users.ts';
import { addManyTrees } from '../treeinventory/trees.seed.ts';
import { addManyCrews } from '../workorders/schedule.seed.ts';

/**
 * Whether a request comes from this machine, and not from a foreign web page that is open on it. Such a page has a
 * local address too, but is recognised by its `Origin`, or by the `Host` when it has pointed its own name at this
 * machine.
 */
function isFromThisMachine(c: Context): boolean {
  const { hostname, origin } = new URL(c.req.url);
  return (
    /^(::ffff:)?127\.|^::1$/.test(getConnInfo(c).remote.address ?? '') &&
    /(^|\.)localhost$|^127(\.\d+){3}$|^\[::1\]$/.test(hostname) &&
    (c.req.header('origin') ?? origin) === origin
  );
}

export const devDomain: Domain = {
  routes(app, server) {
    if (!server.devAids) return;
    const { store } = server;

    app.use('/dev/*', (c, next) => {
      if (!isFromThisMachine(c)) throw new Refusal(403, 'Only for this machine');
      return next();
    });

    app.get('/dev/outbox', (c) => {
      const messages = store.list(outbox).reverse();
      if (c.req.header('accept')?.includes('application/json')) return c.json(messages);
      const withLinks = (text: string) =>
        text
          .split(/(https?:\/\/\S+)/)
          .map((part, index) => (index % 2 ? html`<a href="${part}">${part}</a>` : part));
      const list = messages.map(({ sent, to, subject, text, mail }) => {
        // the text of an e-mail has the words of its links only
        const links = mail?.body.match(/(?<=href=")https?:[^"]+/g) ?? [];
        const words = withLinks([text, ...links.map(plainText)].join('\n'));
        return html`<article><b>${subject}</b> to ${to}, ${sent}<br />${words}</article>`;
      });
      return page(c, 'Outbox', html`${list.length ? list : 'Nothing has been sent yet.'}`);
    });

    app.post('/dev/reset', (c) => {
      server.reset();
      return c.json({ status: true });
    });

    // { count }: so many more clients, until the next reset
    app.post('/dev/clients', async (c) => {
      const count = idOf((await bodyOf(c)).count);
      // the id of a client has five digits at most
      if (count > 50_000) throw new Refusal(400, 'These are too many');
      store.transaction(() => addManyClients(store, count));
      return c.json({ status: true });
    });

    // { count }: so many more leads, until the next reset
    app.post('/dev/leads', async (c) => {
      const count = idOf((await bodyOf(c)).count);
      // the id of a lead is between 20001 and 29999
      if (count > 9_000) throw new Refusal(400, 'These are too many');
      store.transaction(() => addManyLeads(store, count));
      return c.json({ status: true });
    });

    // { count, client }: so many more estimates, of that client or of all, until the next reset
    app.post('/dev/estimates', async (c) => {
      const { count: asked, client: id } = await bodyOf(c);
      const count = idOf(asked);
      const client = id ? existing(store.get(clients, idOf(id)), 'client') : undefined;
      // each has a new lead, whose id is between 20001 and 29999
      if (count > 9_000) throw new Refusal(400, 'These are too many');
      store.transaction(() => addManyEstimates(store, count, 'estimate', client));
      return c.json({ status: true });
    });

    // { count }: so many more work orders, until the next reset
    app.post('/dev/workorders', async (c) => {
      const count = idOf((await bodyOf(c)).count);
      // the id of a work order is between 60001 and 64999
      if (count > 4_900) throw new Refusal(400, 'These are too many');
      store.transaction(() => addManyEstimates(store, count, 'workorder'));
      return c.json({ status: true });
    });

    // { day, crews, events }: so many more crews on that day, each with so many events
    app.post('/dev/crews', async (c) => {
      const { day, crews, events } = await bodyOf(c);
      if (!dayOf(day) || idOf(crews) > 100 || idOf(events) > 40) {
        throw new Refusal(400, 'This is no day, or these are too many');
      }
      store.transaction(() => addManyCrews(store, dayOf(day), idOf(crews), idOf(events)));
      return c.json({ status: true });
    });

    // { client, count }: a project of that client with so many trees
    app.post('/dev/trees', async (c) => {
      const { client: id, count } = await bodyOf(c);
      const client = existing(store.get(clients, idOf(id)), 'client');
      if (idOf(count) > 5000) throw new Refusal(400, 'These are too many');
      store.transaction(() => addManyTrees(store, client.id, idOf(count)));
      return c.json({ status: true });
    });

    // { lead, lines }: a draft with so many lines for a lead that has no estimate
    app.post('/dev/drafts', async (c) => {
      const { lead, lines } = await bodyOf(c);
      const { id } = existing(store.get(leads, idOf(lead)), 'lead');
      store.transaction(() => addLongDraft(store, id, idOf(lines)));
      return c.json({ status: true });
    });

    // { from, to, count }: so many more messages in the talk of two users, until the next reset
    app.post('/dev/messages', async (c) => {
      const { from, to, count } = await bodyOf(c);
      if (idOf(count) > 10_000) throw new Refusal(400, 'These are too many');
      const [writer, reader] = [from, to].map((id) => existing(store.get(users, idOf(id)), 'user'));
      store.transaction(() => addManyMessages(store, writer!, reader!, idOf(count)));
      return c.json({ status: true });
    });

    // { title, components }: a general form with these fields, new or changed; without fields it is deleted
    app.post('/dev/forms', async (c) => {
      const { title, components } = await bodyOf(c);
      store.transaction(() => setGeneralForm(store, text(title), components as FormComponent[]));
      return c.json({ status: true });
    });

    app.post('/dev/expire', (c) => {
      expireTokens(store);
      return c.json({ status: true });
    });

    // a message to the phones of a user
    app.post('/dev/push/:user', async (c) => {
      sendPush(store, Number(c.req.param('user')), (await bodyOf(c)) as unknown as Push);
      return c.json({ status: true });
    });

    // { timezone, taxes }: other settings of the company, in the form of GET /configurations, until the next reset
    app.post('/dev/settings', async (c) => {
      const changes = await bodyOf(c);
      store.transaction(() => changeSettings(store, changes));
      return c.json({ status: true });
    });

    // { inactive }: deactivates a user, or activates them again.
    // { permissions: { ALCS: 0 }, estimator, fieldworker }: their rights and roles from the next token on
    app.post('/dev/users/:id', async (c) => {
      const id = Number(c.req.param('id'));
      const user = existing(store.get(users, id), 'user');
      const sent = await bodyOf(c);
      if (sent.inactive !== undefined) setInactive(server, id, !!sent.inactive);
      const { estimator = user.estimator, fieldworker = user.fieldworker } = sent;
      store.change(users, id, {
        permissions: { ...user.permissions, ...objectOf(sent.permissions) },
        estimator: !!estimator,
        fieldworker: !!fieldworker,
      });
      return c.json({ status: true });
    });
  },
};
