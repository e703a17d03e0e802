import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import { READING_TIME } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { formatDate } from '../core/dates';
import { deepEqual } from '../core/records';
import { byItsLetters, leftToRight, questionAbout } from '../core/text';
import { ConfigService } from '../company/config.service';
import type { Answer } from '../offline/ask.service';
import type { JobRecord } from './job.model';

/**
 * Tells a crew that the office has moved its job, corrected the address or taken the job off the plan. Diego drives to Larkspur
 * Crescent, with the navigation in front, when the client cancels: he must not miss it, whichever screen he comes back to.
 */
@Service()
export class ChangedPlanService {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  private readonly changed = new Subject<JobRecord>();
  /** Emits a job whose changes the crew is told, as the open page may still show its former address. */
  readonly changed$ = this.changed.asObservable();

  /** Tells what has changed since the crew has `seen` the job. Returns false if its times and its address are the same. */
  tellChanges(job: JobRecord, seen: JobRecord): boolean {
    const { config } = this;
    const times = `${formatDate(config, job.start)} - ${formatDate(config, job.end, 'time')}`;
    const { street, city, state, zip } = job.address;
    const changes = [
      ...(job.start === seen.start && job.end === seen.end ? [] : [leftToRight(times)]),
      ...(deepEqual(job.address, seen.address)
        ? []
        : [byItsLetters([street, city, state, zip].filter(Boolean).join(', '))]),
    ];
    if (!changes.length) return false;
    const text: string = this.translate.instant('x.changedSinceSeen');
    this.tell(job, `${text} ${changes.join(', ')}`);
    this.changed.next(job);
    return true;
  }

  /** Tells why the crew no longer has a job, in the words of the server's `answer`. */
  tellGone(job: JobRecord, { message }: Answer<unknown>): void {
    const text = message || this.translate.instant('x.changedSinceSeen');
    this.tell(job, text, job.address.street);
  }

  /** Names the client, as the crew may be looking at something else. */
  private tell({ id, client }: JobRecord, text: string, street = ''): void {
    const name = this.config.permissions().SCPI ? client.name : '';
    this.alert.warning({
      text: questionAbout(text, name, street),
      timeout: READING_TIME,
      // the open job and the list of jobs may find the same change
      unique: `plan ${id}`,
    });
  }
}
