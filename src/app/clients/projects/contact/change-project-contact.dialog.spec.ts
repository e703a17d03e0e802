/*
 * Drives the contact dialog through its radio buttons and its apply button, with replies that the
 * test gives in the server's place. `open` binds the inputs and collects both callbacks in
 * `reports`, so their order can be checked as well as their values.
 */
import { inputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { startLists } from '../../../offline/lists/lists.testing';
import type { ContactModel } from '../../../company/models/contact.model';
import { ChangeProjectContactModalComponent } from './change-project-contact.dialog';

const contacts = [
  { _id: 7, title: 'Office', name: 'Priya Raman' },
  { _id: 8, title: 'Owner', name: 'Mei Tanaka', isPrimary: '1' },
  { _id: 9, name: 'Luc Fortier' },
] as ContactModel[];

async function open(selected?: number) {
  localStorage.clear();
  const app = startLists();
  const reports: unknown[] = [];
  const fixture = TestBed.createComponent(ChangeProjectContactModalComponent, {
    bindings: [
      inputBinding('contacts', () => contacts),
      inputBinding('selectedContactId', () => selected),
      inputBinding('leadId', () => 20001),
      inputBinding('onProjectContactChanged', () => (id: number) => reports.push(id)),
      inputBinding('close', () => () => reports.push('closed')),
    ],
  });
  const page: HTMLElement = fixture.nativeElement;
  await fixture.whenStable();
  const radios = [...page.querySelectorAll<HTMLInputElement>('input[type=radio]')];
  // Changes are rendered first, as the radio buttons would otherwise still show the state before
  // them. The result is -1 if none is checked.
  const chosen = () => (fixture.detectChanges(), radios.findIndex(({ checked }) => checked));
  const press = (id: string) => page.querySelector<HTMLElement>(id)!.click();
  return { ...app, reports, radios, chosen, press };
}

it("begins with the project's contact, or else with the client's primary one", async () => {
  expect((await open(9)).chosen()).toBe(2);
  // The second `open` needs a fresh test module, or it would go on with the injector of the first.
  TestBed.resetTestingModule();
  expect((await open()).chosen()).toBe(1);
});

it('saves the contact once, and stays open with the choice when the server refuses', async () => {
  const { answer, chosen, press, radios, reports, told } = await open(7);
  radios[2].click();
  press('#applyBtn');
  // This press comes while the first save still waits for its answer, so `isSaving` turns it away.
  press('#applyBtn');
  const refusal = { status: false, message: 'The office has this lead open' };
  const body = await answer('/leads/update_lead', refusal);
  expect(body).toMatchObject({ lead_id: 20001, lead_contact_id: 9 });
  expect([told, reports, chosen()]).toEqual([[refusal.message], [], 2]);

  // A refusal has set `isSaving` back, so the same choice can be sent again.
  press('#applyBtn');
  await answer('/leads/update_lead', { status: true });
  await answer('/leads/fetch/20001', { status: true, data: {} });
  await vi.waitFor(() => expect(reports).toEqual([9, 'closed']));
});
