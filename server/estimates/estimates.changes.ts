/** Changes of saved estimates, shared by all calls that make them. */
import { type Actor, digestOf, Refusal, text } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import { estimateNo } from '../leads/project.ts';
import { removeWorkorderOf } from '../leads/removal.ts';
import { leads } from '../leads/tables.ts';
import { bytesOf, kindOf } from '../media/file-kinds.ts';
import { addFile } from '../media/files.ts';
import { noteOnProject } from '../messaging/notes.ts';
import { company } from '../company/company.ts';
import { estimateStatuses } from '../company/statuses.ts';
import { workorderFor } from '../workorders/workorders.changes.ts';
import { estimates, type StoredEstimate } from './tables.ts';

export function noteOnEstimate(actor: Actor, { id, lead }: StoredEstimate, words: string): void {
  noteOnProject(actor, actor.store.need(leads, lead), `Estimate ${estimateNo(lead)} ${words}`, {
    type: 'Estimate',
    id,
  });
}

/** Sets the type of certified job, for which wages are reported; 0 for none. */
export function setCertifiedJob(actor: Actor, estimate: StoredEstimate, sent: unknown): void {
  const { store } = actor;
  const job = company(store).pw_certified_jobs.find(({ id }) => id === idOf(sent));
  if (!job && text(sent) !== '0') throw new Refusal(400, 'There is no such classification');
  if ((job?.id ?? 0) === estimate.certifiedJob) return;
  store.change(estimates, estimate.id, { certifiedJob: job?.id ?? 0 });
  noteOnEstimate(actor, estimate, `is classified as "${job?.name ?? 'not certified'}"`);
}

/**
 * Changes the status of an estimate. A confirmed estimate has a work order; one that is no longer confirmed loses it
 * together with its invoices.
 */
export function setEstimateStatus(
  actor: Actor,
  estimate: StoredEstimate,
  status: number,
  reason = 0,
): StoredEstimate {
  const { store } = actor;
  const statuses = estimateStatuses(store);
  if (!statuses.has(status)) throw new Refusal(200, 'There is no such status');
  if (status !== estimate.status) {
    noteOnEstimate(actor, estimate, `is now "${statuses.nameOf(status)}"`);
  }
  if (statuses.is(status, 'confirmed')) workorderFor(actor, estimate);
  else removeWorkorderOf(actor, store.need(leads, estimate.lead));
  return store.change(estimates, estimate.id, {
    status,
    reason: statuses.is(status, 'declined') ? reason || estimate.reason : null,
  });
}

/** Confirms an estimate. If it is confirmed already, its status stays. */
export function confirmEstimate(actor: Actor, estimate: StoredEstimate): StoredEstimate {
  const statuses = estimateStatuses(actor.store);
  const status = statuses.is(estimate.status, 'confirmed')
    ? estimate.status
    : statuses.first('confirmed');
  return setEstimateStatus(actor, estimate, status);
}

/** Confirms an estimate by the client's signature, a data URL. Returns false if it already has the same signature. */
export function signEstimate(actor: Actor, estimate: StoredEstimate, signature: unknown): boolean {
  const { store, user } = actor;
  const digest = digestOf(signature);
  if (estimate.signature === digest) return false;
  const bytes = bytesOf(text(signature));
  if (kindOf(bytes)?.extension !== 'png') throw new Refusal(400, 'The signature cannot be read');

  addFile(store, {
    name: 'signature.png',
    bytes,
    uploader: user.id,
    client: store.need(leads, estimate.lead).client,
    owner: { kind: 'estimate', id: estimate.id },
    ours: true,
  });
  noteOnEstimate(actor, estimate, 'was signed');
  confirmEstimate(actor, store.change(estimates, estimate.id, { signature: digest }));
  return true;
}
