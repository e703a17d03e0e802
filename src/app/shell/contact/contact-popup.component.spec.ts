/*
 * Drives the contact sheet from outside: a `ConfigService` call opens it for a contact, then the
 * tests read or click what is in the document. Clipboard, browser and alerts are replaced by
 * mocks, so a test decides whether an action succeeds. Labels are compared as translation keys.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
import { BROWSER } from '../../core/platform/browser';
import { CLIPBOARD } from '../../core/platform/clipboard';
import { PhoneViewService } from '../../formengine/controls/phone/phone-view.service';
import { ConfigService } from '../../company/config.service';
import { startApp } from '../../signin/session.testing';
import { ContactPopupComponent } from './contact-popup.component';

const write = vi.fn<(text: string) => Promise<void>>();
const openPage = vi.fn<(url: string) => Promise<void>>();
const error = vi.fn();
let config: ConfigService;

beforeEach(() => {
  // Resetting also drops a rejection that an earlier test set up; the default is success.
  write.mockReset().mockResolvedValue();
  openPage.mockReset().mockResolvedValue();
  error.mockReset();
  startApp({}, [
    { provide: CLIPBOARD, useValue: { write } },
    { provide: BROWSER, useValue: { openPage } },
    { provide: AlertService, useValue: { error } },
  ]);
  config = TestBed.inject(ConfigService);
  TestBed.createComponent(ContactPopupComponent);
});

/**
 * Runs change detection first, so that signals changed since the last look are rendered. It
 * searches the whole document, not just the component's own element.
 */
function find(selector: string): HTMLElement[] {
  TestBed.tick();
  return [...document.querySelectorAll<HTMLElement>(selector)];
}

const texts = (selector: string) =>
  find(selector).map((element) => element.textContent.replace(/\s+/g, ' ').trim());
const links = () => find('a').map((link) => link.getAttribute('href'));
/**
 * The label must match the row's whole text. A missing one gives index -1 and so `undefined`, and
 * the click on it throws.
 */
const row = (label: string) => find('.popmenu_item')[texts('.popmenu_item').indexOf(label)];
/**
 * A timer fires after the waiting promise callbacks, so the mocked answers have been handled by
 * then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

it('dials a number, before the numbering plans have come and after', async () => {
  // The part after `#` is an extension: the call link dials it after a pause, written as a comma,
  // and the message link drops it.
  config.contactPhone('(705) 555-0100#12');
  expect(links()).toEqual(['tel:7055550100,12', 'sms:7055550100']);
  await TestBed.inject(PhoneViewService).load();
  expect(links()).toEqual(['tel:+17055550100,12', 'sms:+17055550100']);
});

it('offers nothing without a number', () => {
  config.contactPhone();
  expect([find('.popmenu').length, find('.popmenu_item').length]).toEqual([1, 0]);
});

it('writes to the address and to nobody else', () => {
  // An unescaped `?` would start the header fields of the mail link and add a second recipient. As
  // `%3F` it stays part of the address.
  config.contactEmail('ann+oak@example.com?bcc=eve@example.com');
  expect(links()).toEqual(['mailto:ann+oak@example.com%3Fbcc=eve@example.com']);
});

it('shows the parts that an address has, and closes for one ride there', () => {
  config.contactAddress('4 Elm St', '', '', 'L4M 1A1', '44.4', '-79.7', 'Dump', 'Chips only');
  expect(texts('header > *, view-address')).toEqual(['Dump', 'Chips only', '4 Elm St, L4M 1A1']);
  // The row is kept in a constant, because looking it up again would render the closed sheet and
  // find nothing. The second click thus reaches the same handler, as in a fast double tap.
  const ride = row('b.startTravel');
  ride.click();
  ride.click();
  expect(openPage.mock.calls).toEqual([[expect.stringContaining('L4M%201A1@44.4,-79.7')]]);
  expect(find('.popmenu')).toEqual([]);
});

it.each([
  ['https://oak.example/portal?id=4', true],
  ['javascript:alert(1)//https://', false],
  ['intent://pay', false],
  ['', false],
])('opens the link "%s": %s', (link, opens) => {
  config.contactLink(link, 'Portal');
  row('c.open').click();
  expect(openPage.mock.calls).toEqual(opens ? [[link]] : []);
});

it('says what was copied, and not of the next contact, however late the answer', async () => {
  config.contactEmail('ann@example.com');
  row('c.copy').click();
  await settled();
  expect(write).toHaveBeenCalledWith('ann@example.com');
  // Starts a second copy whose answer comes after the contact has changed. It must not mark the
  // new contact as copied.
  row('c.copied').click();
  config.contactEmail('bob@example.com');
  await settled();
  expect(texts('.popmenu_item')).toEqual(['c.copy', 'c.send']);
});

it('says so when it could not copy', async () => {
  write.mockRejectedValue(new Error('refused'));
  config.contactEmail('ann@example.com');
  row('c.copy').click();
  await settled();
  expect(error).toHaveBeenCalledWith('x.notCopied');
  expect(texts('.popmenu_item')).toEqual(['c.copy', 'c.send']);
});
