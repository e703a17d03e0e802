/*
 * Runs the two user pickers against a fake server whose users arrive only after the list was
 * opened. `show` does this loading and returns the component, then the tests read the visible
 * lines or tap one and collect what the picker emits. The timers are fake, so waiting is done
 * through the helpers.
 */
import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../../company/config.service';
import { COMPANY, signedIn, startApp, userRow } from '../../../signin/session.testing';
import { UserService } from '../../../signin/user.service';
import { lines, open, pass, shown, tap } from '../select/select.testing';
import { SelectAssignedToComponent } from './select-assigned-to.component';
import { SelectEstimatorComponent } from './select-estimator.component';

/**
 * One user for each role case: 7 is an estimator, 8 is estimator and field worker, 9 is neither.
 */
const rows = [
  userRow(7, { firstname: 'Me', emp_field_estimator: '1' }),
  userRow(8, { firstname: 'Both', emp_field_estimator: '1', emp_feild_worker: '1' }),
  userRow(9, { firstname: 'Office' }),
];

/** Shows the picker, and loads the users afterwards. */
async function show<T>(picker: Type<T>, inputs: object): Promise<T> {
  const server = startApp(signedIn());
  const fixture = TestBed.createComponent(picker);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await open();
  // Repeated until the users are there: a round in which no request is pending answers nothing,
  // fails the expectation and is tried again. The two estimators are 7 and 8.
  await vi.waitFor(() => {
    for (const call of server.match(`${COMPANY}/allUsers`)) call.flush({ data: rows });
    expect(TestBed.inject(UserService).estimators().length).toBe(2);
  });
  await pass();
  return fixture.componentInstance;
}

/**
 * Strips the two initials before a name and the common last name, so "BLBoth Last" becomes "Both";
 * titles such as "c.others" stay as they are.
 */
const names = () => lines().map((line) => line.replace(/^[A-Z]L| Last$/g, ''));

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
// The components are destroyed while the timers are still fake, so that timers they clear on the
// way belong to the same clock.
afterEach(() => {
  TestBed.resetTestingModule();
  vi.useRealTimers();
});

/**
 * "Both" is expected twice, once under each role.
 */
const byRole = ['c.estimators', 'Me', 'Both', 'c.fieldworkers', 'Both', 'c.others', 'Office'];

// The access is given once as text and once as a number, since both forms of 1 must open the full
// list. In the first row the access 2 has no effect, because `usePermission` is off.
it.each([
  [{}, 2, byRole],
  [{ usePermission: true, notAssignedOption: true }, '1', ['c.notAssigned', ...byRole]],
  [{ usePermission: true, notAssignedOption: true }, 2, ['c.notAssigned', 'Me']],
  [{ onlyEstimators: true, notAssignedOption: true }, 1, ['c.notAssigned', 'Me', 'Both']],
])('with %j and the access %j a record can be assigned to %j', async (inputs, CL, expected) => {
  await show(SelectAssignedToComponent, inputs);
  TestBed.inject(ConfigService).setPermissions({ CL: CL as number });
  await pass();
  expect(names()).toEqual(expected);
});

// User 8 stands in two groups, yet the emitted list holds the id one time.
it('who has both roles is chosen once', async () => {
  const picker = await show(SelectAssignedToComponent, { multiple: true });
  const results: unknown[] = [];
  picker.wChange.subscribe((ids) => results.push(ids));
  await tap('#selectSelectAll', 200);
  expect(results).toEqual([[7, 8, 9]]);
});

it('the estimators appear when they have come, behind nobody and the user himself', async () => {
  const picker = await show(SelectEstimatorComponent, { selected: 8 });
  const results: unknown[] = [];
  picker.selectedChange.subscribe((id) => results.push(id));
  expect([shown(), names()]).toEqual([['Both Last'], ['c.notAssigned', 'c.assignToMe', 'Both']]);
  await tap('c.notAssigned');
  expect(results).toEqual([99999]);
});
