/*
 * Checks which addresses may be fetched for a PDF. The URL parser resolves a path first, and only
 * then is the whole of it matched.
 */
import { kindOfAddress } from './pdf-address';

describe.each(['https://oak.example/', 'https://oak.example/office/'])('a server at %s', (web) => {
  // In the case with %2e%2e, the three steps up lead from showpdf/12/ to app/, which leaves
  // app/files/4/delete.
  it.each([
    ['payments/estimate/93917968ff11c3e0548194be1685ad60', 'document'],
    ['schedule/workorder_overview/7', 'document'],
    ['app/estimates/get_preview_draft_estimate?client_id=1&lead_id=2&clear=cache', 'document'],
    ['app/invoices/showpdf/12', 'document'],
    ['app/workorders/showpdf/12/', 'document'],
    ['app/workorders/showpdf/12/5', 'document'],
    ['app/jobs/pdf/3/safety', 'document'],
    ['uploads/file_library/0/1-key/Price list.v2.pdf?1700000000', 'upload'],
    ['app/files/4/delete', undefined],
    ['app/auth/logout?/app/invoices/showpdf/12', undefined],
    ['app/invoices/showpdf/12/%2e%2e/../../files/4/delete', undefined],
    ['uploads/../app/token/refresh', undefined],
    ['uploads/..%2Fapp/token/refresh', undefined],
  ])('has at %s: %s', (path, kind) => {
    expect(kindOfAddress(web + path, `${web}app`)).toBe(kind);
  });
});
