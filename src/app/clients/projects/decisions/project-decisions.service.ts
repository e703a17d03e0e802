import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../../core/alert/alert.model';
import { AlertService } from '../../../core/alert/alert.service';
import { DateTz, formatDate } from '../../../core/dates';
import { FrameService } from '../../../core/frame.service';
import { areIdsEqual, isTemporaryId } from '../../../core/records';
import { byItsLetters, questionAbout } from '../../../core/text';
import { AskService, isGone } from '../../../offline/ask.service';
import { linesOf } from '../../../offline/merge/join-texts';
import { lackingIn } from '../../../offline/merge/three-way';
import { ConfigService } from '../../../company/config.service';
import { inOrder } from '../../../core/language/language';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { RawClient } from '../../../company/models/client.model';
import type { EstimateModel, RawEstimate } from '../../../company/models/estimate.model';
import type { RawLead } from '../../../company/models/lead.model';
import { UxService } from '../../../company/ux.service';
import { isUnderWay, stateName } from '../../../fieldwork/job.model';
import { PlannedJobs } from '../../../workorders/planned-jobs.service';
import type { ProjectStage } from '../project.model';
import type { Status } from '../status/status-change';
import { goneByStatus, goneWith, isOtherSum, paidAmong, ProjectRecord } from './consequences';

/** Whether the user may go on. "outdated": the project has changed, so their screen has to load it anew. */
export type Verdict = 'yes' | 'no' | 'outdated';

interface Question {
  sentences: string[];
  /** The verdict if the user says no. */
  no: Verdict;
}

/** What the user's screen showed of a record. */
export interface Seen {
  statusId: number;
  /** The total of an estimate or invoice, with tax; a list may not know it. */
  total?: number;
  /** A lead's description. */
  description?: string;
}

interface ProjectReply {
  client?: RawClient;
  lead: RawLead;
  estimate?: RawEstimate;
}

interface ProjectNow {
  client?: string | null;
  /** The lead's number. */
  no?: string | null;
  leadStatusId: number;
  description: string;
  estimate?: EstimateModel;
}

/** How many characters of a description a phone has room for in a question. */
const MOST_WRITTEN = 300;

/** The lines of a description that the user hasn't seen, shortened for a question. */
function writtenSince(seen: string, now: string): string {
  const lines = lackingIn(linesOf(seen), linesOf(now)).join('\n');
  return lines.length > MOST_WRITTEN ? `${lines.slice(0, MOST_WRITTEN)}…` : lines;
}

const invoiceIn = (estimate: EstimateModel | undefined, id: number) =>
  estimate?.invoices?.find(({ _id }) => areIdsEqual(_id, id));

/**
 * Reads a project again right before the user deletes records of it, also by a status: colleagues may have gone on with
 * it since the screen was loaded. The question names what is deleted too. Without the server's answer nothing is
 * decided, and the user is told of whatever prevents it.
 */
@Service()
export class ProjectDecisions {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly frame = inject(FrameService);
  private readonly money = new MoneyPipe();
  private readonly planned = inject(PlannedJobs);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  /**
   * Decides whether a record may be deleted. The `question` is always asked, unless the user has left the screen by then. It
   * says what a colleague has made of the record since it was `seen`.
   */
  mayDelete(
    stage: ProjectStage,
    id: number,
    leadId: number,
    question: string,
    seen?: Seen,
  ): Promise<Verdict> {
    const isHere = this.frame.whileHere();
    return this.settle(async () => {
      const project = await this.read(leadId, isHere).finally(this.config.addSpinner());
      if (typeof project === 'string') return project;
      const gone = goneWith(stage, id, project.estimate);
      if (this.isPaid(gone)) return 'no';
      const own = gone.find((record) => record.stage === stage);
      const names = [project.client, own ? own.no : project.no];
      const asked = questionAbout(this.text(question), ...names);
      const loss = await this.lossOf(gone, stage);
      // of a record that is gone the server says so itself
      const isThere = stage === 'lead' || !!own;
      const news = seen && isThere ? this.newsOf(stage, id, project, seen) : [];
      return isHere() ? { sentences: [asked, ...news, ...loss], no: 'no' } : 'no';
    });
  }

  /**
   * Decides whether a record may get another status. The user is asked only if its status has changed meanwhile, if an
   * estimate would be confirmed over another total, or if records would be deleted. `isWanted`:
   * whether the user still wants the change, or else they are only told that it isn't saved.
   */
  mayChangeStatus(
    stage: ProjectStage,
    id: number,
    leadId: number,
    seen: Seen,
    to: Status,
    isWanted = () => true,
  ): Promise<Verdict> {
    return this.settle(async () => {
      const project = await this.read(leadId, isWanted);
      if (!isWanted()) return this.cancelled();
      if (typeof project === 'string') return project;
      const { estimate } = project;
      // of a record that is gone the server says so itself
      if (stage !== 'lead' && !goneWith(stage, id, estimate).length) return 'yes';
      const now = this.statusOf(stage, id, project);
      const gone = goneByStatus(stage, id, estimate, now, to);
      const { statusId, total } = seen;
      const isSet = now.id === to.id;
      const known = {
        statusId: isSet ? to.id : statusId,
        total: to.confirmed && !isSet ? total : undefined,
      };
      const news = this.newsOf(stage, id, project, known);
      const no = news.length ? 'outdated' : 'no';
      if (this.isPaid(gone)) return no;
      if (!news.length && !gone.length) return 'yes';
      const loss = await this.lossOf(gone, stage);
      if (!isWanted()) return this.cancelled();
      return { sentences: [...news, ...loss, this.text('a.wantChangeStatus')], no };
    });
  }

  /** The status of a record, with the server's id also if the company no longer lists it. */
  private statusOf(
    stage: ProjectStage,
    id: number,
    { leadStatusId, estimate }: ProjectNow,
  ): Status {
    const { config } = this;
    const invoice = invoiceIn(estimate, id);
    const [statusId, find] = {
      lead: [leadStatusId, config.leadStatus] as const,
      estimate: [estimate?.statusId, config.estimateStatus] as const,
      workorder: [estimate?.workorder?.statusId, config.workorderStatus] as const,
      invoice: [invoice?.statusId, config.invoiceStatus] as const,
    }[stage];
    return { ...find(statusId), id: Number(statusId) };
  }

  /** Sentences about what a record has got since the user saw it: another status or total, and lines in its description. */
  private newsOf(stage: ProjectStage, id: number, project: ProjectNow, seen: Seen): string[] {
    const now = this.statusOf(stage, id, project);
    const { estimate } = project;
    const billed = stage === 'invoice' ? invoiceIn(estimate, id) : estimate;
    const total = billed?.calculation?.total;
    const written =
      stage === 'lead' && seen.description !== undefined
        ? writtenSince(seen.description, project.description)
        : '';
    return [
      ...(Number(seen.statusId) !== now.id ? [`${this.text('a.statusIsNow')} ${now.name}.`] : []),
      ...(isOtherSum(seen.total, total)
        ? [`${this.text('a.totalIsNow')} ${this.money.transform(total)}.`]
        : []),
      ...(written ? [`\n${this.text('a.newInDescription')} ${byItsLetters(written)}\n`] : []),
    ];
  }

  /** Asks the user, and looks again after each yes: colleagues may go on while the user reads. */
  private async settle(look: () => Promise<Verdict | Question>): Promise<Verdict> {
    for (let agreed = ''; ;) {
      const found = await look();
      if (typeof found === 'string') return found;
      const text = found.sentences.join(' ');
      if (text === agreed) return 'yes';
      const isSure = await this.alert.confirm(text, { class: '_danger' }, undefined, READING_TIME);
      if (!isSure) return found.no;
      agreed = text;
    }
  }

  private cancelled(): Verdict {
    this.ask.tellCancelled('e.changeStatus');
    return 'no';
  }

  private async read(leadId: number, isWanted = () => true): Promise<ProjectNow | Verdict> {
    if (isTemporaryId(leadId)) {
      this.alert.error(this.text('a.earlierWorkFirst'));
      return 'no';
    }
    const path = `/project/details/${leadId}`;
    const answer = await this.ask.get<ProjectReply>(path);
    if (!isWanted()) return 'no';
    if (answer.data) {
      const { client, lead, estimate } = answer.data;
      const { no, statusId, description } = this.ux.getFormattedLead(lead);
      return {
        client: client?.client_name,
        no,
        leadStatusId: statusId,
        description,
        estimate: this.ux.getFormattedEstimate(estimate),
      };
    }
    if (answer.failure !== 'left') this.ask.tell(answer);
    return isGone(answer) ? 'outdated' : 'no';
  }

  private isPaid(gone: ProjectRecord[]): boolean {
    const paid = paidAmong(gone);
    if (paid) this.alert.error(`${this.nameOf(paid)}: ${this.text('a.hasPayments')}`);
    return !!paid;
  }

  /** A sentence about what is deleted besides the record of the `stage` itself; no sentence if that is nothing. */
  private async lossOf(gone: ProjectRecord[], stage: ProjectStage): Promise<string[]> {
    const others = gone.filter((record) => record.stage !== stage);
    const names = others.map((record) => this.nameOf(record));
    const workorder = gone.find((record) => record.stage === 'workorder');
    const days = workorder ? await this.plannedDays(workorder.id) : [];
    if (days.length) names.push(`${this.text('w.jobs')} (${days.join(', ')})`);
    return names.length ? [`${this.text('a.alsoDeletes')} ${names.join(', ')}.`] : [];
  }

  /** The days from today on for which a crew is planned, such as "03/19/2025, In progress" if one is at work. */
  private async plannedDays(workorderId: number): Promise<string[]> {
    const days = await this.planned.daysOf(workorderId);
    const today = DateTz.getDateInTz(this.config.timezone());
    const jobs = days.includes(today) ? await this.planned.jobsOn(workorderId, [today]) : [];
    const states = jobs.map(({ event_state }) => event_state).filter(isUnderWay);
    return days.map((day) => {
      const date = this.inOrder(formatDate(this.config, day, 'date'));
      const isAtWork = day === today && states.length;
      return isAtWork ? `${date}, ${this.text(stateName(Math.max(...states)))}` : date;
    });
  }

  /** The name of a record for a question, such as "Invoice 20041-I ($ 1,090.45)". */
  private nameOf({ stage, no, total }: ProjectRecord): string {
    const name = `${this.text(`c.${stage}`)} ${this.inOrder(no)}`;
    if (total === undefined) return name;
    return `${name} (${this.money.inText(total)})`;
  }

  private inOrder(text: string): string {
    return inOrder(text, this.config.lang());
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
