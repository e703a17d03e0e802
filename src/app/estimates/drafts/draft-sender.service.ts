import { inject, Service } from '@angular/core';
import { isTemporaryId } from '../../core/records';
import { Answer, AskService } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import type { RawEstimateDraft } from '../../company/models/estimate-draft.model';
import type { ServiceModel } from '../../company/models/service.model';
import type { CallPath, ReadPath } from '../../offline/calls';
import { serverPathOf } from '../../offline/queue/save-body';
import { EstimateState } from '../estimate-state.service';
import { itemForBackend } from '../saving/item-for-backend';
import type { WorkingEstimate } from '../working-estimate.model';
import {
  changeOf,
  Draft,
  forgetLine,
  forgetSent,
  hasArrived,
  isDisputed,
  isLineSent,
  isSent,
  type Parting,
  partingOf,
  unsentFields,
} from './draft';
import { DraftJoining } from './draft-joining.service';
import { FILES } from './draft-fields';
import { addFilesOf } from './merge-drafts';
import { noteReplaced } from './server-draft';

/** The fields that name files, which only the editor uploads to a draft. */
const FILE_FIELDS = [FILES, 'estimate_pdf_files', 'presave_scheme'];

interface DraftIds {
  estimate: Pick<WorkingEstimate, 'clientId' | 'leadId'>;
}

/**
 * Sends the changes of a draft to the server. The calls of one draft go one after the other, and its lines in their
 * order, because the server places a new line by its index. It also removes by the index, so the server's lines are
 * read before: another device, or a call whose answer was lost, may have changed them.
 */
@Service()
export class DraftSender {
  private readonly ask = inject(AskService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly joining = inject(DraftJoining);
  private readonly state = inject(EstimateState);
  private readonly last = new WeakMap<DraftIds, Promise<unknown>>();
  /** The drafts for which an urgent job waits. */
  private readonly urgent = new Set<DraftIds>();
  /** The drafts that were left and have let an urgent job of another one go first. */
  private readonly interrupted = new WeakSet<DraftIds>();
  private readonly stopped = new WeakSet<DraftIds>();

  /** Reads the server's draft. The answer has no `data` if there is none. */
  async read(draft: DraftIds): Promise<Answer<RawEstimateDraft | undefined>> {
    const answer = await this.post<{ lead?: { estimate?: RawEstimateDraft } }>(
      draft,
      '/estimates/getDraftEstimate',
    );
    return { ...answer, data: answer.data?.lead?.estimate };
  }

  /** Sends nothing more of a draft, as it has been saved or deleted. */
  stop(draft: DraftIds): void {
    this.stopped.add(draft);
  }

  /**
   * Runs a job after the earlier ones of the same draft. Nothing else of the draft is sent until it has ended. An urgent one
   * only waits for the call that is under way: `send` leaves the rest for later.
   */
  inTurn<T>(draft: DraftIds, job: () => Promise<T>, isUrgent = false): Promise<T> {
    if (isUrgent) this.urgent.add(draft);
    const run = () => {
      if (isUrgent) this.urgent.delete(draft);
      return job();
    };
    const turn = (this.last.get(draft) ?? Promise.resolve()).then(run, run);
    this.last.set(draft, turn);
    return turn;
  }

  /** Tells once that `send` has ended early for a draft that was left, as the user was saving another estimate. */
  takeInterruption(draft: DraftIds): boolean {
    return this.interrupted.delete(draft);
  }

  /**
   * Sends what the server's draft lacks; call it `inTurn`. True when nothing is missing any more. What the server
   * refuses is retried the next time. `noted` is called after each answer. `isLeft`: nobody has the draft open, so that its photos
   * stay on the device.
   */
  async send(draft: Draft, noted: () => void, isLeft = false): Promise<boolean> {
    // another device may have gone on with it
    const { data, failure } = await this.read(draft);
    if (failure) return false;
    if (data) await this.joining.joinContent(draft, data);
    // another device has saved it, so that nothing would arrive: its next opening joins it with the estimate
    else if (isLeft && hasArrived(draft.progress)) return false;
    else forgetSent(draft);
    let before = partingOf(draft.progress);
    const tried = new Set<ServiceModel>();
    const isNext = (line: ServiceModel) =>
      !isLineSent(draft, line) &&
      !isDisputed(draft, line.tempId!) &&
      !tried.has(line) &&
      !(isLeft && changeOf(draft.progress, line.tempId!).lacksPhotos);
    while (!this.urgent.has(draft) && (await this.sendRemoved(draft))) {
      if (isLeft && this.urgent.size) {
        this.interrupted.add(draft);
        break;
      }
      const { estimate } = draft;
      let line = estimate.items.find(isNext);
      // another device may have changed it while the line before was on its way
      if (tried.size && isOverwriting(draft, line)) {
        const { data, failure } = await this.read(draft);
        if (failure || this.urgent.has(draft)) break;
        if (data) {
          await this.joining.joinContent(draft, data);
          before = partingOf(draft.progress);
          line = estimate.items.find(isNext);
        }
      }
      if (!line) {
        await this.sendFields(draft, isLeft);
        noted();
        break;
      }
      tried.add(line);
      const goesOn = await this.sendLine(draft, line, isLeft);
      noted();
      if (!goesOn) break;
    }
    if (!this.urgent.has(draft) && (await this.lookAgain(draft, before))) noted();
    return isSent(draft);
  }

  /**
   * Looks whether the server still has the draft. If another device has saved it meanwhile, the calls since `before` have reached
   * nothing, though they were answered. True if this changes what is known of the draft.
   */
  private async lookAgain({ estimate, progress }: Draft, before: Parting): Promise<boolean> {
    if (!hasArrived(progress)) return false;
    const { data, failure } = await this.read({ estimate });
    if (failure || !data === !!progress.parted) return false;
    if (!data) Object.assign(progress, before);
    // nobody had saved it: the earlier calls were lost on a bad line
    else for (const name of ['parted', 'partedAt'] as const) delete progress[name];
    return true;
  }

  /** Removes deleted lines on the server. False if that failed: later lines would go to the wrong place. */
  private async sendRemoved(draft: Draft): Promise<boolean> {
    const { progress } = draft;
    const ids = progress.removed.filter((id) => !isDisputed(draft, id));
    if (!ids.length) return true;
    const before = await this.read(draft);
    if (before.failure) return false;
    const lines = idsOf(before.data);
    // the last one first, as the places of the others stay the same then
    const places = lines.flatMap((id, place) => (ids.includes(id) ? [place] : [])).reverse();
    for (const serviceIndex of places) {
      const criteria = { serviceIndex };
      const answer = await this.change(draft, '/estimates/deleteEstimateDraftItem', { criteria });
      if (answer.failure) return false;
    }
    const now = places.length ? await this.read(draft) : before;
    if (now.failure) return false;
    // without a draft, another device has saved it meanwhile: then nothing is left to remove
    const left = now.data ? idsOf(now.data) : lines.filter((id) => !ids.includes(id));
    const { missed, wrong } = mistakesIn(lines, ids, left);
    for (const id of wrong) forgetLine(progress, id);
    if (missed.length || wrong.length) await this.joining.joinContent(draft, now.data!);
    const isDone = (id: number) => ids.includes(id) && !missed.includes(id);
    for (const id of ids.filter(isDone)) delete progress.seen?.[id];
    progress.removed = progress.removed.filter((id) => !isDone(id));
    return this.sendRemoved(draft);
  }

  /** Sends one line. False when there is no use in trying the next one. */
  private async sendLine(draft: Draft, line: ServiceModel, isLeft: boolean): Promise<boolean> {
    const { clientId, leadId } = draft.estimate;
    const crew = (id: number) => this.catalogue.crew(id);
    const id = line.tempId!;
    const { time } = changeOf(draft.progress, id);
    // a new line may be lost on its way: then no other device has deleted it
    (draft.progress.seen ??= {})[id] ??= [null];
    const sent = isLeft ? withoutHeldPhotos(line) : line;
    const row = this.joining.rowOf(sent, draft.estimate);
    noteReplaced(draft.progress, id, row);
    const answered = noteSending(draft, { [id]: row });
    const { failure } = await this.change(draft, '/estimates/setEstimateDraftService', {
      estimates_service: itemForBackend(sent, { clientId, leadId, isKnown: false, crew }),
    });
    if (!failure) answered();
    const last = changeOf(draft.progress, id);
    const state = sent === line ? { isSent: true } : { lacksPhotos: true };
    if (!failure && last.time === time) draft.progress.lines[id] = { ...last, ...state };
    return !failure || (failure === 'refused' && !isTemporaryId(leadId));
  }

  private async sendFields(draft: Draft, isLeft: boolean): Promise<void> {
    if (!isLeft && FILES in unsentFields(draft)) {
      const { data, failure } = await this.read(draft);
      if (failure) return;
      if (data) await this.joining.dropDeleted(draft, data);
      addFilesOf(draft, data?.pre_uploaded_client_files ?? []);
      this.state.redraw();
    }
    const sent = { ...draft.progress.fields };
    const body = Object.fromEntries(
      Object.entries(unsentFields(draft)).filter(
        ([name]) => !isDisputed(draft, name) && !(isLeft && FILE_FIELDS.includes(name)),
      ),
    );
    if (!Object.keys(body).length) return;
    const answered = noteSending(draft, body);
    const { failure } = await this.change(draft, '/estimates/setEstimateDraftField', body);
    if (!failure) answered();
    const { fields } = draft.progress;
    for (const name of failure ? [] : Object.keys(body)) {
      if (fields[name] === sent[name]) fields[name] = { time: sent[name].time };
    }
  }

  private async change(draft: Draft, path: CallPath, body: object): Promise<Answer<unknown>> {
    return this.stopped.has(draft) ? { failure: 'left' } : this.post(draft, path, body);
  }

  private post<T>(
    { estimate }: DraftIds,
    path: CallPath | ReadPath,
    body?: object,
  ): Promise<Answer<T>> {
    const { clientId, leadId } = estimate;
    return this.ask.post<T>(path, {
      client_id: clientId,
      lead_id: leadId,
      ...body,
    });
  }
}

/** The `tempId`s of the server's lines, in their order. */
const idsOf = (draft?: RawEstimateDraft) =>
  (draft?.estimates_service ?? []).map(({ tempId }) => Number(tempId));

/**
 * Compares the server's `lines` with those that are `left` after `ids` were to be removed by their places. If another device has
 * removed an earlier line while a call was on its way, that call has `missed` its line, and may have removed a later one, which is
 * `wrong`. If the other device has removed the same line, the call has removed the next one. That may also have been the user's own
 * doing, but a line that returns is better than one that nobody misses.
 */
function mistakesIn(lines: number[], ids: number[], left: number[]) {
  const isGone = (id: number) => !left.includes(id);
  const missed = lines.some(isGone) ? ids.filter((id) => left.includes(id)) : [];
  const sent = ids.filter((id) => lines.includes(id));
  const wrong = sent.flatMap((id) => {
    const later = lines.slice(lines.indexOf(id)).filter((one) => !ids.includes(one));
    return (missed.includes(id) ? later : later.slice(0, 1)).find(isGone) ?? [];
  });
  return { missed, wrong };
}

/** Whether the call for a line, or without one for the fields, replaces something that the server has. */
const isOverwriting = (draft: Draft, line?: ServiceModel) =>
  line
    ? !!draft.progress.seen?.[line.tempId!]?.some(Boolean)
    : Object.keys(unsentFields(draft)).length > 0;

/**
 * A line without the photos that only this device has, or the line itself if there are none. Only the editor uploads them to a
 * draft.
 */
function withoutHeldPhotos(line: ServiceModel): ServiceModel {
  const files = line.files.filter(
    ({ file, filepath }) => serverPathOf(filepath) || serverPathOf(file),
  );
  const items = line.items?.map(withoutHeldPhotos);
  const isWhole =
    files.length === line.files.length && !items?.some((own, i) => own !== line.items![i]);
  return isWhole ? line : { ...line, files, ...(items && { items }) };
}

/** Notes what the server may have from now on. The returned function notes that it has it. */
function noteSending({ progress }: Draft, values: Record<string, unknown>): () => void {
  const seen = (progress.seen ??= {});
  for (const [key, value] of Object.entries(values)) seen[key] = [...(seen[key] ?? []), value];
  return () => {
    for (const [key, value] of Object.entries(values)) progress.seen![key] = [value];
  };
}
