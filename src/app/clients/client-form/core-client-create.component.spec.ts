import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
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
  const onSubmit = vi.fn().mockResolvedValueOnce(false);
  const close = vi.fn();
  const fixture = TestBed.createComponent(CoreClientCreateComponent);
  for (const [name, value] of Object.entries({ client, onSubmit, close })) {
    fixture.componentRef.setInput(name, value);
  }
  const find = <T extends HTMLElement>(selector: string) =>
    fixture.nativeElement.querySelector(selector) as T;
  const next = () => find<HTMLButtonElement>('#formButton_createClientNext');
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
  expect(onSubmit.mock.calls.map(([{ name }]) => name)).toEqual(['Mill Lofts', 'Quince Lofts']);
});
