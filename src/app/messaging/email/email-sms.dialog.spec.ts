/*
 * Runs the dialog with a stubbed sender, and presses its last footer button or types in its
 * subject field as a user would. One helper records the order in which the dialog calls the sender
 * and its inputs. The other opens the dialog, types and destroys it, with a Map as the device's
 * store; the Map outlives the dialog, so a second opening finds what the first has left. The last
 * test answers requests about an estimate from a variable that it changes before the first of two
 * presses.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { AskService } from '../../offline/ask.service';
import { type Look, MessageSenderService, type SendOutcome } from '../message-sender.service';
import { EmailSmsModalComponent } from './email-sms.dialog';

const template = {
  email_template_title: 'Your estimate',
  email_template_text: '<p>Dear Ann</p>',
  email_from: 'office@example.com',
};

/** Sends the e-mail as the template has it, and returns all events in their order. */
async function send(outcome: SendOutcome, hasRide: boolean): Promise<string[]> {
  const events: string[] = [];
  // Makes a callback that records its name and arguments joined by spaces: `onClose(true)` becomes
  // "done true".
  const note =
    (event: string) =>
    (...values: unknown[]) =>
      void events.push([event, ...values].join(' '));
  const sender = {
    fetch: async () => ({ data: template }),
    // The outcome comes back without waiting for the dialog's `look`, so it alone decides what the
    // dialog does next.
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
  // `close` is only recorded here and removes nothing. Destroying the dialog runs `ngOnDestroy`,
  // which reports the recipients, so "to" comes last in each case.
  fixture.destroy();
  return events;
}

// With a ride, directions start as soon as the sending has begun, so "done true" comes before
// "close". `isDoneTold` then keeps the waiting e-mail from telling it a second time.
it.each<[SendOutcome, boolean, string[]]>([
  ['sent', false, ['send', 'change', 'close']],
  ['waiting', false, ['send', 'close', 'done true']],
  ['failed', false, ['send']],
  ['waiting', true, ['send', 'ride', 'done true', 'close']],
])('after an e-mail that is %s (with a ride: %s) the opener knows', async (outcome, ride, then) => {
  expect(await send(outcome, ride)).toEqual([...then, 'to ann@example.com']);
});

/** Opens the dialog, types a subject and leaves the letter unsent. Returns the subject that the dialog has shown. */
async function begin(
  letter: string,
  kept: Map<string, string>,
  { mail = {}, answer = { data: template } as object } = {},
): Promise<string> {
  const store = {
    // Kept as JSON, so that later changes to the object don't reach the stored copy. `set` returns
    // the Map, which makes the result true.
    keep: async (name: string, input: unknown) => !!kept.set(name, JSON.stringify(input)),
    // A name that was never kept reads as undefined, not null.
    read: async (name: string) => JSON.parse(kept.get(name) ?? 'null') ?? undefined,
    drop: async (name: string) => kept.delete(name),
  };
  startApp(signedIn(), [
    { provide: MessageSenderService, useValue: { fetch: async () => answer } },
    { provide: AlertService, useValue: { error: () => undefined } },
    { provide: KeptInputService, useValue: store },
  ]);
  const fixture = TestBed.createComponent(EmailSmsModalComponent);
  fixture.componentRef.setInput('mail', { emails: ['ann@example.com'], ...mail });
  fixture.componentRef.setInput('close', () => undefined);
  const page: HTMLElement = fixture.nativeElement;
  const send = () => page.querySelector('.modal-footer .btn:last-child');
  // While the button is missing the value is undefined, which isn't null, so this waits for the
  // button too.
  await vi.waitFor(() => expect(send()?.ariaDisabled).toBeNull(), 5000);
  const subject = page.querySelector<HTMLInputElement>('input[name=subject]')!;
  const shown = subject.value;
  subject.value = letter;
  // Setting `value` in code raises no event; without this one the form wouldn't learn of the new
  // subject.
  subject.dispatchEvent(new Event('input', { bubbles: true }));
  await fixture.whenStable();
  fixture.destroy();
  return shown;
}

it('a half-written letter has its text back although its template can’t be loaded again', async () => {
  const kept = new Map<string, string>();
  await begin('Good news', kept);
  // The template's request fails this time, so the subject can only come from the store.
  expect(await begin('', kept, { answer: { failure: 'offline' } })).toBe('Good news');
});

it('a letter about one job doesn’t appear in that about another job of the same estimate', async () => {
  const kept = new Map<string, string>();
  // `letterName` prefers `jobId` to `entityId`: these letters are "letter_job_1_own" and
  // "letter_job_2_own", although both have the entity 30001.
  const about = (jobId: number) => ({ mail: { entityType: 'job', entityId: '30001', jobId } });
  await begin('At your gate by 8', kept, about(1));
  expect(await begin('', kept, about(2))).toBe(template.email_template_title);
  expect(await begin('', kept, about(1))).toBe('At your gate by 8');
});

it('a letter that a colleague has sent meanwhile leaves again only after its user has read that', async () => {
  const estimate = (status: string, ...sent: string[]) => ({
    estimate_status: { est_status_name: status },
    lastemail: sent.map((email_created_at) => ({ email_created_at })),
  });
  // The stub reads this variable at each request, so a new value shows at the dialog's next look.
  let present = estimate('New');
  Element.prototype.scrollIntoView ??= () => undefined;
  const looks: Look[] = [];
  const sender = {
    fetch: async () => ({ data: template }),
    // Waits for the dialog's look as part of sending: "left" keeps the message here, which the
    // dialog is told as a failure and so stays open.
    sendEmail: async (_mail: unknown, { look }: { look: Promise<Look> }) => {
      looks.push(await look);
      return looks.at(-1) === 'left' ? 'failed' : 'sent';
    },
  };
  startApp(signedIn(), [
    { provide: MessageSenderService, useValue: sender },
    { provide: AskService, useValue: { get: async () => ({ data: present }) } },
    { provide: AlertService, useValue: { destroy: () => undefined, success: () => undefined } },
  ]);
  const fixture = TestBed.createComponent(EmailSmsModalComponent);
  // There is no `clientId`, so `findContacts` returns no changes and the notice comes from the
  // estimate's progress alone.
  const mail = { entityType: 'estimate', entityId: 30001, emails: ['ann@example.com'] };
  fixture.componentRef.setInput('mail', mail);
  fixture.componentRef.setInput('close', () => undefined);
  const page: HTMLElement = fixture.nativeElement;
  const button = () => page.querySelector<HTMLButtonElement>('.modal-footer .btn:last-child');
  await vi.waitFor(() => expect(button()?.disabled).toBe(false), 5000);
  expect(page.querySelector('.notice')).toBeNull();

  // The dialog took "New" as its starting point when it opened. The next look compares "Sent" and
  // the new e-mail with that.
  present = estimate('Sent', '2027-01-02 10:05:00');
  button()!.click();
  await vi.waitFor(() => expect(looks).toEqual(['left']), 5000);
  // `submit` ignores a press while `isSending` is true, so the first one has to end before the
  // second click.
  await fixture.whenStable();
  expect(page.querySelector('.notice')?.textContent).toMatch(/New.*Sent.*lastEmail/s);
  button()!.click();
  // The first look has made "Sent" the known progress. The second finds nothing newer and lets the
  // letter go.
  await vi.waitFor(() => expect(looks).toEqual(['left', 'same']), 5000);
  fixture.destroy();
});
