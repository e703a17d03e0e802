/**
 * The page on which a client's payment card is entered. The app shows it in a frame, and gets messages from it. This
 * page takes no real cards: the user picks an invented one.
 */
import { readFileSync } from 'node:fs';
import type { Context } from 'hono';
import { html, raw } from 'hono/html';
import { checkAccess } from '../core/access.ts';
import { bodyOf, type Domain, type Env, existing, refusalOf, text } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { realId } from '../offline/temporary-ids.ts';
import { signedInByAddress } from '../signin/session.ts';
import { addCard, expiryOf, type InventedCardName, inventedCards } from './cards.ts';
import { clients, type StoredClient } from './tables.ts';

/**
 * The style and the script are read once, when the module loads, and written into each page, so a
 * change to either shows after a restart.
 */
const style = readFileSync(new URL('card-page.css', import.meta.url), 'utf8');
const script = readFileSync(new URL('card-page.browser.js', import.meta.url), 'utf8');

/**
 * The form is fetched from and posted to the same address: the script in the page posts to its own
 * location, which keeps the query with the token.
 */
const address = '/app/creditcards/get_card_form/:client_id';

/**
 * Access is checked before the client is looked up, so a stranger learns nothing about which
 * clients exist. The user also has to be known first because realId() resolves the id for that
 * user.
 */
function clientOf(store: Store, c: Context<Env>): StoredClient {
  const { user } = signedInByAddress(store, c);
  checkAccess({ openTo: 'field workers' }, user);
  const id = realId({ store, user }, 'client', c.req.param('client_id'));
  return existing(store.get(clients, id), 'client');
}

export const cardPageDomain: Domain = {
  routes(app, { store }) {
    app.get(address, (c) => {
      try {
        return cardPage(c, form(clientOf(store, c)));
      } catch (error) {
        // A person sees this reply in the frame, so a refusal becomes a readable page with its
        // status, not JSON.
        const { status, message } = refusalOf(error);
        c.status(status);
        return cardPage(c, html`<p>${message}</p>`);
      }
    });

    app.post(address, async (c) => {
      // Errors aren't caught here as they are for the form: the script in the page reads JSON with
      // a status and a message, not a page.
      const client = clientOf(store, c);
      const name = text((await bodyOf(c)).card) as InventedCardName;
      // Object.hasOwn keeps inherited names such as toString from passing as a card, which the
      // cast above would let through. The || turns false into undefined, the value for something
      // not found.
      existing(Object.hasOwn(inventedCards, name) || undefined, 'card');
      store.transaction(() => addCard(store, client, name));
      return c.json({ status: true });
    });
  },
};

/**
 * The first card is checked from the start, so the form has a choice to send even if the user
 * picks nothing. The expiry comes as year-month and is shown the other way round.
 */
const form = ({ name }: StoredClient) =>
  html`<form>
    <fieldset>
      <legend>A card for ${name}</legend>
      ${Object.entries(inventedCards).map(([key, card], index) => {
        const [year, month] = expiryOf(card).split('-');
        return html`<label>
          <input type="radio" name="card" value="${key}" ${index ? '' : 'checked'} />
          <span>${card.title}<small>•••• ${card.number}, ${month} / ${year}</small></span>
        </label>`;
      })}
    </fieldset>
    <p>You are on a development server: no real card is taken.</p>
    <footer>
      <button type="button">Cancel</button>
      <button>Save card</button>
    </footer>
  </form>`;

/** Sends the card page. Every site may show it in a frame, but none may read its URL, which contains the token. */
function cardPage(c: Context<Env>, content: ReturnType<typeof html>) {
  c.header('Cache-Control', 'no-store');
  c.header('Referrer-Policy', 'no-referrer');
  // raw() is for the two files read at the start, whose quotes and angle brackets escaping would
  // break. The client's name and the refusal message are put in by html, which escapes them.
  return c.html(
    html`<!doctype html>
      <html lang="en" class="${c.req.query('dark') === 'true' ? 'dark' : ''}">
        <head>
          <meta charset="utf-8" />
          <meta name="viewport" content="width=device-width" />
          <title>Add a card</title>
          <style>
            ${raw(style)}
          </style>
        </head>
        <body>
          ${content}
          <script>
            ${raw(script)};
          </script>
        </body>
      </html>`,
  );
}
