/*
 * Tests the hours of a bundle and the two lists in which lines are chosen for a crew. The list
 * tests share `show`, which starts the app, creates a list component with its inputs and returns
 * helpers to read checkboxes and to answer the status dialog. The lists write `checked` and the
 * status into the very line objects that a test passes in, so the tests can read the outcome from
 * their own `items`.
 */
import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ModalService } from '../../../../core/modal/modal.service';
import type { ServiceModel } from '../../../../company/models/service.model';
import { startApp } from '../../../../signin/session.testing';
import { PlannedJobs } from '../../../planned-jobs.service';
import { AppointmentItemsComponent } from './appointment-items.component';
import { BookableLine, checkedIds, hoursOf } from './booked-lines';
import { SelectWorkorderItemsComponent } from './select-workorder-items.component';

/**
 * Status 0 makes a line selectable unless a test overrides it: 1 stands for declined here and 2
 * for completed.
 */
const line = (_id: number, more: Partial<BookableLine> = {}) =>
  ({ _id, type: 'service', name: `Line ${_id}`, statusId: 0, ...more }) as BookableLine;

/**
 * Returns without waiting for the fixture to settle, so that a test can subscribe to outputs or
 * replace service methods first. Each test awaits `whenStable` itself.
 */
async function show<T>(component: Type<T>, items: BookableLine[], inputs: object = {}) {
  startApp();
  const fixture = TestBed.createComponent(component);
  for (const [name, value] of Object.entries({ items, ...inputs }))
    fixture.componentRef.setInput(name, value);
  const host = fixture.nativeElement as HTMLElement;
  // Queries the page on each call, so that the result reflects the latest rendering.
  const boxes = () => [...host.querySelectorAll<HTMLInputElement>('input[type=checkbox]')];
  /** Opens the status dialog of a line, and answers in its place. */
  const changeStatus = async (index: number, statusId: number) => {
    // The mocked `show` opens nothing but records its argument, from which `onChange` is taken and
    // called as the dialog would do it.
    const dialog = vi
      .spyOn(TestBed.inject(ModalService), 'show')
      .mockReturnValue(undefined as never);
    host.querySelectorAll<HTMLElement>('booked-line-details .link-btn')[index].click();
    (dialog.mock.lastCall![0] as unknown as { onChange(id: number): void }).onChange(statusId);
    await fixture.whenStable();
  };
  return { fixture, host, boxes, changeStatus };
}

it('a bundle takes as long as itself and its lines', () => {
  const items = [{ time: 1.5, travelTime: 0.5 }, { time: 2 }] as ServiceModel[];
  const bundle = line(1, { type: 'bundle', time: 0, items });
  // Work is 0 + 1.5 + 2 = 3.5 hours. Travel is 0.5, as the bundle and its second line have none
  // and count as 0.
  expect([hoursOf(bundle, 'time'), hoursOf(bundle, 'travelTime')]).toEqual([3.5, 0.5]);
  expect(hoursOf(line(2, { time: 2 }), 'time')).toBe(2);
});

it('all lines are chosen at once, except for those that are declined or done', async () => {
  const items = [line(1), line(2, { checked: true }), line(3, { statusId: 1 }), line(4)];
  const { boxes, fixture, host, changeStatus } = await show(SelectWorkorderItemsComponent, items);
  await fixture.whenStable();
  expect(boxes().map(({ disabled }) => disabled)).toEqual([false, false, false, true, false]);
  expect(host.textContent).toContain('Select all');
  boxes()[0].click();
  await fixture.whenStable();
  expect([checkedIds(items), boxes()[0].checked]).toEqual([[1, 2, 4], true]);
  expect(host.textContent).toContain('Unselect all');

  // a line that is completed while it is chosen isn't planned
  await changeStatus(0, 2);
  expect([checkedIds(items), boxes()[1].disabled]).toEqual([[2, 4], true]);
  boxes()[0].click();
  await fixture.whenStable();
  expect([checkedIds(items), boxes()[0].checked]).toEqual([[], false]);
});

it("an appointment's lines are told at the start, and one that is done meanwhile stays only if it was booked", async () => {
  const items = [line(1, { checked: true }), line(2)];
  const { fixture, boxes, host, changeStatus } = await show(AppointmentItemsComponent, items, {
    booked: [1],
  });
  const told = vi.fn();
  fixture.componentInstance.selectedChange.subscribe(told);
  await fixture.whenStable();
  expect(told).toHaveBeenLastCalledWith([1]);
  boxes()[1].click();
  expect(told).toHaveBeenLastCalledWith([1, 2]);
  // Clicks the button of each row first, as `changeStatus` needs the status buttons of the lines'
  // details in the page.
  for (const row of host.querySelectorAll<HTMLElement>('line-row button')) row.click();
  await fixture.whenStable();
  await changeStatus(0, 2);
  await changeStatus(1, 2);
  expect(told).toHaveBeenLastCalledWith([1]);
  expect(boxes().map(({ checked, disabled }) => [checked, disabled])).toEqual([
    [true, true],
    [false, true],
  ]);
});

it("an appointment's lines are chosen at once, except for those that are done or in another job", async () => {
  const items = [line(1), line(2), line(3, { statusId: 2 }), line(4)];
  const { fixture, host } = await show(AppointmentItemsComponent, items, { workorderId: 7 });
  const days = new Map([[2, ['2027-01-05']]]);
  vi.spyOn(TestBed.inject(PlannedJobs), 'daysOfLines').mockResolvedValue(days);
  const told = vi.fn();
  fixture.componentInstance.selectedChange.subscribe(told);
  await fixture.whenStable();
  host.querySelector<HTMLElement>('#appointmentAll')!.click();
  expect(told).toHaveBeenLastCalledWith([1, 4]);
});
