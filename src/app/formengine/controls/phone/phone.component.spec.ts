/*
 * Renders the phone component through Angular's TestBed and reads back its text and whether
 * anything in it is red. Formatting is loaded on demand, so tests that need it await `load()` of
 * `PhoneViewService` before they look.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../../company/config.service';
import { startApp } from '../../../signin/session.testing';
import { PhoneViewService } from './phone-view.service';
import { PhoneComponent } from './phone.component';

function show(inputs: Record<string, unknown>) {
  startApp();
  const fixture = TestBed.createComponent(PhoneComponent);
  for (const [name, value] of Object.entries({ type: 'text', ...inputs })) {
    fixture.componentRef.setInput(name, value);
  }
  // Returns a reader instead of a result, so that a test can look again after the formatter has
  // loaded or the settings have changed.
  return () => {
    fixture.detectChanges();
    const element: HTMLElement = fixture.nativeElement;
    return { text: element.textContent.trim(), red: !!element.querySelector('.cl-red') };
  };
}

it('shows a number at once, and follows the numbering plans and the company’s masks as they come', async () => {
  const seen = show({ phone: '7055550100#4' });
  // The formatter isn't there yet: "#4" becomes "ext. 4" by plain text handling, and nothing is
  // marked wrong.
  expect(seen()).toEqual({ text: '7055550100 ext. 4', red: false });
  await TestBed.inject(PhoneViewService).load();
  expect(seen().text).toBe('+1 705 555 0100 ext. 4');
  TestBed.inject(ConfigService).phone.update((phone) => ({
    ...phone,
    format: '1',
    mask: ['999.999.9999'],
  }));
  expect(seen().text).toBe('705.555.0100 ext. 4');
});

// Loading comes first, as `isWrong` stays false until a number can be checked and the red rows
// would fail.
it.each([
  [{ phone: null, type: 'text-button' }, 'c.notAdded', false],
  [{ phone: '555' }, '555', true],
  [{ phone: '555', showValidity: false }, '555', false],
  [{ phone: '555#1', viewAsIs: true }, '555#1', false],
  [{ phone: '555#1', viewAsIs: true, type: 'text-button' }, '555 ext. 1', true],
])('%j reads %s', async (inputs, text, red) => {
  const seen = show(inputs);
  await TestBed.inject(PhoneViewService).load();
  expect(seen()).toEqual({ text, red });
});

it('as an input reports what is typed, and stays when it is emptied', () => {
  startApp();
  const fixture = TestBed.createComponent(PhoneComponent);
  const reports: string[] = [];
  // Feeds each report back as the new number, as a parent component would.
  fixture.componentInstance.wChange.subscribe((text) => {
    reports.push(text);
    fixture.componentRef.setInput('phone', text);
  });
  fixture.componentRef.setInput('phone', '7055550100');
  for (const text of ['', '41']) {
    TestBed.tick();
    // Looks the box up anew in each round, so the second one fails if emptying the field has
    // removed it.
    const box: HTMLInputElement = fixture.nativeElement.querySelector('#phoneDefault');
    box.value = text;
    box.dispatchEvent(new Event('input'));
  }
  expect(reports).toEqual(['', '41']);
});
