import { isRecord } from '../../core/records';
import { GivenUp } from '../../core/time-limit.interceptor';

/**
 * Failure of a call that the server has refused. The message is its reason, for the user; it may be empty. `status`: that of
 * the HTTP reply, as far as it says why.
 */
export class Refused extends Error {
  constructor(
    message?: string,
    readonly reply?: unknown,
    readonly status?: number,
  ) {
    super(message);
  }
}

/** Failure of a call at which the server had an error of its own (status 500), which says nothing about the record. */
export class Fault extends Refused {}

/** Whether the server has refused a call. An error of its own (status 500) is no refusal. */
export const hasRefused = (failure: unknown): failure is Refused =>
  failure instanceof Refused && !(failure instanceof Fault);

/** Stands for a record that the server refuses to read: it is gone, or the user may not see it. Other failures stay. */
export function noneIfRefused(failure: unknown): undefined {
  if (!hasRefused(failure)) throw failure;
}

/** Failure of a call without a word from the server, which may have done the work all the same. */
export class Unanswered extends Error {}

/** Failure of a call without a word from the form service. That tells nothing of the company's server. */
export class FormServerSilent extends Unanswered {}

/** Failure of a request that hung and has been ended, so that it can be tried again at once. */
export class Interrupted extends Unanswered {}

/** Name of the idempotency key in a body, by which a server can know a repeated call. Any server may ignore it. */
export const MARK = 'request_mark';

/** Whether the server has answered without doing what was asked. */
export function isRefusal(reply: unknown): boolean {
  if (!isRecord(reply)) return false;
  const { status, error } = reply;
  return status === false || status === 'error' || (status === undefined && !!error);
}

export function refusalMessage(reply: unknown): string {
  const texts = (value: unknown): string[] => {
    if (typeof value === 'string') return [value];
    return value && typeof value === 'object' ? Object.values(value).flatMap(texts) : [];
  };
  const { message, error, errors, data } = isRecord(reply) ? reply : ({} as never);
  return texts(message || error || errors || data).join(' ');
}

/**
 * Whether an HTTP status tells nothing of what the server makes of a call: there was no answer, or it came from a public
 * network's sign-in page or from a gateway without its server, the session has ended (401), or the server has too much to do
 * (429).
 */
export const isSilence = (status: number) =>
  status < 400 || [401, 408, 429].includes(status) || status > 500;

export function failureOf(failure: { status: number; error: unknown }): Error {
  if (failure instanceof GivenUp && failure.reason === 'new try') return new Interrupted();
  if (isSilence(failure.status)) return new Unanswered();
  const Refusal = failure.status === 500 ? Fault : Refused;
  return new Refusal(refusalMessage(failure.error), failure.error, failure.status);
}
