/** A crew's expenses on a day, which the leader enters for each member. */
import { forFieldWorkers } from '../core/access.ts';
import { addDays, today } from '../core/clock.ts';
import { type CallRequest, type Domain, existing, flag, Refusal, text } from '../core/domain.ts';
import { idOf, numberOf } from '../core/fields.ts';
import type { Day } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { cents } from '../estimates/sums.ts';
import { membersOf } from '../workorders/schedule.rows.ts';
import { type StoredTeam, teams } from '../workorders/tables.ts';
import { isPaid } from './paydays.ts';
import type { FwMember } from './records.ts';
import { expenses } from './tables.ts';

/** A member's expenses for a reply; an empty list if there are none. */
export function expensesRow(
  store: Store,
  team: number,
  user: number,
  date: Day,
): FwMember['expenses'] {
  // Crew, user and day together identify a record, the same key that saveExpenses uses.
  const found = store.find(expenses, { team, user, date });
  if (!found) return [];
  // One record holds both lunch and extra, so both dates in the reply are the requested day.
  return {
    expense_id: found.id,
    user_id: user,
    lunch: found.lunch,
    extra: found.extra,
    note: found.note,
    lunch_approved: flag(found.lunchApproved),
    lunch_date: date,
    extra_approved: flag(found.extraApproved),
    extra_expense_date: date,
  };
}

/**
 * Both ends count: a crew whose first and last day are equal is out on that one day.
 */
const isOutOn = ({ firstDay, lastDay }: StoredTeam, date: Day) =>
  firstDay <= date && date <= lastDay;

/**
 * The crew has to exist before its leader can be compared, and membership and day are checked
 * before the store is searched for a record.
 */
function saveExpenses({ store, user, body }: CallRequest): { expense_id: number } {
  const team = existing(store.get(teams, idOf(body.team_id)), 'crew');
  if (team.leader !== user.id) {
    throw new Refusal(403, 'Only the leader of the crew can change its expenses');
  }
  // The same key finds the earlier record and fills a new one, so a second save changes the first
  // record.
  const key = { team: team.id, user: idOf(body.user_id), date: text(body.date) };
  if (!membersOf(team).includes(key.user) || !isOutOn(team, key.date)) {
    throw new Refusal(400, 'This is not a member of the crew on that day');
  }
  const before = store.find(expenses, key);
  // One approval alone doesn't block the save, as the other amount may still change.
  if (before?.lunchApproved && before.extraApproved) {
    throw new Refusal(409, 'These expenses are approved already');
  }
  // A negative amount is saved as 0.
  const amount = (sent: unknown) => Math.max(0, cents(numberOf(sent)));
  // An approved amount keeps its stored value whatever was sent, while the note is replaced.
  const changes = {
    lunch: before?.lunchApproved ? before.lunch : amount(body.lunch),
    extra: before?.extraApproved ? before.extra : amount(body.extra),
    note: text(body.note),
  };
  // The changes leave out the approvals, so an existing record keeps them.
  const saved = before
    ? store.change(expenses, before.id, changes)
    : store.add(expenses, { ...key, ...changes, lunchApproved: false, extraApproved: false });
  return { expense_id: saved.id };
}

export const expensesDomain: Domain = {
  calls: {
    // the record is found by team, user and date, as a device may save a new one twice with the id -1
    'POST /jobs/save_expenses/:id': forFieldWorkers(saveExpenses),
  },

  /** Adds expenses: leaders had lunch on each day, the others on every second one. */
  seed(store) {
    for (const team of store.list(teams)) {
      for (let date = team.firstDay; date <= team.lastDay && date <= today();) {
        membersOf(team).forEach((user, index) => {
          // In crews with an odd id only the first member gets a record. The return ends the
          // callback for one member, not the loop over the days.
          if (index && team.id % 2) return;
          const hasExtra = !index && team.id % 4 === 0;
          // Lunch lies between 14 and 20: crew 4 gives its first member 14 + 4 * 1.5 = 20, and the
          // second 14, as 5 % 5 is 0.
          store.add(expenses, {
            team: team.id,
            user,
            date,
            lunch: 14 + ((team.id + index) % 5) * 1.5,
            extra: hasExtra ? 22.6 : 0,
            note: hasExtra ? 'Chain oil' : '',
            lunchApproved: isPaid(date) || date < today(),
            extraApproved: isPaid(date),
          });
        });
        date = addDays(date, 1);
      }
    }
  },
};
