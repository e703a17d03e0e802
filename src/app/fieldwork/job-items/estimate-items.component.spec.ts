/*
 * Runs the list of lines together with the real status dialog against a fake server, and checks
 * what the user sees, what is sent and what is written into the line. `show` starts the app and
 * unfolds one line, and has to come first, as it also sets the `server` that `complete` and the
 * tests read. `complete` then goes through the dialog up to the request, which each test answers
 * as it needs.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { AlertService } from '../../core/alert/alert.service';
import { MODAL_CONFIG } from '../../core/modal/modal-config';
import { ModalService } from '../../core/modal/modal.service';
import { PhotosComponent } from '../../media/photos/photos.component';
import { ConfigService } from '../../company/config.service';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { ChangeJobStatusComponent } from './change-job-status.dialog';
import { EstimateItemsComponent } from './estimate-items.component';
import { COMPLETED, DECLINED, type JobLine, NEW } from './job-line';

const job = { id: 1, woId: 60, estimate_creation_date: '2024-02-10 09:00:00' };
/**
 * `show` closes the books up to 2024.01.31, so this estimate of 10 January falls into the closed
 * period and the one of 10 February doesn't.
 */
const oldJob = { ...job, estimate_creation_date: '2024-01-10 09:00:00' };

let server: HttpTestingController;

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * Waits for the element first, since the dialog and its buttons appear only some time after the
 * tap that opens them.
 */
const tap = async (selector: string) => (await vi.waitUntil(() => find(selector))).click();
const textOf = (selector: string) => find(selector)?.textContent.replace(/\s+/g, ' ').trim();

/** Shows the component with one unfolded line. */
async function show(fields: Partial<JobLine> = {}, inputs = {}, permissions = {}) {
  // The key has to be the name that the component passes to `modal.open`.
  const modals = { changeJobStatus: async () => ChangeJobStatusComponent };
  server = startApp(signedIn(), [{ provide: MODAL_CONFIG, useValue: { modals } }]);
  const config = TestBed.inject(ConfigService);
  // The given permissions come last, so that a test can take away a right that is granted by
  // default.
  config.setPermissions({ FWSS: 1, FWI: 1, ...permissions });
  config.lock_financial_period_date.set('2024.01.31');
  // The index becomes the id, which has to agree with the constants: New 0, Declined 1, Done 2. So
  // `#statusItem2` in `complete` is "Done".
  config.estimateServiceStatuses.set(['New', 'Declined', 'Done'].map((name, id) => ({ id, name })));
  // The component writes a new status into this very object, which is why it is returned for the
  // tests to look at.
  const line: JobLine = { id: 5, service_name: 'Mulch', service_status: NEW, ...fields };
  const fixture = TestBed.createComponent(EstimateItemsComponent);
  for (const [name, value] of Object.entries({ items: [line], data: job, ...inputs })) {
    fixture.componentRef.setInput(name, value);
  }
  await tap('.row');
  await fixture.whenStable();
  return { line, fixture };
}

async function complete() {
  await tap('#serviceStatus0');
  await tap('#statusItem2');
  await tap('#applyBtn');
  // The dialog is still waiting for its answer, so this tap must send nothing. A second request
  // would make `expectOne` below fail.
  await tap('#applyBtn'); // a double tap
  return vi.waitFor(() => server.expectOne(COMPANY + '/estimatesservices/update_status'));
}

describe('the lines of a job', () => {
  // Selectors search the whole document and the storage outlives a test, so leftovers could reach
  // the next one.
  afterEach(() => {
    TestBed.inject(ModalService).destroy();
    localStorage.clear();
  });

  // A price of 0 is shown but one of -20 isn't, as `hasPrice` asks for at least 0. For the tree,
  // the job's own title "Oak" wins over the estimate's "#4".
  it.each<[string, Partial<JobLine>, string]>([
    ['a product', { is_product: 1, quantity: 1250.5 }, 'Mulch (1,250.5) New'],
    ['a free line', { service_price: 0, is_additional_work: true }, 'Mulch $0.00 c.additional New'],
    ['a discount', { service_price: -20 }, 'Mulch New'],
    [
      'a tree',
      { estimate_service_ti_title: '#4', job_estimate_service_ti_title: 'Oak' },
      'Oak New',
    ],
  ])('name %s', async (_, fields, head) => {
    await show(fields);
    // Spaces are dropped on both sides, so that the gaps between the template's elements don't
    // matter.
    expect(textOf('.row')?.replaceAll(' ', '')).toBe(head.replaceAll(' ', ''));
  });

  // Closed books settle only completed lines, so a declined one there stays open, while an invoice
  // settles a line whatever its status. The right is given as '0' to prove that the string counts
  // as none.
  it.each<[string, boolean, Partial<JobLine>, object?, object?]>([
    ['a completed line', true, { service_status: COMPLETED }],
    ['one in closed books', false, { service_status: COMPLETED }, { data: oldJob }],
    ['a declined one there', true, { service_status: DECLINED }, { data: oldJob }],
    ['an invoiced line', false, { invoice_id: 9 }],
    ['a crew member', false, {}, { changeStatus: false }],
    ['a confirmed report', false, {}, { disabled: true }],
    ['a leader without the right', false, {}, {}, { FWSS: '0' }],
  ])('offer another status for %s: %s', async (_, isOffered, fields, inputs, permissions) => {
    await show(fields, inputs, permissions);
    expect(!!find('#serviceStatus0')).toBe(isOffered);
  });

  // With "Work is done" ticked, 0 is shown as 2 while 1 stays. The last check proves that only the
  // display changes, not the line.
  it.each([
    [NEW, 'Done'],
    [DECLINED, 'Declined'],
  ])('show what the summary will make of status %i: %s', async (service_status, shown) => {
    const { line } = await show({ service_status }, { data: { ...job, isWorkDone: true } });
    expect(textOf('.row .state')).toBe(shown);
    expect(line.service_status).toBe(service_status);
  });

  it('keep prices hidden in a bundle, whose lines follow its status', async () => {
    const items = [{ id: 6, service_status: NEW, service_price: 80 }];
    const { fixture } = await show({ is_bundle: 1, items }, { showPrice: false });
    await tap('#serviceRegression0 .row');
    await fixture.whenStable();
    // Neither the inner line's price of 80 nor a way to change its status may appear.
    expect(textOf('#serviceRegression0')).not.toMatch(/80|changeStatus/);
    (await complete()).flush({ status: 'ok', exists_unfinished: true });
    await vi.waitUntil(() => find('#serviceRegression0 .cl-green'));
  });

  // The two flags are whether the question comes and whether the server still knows of unfinished
  // lines. The last two cases have nothing left either, but lack a work order or the right.
  it.each<[string, boolean, boolean, object?, object?]>([
    ['the last line', true, false],
    ['one of several', false, true],
    ['no work order', false, false, { data: { id: 1 } }],
    ['no right to', false, false, {}, { FWI: 0 }],
  ])('offer to finish after %s: %s', async (_, isAsked, exists_unfinished, inputs, permissions) => {
    const { line } = await show({}, inputs, permissions);
    const confirm = vi.spyOn(TestBed.inject(AlertService), 'confirm').mockResolvedValue(false);
    (await complete()).flush({ status: 'ok', exists_unfinished });
    await vi.waitUntil(() => textOf('.row .state') === 'Done');
    expect(line.service_status).toBe(COMPLETED);
    // The dialog asks in the same run in which it updates the line, so once the row shows "Done"
    // the count is final.
    expect(confirm).toHaveBeenCalledTimes(+isAsked);
    server.expectNone(COMPANY + '/workorders/update_status');
  });

  it('tell of a refusal, of the line or of the work order', async () => {
    const { line } = await show();
    const alert = TestBed.inject(AlertService);
    const error = vi.spyOn(alert, 'error').mockReturnValue();
    // Agreeing to the question is what leads to the second request, the one for the work order.
    vi.spyOn(alert, 'confirm').mockResolvedValue(true);
    const told = (text: string) =>
      vi.waitFor(() => expect(error).toHaveBeenLastCalledWith(expect.objectContaining({ text })));

    (await complete()).flush({ status: false, message: 'It is invoiced' });
    await told('It is invoiced');
    expect(line.service_status).toBe(NEW);

    // The dialog stayed open with its choice after the refusal, so applying again is enough.
    await tap('#applyBtn');
    const answer = async (path: string, reply: object) =>
      (await vi.waitFor(() => server.expectOne(COMPANY + path))).flush(reply);
    await answer('/estimatesservices/update_status', { status: 'ok', exists_unfinished: false });
    // This refusal brings no message of its own, so a general text is expected.
    await answer('/workorders/update_status', { status: false });
    await told('a.statusWasNotChanged');
  });

  it("bring the device's copy of the job up to date once a photo has joined one of them", async () => {
    // The date is needed: `refreshCached` does nothing for a job without one.
    const { fixture } = await show({}, { data: { ...job, date: '2024-02-12' } });
    const photos = fixture.debugElement.query(By.directive(PhotosComponent)).componentInstance;
    photos.wChangePhotos.emit([]);
    await vi.waitFor(() => server.expectOne(`${COMPANY}/jobs/fetch/1/2024-02-12`));
  });
});
