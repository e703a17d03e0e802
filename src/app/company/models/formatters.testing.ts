import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { deepEqual } from '../../core/records';
import { ConfigService } from '../config.service';
import { Formatters } from './formatters.service';

/** Makes the formatters of a company in Toronto, for a user who reads French. */
export function formatters(): Formatters {
  const config = { url: signal('https://company.test/'), timezone: signal('America/Toronto') };
  TestBed.configureTestingModule({
    providers: [
      { provide: ConfigService, useValue: config },
      { provide: TranslateService, useValue: { instant: () => 'Non attribué' } },
    ],
  });
  return TestBed.runInInjectionContext(() => new (class extends Formatters {})());
}

type Fields<T> = Partial<Record<keyof T, unknown>>;

/**
 * Tests a formatter by a table: the case, its differences from the usual record, and the expected fields. `undefined`
 * stands for a missing field, on both sides.
 */
export function cases<Source extends object, Model>(
  usual: Source,
  format: (models: Formatters, raw: Source) => Model,
  table: [string, object, Fields<NoInfer<Model>>][],
): void {
  it.each(table)('%s', (_, changes, expected) => {
    const model = format(formatters(), JSON.parse(JSON.stringify({ ...usual, ...changes })));
    const missing = Object.fromEntries(Object.keys(expected).map((key) => [key, undefined]));
    expect({ ...missing, ...model }).toMatchObject(expected);
  });
}

/** Matches a value that is equal and has no further fields. */
export const exactly = (expected: unknown) =>
  expect.toSatisfy((value) => deepEqual(value, expected), JSON.stringify(expected));
