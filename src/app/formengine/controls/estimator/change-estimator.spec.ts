/*
 * Drives the estimator dialog as a user would, comparing the rows offered, the requests sent and
 * the choices reported to the caller. Each case starts with `show`, which opens the dialog,
 * supplies the users and collects the reports; taps and server answers then follow in turn.
 */
import { TestBed } from '@angular/core/testing';
import { COMPANY, userRow } from '../../../signin/session.testing';
import { UserService } from '../../../signin/user.service';
import {
  button,
  endDialogs,
  openDialogs,
  press,
  showDialog,
  startDialogs,
  ticked,
} from '../select/dialogs.testing';
import { pass, searchFor, tap } from '../select/select.testing';

const estimator = (id: number, firstname: string, more = {}) =>
  userRow(id, { firstname, emp_field_estimator: '1', ...more });
/**
 * User 7 is the signed-in one, whose id the "Assign to me" row carries. User 9 isn't an estimator
 * and user 10 is inactive.
 */
const rows = [
  estimator(7, 'Zoë', { lastname: 'Łęcka' }),
  estimator(8, 'Ann'),
  userRow(9, { firstname: 'Office' }),
  estimator(10, 'Gone', { inactive: true }),
];

const names = () =>
  [...document.querySelectorAll('.select-line bdi')].map((one) => one.textContent);

/** Opens the dialog, and loads the users afterwards. */
async function show(options: object, access: number | null = 1) {
  const app = await startDialogs(access);
  const reports: unknown[] = [];
  await showDialog({
    component: 'changeEstimator',
    onEstimatorChange: (choice: unknown) => reports.push(choice),
    ...options,
  });
  // The dialog opened with no users, so its constructor has asked for them; rows can be read only
  // once the service holds the answer.
  await app.answer('/allUsers', { data: rows });
  await vi.waitUntil(() => TestBed.inject(UserService).users().length);
  await pass();
  return { ...app, reports };
}

afterEach(endDialogs);

// User 7 is listed by name only without "Assign to me", as a special row replaces the ordinary one
// with the same id. With access null even the special rows are missing.
it.each([
  [1, {}, ['c.notAssigned', 'c.assignToMe', 'Ann Last']],
  [1, { useAssignToMe: false, useNotAssigned: false }, ['Zoë Łęcka', 'Ann Last']],
  [1, { showAllUsers: true }, ['Zoë Łęcka', 'Ann Last', 'Office Last']],
  [1, { estimatorId: [10] }, ['c.notAssigned', 'c.assignToMe', 'Ann Last']],
  [2, {}, ['c.notAssigned', 'c.assignToMe']],
  [2, { showAllUsers: true }, ['Zoë Łęcka']],
  [null, {}, []],
])('with the access %s and %j it offers %j', async (access, options, offered) => {
  await show(options, access);
  expect(names()).toEqual(offered);
});

describe('one user', () => {
  it('is assigned once, under their own name, when the server has taken it', async () => {
    const { answer, reports } = await show({ type: 'estimate', entityId: 31, estimatorId: [8] });
    await tap('c.assignToMe');
    // This tap comes while the first choice is still being saved, so `submit` ignores it and a
    // single request, for user 7, goes out.
    await tap('c.notAssigned');
    expect(reports).toEqual([]);
    expect(await answer('/estimates/change_estimator', { status: true })).toEqual([
      { estimate_id: 31, estimator_id: 7, request_mark: expect.any(String) },
    ]);
    expect(reports).toEqual([
      { _id: 7, firstName: 'Zoë', lastName: 'Łęcka', initials: 'ZŁ', fullName: 'Zoë Łęcka' },
    ]);
    expect(openDialogs()).toBe(0);
  });

  it('is not when the server refuses, and is without network', async () => {
    const { answer, online, reports, told } = await show({ entityId: 5, estimatorId: [8] });
    await tap('c.notAssigned');
    await answer('/leads/assign_lead', { status: false, message: 'Not your lead' });
    // The refusal restores the ids from before the tap, so user 8 is ticked again and the dialog
    // stays open for another try.
    expect([told, reports, ticked()]).toEqual([['Not your lead'], [], ['Ann Last']]);

    online.set(false);
    await tap('c.notAssigned');
    await vi.waitUntil(() => !openDialogs());
    expect(told.at(-1)).toBe('a.yourDataWillSynchronized');
    expect(reports).toMatchObject([{ _id: null }]);
  });

  it('is only reported where there is nothing to assign', async () => {
    const { reports, server } = await show({ type: null, entityId: 5 });
    await tap('Ann');
    server.expectNone(`${COMPANY}/leads/assign_lead`);
    expect(reports).toMatchObject([{ _id: 8 }]);
  });
});

describe('several', () => {
  const several = { multiple: true, useAssignToMe: false, showInactiveUsersToggle: true };

  it('are reported whatever the search hides', async () => {
    // Null stands for "Unassigned" and is kept, whereas 99 matches no entry and drops out on
    // saving. The report follows the order of choosing: null, 8, then 7.
    const { reports } = await show({ ...several, estimatorId: [null, 99, 8] });
    expect(button('c.showDismissed')).toBeUndefined();
    await searchFor('zoe');
    expect(names()).toEqual(['Zoë Łęcka']);
    await tap('Zoë');
    await press('c.save');
    expect(reports).toMatchObject([[{ id: null, name: 'c.notAssigned' }, { _id: 8 }, { _id: 7 }]]);
  });

  it('include the dismissed until those are hidden', async () => {
    await show({ ...several, estimatorId: [10] });
    expect(names()).toEqual(['c.notAssigned', 'Ann Last', 'Gone Last', 'Zoë Łęcka']);
    await searchFor('Ann');
    // Selects the one row found plus user 10, since `selectAll` also takes inactive users whom the
    // search hides.
    await press('c.all');
    await searchFor('');
    expect(ticked()).toEqual(['Ann Last', 'Gone Last']);
    // Hiding reduces the choice to the entries that remain, so showing user 10 again doesn't tick
    // them.
    await press('c.hideDismissed');
    await press('c.showDismissed');
    expect(ticked()).toEqual(['Ann Last']);
  });
});
