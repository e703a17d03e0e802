/*
 * Renders the formatting pipes in one component and changes the company's settings under them, to
 * show that the text follows a signal even when the piped value stays the same. A second test
 * calls memoizedTransform directly and counts how often the work is done.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../config.service';
import { DateFormatPipe } from './date-format.pipe';
import { memoizedTransform } from '../../core/memoized-transform';
import { MomentDatePipe } from './moment-date.pipe';
import { MoneyPipe } from './money.pipe';
import { TimezonePipe } from './timezone.pipe';

/**
 * The bars divide the cells for seen(). Two cells share the pattern 'MMM DD', but the one with
 * true takes the company's format instead.
 */
@Component({
  imports: [DateFormatPipe, MomentDatePipe, MoneyPipe, TimezonePipe],
  template: `{{ amount() | money }} | {{ day | dateFormat: 'date' }} |
    {{ day | momentDate: 'MMM DD' }} | {{ day | momentDate: 'MMM DD' : true }} |
    {{ null | momentDate }} | {{ undefined | momentDate: 'YYYY' }} |
    {{ 'Asia/Kolkata' | timezone }} | {{ 'No/Where' | timezone }}`,
})
class Row {
  readonly amount = signal<number | null>(1234.5);
  readonly day = '2025-07-05T10:00:00';
}

it("pipes follow the company's settings while the value stays", async () => {
  const currency = signal({ template: '{currency} {amount}', symbol: '$', separator: ',' });
  const dateFormat = signal('MM/DD/YYYY');
  const lang = signal('en');
  const config = { currency, dateFormat, lang, timeFormat: signal(''), timezone: signal('UTC') };
  TestBed.configureTestingModule({ providers: [{ provide: ConfigService, useValue: config }] });
  const fixture = TestBed.createComponent(Row);
  const seen = async () => {
    await fixture.whenStable();
    return fixture.nativeElement.textContent.trim().split(/\s*\|\s*/);
  };
  // These last four cells must stay the same through the changes of currency and date format.
  const others = [
    'Invalid date',
    String(new Date().getFullYear()),
    '(GMT +05:30) Asia/Kolkata',
    '(GMT +00:00) No/Where',
  ];
  expect(await seen()).toEqual(['$ 1,234.50', '07/05/2025', 'Jul 05', '07/05/2025', ...others]);

  // The separator only groups thousands; the decimal point stays, hence 1.234.50.
  currency.set({ template: '{amount} {currency}', symbol: '€', separator: '.' });
  dateFormat.set('YYYY-MM-DD');
  expect(await seen()).toEqual(['1.234.50 €', '2025-07-05', 'Jul 05', '2025-07-05', ...others]);
  fixture.componentInstance.amount.set(null);
  expect((await seen())[0]).toBe('0.00 €');
  // In Arabic the amount is wrapped in a left-to-right isolate, U+2066 to U+2069, which keeps the
  // currency on its side.
  lang.set('ar');
  expect((await seen())[0]).toBe('\u20660.00 €\u2069');
});

it('works again only for another argument or signal', () => {
  const symbol = signal('$');
  const work = vi.fn((amount: number, decimals?: number) => symbol() + amount.toFixed(decimals));
  const transform = memoizedTransform(work);
  expect([transform(1), transform(1), transform(1, 2), transform(1, 2)]).toEqual([
    '$1',
    '$1',
    '$1.00',
    '$1.00',
  ]);
  // Four calls, but two distinct argument lists: (1) and (1, 2).
  expect(work).toHaveBeenCalledTimes(2);
  symbol.set('€');
  expect(transform(1, 2)).toBe('€1.00');
});
