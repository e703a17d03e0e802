/*
 * Runs sample records through the formatters and checks rules that hold for whole models, not
 * single fields. The records are kept as JSON text, so a test parses its own copy and can compare
 * it with the text afterwards. One test checks the round trip; the other blanks members one at a
 * time, led by the walk of `membersOf`.
 */
import type { Formatters } from './formatters.service';
import { formatters } from './formatters.testing';
import * as seed from './records.testing';

/** A test case: a record, and the formatter that reads it. */
const record = <Source>(
  name: string,
  raw: Source,
  format: (models: Formatters, raw: Source) => unknown,
) => [name, JSON.stringify(raw), format as (models: Formatters, raw: unknown) => unknown] as const;

const { client, estimate, item, lead, line, treeLine } = seed;
/**
 * `rate` is the factor that belongs to `value`: 1 + 5 / 100 = 1.05.
 */
const tax = { name: 'GST', value: 5, rate: 1.05 };

const records = [
  record('client', { ...client, leads: [], tasks: [seed.task] }, (models, raw) =>
    models.getFormattedClient(raw),
  ),
  record('address', seed.address, (models, raw) => models.getFormattedClientAddress(raw)),
  record('lead', { ...lead, tax, lead_tax_value: 8, lead_tax_rate: 1.08 }, (models, raw) =>
    models.getFormattedLead(raw, raw.files),
  ),
  record('bundle of the catalogue', { ...item, bundle_records: [item] }, (models, raw) =>
    models.getFormattedService(raw),
  ),
  record('line', treeLine, (models, raw) => models.getFormattedService(raw, [])),
  record('estimate', { ...estimate, estimates_service: [line] }, (models, raw) =>
    models.getFormattedEstimate(raw),
  ),
  record('draft', { ...estimate, estimates_service: [] }, (models, draft) =>
    models.getFormattedEstimateDraft({ draft, useLeadContact: true }),
  ),
  record('invoice', seed.invoice, (models, raw) => models.getFormattedInvoice(raw)),
  record('payment', seed.payment, (models, raw) => models.getFormattedPayment(raw)),
  record(
    'work order',
    { ...seed.workorder, estimate: { ...estimate, estimates_service: [] } },
    (models, raw) => models.getFormattedWorkorder(raw),
  ),
  record('team', { ...seed.team, events: [{ ...seed.event, workorder: null }] }, (models, raw) =>
    models.getFormattedTeam(raw),
  ),
  record('note', seed.note, (models, raw) => models.getFormattedNote(raw)),
];

type Members = Record<string, unknown>;

/** Yields every member of a record and of the records in it, with its path. */
function* membersOf(value: unknown, way = ''): Generator<[Members, string, string]> {
  if (!value || typeof value !== 'object') return;
  for (const [key, member] of Object.entries(value)) {
    // Array elements are not yielded themselves, only walked into, so a path such as `.files.0.id`
    // carries the index.
    if (!Array.isArray(value)) yield [value as Members, key, `${way}.${key}`];
    yield* membersOf(member, `${way}.${key}`);
  }
}

describe.each(records)('The %s', (_, json, format) => {
  it('comes back from the device as it was made, and leaves the server’s record alone', () => {
    const raw: unknown = JSON.parse(json);
    const model = format(formatters(), raw);
    // A Date would come back as text and NaN as null, so either fails here; `toEqual` overlooks
    // undefined members.
    expect(JSON.parse(JSON.stringify(model))).toEqual(model);
    expect(JSON.stringify(raw)).toBe(json);
  });

  it.each([null, undefined])(
    'is made whichever member is %s, and never spells that out',
    (nothing) => {
      // Made once, before the loop, because TestBed refuses to be configured again after it has
      // injected something.
      const models = formatters();
      const raw: unknown = JSON.parse(json);
      const faults: string[] = [];
      for (const [holder, key, way] of membersOf(raw)) {
        const value = holder[key];
        holder[key] = nothing;
        try {
          // Searches quoted text only, as a bare `null` is allowed. Barring colon and comma before
          // the word keeps a match from starting at a key's closing quote, as in `"a":null,"b"`.
          const odd = /"[^":,]*(null|undefined|NaN|Invalid)[^"]*"/.exec(
            JSON.stringify(format(models, raw)),
          );
          if (odd) faults.push(`${way}: ${odd[0]}`);
        } catch (error) {
          faults.push(`${way}: ${error}`);
        }
        // Put back before the walk goes on, so that one member is missing at a time and nested
        // records are still attached to `raw`.
        holder[key] = value;
      }
      expect(faults).toEqual([]);
    },
  );
});
