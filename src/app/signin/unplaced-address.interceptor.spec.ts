/*
 * Sends requests through the interceptor with a fake geocoder and compares the body that leaves
 * for the server. The cases cover single records, several addresses in one body, queued requests
 * and forms, and also bodies that must pass unchanged.
 */
import { HttpClient, provideHttpClient, withInterceptors } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { ConfigService } from '../company/config.service';
import { unplacedAddressInterceptor } from './unplaced-address.interceptor';

/**
 * Sends a request and returns the body that reaches the server, where only "12 Elm Street" has a position (43, -80).
 */
async function sent(path: string, body: object): Promise<unknown> {
  // Zeros mean "not found"; the interceptor doesn't write them into the body.
  const geocodeAddress = async ({ street }: { street: string }) =>
    street === '12 Elm Street' ? { lat: 43, lng: -80 } : { lat: 0, lng: 0 };
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(withInterceptors([unplacedAddressInterceptor])),
      provideHttpClientTesting(),
      { provide: ConfigService, useValue: { geocodeAddress } },
    ],
  });
  TestBed.inject(HttpClient).post(`https://company.example/app${path}`, body).subscribe();
  // The lookup runs in promises, so the request is sent only after them. A timer fires when those
  // pending steps are done.
  await new Promise((resolve) => setTimeout(resolve));
  return TestBed.inject(HttpTestingController).expectOne(() => true).request.body;
}

const ELM = { address: '12 Elm Street', city: 'Ayr', lat: 0, lng: 0 };

it.each([
  ['/tasks/create_task', ELM, { ...ELM, lat: 43, lng: -80 }],
  [
    '/clients/create',
    { new_client_address: '12 Elm Street', new_client_lat: 0, new_address: '1 Oak', new_lat: 0 },
    { new_client_lat: 43, new_client_lng: -80, new_lat: 0 },
  ],
  ['/sync', { requests: [{ id: 1, obj: ELM }] }, { requests: [{ id: 1, obj: { lat: 43 } }] }],
  // known, unchanged, and no address of a record
  ['/leads/update_task', { ...ELM, lat: 44, lng: -79 }, { lat: 44, lng: -79 }],
  ['/leads/update_lead', { lead_address: '12 Elm Street' }, { lead_address: '12 Elm Street' }],
  ['/jobs/start_work', ELM, ELM],
])(
  'an address without a position is looked up before %s takes it',
  async (path, body, expected) => {
    // Compares just the fields that are named. The lead without a latitude field stays as it is,
    // since only a field that is present and zero or empty asks for a lookup.
    expect(await sent(path, body)).toMatchObject(expected);
  },
);

it('an address that nobody finds doesn’t leave the server the position of the former one', async () => {
  const body = { lead_address: '12 Quarry Lane', latitude: 0, longitude: 0 };
  expect(await sent('/leads/update_lead', body)).toEqual(body);
});

it('an address in a form is looked up too', async () => {
  const form = new FormData();
  form.set('tis_address', '12 Elm Street');
  // A form holds texts, and "0" is truthy; it counts as unknown because it is converted to a
  // number first. The longitude needn't be there: it is added with the latitude.
  form.set('tis_lat', '0');
  const body = (await sent('/treeinventory/save_project', form)) as FormData;
  expect([body.get('tis_lat'), body.get('tis_lng')]).toEqual(['43', '-80']);
});
