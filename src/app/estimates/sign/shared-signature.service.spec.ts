/*
 * Checks what a signature whose answer was lost is compared with once the price has risen from 100
 * to 120. If the server holds the same picture, the read returns the content the client saw and
 * nothing counts as changed; otherwise it returns the present content, whose terms differ. The
 * rows vary the status, the files and the bytes that the stubbed fetch gives for a picture.
 */
import { TestBed } from '@angular/core/testing';
import type { EstimateStatus } from '../../company/configuration.model';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';
import { changedMembers } from '../../offline/merge/three-way';
import { startApp } from '../../signin/session.testing';
import { SharedSignature } from './shared-signature.service';
import { signedContent } from './signed-content';

const [NEW, CONFIRMED] = [1, 6];
/**
 * One price feeds both the total and the single line, so the two agree in each estimate.
 */
const raw = (service_price: number, status: number, client_files: object[] = []) =>
  ({
    ...{ estimate_id: 3, status, client_files, calculate: { total_with_tax: service_price } },
    estimates_service: [{ service_name: 'Hedge', service_price, service_status: 0 }],
  }) as never;
const signature = { filepath: 'a/client_signature.png', created_at: '2026-03-05 10:00:00' };

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['the server has it', CONFIRMED, [signature], []],
  ['it has never arrived', NEW, [], ['terms']],
  ['a colleague has confirmed the estimate without it', CONFIRMED, [], ['terms']],
  ['the client has signed that elsewhere', CONFIRMED, [signature], ['terms'], 'another'],
])(
  'a signature whose answer was lost, and a new price, if %s',
  async (_, status, files, changed, picture = 'mine') => {
    startApp({});
    vi.stubGlobal('fetch', async () => new Response(picture));
    const config = TestBed.inject(ConfigService);
    config.estimateStatuses.set([{ id: CONFIRMED, confirmed: true }] as EstimateStatus[]);
    const shared = TestBed.inject(SharedSignature);
    const seen = signedContent(
      TestBed.inject(UxService).getFormattedEstimate(raw(100, NEW))!,
      config,
    );
    const reply = { data: raw(120, status, files) };
    // Without isTried the read would skip the search for the picture and return the present
    // content even in the first row.
    const call = {
      path: '',
      body: { data: `data:image/png;base64,${btoa('mine')}` },
      isTried: true,
    };
    const now = await shared.read(call, async () => reply as never, [seen]);
    expect(changedMembers(now!, seen, shared.shape)).toEqual(changed);
  },
);
