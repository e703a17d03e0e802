import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
import { KeptInputService } from '../../offline/kept-input.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { MessageSenderService, type SendOutcome } from '../message-sender.service';
import { EmailSmsModalComponent } from './email-sms.dialog';

const template = {
  email_template_title: 'Your estimate',
  email_template_text: '<p>Dear Ann</p>',
  email_from: 'office@example.com',
};

/** Sends the e-mail as the template has it, and returns all events in their order. */
async function send(outcome: SendOutcome, hasRide: boolean): Promise<string[]> {
  const events: string[] = [];
  const note =
    (event: string) =>
    (...values: unknown[]) =>
      void events.push([event, ...values].join(' '));
  const sender = {
    fetchEmail: async () => ({ data: template }),
    sendEmail: async () => (note('send')(), outcome),
  };
  startApp(signedIn(), [
    { provide: MessageSenderService, useValue: sender },
    { provide: AlertService, useValue: { destroy: () => undefined, success: () => undefined } },
  ]);
  const fixture = TestBed.createComponent(EmailSmsModalComponent);
  const inputs = {
    mail: { emails: ['ann@example.com'] },
    ride: hasRide ? note('ride') : undefined,
    onChange: note('change'),
    onClose: note('done'),
    onEmailsChanged: note('to'),
    close: note('close'),
  };
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  const button = () => fixture.nativeElement.querySelector('.modal-footer .btn:last-child');
  await vi.waitFor(() => expect(button()?.disabled).toBe(false), 5000);
  button().click();
  await fixture.whenStable();
  fixture.destroy();
  return events;
}

it.each<[SendOutcome, boolean, string[]]>([
  ['sent', false, ['send', 'change', 'close']],
  ['waiting', false, ['send', 'close', 'done true']],
  ['failed', false, ['send']],
  ['waiting', true, ['send', 'ride', 'done true', 'close']],
])('after an e-mail that is %s (with a ride: %s) the opener knows', async (outcome, ride, then) => {
  expect(await send(outcome, ride)).toEqual([...then, 'to ann@example.com']);
});

it('a half-written letter has its text back although its template can’t be loaded again', async () => {
  const kept = new Map<string, string>();
  const store = {
    keep: async (name: string, input: unknown) => !!kept.set(name, JSON.stringify(input)),
    read: async (name: string) => JSON.parse(kept.get(name) ?? 'null') ?? undefined,
    drop: async (name: string) => kept.delete(name),
  };
  for (const answer of [{ data: template }, { failure: 'offline' }]) {
    startApp(signedIn(), [
      { provide: MessageSenderService, useValue: { fetchEmail: async () => answer } },
      { provide: AlertService, useValue: { error: () => undefined } },
      { provide: KeptInputService, useValue: store },
    ]);
    const fixture = TestBed.createComponent(EmailSmsModalComponent);
    fixture.componentRef.setInput('mail', { emails: ['ann@example.com'] });
    fixture.componentRef.setInput('close', () => undefined);
    const page: HTMLElement = fixture.nativeElement;
    const send = () => page.querySelector('.modal-footer .btn:last-child');
    await vi.waitFor(() => expect(send()?.ariaDisabled).toBeNull(), 5000);
    const subject = page.querySelector<HTMLInputElement>('input[name=subject]')!;
    if (kept.size) expect(subject.value).toBe('Good news');
    subject.value = 'Good news';
    subject.dispatchEvent(new Event('input', { bubbles: true }));
    await fixture.whenStable();
    fixture.destroy();
  }
});
