/** Saves an estimate from the editor, and optionally creates its work order or its invoice. */
import { randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { sentBrand } from '../clients/clients.changes.ts';
import { clients } from '../clients/tables.ts';
import { now } from '../core/clock.ts';
import {
  type Actor,
  type Body,
  digestOf,
  existing,
  type Reader,
  Refusal,
  text,
} from '../core/domain.ts';
import { idOf, ifSent, isGiven, isOn, listOf, numberOf, objectOf } from '../core/fields.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { addLead, sentContact, setLeadStatus } from '../leads/leads.changes.ts';
import { chainReply } from '../leads/project.ts';
import type { ChainReply } from '../leads/records.ts';
import { removeDraftOf } from '../leads/removal.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import {
  claimFiles,
  fileAt,
  files,
  filesOf,
  removeFile,
  showFile,
  type StoredFile,
} from '../media/files.ts';
import { mailClient } from '../messaging/mail.ts';
import { filledEmail } from '../messaging/templates.ts';
import { topicOf } from '../messaging/topic.ts';
import { ownId, realId, recall, remember } from '../offline/temporary-ids.ts';
import { company, isBookClosed } from '../company/company.ts';
import { estimateStatuses, leadStatuses, workorderStatuses } from '../company/statuses.ts';
import { tagsFor } from '../company/tags.ts';
import { tax } from '../company/taxes.ts';
import { setWorkorderStatus, workorderFor } from '../workorders/workorders.changes.ts';
import { confirmEstimate, noteOnEstimate, signEstimate } from './estimates.changes.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { allSentLines, saveLines } from './lines.changes.ts';
import { saveScheme } from './scheme.ts';
import { drafts, estimates, lines, type StoredDiscount, type StoredEstimate } from './tables.ts';

export type Goal = 'estimate' | 'workorder' | 'invoice';

/**
 * Offline saves, to recognise a repetition after a lost reply. For each estimate, the first one and each user's latest
 * are kept. Older ones aren't, as a user may return to an earlier state on purpose.
 */
const offlineSaves = table<
  Row & { digest: string; user: number; estimate: number; isFirst: boolean; reply: ChainReply }
>('offline_saves', { purpose: 'traffic', indexes: ['digest', 'estimate'] });

/** Refuses a save for a reason that the user can correct in the editor. */
const fault = (message: string) => new Refusal(200, message, { errors: [message] });

/**
 * Finds the lead of a save, or creates one. Real ids take precedence over temporary ones. A client who was created
 * offline with a lead uses that one, as the screen for new projects doesn't queue a lead of its own.
 */
function leadOf(actor: Actor, body: Body): StoredLead {
  const { store } = actor;
  if (ownId(body.estimate_id)) {
    return store.need(
      leads,
      existing(store.get(estimates, idOf(body.estimate_id)), 'estimate').lead,
    );
  }
  const known =
    ownId(body.lead_id) ||
    recall(actor, 'lead', body.lead_id) ||
    recall(actor, 'lead', body.tmp_lead_id) ||
    store.get(estimates, recall(actor, 'estimate', body.tmpEstId))?.lead;
  if (known) return existing(store.get(leads, known), 'lead');

  const client = existing(store.get(clients, realId(actor, 'client', body.client_id)), 'client');
  const first = store.get(leads, (client.madeOffline && client.firstLead) || 0);
  const isFree = first?.client === client.id && !store.find(estimates, { lead: first.id });
  return isFree ? first : addLead(actor, client, {});
}

/** The temporary ids by which an estimate is known after its first save. */
const namesOf = (body: Body) => [body.estimate_id, body.tmpEstId, body.tmp_lead_id];

/**
 * Whether a save changes this estimate. A change that was made offline may lack the estimate's id, and is recognised by
 * its lines.
 */
function isUpdate(actor: Actor, body: Body, { id }: StoredEstimate): boolean {
  const hasOwnLine = allSentLines(body.estimates_service).some(
    (line) => actor.store.get(lines, idOf(line.id))?.estimate === id,
  );
  return (
    namesOf(body).some((name) => (ownId(name) || recall(actor, 'estimate', name)) === id) ||
    (isOn(body.tmp_client) && hasOwnLine)
  );
}

export function addEstimate(actor: Actor, lead: StoredLead): StoredEstimate {
  const { store, user } = actor;
  const client = store.need(clients, lead.client);
  const estimate = store.add(estimates, {
    lead: lead.id,
    status: estimateStatuses(store).first('default'),
    reason: null,
    estimator: user.estimator ? user.id : lead.estimator,
    brand: client.brand,
    crewNotes: '',
    officeNotes: '',
    portalNotes: '',
    certifiedJob: 0,
    discount: sentDiscount(null),
    tax: lead.tax ?? client.tax ?? company(store).default_tax,
    taxIncluded: false,
    signature: '',
    portalCode: randomUUID(),
    created: now(),
  });
  // the picture of the trees that it was made from stays with it
  for (const map of filesOf(store, { kind: 'treeMap', id: lead.id })) {
    store.change(files, map.id, { ownerKind: 'estimate', ownerId: estimate.id });
  }
  takeOverDraftFiles(actor, lead.id);
  removeDraftOf(store, lead.id);
  noteOnEstimate(actor, estimate, 'was created');
  setLeadStatus(actor, lead, leadStatuses(store).first('estimated'));
  return estimate;
}

/** Makes the user the uploader of all files in a draft, because a save claims only the user's own files. */
function takeOverDraftFiles(actor: Actor, lead: number): void {
  const { store, user } = actor;
  const draft = store.find(drafts, { lead });
  const named = [
    ...listOf(draft?.fields.pre_uploaded_client_files),
    ...allSentLines(draft?.lines).flatMap((line) => [
      ...listOf(line.pre_uploaded_files),
      ...listOf(line.files),
    ]),
  ];
  for (const file of named.flatMap((name) => fileAt(actor, name) ?? [])) {
    if (!file.ownerKind) store.change(files, file.id, { uploader: user.id });
  }
}

export function sentDiscount(sent: unknown): StoredDiscount {
  const { discount_amount, discount_percents, discount_comment } = objectOf(sent);
  const amount = numberOf(discount_amount);
  if (amount < 0) throw fault('A discount cannot be below zero');
  return { amount, percent: !!amount && isOn(discount_percents), comment: text(discount_comment) };
}

/** Returns why the estimate's tax and discount can't be changed; undefined if they can. */
export function fixedTerms(store: Store, { id, created }: StoredEstimate): string | undefined {
  if (store.find(invoices, { estimate: id }))
    return 'Tax and discount cannot be changed once a line is invoiced';
  if (isBookClosed(store, created))
    return 'Tax and discount cannot be changed in a financial period that is closed';
  return undefined;
}

function saveFields(store: Store, before: StoredEstimate, body: Body): StoredEstimate {
  return store.change(estimates, before.id, {
    brand: sentBrand(store, body.estimate_brand_id),
    crewNotes: ifSent(body.estimate_crew_notes, text),
    officeNotes: ifSent(body.estimate_office_notes, text),
    portalNotes: ifSent(body.estimate_portal_client_notes, text),
    discount: sentDiscount(body.discount),
    tax: isGiven(body.estimate_tax_value)
      ? tax(text(body.estimate_tax_name), numberOf(body.estimate_tax_value))
      : undefined,
    taxIncluded: ifSent(body.estimate_hst_disabled, (sent) => numberOf(sent) === 2),
  });
}

/** Refuses a changed tax or discount of a saved estimate if these can no longer be changed. */
function checkTerms(store: Store, before: StoredEstimate, estimate: StoredEstimate): void {
  const terms = ({ discount, tax, taxIncluded }: StoredEstimate) => [
    ...[discount.amount, discount.percent],
    ...[tax.value, taxIncluded],
  ];
  const reason = !isDeepStrictEqual(terms(before), terms(estimate)) && fixedTerms(store, before);
  if (reason) throw fault(reason);
}

/** Assigns, shows, hides and deletes files as the save says. Files that it doesn't mention aren't changed. */
function saveFiles(actor: Actor, estimate: number, client: number, body: Body): void {
  const { store } = actor;
  const uploaded = listOf(body.pre_uploaded_client_files);
  claimFiles(actor, uploaded, {
    owner: { kind: 'estimate', id: estimate },
    client,
  });

  const isOwn = ({ ownerKind, ownerId }: StoredFile) =>
    ownerKind === 'line'
      ? store.get(lines, ownerId ?? 0)?.estimate === estimate
      : ownerKind === 'estimate' && ownerId === estimate;
  const own = (...named: unknown[]) =>
    named
      .flatMap(listOf)
      .flatMap((name) => fileAt(actor, name, isOwn) ?? [])
      .filter(isOwn);
  const notForClient = allSentLines(body.estimates_service)
    .flatMap((line) => listOf(line.pre_uploaded_files))
    .concat(uploaded)
    .filter((file) => objectOf(file).show_client === false);

  for (const file of own(body.estimate_pdf_files)) showFile(store, file, true);
  for (const file of own(body.hidden_photos, body.hidden_files, notForClient)) {
    showFile(store, file, false);
  }
  for (const file of own(body.removed_images)) removeFile(store, file);
}

/** Sends the client a confirmation of a signature that was made offline, which the app couldn't send. */
function mailConfirmation(reader: Actor & Reader, estimate: StoredEstimate, emails: unknown): void {
  const topic = topicOf(reader.store, { id: estimate.id });
  const mail = filledEmail(reader, topic, 'confirmed_estimate');
  mailClient(reader, topic, {
    from: mail.email_static_sender || mail.email_from,
    to: listOf(emails).map(text),
    cc: [],
    bcc: [],
    subject: mail.email_template_title,
    body: mail.email_template_text,
    attachment: isOn(mail.attach_pdf),
  });
}

/** Confirms an estimate and creates its work order, or also its invoice, depending on `goal`. */
export function goOn(actor: Actor, estimate: StoredEstimate, goal: Goal): void {
  const { store } = actor;
  if (goal === 'estimate') return;
  const workorder = workorderFor(actor, confirmEstimate(actor, estimate));
  if (goal === 'workorder') return;
  setWorkorderStatus(actor, workorder, workorderStatuses(store).first('finished'));
  if (!store.find(invoices, { estimate: estimate.id })) throw fault('There is nothing to invoice');
}

export function saveEstimate(actor: Actor & Partial<Reader>, body: Body, goal: Goal): ChainReply {
  const { store, user } = actor;
  const digest = isOn(body.tmp_client) ? digestOf([user.id, goal, body]) : '';
  const repeated = digest && store.find(offlineSaves, { digest });
  if (repeated) return repeated.reply;
  if (!isGiven(body.estimates_service)) throw fault('An estimate needs at least one line');

  const lead = leadOf(actor, body);
  const before = store.find(estimates, { lead: lead.id });
  if (before && !isUpdate(actor, body, before)) {
    throw new Refusal(409, 'Estimate Already Exists', { lead_id: lead.id });
  }
  store.change(leads, lead.id, {
    tags: ifSent(body.lead_tags, (names) => tagsFor(store, names)),
    contact: sentContact(store, lead.client, body.lead_contact_id),
  });

  const estimate = saveFields(store, before ?? addEstimate(actor, lead), body);
  if (before) checkTerms(store, before, estimate);
  saveLines(actor, estimate.id, lead.client, body.estimates_service);
  saveScheme(actor, lead, estimate.id, body);
  saveFiles(actor, estimate.id, lead.client, body);
  if (before) noteOnEstimate(actor, estimate, 'was changed');
  if (isGiven(body.data) && signEstimate(actor, estimate, body.data) && isOn(body.is_email)) {
    mailConfirmation({ web: '', ...actor }, estimate, body.emails);
  }
  goOn(actor, store.need(estimates, estimate.id), goal);

  for (const name of before ? [body.tmpEstId] : namesOf(body)) {
    remember(actor, 'estimate', name, estimate.id);
  }
  for (const name of [body.lead_id, body.tmp_lead_id]) {
    if (!recall(actor, 'lead', name)) remember(actor, 'lead', name, lead.id);
  }
  const reply = chainReply(store, lead.client, lead.id);
  const own = { estimate: estimate.id, user: user.id };
  const latest = store.find(offlineSaves, { ...own, isFirst: false });
  if (latest) store.remove(offlineSaves, latest.id);
  if (digest) store.add(offlineSaves, { ...own, digest, isFirst: !before, reply });
  return reply;
}
