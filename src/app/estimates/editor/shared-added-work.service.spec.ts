/*
 * Checks that `SharedAddedWork` judges an invoiced estimate by the lines known to the crew plus
 * the crews' own additions.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { UxService } from '../../company/ux.service';
import { billedLater, SharedAddedWork } from './shared-added-work.service';

it.each([
  ['are told again once the office has added a line', false, true],
  ['needn’t agree again once a line of their own is there', true, false],
])(
  'who adds work to an estimate that is invoiced %s',
  async (_, is_additional_work, isInvoiced) => {
    const known = [{ _id: 40001, invoiceId: 60001 }];
    const items = [...known, { _id: 40002, is_additional_work }];
    const getFormattedEstimate = () => ({ items });
    TestBed.configureTestingModule({
      providers: [
        { provide: TranslateService, useValue: {} },
        { provide: UxService, useValue: { getFormattedEstimate } },
      ],
    });
    const call = {
      path: '/estimatesservices/add_additional_services',
      body: { estimate_id: 30001 },
    };
    // The answer can be empty, because the stubbed `getFormattedEstimate` supplies the lines.
    const read = async () => ({ data: {} }) as never;
    const now = TestBed.inject(SharedAddedWork).read(call, read, [billedLater(known as never)]);
    expect(await now).toMatchObject({ isInvoiced });
  },
);
