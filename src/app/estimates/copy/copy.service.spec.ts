import { TestBed } from '@angular/core/testing';
import { startLists } from '../../offline/lists/lists.testing';
import { CopyService } from './copy.service';

it('a copy whose answer is lost is made once, also when the user begins anew; the next one is another', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const app = startLists();
  const copies = TestBed.inject(CopyService);
  const copy = async (body: object, status: number) => {
    const copied = copies.copy(body);
    const sent = await app.answer('/estimates/copyFast', { status: status === 200 }, status);
    await copied;
    return (sent as { request_mark: string }).request_mark;
  };
  const invoice = () => ({ estimate_id: 30010, invoice_id: 50017, new_client_id: 10010 });
  const lost = await copy(invoice(), 500);
  expect(await copy(invoice(), 200)).toBe(lost);
  const next = await copy(invoice(), 500);
  expect(next).not.toBe(lost);
  expect(await copy({ ...invoice(), new_client_id: 10011 }, 200)).not.toBe(next);
  vi.restoreAllMocks();
});
