/*
 * Opens three estimate dialogs in the real document and works them through clicks and typing, as a
 * user would. A shared helper creates the component, passes mocks for its callbacks and returns
 * actions that wait until the page has settled. The tests then compare what the page shows or what
 * the change callback received; the last one also reads the estimate cache. Each test starts with
 * a signed-in app whose only company tax is 13 percent.
 */
import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../../company/config.service';
import { taxModel } from '../../company/configuration';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { ServiceModel } from '../../company/models/service.model';
import { signedIn, startApp } from '../../signin/session.testing';
import { EstimateService } from '../estimate.service';
import { EstimateCache } from '../list/estimate-cache.service';
import { ChangeServiceStatusModalComponent } from './change-service-status.dialog';
import { EstimateCreateDiscountComponent } from './estimate-create-discount.dialog';
import { TaxOptionsModalComponent } from './tax-options.dialog';

const hst = taxModel('HST', 13, 1.13);
const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!;

/**
 * Shows a dialog with the given inputs. The two callbacks are spread last, so they win over inputs
 * of the same name. As close is a mock, the dialog stays on the page after applying and can be
 * used again.
 */
async function show(component: Type<unknown>, inputs: object) {
  const fixture = TestBed.createComponent(component);
  // The selectors search the whole document, so the element has to be in it; it is removed after
  // the test to keep the next one from finding it.
  document.body.append(fixture.nativeElement);
  onTestFinished(() => fixture.nativeElement.remove());
  const onChange = vi.fn();
  for (const [name, value] of Object.entries({ ...inputs, onChange, close: vi.fn() })) {
    fixture.componentRef.setInput(name, value);
  }
  await fixture.whenStable();
  const after = async (work: () => unknown) => {
    work();
    await fixture.whenStable();
  };
  const tap = (selector: string) => after(() => find(selector).click());
  const type = (selector: string, text: string) =>
    after(() => {
      const box = find<HTMLInputElement>(selector);
      box.value = text;
      // Setting a value from code fires no event, so the dialog would not notice the text without
      // this.
      box.dispatchEvent(new Event('input'));
    });
  return { onChange, tap, type };
}

const apply = '.modal-footer .btn:last-child';

beforeEach(() => {
  startApp(signedIn());
  TestBed.inject(ConfigService).taxes.set([hst]);
});

describe('the discount', () => {
  // Only the first line is taxed: 150 × 1.13 + 50 = 219.50. A discount of 20 is a tenth of the 200
  // before tax and is spread over both lines, which gives 197.55; taken from the taxed line alone
  // it would give 196.90.
  const items = [{ price: 150 }, { price: 50, nonTaxable: true }] as ServiceModel[];
  const show200 = (discount: object, tax: object = hst) =>
    show(EstimateCreateDiscountComponent, { discount, tax, items });
  // Keeps digits and points only, so that currency signs and separating commas don't matter.
  const total = () => find('#discountTotal').textContent.replace(/[^\d.]/g, '');

  it.each([
    // 150 × 1.13 + 50, less a tenth
    ['percent', { isPercent: true, amount: 10 }, hst, '197.55'],
    ['money', { amount: 20 }, hst, '197.55'],
    ['prices that contain the tax', { amount: 20 }, { ...hst, isInclude: true }, '180.00'],
    ['no tax', { amount: 20 }, {}, '180.00'],
  ])('shows what is left to pay with %s', async (_, discount, tax, left) => {
    await show200(discount, tax);
    expect(total()).toBe(left);
  });

  it('is never more than everything, and none when it is emptied', async () => {
    const { onChange, tap, type } = await show200({ amount: 150, comment: 'Neighbour' });
    // The amount of 150 now means 150 percent, yet the total stops at zero.
    await tap('#discountPercent');
    expect(total()).toBe('0.00');
    await type('#discountAmount', '');
    await tap(apply);
    const none = { isPercent: true, amount: 0, comment: 'Neighbour' };
    expect(onChange).toHaveBeenCalledExactlyOnceWith(none, expect.anything());
  });
});

describe('the tax', () => {
  // Writing to a frozen object throws in a module, so the dialog has to change a copy of its own.
  const given = Object.freeze({ ...hst, isInclude: false });

  it('is given back with its mark, and the record that came stays as it is', async () => {
    const { onChange, tap } = await show(TaxOptionsModalComponent, { tax: given });
    await tap('#taxIncluded');
    await tap(apply);
    expect(onChange).toHaveBeenCalledExactlyOnceWith({ ...hst, isInclude: true }, false);
  });

  it('can be that of the job’s address in the United States, if there is one', async () => {
    const config = TestBed.inject(ConfigService);
    config.autocompleteRestriction.set('us');
    config.auto_tax.set(1);
    const local = { ...taxModel('Erie', 8, 1.08), isInclude: false };
    const find = vi.spyOn(TestBed.inject(EstimateService), 'getLocalTax');
    // The first lookup finds no local tax, later ones find Erie. This mock hides the outer helper
    // of the same name within the test, though tap still uses that one.
    find.mockResolvedValueOnce(undefined).mockResolvedValue(local);
    const { onChange, tap } = await show(TaxOptionsModalComponent, { tax: given, address: {} });
    expect(document.querySelector('#taxIncluded')).toBeNull();
    // Both rounds use the same open dialog: the first gives back the old tax with false, the
    // second the local one with true.
    for (const result of [
      [given, false],
      [local, true],
    ]) {
      await tap('#taxLocal');
      await tap(apply);
      expect(onChange).toHaveBeenLastCalledWith(...result);
    }
  });
});

it("writes a line's new status into the device's copy of the estimate", async () => {
  TestBed.inject(ConfigService).estimateServiceStatuses.set(['New', 'Declined'] as never);
  const copies = TestBed.inject(EstimateCache);
  const items = [100, 50].map((price, at) => ({
    _id: at + 1,
    price,
    type: 'service',
    statusId: 0,
  }));
  const copy = { _id: 30, items, discount: {}, calculation: { total: 150, totalPaid: 10 } };
  await copies.put([copy as unknown as EstimateModel], ({ _id }) => _id);
  // Stands in for the server and takes whatever status was chosen, so that only the dialog and the
  // cache are tested.
  vi.spyOn(TestBed.inject(ServiceCatalogService), 'changeStatus').mockImplementation(
    async ({ statusId }) => ({ statusId, isNothingLeft: false }),
  );
  const item = { _id: 2, estimateId: 30, statusId: 0 };
  const { onChange, tap } = await show(ChangeServiceStatusModalComponent, { item });
  await tap('#statusItem1 input');
  await tap(apply);
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledExactlyOnceWith(1));
  // The declined line of 50 no longer counts: 150 − 50 = 100, and less the 10 already paid, 90 is
  // due.
  expect(await copies.get(30)).toMatchObject({
    items: [{ statusId: 0 }, { statusId: 1 }],
    calculation: { total: 100, totalDue: 90 },
  });
});
