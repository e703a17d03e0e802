import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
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
