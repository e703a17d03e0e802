import type { HttpInterceptorFn } from '@angular/common/http';
import { inject, Injector } from '@angular/core';
import { from, switchMap } from 'rxjs';
import { isRecord } from '../core/records';
import { ConfigService } from '../company/config.service';

/** Milliseconds that a request waits for the geocoding. */
const PATIENCE = 4000;

const CALLS =
  /\/(clients\/(create|update\/\d+)|leads\/(create_lead|update_lead|update_task)|tasks\/create_task|treeinventory\/save_project|sync)$/;

/**
 * Names of the fields that hold an address and its position, in the order street, city, state, post code, latitude,
 * longitude.
 */
const NAMES = [
  'new_address new_city new_state new_zip new_lat new_lon',
  'new_client_address new_client_city new_client_state new_client_zip new_client_lat new_client_lng',
  'client_address client_city client_state client_zip client_lat client_lng',
  'lead_address lead_city lead_state lead_zip latitude longitude',
  'address city state zip lat lng',
  'tis_address tis_city tis_state tis_zip tis_lat tis_lng',
].map((names) => names.split(' '));

type Body = Record<string, unknown>;
type Locate = (address: string[]) => Promise<{ lat: number; lng: number }>;

/** Finds the addresses of a body whose position is unknown. */
const unplacedIn = (body: Body) =>
  NAMES.filter(([street, , , , lat]) => body[street] && lat in body && !Number(body[lat]));

async function placed(body: Body, locate: Locate): Promise<Body> {
  const whole = { ...body };
  await Promise.all(
    unplacedIn(body).map(async (names) => {
      const { lat, lng } = await locate(names.slice(0, 4).map((name) => String(body[name] ?? '')));
      if (lat && lng) Object.assign(whole, { [names[4]]: lat, [names[5]]: lng });
    }),
  );
  return whole;
}

/** Lists the requests that the queue sends together in one body. */
const requestsIn = (body: Body) =>
  (Array.isArray(body['requests']) ? body['requests'] : []) as { obj?: unknown }[];

function fieldsOf(form: FormData): Body {
  const fields: Body = {};
  form.forEach((value, name) => (fields[name] = value));
  return fields;
}

/**
 * Geocodes an address that was typed without network, right before it is sent. When nothing is found, the record is
 * saved without a position: that of its former address would lead to the wrong house.
 */
export const unplacedAddressInterceptor: HttpInterceptorFn = (request, next) => {
  const { method, url } = request;
  if (method !== 'POST' || !CALLS.test(url)) return next(request);
  const form = request.body instanceof FormData ? request.body : undefined;
  const body = form ? fieldsOf(form) : request.body;
  if (!isRecord(body)) return next(request);
  const parts = [body, ...requestsIn(body).map(({ obj }) => obj)].filter(isRecord);
  if (!parts.some((part) => unplacedIn(part).length)) return next(request);

  const injector = inject(Injector);
  const locate: Locate = ([street, city, state, zip]) =>
    Promise.race([
      injector.get(ConfigService).geocodeAddress({ street, city, state, zip }),
      new Promise<{ lat: 0; lng: 0 }>((resolve) =>
        setTimeout(resolve, PATIENCE, { lat: 0, lng: 0 }),
      ),
    ]);
  const complete = async () => {
    const whole = await placed(body, locate);
    if (form) {
      for (const [name, value] of Object.entries(whole))
        if (value !== body[name]) form.set(name, String(value));
      return form;
    }
    if (!requestsIn(body).length) return whole;
    const requests = requestsIn(body).map(async (entry) =>
      isRecord(entry.obj) ? { ...entry, obj: await placed(entry.obj, locate) } : entry,
    );
    return { ...whole, requests: await Promise.all(requests) };
  };
  return from(complete()).pipe(switchMap((whole) => next(request.clone({ body: whole }))));
};
