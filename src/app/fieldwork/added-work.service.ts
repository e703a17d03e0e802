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

/** Lines that are still to do, and that the office has added to a job since the device got its `known` ones. */
export function addedByOffice<Line extends JobLine & { id: number }>(
  lines: Line[],
  known: { id: number }[],
): Line[] {
  const isKnown = (line: Line) => known.some(({ id }) => areIdsEqual(id, line.id));
  return lines.filter(
    (line) => Number(line.service_status) === NEW && !line.is_additional_work && !isKnown(line),
  );
}

/**
 * Lines that the office has deleted, or given to another crew, since the device got its `known` ones. In a finished job only those
 * count that the crew has done.
 */
function removedByOffice<Line extends JobLine>(lines: Line[], known: Line[], state: number) {
  const isLeft = (line: Line) => lines.some(({ id }) => areIdsEqual(id, line.id));
  const matters = ({ service_status: status }: Line) =>
    state === FINISHED ? Number(status) === COMPLETED : Number(status) !== DECLINED;
  return known.filter((line) => matters(line) && !isLeft(line));
}

/**
 * Tells a crew's leader which work the office has added to a job since they began it, and which it has removed. Marcus adds the
 * brush while Diego writes his summary, or while he has no network: Diego may still be there, and nobody else would do it. Or
 * Marcus deletes the cabling that Diego is just doing: nobody would bill it.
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
