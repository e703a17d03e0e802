import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { READING_TIME } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { areIdsEqual } from '../core/records';
import { questionAbout } from '../core/text';
import { ConfigService } from '../company/config.service';
import { UserService } from '../signin/user.service';
import { COMPLETED, DECLINED, type JobLine, NEW, titleOf } from './job-items/job-line';
import { FINISHED, IN_PROGRESS } from './job.model';

const isDeclined = ({ service_status: status }: JobLine) => Number(status) === DECLINED;

/** Lines that are wanted, and that `others` lacks or has as declined. Of a bundle that both have, these are its parts. */
function wantedOnlyIn(lines: JobLine[], others: JobLine[]): JobLine[] {
  return lines.flatMap((line) => {
    if (isDeclined(line)) return [];
    const other = others.find(({ id }) => areIdsEqual(id, line.id));
    if (!other || isDeclined(other)) return [line];
    return wantedOnlyIn(line.items ?? [], other.items ?? []);
  });
}

/**
 * Lines that are still to do, and that the office has added to a job since the device got its `known` ones. A part that is new in
 * a bundle counts even if the crew has completed the bundle, as it didn't know of the part.
 */
export function addedByOffice(lines: JobLine[], known: JobLine[]): JobLine[] {
  const isToDo = (line: JobLine) => Number(line.service_status) === NEW || !lines.includes(line);
  return wantedOnlyIn(lines, known).filter((line) => isToDo(line) && !line.is_additional_work);
}

/**
 * Lines that the office has deleted, declined, or given to another crew, since the device got its `known` ones. In a finished job
 * only those count that the crew has done.
 */
function removedByOffice(lines: JobLine[], known: JobLine[], state: number): JobLine[] {
  const matters = ({ service_status: status }: JobLine) =>
    state !== FINISHED || Number(status) === COMPLETED;
  return wantedOnlyIn(known.filter(matters), lines);
}

/**
 * Tells a crew's leader which work the office has added to a job since they began it, and which it has removed. Marcus adds the
 * brush while Diego writes his summary, or while he has no network: Diego may still be there, and nobody else would do it. Or
 * the client calls that they don't want the cabling, and Marcus declines it while Diego is just doing it: nobody would bill it.
 */
@Service()
export class AddedWorkService {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** Compares the server's entry of a job with the one on the device. */
  compare(sent: AgendaEntry, known?: AgendaEntry): void {
    const state = Number(known?.event_state);
    const isLeader = areIdsEqual(sent.team_leader_user_id, this.users.user().id);
    if (!known?.estimate_services || !(state >= IN_PROGRESS) || !isLeader) return;
    const { estimate_services: lines = [] } = sent;
    const removed = removedByOffice(lines, known.estimate_services, state);
    if (removed.length) this.tell('a.removedFromYourJob', sent.client_name, removed);
    const added = addedByOffice(lines, known.estimate_services);
    const text = state === FINISHED ? 'a.addedToFinishedJob' : 'a.addedToYourJob';
    if (added.length) this.tell(text, sent.client_name, added);
  }

  /** Tells something about lines of a job. Names the client too, as the crew may be at another job by then. */
  tell(text: string, client: string, lines: JobLine[]): void {
    const names = [this.config.permissions().SCPI ? client : '', ...lines.map(titleOf)];
    this.alert.warning({
      text: questionAbout(this.translate.instant(text), ...names),
      timeout: READING_TIME,
      // the later message about the same lines, such as the summary's own, says more
      unique: `added ${lines.map(titleOf).join()}`,
    });
  }
}
