/*
 * Checks when SharedTaskState.doubts raises questions about a status change because the server's
 * task differs from the one the user saw.
 */
import { TestBed } from '@angular/core/testing';
import { startLists } from '../../offline/lists/lists.testing';
import { task } from '../../company/models/records.testing';
import { seenBody, SharedTaskState, type SeenState } from './shared-task.service';

it('asks before a visit is completed that has become a colleague’s, or another appointment', () => {
  startLists();
  const shared = TestBed.inject(SharedTaskState);
  const seen = task as SeenState;
  // `change` is what the server has by now, and `version` is what the user saw.
  const asked = (change: Partial<SeenState>, status = 'done', version = seen) => {
    const now = seenBody(70001, { ...seen, ...change });
    return shared.doubts({ ...now, status }, now, [seenBody(70001, version)]).length;
  };
  expect(asked({})).toBe(0);
  expect(asked({ task_assigned_user: 2 })).toBe(1);
  expect(asked({ task_start: '15:00:00', task_end: '16:00:00' })).toBe(1);
  // A new day and a new time give one question, as the start time is only asked about if the date
  // isn't.
  expect(asked({ task_date: '2026-05-06', task_start: '15:00:00' })).toBe(1);
  expect(asked({ task_start: '09:15:00', task_end: '10:15:00' })).toBe(0);
  expect(asked({ task_assigned_user: 2 }, 'new')).toBe(0); // only its text changes
  const ofLead: SeenState = { task_status: 'new', task_desc: '', task_date: seen.task_date };
  expect(asked({ task_assigned_user: 2 }, 'cancelled', ofLead)).toBe(0);
});
