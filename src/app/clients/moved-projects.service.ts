import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { DateTz } from '../core/dates';
import { areIdsEqual } from '../core/records';
import { plain, questionAbout } from '../core/text';
import { ConfigService } from '../company/config.service';
import type { ClientModel } from '../company/models/client.model';
import type { LeadModel } from '../company/models/lead.model';
import type { ServiceModel } from '../company/models/service.model';
import type { TaskModel } from '../company/models/task.model';
import { taskName } from '../estimatorhome/task/task-rules';
import { TaskService } from '../estimatorhome/task/task.service';
import { isFreeLine } from '../estimates/lines/line-states';
import {
  type AddressPart,
  type GivenAddress,
  isElsewhere,
  readAddress,
} from '../formengine/controls/address/address-rules';
import type { LeadFormRecord } from '../leads/lead-form.model';
import { LeadService } from '../leads/lead.service';
import { AfterSending } from '../offline/after-sending.store';
import { PlannedJobs } from '../workorders/planned-jobs.service';
import type { AddressInfo } from '../maps/address.model';
import type { ClientFormRecord } from './client-payload';
import { ClientService } from './client.service';
import { MovedTax } from './moved-tax.service';
import { leadsFilter } from './profile/projects/leads-filter';

/** A client whose corrected address waits for the network. */
interface WaitingMove {
  clientId: number;
  before: AddressInfo;
  /** The client's projects and visits that the device had then, so that the user was asked about them. */
  known: number[];
}

const KEY = 'moved_clients';

/** Moves a client's projects and visits along when the user corrects an address of the client, and the client with a corrected lead. */
@Service()
export class MovedProjects {
  private readonly alert = inject(AlertService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly leads = inject(LeadService);
  private readonly planned = inject(PlannedJobs);
  private readonly tasks = inject(TaskService);
  private readonly taxes = inject(MovedTax);
  private readonly translate = inject(TranslateService);
  private readonly waiting = new AfterSending<WaitingMove>(
    KEY,
    ({ path }, { clientId }) => path === `/clients/update/${clientId}`,
    (move) => this.askForAdded(move),
  );

  /**
   * Asks about what colleagues have made for a client at the former address while the correction waited for the network. Olivia
   * corrects it on site, and Marcus books a visit in the office before he can know. Then it asks about local taxes.
   */
  async followSent(): Promise<void> {
    await this.waiting.follow();
    await this.taxes.followSent();
  }

  /** Asks about what the user can't have been asked about before. False if the server doesn't say now whether there is any. */
  private async askForAdded({ clientId, before, known }: WaitingMove): Promise<boolean> {
    const client = await this.clients.fetch(clientId);
    // the device's copy of the client doesn't say what colleagues have made
    if (client && !this.clients.isFromServer(client)) return false;
    const now = readAddress(client);
    if (!client || !now.address || !isCorrected(now, before)) return true;
    const isNew = ({ _id }: { _id: number }) => !known.includes(_id);
    const { leads = [], tasks = [] } = client;
    const added = { ...client, leads: leads.filter(isNew), tasks: tasks.filter(isNew) };
    await this.askForOthers(added, before, now);
    return true;
  }

  /**
   * Asks whether projects and visits that are still at the client's `former` address move too. Each keeps an address of its own:
   * Olivia corrects the house number of a new client, and Marcus, who visits them today, would drive to the wrong house.
   */
  async follow({ _id, addressInfo }: ClientFormRecord, former?: GivenAddress): Promise<void> {
    const before = readAddress(former);
    // a colleague's correction is no question to a user who has changed only the name
    if (!before.address || !isCorrected(readAddress(addressInfo), before)) return;
    const client = await this.clients.fetch(_id!);
    if (!client) return;
    const now = readAddress(client);
    if (!now.address || !isCorrected(now, before)) return;
    const known = [...(client.leads ?? []), ...(client.tasks ?? [])].map(({ _id }) => _id);
    await this.waiting.noteIfWaiting({ clientId: client._id, before, known });
    await this.askForOthers(client, before, now);
  }

  /** Asks whether a client's projects and visits that are still at a corrected address move too. */
  private async askForOthers(
    client: ClientModel,
    before: AddressInfo,
    now: AddressInfo,
  ): Promise<void> {
    const isMoved = isElsewhere(now, before);
    // a project that has a unit of its own in the client's building keeps it when only the client's unit is corrected
    const isLeft = (place: GivenAddress) =>
      !isElsewhere(readAddress(place), before) && (isMoved || isSameText(place, before, 'address'));
    const isClients = !isOtherStreet(readAddress(client), now);
    const newPlaceOf = (lead: LeadModel): AddressInfo => {
      // a copy, such as the code of the former house's gate, goes with the former address
      const isCopy = isSameText(lead, before, 'additionalInfo');
      // what a project lacks is the client's, but never that of another project
      const additionalInfo = lead.additionalInfo || (isClients ? now.additionalInfo : '');
      return { ...now, additionalInfo: isCopy ? now.additionalInfo : additionalInfo };
    };
    const left = (client.leads ?? []).filter(
      (lead) => isLeft(lead) && isCorrected(newPlaceOf(lead), readAddress(lead)),
    );
    const open = leadsFilter(left, 'inProgress', this.config).filter(hasWorkLeft);
    const planned = await Promise.all(
      left.map(async (lead) => open.includes(lead) || (await this.isPlanned(lead))),
    );
    const projects = left.filter((_, index) => planned[index]);
    const isOther = isOtherStreet(now, before);
    // a visit for a project is where that is, and the others have no additional information
    const visits = this.visitsOf(client, null).filter((visit) => isOther && isLeft(visit));
    const names = [
      ...projects.map(({ no }) => no),
      ...visits.map((visit) => taskName(this.config, visit)),
    ];
    if (!names.length) return;
    const text = this.translate.instant('a.changeAddressThereToo');
    const place = isOther ? before.address : before.additionalInfo;
    const question = questionAbout(text, ...names, place);
    if (!(await this.alert.confirm(question, undefined, undefined, READING_TIME))) return;
    // all are queued at once, as the user may put the phone away after the answer
    await Promise.all([
      ...projects.map((lead) => {
        const change = { _id: lead._id, addressInfo: newPlaceOf(lead) };
        // the reason why another project was refused stays on the screen
        return this.leads.update(change, lead, false);
      }),
      ...visits.map((visit) => this.tasks.move(visit, client, now)),
      ...(isOther ? projects : []).map(({ _id }) => this.takeVisits(client, _id, now)),
    ]);
    void this.moveTaxes(projects, client._id);
  }

  private async moveTaxes(leads: LeadModel[], clientId: number): Promise<void> {
    for (const lead of leads) await this.taxes.follow(lead._id, lead, clientId);
  }

  /** Visits of a client from today on, for this lead or for none. */
  private visitsOf({ tasks = [] }: ClientModel, leadId: number | null): TaskModel[] {
    const today = DateTz.getDateInTz(this.config.timezone());
    const isFor = (task: TaskModel) => (leadId ? areIdsEqual(task.leadId, leadId) : !task.leadId);
    return tasks.filter((task) => task.status === 'new' && task.startDate >= today && isFor(task));
  }

  /**
   * Takes a corrected lead's visits along. The screens show them where the lead is, but the company's server writes the visit's
   * own address into the client's reminder.
   */
  private takeVisits(client: ClientModel, leadId: number, now: AddressInfo): Promise<unknown> {
    const visits = this.visitsOf(client, leadId);
    return Promise.all([
      this.tasks.moveUnsent(leadId, now),
      ...visits.map((visit) => this.tasks.move(visit, client, now)),
    ]);
  }

  /** Whether a crew is still to come, although all lines are invoiced: some clients pay in full before the work. */
  private async isPlanned({ estimate }: LeadModel): Promise<boolean> {
    const { _id, statusId } = estimate?.workorder ?? {};
    if (!_id || this.config.workorderStatus(statusId).finished) return false;
    return this.planned.hasPlanned(_id);
  }

  /** Asks what else follows when the user corrects the address of a lead: the client, other projects, the estimate's tax. */
  async followLead(
    record: LeadFormRecord,
    former: GivenAddress | undefined,
    clientId: number,
  ): Promise<void> {
    // one after the other, as the change after an answer removes the questions that are there
    await this.moveClient(record, former, clientId);
    if (former && record.addressInfo) await this.taxes.follow(record._id!, former, clientId);
  }

  /**
   * Asks whether the client, who is still at the `former` address of a corrected lead, moves too. Olivia corrects the house
   * number in the lead, and a visit that she has booked for the client alone would lead Marcus to the wrong house. If the client
   * is elsewhere, it asks about their other projects at that address.
   */
  private async moveClient(
    { _id, addressInfo }: LeadFormRecord,
    former: GivenAddress | undefined,
    clientId: number,
  ): Promise<void> {
    const before = readAddress(former);
    const hasMoved = (place: AddressInfo) => !!place.address && isOtherStreet(place, before);
    if (!before.address || !hasMoved(readAddress(addressInfo))) return;
    const client = await this.clients.fetch(clientId);
    // the user may have let a colleague's address stand
    const now = readAddress(await this.leads.fetch(_id!, false));
    if (!client || !hasMoved(now)) return;
    void this.takeVisits(client, _id!, now);
    if (isOtherStreet(readAddress(client), before)) {
      // such as a site of a property manager, where the client isn't
      const leads = client.leads?.filter((lead) => !areIdsEqual(lead._id, _id));
      return this.askForOthers({ ...client, leads }, before, now);
    }
    const text = this.translate.instant('a.changeClientAddressToo');
    const question = questionAbout(text, client.name, before.address);
    if (!(await this.alert.confirm(question, undefined, undefined, READING_TIME))) return;
    const seen = { _id: client._id, addressInfo: readAddress(client) };
    // a copy, such as the code of the former house's gate, goes with the former address
    const isCopy = isSameText(client, before, 'additionalInfo');
    const { additionalInfo } = isCopy ? now : seen.addressInfo;
    const moved = { _id: client._id, addressInfo: { ...now, additionalInfo } };
    if ((await this.clients.update(moved, seen)) !== 'failed')
      await this.follow(moved, seen.addressInfo);
  }
}

const isSameText = (one: GivenAddress, other: GivenAddress, part: AddressPart) =>
  plain(one[part]?.trim() ?? '') === plain(other[part]?.trim() ?? '');

/** Whether the street or its number differ: also "54 Elm Street" that is "54B", and "King Street" that is "King Street West". */
const isOtherStreet = (now: AddressInfo, before: AddressInfo) =>
  isElsewhere(now, before) || !isSameText(now, before, 'address');

/** Whether somebody with the former address would go wrong. Another code of the gate counts, too. */
const isCorrected = (now: AddressInfo, before: AddressInfo) =>
  isOtherStreet(now, before) || !isSameText(now, before, 'additionalInfo');

/** Whether somebody still has to go there. Work that is done stays where it was done. */
const hasWorkLeft = ({ estimate }: LeadModel) => {
  const lines = estimate?.items ?? [];
  return lines.some(isFreeLine) || lines.every(mayBeChosen);
};

const mayBeChosen = ({ isOptional, statusId, invoiceId }: ServiceModel) =>
  isOptional && statusId === 1 && !invoiceId;
