/** A project's documents as PDFs, and the pages on which the client reads them. */
import { createHash } from 'node:crypto';
import type { Context } from 'hono';
import { html } from 'hono/html';
import { checkAccess } from '../core/access.ts';
import { type Actor, type Domain, type Env, existing, type Reader } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import { page } from '../core/page.ts';
import type { Store } from '../core/store.ts';
import { leads } from '../leads/tables.ts';
import { type PdfLook, type PdfPart, pdfWithPictures } from '../media/pdf.ts';
import { ownId, recall } from '../offline/temporary-ids.ts';
import { signedInByAddress } from '../signin/session.ts';
import { events, workorders } from '../workorders/tables.ts';
import {
  draftPaper,
  estimatePaper,
  invoicePaper,
  lookOf,
  type Paper,
  partsOf,
  workorderPaper,
} from './documents.papers.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { estimates } from './tables.ts';

/** The user who requests a document, whose token may be in the URL. */
export function readerOfDocument(store: Store, c: Context<Env>): Reader & Actor {
  // Routes call this before they look anything up, so a request that is refused here learns
  // nothing about which documents exist.
  const { user } = signedInByAddress(store, c);
  checkAccess({ openTo: 'field workers' }, user);
  return { store, user, web: c.var.web };
}

/**
 * The address of a document stays the same when its content changes, so `no-store` keeps a browser
 * from showing an old copy.
 */
export const pdfReply = async (c: Context, look: PdfLook, parts: PdfPart[]) =>
  c.body(new Uint8Array(await pdfWithPictures(look, parts)), 200, {
    'Content-Type': 'application/pdf',
    'Cache-Control': 'no-store',
  });

export const documentsDomain: Domain = {
  routes(app, { store }) {
    const asking = (c: Context<Env>) => readerOfDocument(store, c);
    const reply = async (c: Context<Env>, paper: Paper) => {
      // The parts name pictures by path, but the PDF needs their bytes. A picture without contents
      // in the store is left out, and the rest of the document is still made.
      const parts = partsOf(store, paper).map(({ title, blocks }) => ({
        title,
        blocks: blocks.map((block) =>
          typeof block === 'object' && 'pictures' in block
            ? { pictures: block.pictures.flatMap((path) => store.contents(path) ?? []) }
            : block,
        ),
      }));
      return pdfReply(c, lookOf(store, paper), parts);
    };

    app.get('/payments/estimate/:digest', (c) => {
      const reader = asking(c);
      const digest = c.req.param('digest');
      // A digest cannot be turned back into ids, so the digests of each lead are computed until
      // one fits. Lead 5 of client 7 is found by the md5 of `5-E7` or of `57`.
      const lead = store
        .list(leads)
        .find(({ id, client }) =>
          [`${id}-E${client}`, `${id}${client}`].some((own) => md5(own) === digest),
        );
      // Without a lead, `estimate` is undefined too, so an unknown digest and a lead without an
      // estimate end in the same refusal by `existing`.
      const estimate = lead && store.find(estimates, { lead: lead.id });
      return reply(c, estimatePaper(reader, existing(estimate, 'estimate')));
    });

    app.get('/app/estimates/get_preview_draft_estimate', (c) => {
      const reader = asking(c);
      const { lead_id, brand_id } = c.req.query();
      // When `ownId` gives no id, `recall` looks the sent one up for this reader. The routes for
      // invoices and work orders do the same.
      const lead = store.get(leads, ownId(lead_id) || recall(reader, 'lead', lead_id));
      return reply(c, draftPaper(reader, existing(lead, 'draft'), idOf(brand_id)));
    });

    app.get('/app/invoices/showpdf/:id', (c) => {
      const reader = asking(c);
      const id = c.req.param('id');
      const invoice = store.get(invoices, ownId(id) || recall(reader, 'invoice', id));
      return reply(c, invoicePaper(reader, existing(invoice, 'invoice')));
    });

    app.get('/app/workorders/showpdf/:id/:event?', (c) => {
      const reader = asking(c);
      const { id, event } = c.req.param();
      const found = store.get(workorders, ownId(id) || recall(reader, 'workorder', id));
      const workorder = existing(found, 'work order');
      if (!event) return reply(c, workorderPaper(reader, workorder));
      const job = store.get(events, idOf(event));
      // A job is accepted only under its own work order. Otherwise the address of one work order
      // could print the job of another.
      const own = job?.workorder === workorder.id ? job : undefined;
      return reply(c, workorderPaper(reader, workorder, existing(own, 'job')));
    });

    app.get('/portal/:kind/:code', (c) => {
      const { kind, code } = c.req.param();
      // This reader has no user, as nobody signs in here: the code in the address is all that is
      // checked.
      const reader = { store, web: c.var.web };
      // A kind other than the two known ones makes both lookups false, so it gets the same 404
      // page as a wrong code.
      const estimate = kind === 'estimates' && store.find(estimates, { portalCode: code });
      if (estimate) return portalPage(c, reader, estimatePaper(reader, estimate));
      const invoice = kind === 'invoices' && store.find(invoices, { portalCode: code });
      if (invoice) return portalPage(c, reader, invoicePaper(reader, invoice));
      return page(c, 'Not found', html`<p>This document no longer exists.</p>`, 404);
    });
  },
};

/**
 * The handlers above may use this constant although it is defined after them, since they run only
 * once the module has loaded.
 */
const md5 = (text: string) => createHash('md5').update(text).digest('hex');

/**
 * Shows the same parts as the PDF, but as HTML. Texts put into `html` templates are escaped, so
 * content typed by users cannot become markup.
 */
function portalPage(c: Context<Env>, { store, web }: Reader, paper: Paper) {
  const { heading, contact } = lookOf(store, paper);
  // The first part is the document itself, whose title becomes that of the page. The others follow
  // it, each under a heading of its own.
  const [main, ...terms] = partsOf(store, paper);
  const content = [main!, ...terms].map(({ title, blocks }, index) => {
    const shown = blocks.map((block) => {
      if (typeof block === 'string') return html`<p>${block}</p>`;
      if ('pictures' in block) {
        // The browser fetches pictures by address, so the path is enough here, unlike in the PDF,
        // which needs the bytes.
        return block.pictures.map((path) => html`<img src="${web}${path}" alt="" />`);
      }
      // What is neither text nor pictures is a labelled value, with an optional detail.
      const [label, value, detail] = block;
      return html`<dl>
        <dt>${label}</dt>
        <dd>${value}</dd>
        ${detail ? html`<dd>${detail}</dd>` : ''}
      </dl>`;
    });
    // Index 0 is falsy, so the first part gets no second heading.
    return html`${index ? html`<h2>${title}</h2>` : ''}${shown}`;
  });
  // whoever has its address may read it
  c.header('Referrer-Policy', 'no-referrer');
  return page(
    c,
    main!.title,
    html`<p><b>${heading}</b><br />${contact}</p>
      ${content}`,
  );
}
