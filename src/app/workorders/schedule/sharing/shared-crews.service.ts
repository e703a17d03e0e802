/*
 * Looks up a crew in the server's schedule of a day, brings it into the form of a waiting change
 * or of what the user saw, and words the conflicts between the two. The four services differ in
 * what they compare, but each `read` goes through `crewOn`, which also notes the names that
 * `describe` needs later. So `read` has to come before `describe` on the same service, and the
 * names are those of the crew found last.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Team } from '../../../../../server/workorders/records';
import { readable } from '../../../core/alert/alert.model';
import { AlertService } from '../../../core/alert/alert.service';
import { formatDate } from '../../../core/dates';
import { clashInMembers, Read, SharedRecord } from '../../../offline/merge/shared-record';
import { Clash, saysSame } from '../../../offline/merge/three-way';
import type { Payload } from '../../../offline/queue/offline-request';
import type { Call } from '../../../offline/queue/temporary-ids';
import { ConfigService } from '../../../company/config.service';
import { toArray } from '../../../company/models/raw';
import { UserService } from '../../../signin/user.service';
import { UxService } from '../../../company/ux.service';
import { seenTeam, teamPayload } from '../schedule-payload';
import { crewName, readDay } from './day-now';
import { idOf, keptByColleague, MergedItem, withItemLists, withItems } from './crew-items';

/**
 * Base class for merging changes of a crew: reads it from the server, and names its members and machines in messages.
 */
abstract class CrewNow {
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  /**
   * `crewOn` fills the name and the machines together. If it doesn't find the crew, both keep what
   * an earlier read has left.
   */
  private name = '';
  private machines = new Map<number, string>();

  /** Reads the crew from the server, on the first of these days on which it works. */
  protected async crewOn(days: unknown[], id: unknown, read: Read): Promise<Team | undefined> {
    // A crew of one day has the same start and end, and the Set turns them into one request. The
    // days are read one by one, so a later day costs a request only if the crew is missing on the
    // earlier ones.
    for (const day of new Set(days)) {
      const { teams, free_items = [] } = await readDay(day, read);
      // The id may be a number from a body or a string cut from a path, so it isn't compared with
      // `===`.
      const team = teams.find(({ team_id }) => saysSame(team_id, id));
      if (!team) continue;
      this.name = crewName(team);
      // Machines of all crews and the free ones are noted, not just this crew's: a machine in one
      // of the two versions may have moved to another crew or be free by now.
      const items = teams.flatMap((one) => toArray(one.items));
      this.machines = new Map([
        ...items.flatMap((it): [number, string][] =>
          it.type === 'user' ? [] : [[it.id, it.name]],
        ),
        ...toArray(free_items).map((it): [number, string] => [it.eq_id, it.eq_name]),
      ]);
      return team;
    }
    return undefined;
  }

  protected ofCrew(what: string): string {
    return `${this.name}: ${what}`;
  }

  protected machine(id: number): string {
    return this.machines.get(id) ?? '';
  }

  /**
   * An empty text for a missing id lets callers put their own words in its place, such as "no
   * leader".
   */
  protected person(id: unknown): string {
    return id ? this.users.getUser(Number(id)).name : '';
  }

  protected text(key: string): string {
    return this.translate.instant(key);
  }
}

/** Merges changes of a crew from its editor: members, machines, tools, leader, colour and notes. */
@Service()
export class SharedCrews extends CrewNow implements SharedRecord {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly ux = inject(UxService);

  readonly kind = 'whole';
  readonly shape = {
    fixed: ['team_id'],
    groups: [['team_date_start', 'team_date_end']],
    texts: ['team_note', 'team_hidden_note'],
    rows: { items: { id: 'item' }, tools: { id: 'item' } },
  };
  readonly open = withItems;

  /**
   * The user is told about the people who stay in the crew because of a colleague, but only if
   * there are any; the item lists are put into the result in either case.
   */
  complete(merged: Payload, theirs: Payload): Payload {
    const kept = keptByColleague(merged, theirs).map((id) => this.person(id));
    const text = `${this.text('a.staysInCrew')} ${kept.join(', ')}`;
    if (kept.length) this.alert.info({ ...readable(text), unique: text });
    return withItemLists(merged, theirs);
  }

  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    // Both days come from the changed crew. If the user has moved it to days on which the server
    // doesn't have it yet, nothing is found and the result is undefined.
    const days = [body.team_date_start, body.team_date_end];
    const team = await this.crewOn(days, body.team_id, read);
    return team && teamPayload(this.ux.getFormattedTeam({ ...team, events: [] }), '');
  }

  describe({ list, members: [name], mine, theirs }: Clash) {
    // In a conflict about a machine, one side is missing if it was removed there, so the machine
    // is named from whichever side exists.
    const [key, textOf] = list
      ? this.machineTexts((mine ?? theirs) as unknown as MergedItem)
      : this.memberTexts(name);
    return { name: this.ofCrew(key), mine: textOf(mine), theirs: textOf(theirs) };
  }

  /**
   * Returns the label and a function that `describe` applies to both versions in turn, so that
   * both are worded alike.
   */
  private memberTexts(name: string): [name: string, textOf: TextOf] {
    switch (name) {
      case 'team_crew_id':
        return [this.text('cl.type'), (crew) => this.config.crew(Number(crew?.[name])).name];
      case 'team_leader_user_id':
        return [
          this.text('c.lader'),
          (crew) => this.person(crew?.[name]) || this.text('w.noLeader'),
        ];
      case 'team_color':
        return [this.text('c.color'), (crew) => String(crew?.[name] ?? '')];
      // The start and end day form one group in `shape`, so a conflict in either shows the whole
      // span.
      default:
        return [this.text('c.date'), (crew) => this.dates(crew)];
    }
  }

  /**
   * Name and text of a machine whose driver both have changed, or that one has removed meanwhile: the only conflicts that
   * a crew's items can have.
   */
  private machineTexts(machine: MergedItem): [name: string, textOf: TextOf] {
    const name = `${this.machine(idOf(machine))}, ${this.text('c.driver')}`;
    return [
      name,
      (row) =>
        row ? this.person(row.driver) || this.text('w.na') : this.text('x.deletedMeanwhile'),
    ];
  }

  private dates(crew: Payload = {}): string {
    // A crew of a single day gives one date instead of the same date twice.
    const days = new Set([crew.team_date_start, crew.team_date_end].map(String));
    return [...days].map((day) => formatDate(this.config, day, 'date')).join(' - ');
  }
}

type TextOf = (record?: Payload) => string;

/** Deletes a crew only if it is still as the user has seen it. What they saw also contains the day. */
@Service()
export class SharedCrewDeletions extends CrewNow implements SharedRecord {
  private readonly ux = inject(UxService);

  readonly kind = 'decision';
  readonly shape = { fixed: ['date'] };

  async read({ path }: Call, read: Read, [{ date }]: Payload[]): Promise<Payload | undefined> {
    // The crew's id is the last part of the deletion's path, and the day comes from what the user
    // saw.
    const team = await this.crewOn([date], path.split('/').at(-1), read);
    return team && seenTeam(this.ux.getFormattedTeam({ ...team, events: [] }), String(date));
  }

  describe({ mine, theirs }: Clash) {
    // Items are texts here, and their beginning tells people from machines. The id alone wouldn't
    // do, since a person and a machine can share one.
    const nameOf = (item: string) =>
      item.startsWith('user') ? this.person(idOf({ item })) : this.machine(idOf({ item }));
    const textOf = (version?: Payload) => {
      const { items, note, hiddenNote } = (version as ReturnType<typeof seenTeam>).crew;
      return [...items.map(nameOf), note, hiddenNote].filter(Boolean).join(', ');
    };
    const name = this.ofCrew(this.text('c.crewMembersEquipment'));
    return { name, mine: textOf(mine), theirs: textOf(theirs) };
  }
}

/** Merges changes of a crew's two notes, so that the words of all authors are kept. */
@Service()
export class SharedTeamNotes extends CrewNow implements SharedRecord {
  readonly kind = 'whole';
  readonly shape = {
    fixed: ['team_id', 'team_date'],
    texts: ['team_note', 'hidden_team_note'],
  };

  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    const team = await this.crewOn([body.team_date], body.team_id, read);
    // The server's crew calls the second note `team_hidden_note`, but the change calls it
    // `hidden_team_note`. It has to be renamed here, or the two would not be compared.
    return team && { team_note: team.team_note, hidden_team_note: team.team_hidden_note };
  }

  describe(clash: Clash) {
    return clashInMembers(clash, (member) =>
      this.ofCrew(this.text(member === 'team_note' ? 'c.teamNote' : 'c.hiddenTeamNote')),
    );
  }
}

/** Merges changes of a crew's man-hours on a day. What the user saw also contains the day. */
@Service()
export class SharedCrewHours extends CrewNow implements SharedRecord {
  readonly kind = 'whole';
  readonly shape = { fixed: ['team_id', 'date'] };

  async read({ body }: Call, read: Read, [{ date }]: Payload[]): Promise<Payload | undefined> {
    const team = await this.crewOn([date], body.team_id, read);
    // The day is handed back with the hours because `shape` lists it as fixed, though the server's
    // crew isn't asked for it.
    return team && { team_man_hours: team.team_man_hours, date };
  }

  describe({ mine, theirs }: Clash) {
    // Only missing hours become an empty text; 0 hours are shown as "0".
    const [own, saved] = [mine, theirs].map((hours) => String(hours?.team_man_hours ?? ''));
    return { name: this.ofCrew(this.text('e.mh')), mine: own, theirs: saved };
  }
}
