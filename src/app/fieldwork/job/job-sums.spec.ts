/*
 * Checks the sums and filters over a job's lines on small hand-made data: `line` gives each one id
 * 5 and status 0, and a case adds just the fields that it needs.
 */
import type { JobService } from '../job.model';
import { filesOfNoLine, hoursOf, invoicesOf, totalOf, withoutDeleted } from './job-sums';

const line = (fields: Partial<JobService>): JobService => ({ id: 5, service_status: 0, ...fields });

it('sums the hours and prices of a job', () => {
  const items = [line({ service_time: 0.5 }), line({ service_time: 0.5 })];
  const services = [
    line({ service_time: 1.234, items, service_price: 80 }),
    line({ service_status: 1, service_price: 20 }),
  ];
  // Each line is rounded to hundredths before adding: 123 + 50 + 50 = 223, hence 2.23.
  expect([hoursOf(services, 'service_time'), hoursOf([], 'service_time')]).toEqual([2.23, 0]);
  expect(totalOf(services)).toBe(80);
});

it('lists each invoice once, with the number of its first line', () => {
  // The string '7' is the same id as 7, so the number 'other' is dropped; a line without an
  // invoice is left out.
  const services = [
    line({ invoice_id: 7, invoice_no: '7-I' }),
    line({}),
    line({ invoice_id: '7' as never, invoice_no: 'other' }),
    line({ invoice_id: 9, invoice_no: '9-I' }),
  ];
  expect(invoicesOf(services)).toEqual([
    { id: 7, no: '7-I' },
    { id: 9, no: '9-I' },
  ]);
});

it('leaves to a line only the files that it shows itself', () => {
  const files = ['uploads/5/gate.jpg', 'uploads/5/oak.jpg', 'uploads/5/mulch.jpg'];
  const shown = { full_path: 'uploads/5/mulch.jpg' } as never;
  const services = [
    line({ files: ['http://company/uploads/5/oak.jpg'] }),
    line({ items: [line({ files: [shown] })] }),
  ];
  // mulch.jpg is shown by a bundled line, so those count too.
  expect(filesOfNoLine({ files, services })).toEqual(['uploads/5/gate.jpg']);
  // and they stay with it when the others are deleted
  expect(withoutDeleted({ files, services }, [])).toEqual(files.slice(1));
  expect(withoutDeleted({ files, services }, ['uploads/5/gate.jpg'])).toEqual(files);
});
