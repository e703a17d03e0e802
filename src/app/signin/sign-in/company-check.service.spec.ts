/*
 * Runs the company check against a fake HTTP backend and follows its state over several calls:
 * shared requests, refusals, server trouble, late answers and redirects. A check that needs the
 * server is started without awaiting it; `asked` then catches its request, the test answers, and
 * only after that is the status awaited. Awaiting it first would never end, since nothing but the
 * test answers.
 */
import { provideHttpClient } from '@angular/common/http';
import {
  HttpTestingController,
  provideHttpClientTesting,
  TestRequest,
} from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';
import { environment } from '../../core/environment';
import { HttpService } from '../../core/http.service';
import { CompanyCheckService } from './company-check.service';

const addressOf = (company: string) => environment.company_address.replace('{company}', company);

let companies: CompanyCheckService;
let server: HttpTestingController;

beforeEach(() => {
  localStorage.clear();
  TestBed.configureTestingModule({
    providers: [
      CompanyCheckService,
      provideHttpClient(),
      provideHttpClientTesting(),
      provideRouter([]),
      provideTranslateService(),
    ],
  });
  companies = TestBed.inject(CompanyCheckService);
  server = TestBed.inject(HttpTestingController);
});

/** Waits for the request that checks this company. */
const asked = (company: string) =>
  vi.waitFor(() => server.expectOne(({ url }) => url === addressOf(company) + '/settings/online'));
const unknown = { status: 404, statusText: 'Not Found' };

it('who asks while a company is being asked for gets the same answer', async () => {
  const answers = Promise.all([companies.check('oak'), companies.check('oak')]);
  (await asked('oak')).flush({ status: true });
  expect(await answers).toEqual(['connected', 'connected']);
  // No request is answered here: the ID equals `_companyId` by now, so `check` returns at once.
  expect(await companies.check('oak')).toBe('connected');
  expect([TestBed.inject(HttpService).url, localStorage['http_url']]).toEqual(['', undefined]);
});

it('a company that was refused can be tried again', async () => {
  const first = companies.check('oak');
  (await asked('oak')).flush({}, unknown);
  // The 404 marks the ID as refused but also clears the pending question, so the second check
  // sends a request of its own.
  expect([await first, companies._errCompanyId()]).toEqual(['unknown', 'oak']);

  const second = companies.check('oak');
  (await asked('oak')).flush({ status: true });
  expect([await second, companies._errCompanyId()]).toEqual(['connected', '']);
});

it.each<[string, string, (call: TestRequest) => void]>([
  ['nobody answers', 'unknown', (call) => call.error(new ProgressEvent('error'))],
  ['the server has trouble', 'failed', (call) => call.flush({}, { status: 503, statusText: '' })],
])('a company is not refused when %s', async (_, status, answer) => {
  // An error without an answer has status 0, below the 400 from which an ID is marked; a 503
  // returns "failed" before that step.
  const checked = companies.check('oak');
  answer(await asked('oak'));
  expect([await checked, companies._errCompanyId()]).toEqual([status, '']);
});

it('a late answer does not change the company that passed', async () => {
  const oak = companies.check('oak');
  (await asked('oak')).flush({ status: true });
  await oak;

  const elm = companies.check('elm');
  const late = await asked('elm');
  // Asking for the company that has passed drops the pending question about "elm". Its answer then
  // finds that it no longer counts, and leaves `_companyId` alone.
  expect(await companies.check('oak')).toBe('connected');
  late.flush({ status: true });
  await elm;
  expect(companies._companyId()).toBe('oak');
});

it('an address from outside that is no page is not opened', async () => {
  const status = companies.check('oak');
  const moved = { status: 301, statusText: 'Moved' };
  // The address isn't accepted as a page, so the redirect isn't handled as another build, and 301
  // ends as "unknown".
  (await asked('oak')).flush({ url: 'javascript:alert(1)' }, moved);
  expect(await status).toBe('unknown');
});
