import {
  type GivenAddress,
  isElsewhere,
  readAddress,
} from '../formengine/controls/address/address-rules';
import type { Payload } from '../offline/queue/offline-request';
import {
  bodyOf,
  type clientFields,
  type placeFields,
  valuesIn,
} from '../company/models/saved-fields';

/**
 * Completes the address in an update's body: one without a position gets that of the address which the server has, unless
 * it is another place. The server's may have been found on its way there, so that the device doesn't know it.
 */
export function withSavedPosition(
  body: Payload,
  saved: Payload,
  fields: typeof placeFields | typeof clientFields,
): Payload {
  const [place, known] = [body, saved].map((one) =>
    readAddress(valuesIn(one, fields, 'update') as GivenAddress),
  );
  if (!place.address || place.latitude || !known.latitude || isElsewhere(place, known)) return body;
  const { latitude, longitude } = known;
  return { ...body, ...bodyOf({ latitude, longitude }, fields, 'update') };
}
