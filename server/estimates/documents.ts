/** An estimate as the client reads it, and how a draft would look. */
import { createHash } from 'node:crypto';
import type { Context } from 'hono';
import { clients } from '../clients/tables.ts';
import { checkAccess } from '../core/access.ts';
import { longDay } from '../core/clock.ts';
import { type Actor, type Domain, type Env, existing, type Reader, text } from '../core/domain.ts';
import { idOf, isGiven, listOf, numberOf, objectOf } from '../core/fields.ts';
import type { DateTime, Html, Path } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { contactOf, estimateNo } from '../leads/project.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { fullAddress } from '../maps/places.ts';
import { pathOf } from '../media/files.ts';
import { type PdfBlock, type PdfLook, type PdfPart, pdfWithPictures } from '../media/pdf.ts';
import { plainText } from '../messaging/mail.ts';
import { ownId, recall } from '../offline/temporary-ids.ts';
import { company, moneyText } from '../signin/company/company.ts';
import { tax, taxTitle } from '../signin/company/taxes.ts';
import { signedInByAddress } from '../signin/session.ts';
import { users } from '../signin/users.ts';
import { draftLines, storedLinesOf } from './drafts.ts';
import { estimateRow } from './estimates.rows.ts';
import { sentDiscount } from './estimates.save.ts';
import { allSentLines } from './lines.changes.ts';
import type { Calculate, Line } from './records.ts';
import { calculate } from './sums.ts';
import { drafts, estimates, lineStatus } from './tables.ts';

/** What a saved estimate and a draft have in common on paper. */
interface Offer {
  no: string;
  lead: StoredLead;
  created: DateTime;
  estimator: number | null;
  brand: number;
  lines: Line[];
  sums: Calculate;
  taxLabel: string;
  taxIncluded: boolean;
  notes: Html;
  /** Of the pictures that the client sees. */
  pictures: Path[];
}

export const documentsDomain: Domain = {
  routes(app, { store }) {
    const reader = (c: Context<Env>) => {
      const { user } = signedInByAddress(store, c);
      checkAccess({ openTo: 'field workers' }, user);
      return { store, user, web: c.var.web };
    };
    const reply = async (c: Context<Env>, offer: Offer) =>
      c.body(new Uint8Array(await documentOf(store, offer)), 200, {
        'Content-Type': 'application/pdf',
        'Cache-Control': 'no-store',
      });

    app.get('/payments/estimate/:digest', (c) => {
      const asking = reader(c);
      const digest = c.req.param('digest');
      const lead = store
        .list(leads)
        .find(({ id, client }) =>
          [`${id}-E${client}`, `${id}${client}`].some((own) => md5(own) === digest),
        );
      return reply(c, savedOffer(asking, existing(lead, 'estimate')));
    });

    app.get('/app/estimates/get_preview_draft_estimate', (c) => {
      const asking = reader(c);
      const { lead_id, brand_id } = c.req.query();
      const lead = store.get(leads, ownId(lead_id) || recall(asking, 'lead', lead_id));
      return reply(c, draftOffer(asking, existing(lead, 'draft'), idOf(brand_id)));
    });
  },
};

const md5 = (text: string) => createHash('md5').update(text).digest('hex');

function savedOffer(reader: Reader, lead: StoredLead): Offer {
  const estimate = existing(reader.store.find(estimates, { lead: lead.id }), 'estimate');
  const row = estimateRow(reader, estimate);
  const { brand, estimator, created, taxIncluded } = estimate;
  return {
    ...{ lead, brand, estimator, created, taxIncluded },
    no: row.estimate_no,
    lines: row.estimates_service,
    sums: row.calculate,
    taxLabel: row.tax_label,
    notes: row.estimate_portal_client_notes,
    pictures: row.estimate_pdf_files,
  };
}

/** Priced as its save would price it. */
function draftOffer(reader: Reader & Actor, lead: StoredLead, brand: number): Offer {
  const { store, user } = reader;
  const draft = existing(store.find(drafts, { lead: lead.id }), 'draft');
  const { fields } = draft;
  const client = store.need(clients, lead.client);
  const terms = {
    taxIncluded: numberOf(fields.estimate_hst_disabled) === 2,
    tax: isGiven(fields.estimate_tax_value)
      ? tax(text(fields.estimate_tax_name), numberOf(fields.estimate_tax_value))
      : (lead.tax ?? client.tax ?? company(store).default_tax),
  };
  const photos = allSentLines(draft.lines)
    .flatMap((line) => listOf(line.serviceimages))
    .filter((photo) => objectOf(photo).show_client !== false);
  return {
    lead,
    no: estimateNo(lead.id),
    created: draft.created,
    estimator: user.estimator ? user.id : lead.estimator,
    brand: brand || idOf(fields.estimate_brand_id) || client.brand,
    lines: draftLines(reader, draft),
    sums: calculate(storedLinesOf(draft), sentDiscount(fields.discount), terms),
    taxLabel: taxTitle(terms.tax),
    taxIncluded: terms.taxIncluded,
    notes: '',
    pictures: [...listOf(fields.estimate_pdf_files), ...photos].map(pathOf),
  };
}

function documentOf(store: Store, offer: Offer): Promise<Buffer> {
  const { lead, sums } = offer;
  const settings = company(store);
  const brand = settings.brands.find(({ b_id }) => b_id === offer.brand) ?? settings.brands[0]!;
  const client = store.need(clients, lead.client);
  const contact = contactOf(store, lead);
  const estimator = store.get(users, offer.estimator ?? 0);
  const money = (amount: number) => moneyText(settings, amount);
  const rows = (...all: [label: string, value: string | undefined][]): PdfBlock[] =>
    all.flatMap(([label, value]) => (value ? [[label, value]] : []));

  const terms = brand.b_estimate_terms_by_type
    ? brand.estimate_terms.find(({ client_type }) => client_type === client.type)?.terms
    : brand.b_estimate_ters;
  const pictures = [...new Set(offer.pictures)].flatMap((path) => store.contents(path) ?? []);
  const look: PdfLook = {
    heading: brand.b_name,
    contact: [
      `${brand.b_company_address}, ${brand.b_company_city}`,
      brand.contact.bc_email,
      brand.contact.bc_phone,
    ].join('\n'),
    logo: store.contents(brand.main_logo || settings.logo),
    size: ['CA', 'US'].includes(settings.country_code) ? 'LETTER' : 'A4',
  };
  return pdfWithPictures(look, [
    {
      title: `Estimate ${offer.no}`,
      blocks: [
        ...rows(
          ['Client', client.name],
          ['Contact', [contact?.name, contact?.phone].filter(Boolean).join(', ')],
          ['Work address', fullAddress(lead.place)],
          ['Date', longDay(offer.created.slice(0, 10))],
          ['Estimator', estimator && `${estimator.firstname} ${estimator.lastname}`],
        ),
        ...offer.lines.flatMap((line) => lineRows(line, money)),
        ...rows(
          ['Subtotal', money(sums.sum_taxable + sums.sum_non_taxable)],
          ['Discount', sums.discount_total ? `-${money(sums.discount_total)}` : ''],
          [
            offer.taxIncluded ? `${offer.taxLabel}, included` : offer.taxLabel,
            money(sums.total_tax),
          ],
          ['Total', money(sums.total_with_tax)],
        ),
        ...(offer.notes ? [plainText(offer.notes)] : []),
        ...(pictures.length ? [{ pictures }] : []),
      ],
    },
    ...(terms ?? '').split('<pagebreak>').flatMap((page, index): PdfPart[] => {
      const words = plainText(page);
      const title = index ? 'Terms, continued' : 'Terms';
      return words ? [{ title, blocks: words.split(/\n+/) }] : [];
    }),
  ]);
}

/** A bundle shows its own lines only if it is set so. What the client doesn't take is left out. */
function lineRows(line: Line, money: (amount: number) => string): PdfBlock[] {
  if (line.service_status === lineStatus.declined) return [];
  const count = line.quantity === 1 ? '' : `${line.quantity} × `;
  const name = line.estimate_service_ti_title || line.service_name;
  const row: PdfBlock = [
    count + name,
    money(line.service_price),
    plainText(line.service_description),
  ];
  const contents = line.is_view_in_pdf ? (line.items ?? []) : [];
  return [row, ...contents.flatMap((one) => lineRows(one, money))];
}
