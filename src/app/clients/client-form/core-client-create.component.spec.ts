/*
 * Drives the rendered client form in a signed-in app through its inputs and DOM events. One test
 * covers a dialog whose callback refuses the client once, the other a form that is opened again
 * while its earlier input is still unsent. Both mark the configuration as done first, because the
 * form is only built then, and wait for an element before they touch it.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { signedIn, startApp } from '../../signin/session.testing';
import type { ClientFormRecord } from '../client-payload';
import { CoreClientCreateComponent } from './core-client-create.component';

const client: ClientFormRecord = {
  name: 'Mill Lofts',
  addressInfo: { address: '9 Elm Street', city: 'Fernhollow', state: 'ON' },
  contacts: [{ title: 'Owner', name: 'Ann', email: 'ann@example.com' }],
};

it('as a dialog it stays open when the client is refused, and takes them again', async () => {
  startApp(signedIn());
  TestBed.inject(ConfigService).done.set(true);
  // Only the first call resolves to false, which keeps the dialog open. The next one returns
  // undefined, and that counts as sent.
  const onSubmit = vi.fn().mockResolvedValueOnce(false);
  const close = vi.fn();
  const fixture = TestBed.createComponent(CoreClientCreateComponent);
  for (const [name, value] of Object.entries({ client, onSubmit, close })) {
    fixture.componentRef.setInput(name, value);
  }
  const find = <T extends HTMLElement>(selector: string) =>
    fixture.nativeElement.querySelector(selector) as T;
  const next = () => find<HTMLButtonElement>('#formButton_createClientNext');
  // Until the form is rendered the button is missing and this gives undefined, so the wait covers
  // that time as well.
  await vi.waitFor(() => expect(next()?.disabled).toBe(false), 10_000);

  next().click();
  await vi.waitFor(() => expect(onSubmit).toHaveBeenCalledOnce());
  const name = find<HTMLInputElement>('#formTextInput_name');
  name.value = 'Quince Lofts';
  name.dispatchEvent(new Event('input'));
  await fixture.whenStable();
  next().click();
  await vi.waitFor(() => expect(onSubmit).toHaveBeenCalledTimes(2));
  await fixture.whenStable();
  expect(close).toHaveBeenCalledOnce();
  // The second name shows that a retry sends what was typed after the refusal.
  expect(onSubmit.mock.calls.map(([{ name }]) => name)).toEqual(['Mill Lofts', 'Quince Lofts']);
});

it('an interrupted new client comes back with a contact of the same name', async () => {
  startApp(signedIn());
  TestBed.inject(ConfigService).done.set(true);
  const open = async () => {
    const fixture = TestBed.createComponent(CoreClientCreateComponent);
    const field = (name: string) =>
      fixture.nativeElement.querySelector(`input[name=${name}]`) as HTMLInputElement;
    await vi.waitFor(() => expect(field('contactName')).toBeTruthy(), 10_000);
    return { fixture, field };
  };
  const { fixture, field } = await open();
  const name = fixture.nativeElement.querySelector('#formTextInput_name') as HTMLInputElement;
  // The contact has to follow the client's name also after it was already filled in with 'Rosa'.
  for (const typed of ['Rosa', 'Rosa Feldman']) {
    name.value = typed;
    name.dispatchEvent(new Event('input', { bubbles: true }));
    await fixture.whenStable();
  }
  expect(field('contactName').value).toBe('Rosa Feldman');
  // The second form could otherwise open before there is any stored input to begin with.
  await TestBed.inject(KeptInputService).settled();
  const again = await open();
  await vi.waitFor(() => expect(again.field('contactName').value).toBe('Rosa Feldman'));
});
