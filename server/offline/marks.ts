/**
 * Idempotency keys: a device that has missed a reply sends its call again, with the same `request_mark`, and gets the
 * first reply.
 */
import { type CallRequest, text } from '../core/domain.ts';
import { type Row, table } from '../core/store.ts';

const marked = table<Row & { user: number; path: string; mark: string; reply: object }>(
  'marked_calls',
  { purpose: 'traffic', indexes: ['mark'] },
);

/** Whether a reply is a refusal, be it for only one file of an upload. Such a call may be tried again. */
const isRefusal = ({
  status,
  error,
  data,
  warnings,
}: {
  status?: unknown;
  error?: unknown;
  data?: unknown;
  warnings?: unknown;
}) =>
  status === false ||
  status === 'error' ||
  (status === undefined && !!error) ||
  (Array.isArray(data) && data.some((row) => row?.error)) ||
  (Array.isArray(warnings) && warnings.length > 0);

type Marked = Pick<CallRequest, 'store' | 'user' | 'body'>;

export function once({ store, user, body }: Marked, path: string, work: () => object): object {
  const key = { user: user.id, path, mark: text(body.request_mark) };
  if (!key.mark) return work();
  return store.transaction(() => {
    const known = store.find(marked, key);
    if (known) return known.reply;
    const reply = work();
    if (!isRefusal(reply)) store.add(marked, { ...key, reply });
    return reply;
  });
}
