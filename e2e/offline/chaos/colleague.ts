import type { Client, Contact } from '../../../server/clients/records.ts';
import type { Task } from '../../../server/estimatorhome/records.ts';
import type { Estimate } from '../../../server/estimates/records.ts';
import type { Lead } from '../../../server/leads/records.ts';
import type { TreeInventoryData } from '../../../server/treeinventory/records.ts';
import type { Team } from '../../../server/workorders/records.ts';
import type { Dice } from './dice.ts';
import { CREW_DAY, type Grounds } from './edits.ts';
import type { StoryOffice } from './office.ts';

/** Records that the server has, by its ids, and that a colleague changes too. */
export interface Shared {
  clients: number[];
  leads: number[];
  tasks: number[];
  crews: number[];
  /** Numbers of the trees. */
  trees: string[];
  grounds: Grounds;
}

/** One value of a record, which the colleague can read and write. */
interface Value {
  name: string;
  /** Reads the value; undefined once the record is gone. */
  read: () => Promise<unknown>;
  write: (value: string) => Promise<unknown>;
  /** Makes the value to write from the number of the change. */
  make: (count: number) => string;
}

/** Start of the names of the lines that the colleague adds to an estimate, as a crew adds extra work. */
export const EXTRA = 'Extra limb';

/** The half hour at which the colleague's jobs begin, between those of the users. */
export const HALF_PAST = ':30';

const SIGNATURE = 'data:image/png;base64,iVBORw0KGgo=';

/**
 * A colleague who changes, on the server, the records that the users change on their device. The colleague never writes
 * the same values as they do, so all of it must be there in the end.
 */
export class Colleague {
  readonly #office: StoryOffice;
  readonly #dice: Dice;
  readonly #written = new Map<string, { value: Value; last: string }>();
  readonly #extras = new Map<number, string[]>();
  /** The colleague's jobs, by the crews for which they were booked. */
  readonly #jobs = new Map<number, number>();
  /** The leads whose estimates clients have signed at the colleague's. */
  readonly signed = new Set<number>();
  /** Number of pictures on which the colleague has drawn. */
  drawings = 0;
  #count = 0;

  constructor(office: StoryOffice, dice: Dice) {
    this.#office = office;
    this.#dice = dice;
  }

  get changes(): number {
    return this.#count;
  }

  /** Changes something in one of the records. */
  async work({ clients, leads, tasks, crews, trees, grounds }: Shared): Promise<void> {
    const dice = this.#dice;
    const lead = dice.of(leads);
    const kind = dice.weighed({
      ...{ client: 2, contact: 2, lead: 3, task: 3, crew: 2, estimate: 7, tree: 2, job: 4 },
    });
    if (kind === 'estimate') return this.#workOnEstimate(lead);
    if (kind === 'job') return this.#write(await this.#time(dice.of(crews), crews));
    if (kind === 'tree') return this.#write(this.#size(grounds, dice.of(trees)));
    if ((kind === 'task' && !tasks.length) || (kind === 'crew' && !crews.length)) return;
    const value =
      kind === 'client'
        ? this.#gate(dice.of(clients))
        : kind === 'contact'
          ? await this.#title(dice.of(clients))
          : kind === 'lead'
            ? this.#priority(lead)
            : kind === 'task'
              ? this.#end(dice.of(tasks))
              : this.#hiddenNote(dice.of(crews));
    if (value) await this.#write(value);
  }

  /** Draws on a picture that a user is about to delete. */
  async drawOn(path: string): Promise<void> {
    if (await this.#office.drawOn(path, `\x89PNG\r\n\x1a\nby a colleague`)) this.drawings++;
  }

  /** Goes on with a draft on another device. */
  async workOnDraft(client_id: number, lead_id: number): Promise<void> {
    const ids = { client_id, lead_id };
    await this.#write({
      name: `crew notes of ${lead_id}`,
      read: async () => (await this.#estimate(lead_id))?.estimate_crew_notes ?? '',
      write: (estimate_crew_notes) =>
        this.#office.ask('/estimates/setEstimateDraftField', { ...ids, estimate_crew_notes }),
      make: (count) => `Crew ${count}`,
    });
  }

  /** What the colleague has written last, and what the server has of it, without what the users have deleted. */
  async results(): Promise<{ written: Record<string, unknown>; found: Record<string, unknown> }> {
    const [written, found] = [{}, {}] as Record<string, unknown>[];
    for (const [name, { value, last }] of this.#written) {
      const now = await value.read();
      if (now === undefined) continue;
      written![name] = last;
      found![name] = now;
    }
    for (const [lead, extras] of this.#extras) {
      const lines = (await this.#estimate(lead))?.estimates_service ?? [];
      written![`extra work of ${lead}`] = extras;
      found![`extra work of ${lead}`] = lines
        .map(({ service_name }) => service_name)
        .filter((name) => name.startsWith(EXTRA));
    }
    return { written: written!, found: found! };
  }

  async #write(value: Value): Promise<void> {
    if ((await value.read()) === undefined) return;
    const last = value.make(++this.#count);
    await value.write(last);
    this.#written.set(value.name, { value, last });
  }

  async #workOnEstimate(lead: number): Promise<void> {
    const estimate = await this.#estimate(lead);
    if (!estimate) return;
    const { estimate_id } = estimate;
    if (this.#dice.percent(15) && !this.signed.has(lead)) {
      const confirmation = { data: SIGNATURE, lead_id: lead, is_email: 0, emails: [] };
      await this.#office.ask('/estimates/confirm', confirmation);
      this.signed.add(lead);
      return;
    }
    const extras = this.#extras.get(lead);
    if (extras && this.#dice.percent(30)) return this.#write(this.#status(lead, extras[0]!));
    if (this.#dice.percent(50)) {
      return this.#write({
        name: `discount of ${lead}`,
        read: async () => String((await this.#estimate(lead))?.discount.discount_amount),
        write: (discount_amount) =>
          this.#office.ask('/estimates/updateDiscount', {
            ...{ estimate_id, discount_amount, discount_percents: 1, discount_comment: '' },
          }),
        make: (count) => String(1 + (count % 40)),
      });
    }
    const service_name = `${EXTRA} ${++this.#count}`;
    const line = { service_name, service_price: 50, quantity: 1, is_additional_work: true };
    const more = { estimate_id, schedule_event_id: 0, estimates_service: [line] };
    await this.#office.ask('/estimatesservices/add_additional_services', more);
    this.#extras.set(lead, [...(this.#extras.get(lead) ?? []), service_name]);
  }

  /** Whether the client has declined one of the colleague's own lines. */
  #status(lead: number, name: string): Value {
    const find = async () =>
      (await this.#estimate(lead))?.estimates_service.find((line) => line.service_name === name);
    return {
      name: `status of ${name}`,
      read: async () => {
        const line = await find();
        return line && String(line.service_status);
      },
      write: async (status) =>
        this.#office.ask('/estimatesservices/update_status', {
          estimates_services_id: (await find())!.id,
          estimates_services_status_id: Number(status),
        }),
      make: (count) => String(count % 2),
    };
  }

  /** The time of the colleague's own job with a crew, which the users' jobs may get in the way of. */
  async #time(crew: number, crews: number[]): Promise<Value> {
    const id = this.#jobs.get(crew) ?? (await this.#office.addJob(crew, 6, undefined, HALF_PAST));
    this.#jobs.set(crew, id);
    const times = (hour: number) =>
      [hour, hour + 1].map((it) => `${CREW_DAY} ${String(it).padStart(2, '0')}${HALF_PAST}`);
    return {
      name: `time of ${id}`,
      read: async () => {
        const { teams } = await this.#office.get<{ teams: Team[] }>(
          `/schedule/teams/get/${CREW_DAY}`,
        );
        const event = teams.flatMap(({ events }) => events).find((it) => it.id === id);
        return event && `${event.event_team_id} ${event.event_date_time.slice(11, 16)}`;
      },
      write: (place) => {
        const [team_id, hour] = place.split(' ').map((part) => parseInt(part));
        const [start_date, end_date] = times(hour!);
        const row = { id, date: CREW_DAY, team_id, start_date, end_date };
        return this.#office.ask('/schedule/event/update', [row]);
      },
      make: (count) => `${crews[count % crews.length]} ${10 + (count % 10)}${HALF_PAST}`,
    };
  }

  #gate = (id: number): Value => ({
    name: `gate of ${id}`,
    read: async () => (await this.#client(id)).client_main_intersection,
    write: (client_main_intersection) =>
      this.#office.ask(`/clients/update/${id}`, { client_id: id, client_main_intersection }),
    make: (count) => `Gate ${count}`,
  });

  async #title(client: number): Promise<Value | undefined> {
    const [contact] = (await this.#client(client)).contacts;
    if (!contact) return undefined;
    const { cc_id } = contact;
    const find = async (): Promise<Contact | undefined> =>
      (await this.#client(client)).contacts.find((one) => one.cc_id === cc_id);
    return {
      name: `title of ${cc_id}`,
      read: async () => (await find())?.cc_title,
      write: (cc_title) =>
        this.#office.ask(`/contacts/update/${cc_id}`, { cc_client_id: client, cc_title }),
      make: (count) => `Manager ${count}`,
    };
  }

  #priority = (lead_id: number): Value => ({
    name: `priority of ${lead_id}`,
    read: async () => (await this.#project(lead_id)).lead.lead_priority,
    write: (lead_priority) => this.#office.ask('/leads/update_lead', { lead_id, lead_priority }),
    make: (count) => ['Regular', 'Priority', 'Emergency'][count % 3]!,
  });

  #end = (task_id: number): Value => ({
    name: `end of ${task_id}`,
    read: async () => {
      const { task } = await this.#office.get<{ task?: Task }>(`/tasks/fetch/${task_id}`, true);
      return task?.task_end.slice(0, 5);
    },
    write: (end_time) => this.#office.ask('/leads/update_task', { task_id, end_time }),
    make: (count) => `1${count % 7}:${10 + (count % 49)}`,
  });

  #hiddenNote = (team_id: number): Value => ({
    name: `hidden note of ${team_id}`,
    read: async () => {
      const { teams } = await this.#office.get<{ teams: Team[] }>(
        `/schedule/teams/get/${CREW_DAY}`,
      );
      return teams.find((team) => team.team_id === team_id)?.team_hidden_note;
    },
    write: (team_hidden_note) =>
      this.#office.ask('/schedule/team/update', { team_id, team_hidden_note }),
    make: (count) => `Hidden ${count}`,
  });

  #size({ client, grounds }: Grounds, number: string): Value {
    const find = async () => {
      const path = `/Treeinventory/fetch/${client}`;
      const { data } = await this.#office.get<{ data: TreeInventoryData }>(path);
      const project = data.client.schemes.find(({ tis_id }) => tis_id === grounds);
      return project?.points.find(({ ti_tree_number }) => ti_tree_number === number);
    };
    return {
      name: `size of ${number}`,
      read: async () => (await find())?.ti_size,
      write: async (ti_size) =>
        this.#office.ask('/treeinventory/save', { ...(await find()), ti_size }),
      make: (count) => `${count} cm`,
    };
  }

  #client = (id: number) => this.#office.ask<Client>(`/clients/details/${id}`);
  #project = (lead: number) =>
    this.#office.ask<{ lead: Lead; estimate?: Estimate }>(`/project/details/${lead}`);
  async #estimate(lead: number): Promise<Estimate | undefined> {
    return (await this.#project(lead)).estimate;
  }
}
