/** Runs the calls that a device has queued without network and sends in one request. */
import { forEverybody } from '../core/access.ts';
import {
  type Body,
  type CallRequest,
  digestOf,
  type Domain,
  Refusal,
  refusalOf,
  text,
} from '../core/domain.ts';
import { listOf, objectOf } from '../core/fields.ts';
import { type Row, table } from '../core/store.ts';
import { answer } from './answer.ts';
import { once } from './marks.ts';

const timer = '/tracker/timer';
/** Calls that may come in a /sync request. Each refuses only by a `Refusal`, whatever its reply looks like. */
const syncable = [
  '/clients/create',
  '/leads/create_lead',
  '/leads/update_lead',
  '/estimates/save',
  '/workorder/create_force',
  '/invoices/create_force',
  '/tasks/create_task',
  '/leads/update_task',
  '/jobs/stop_summary/:id',
  '/templates/sendEmail',
  timer,
];

/** Digests of the accepted entries: a device that has missed the reply sends them again. */
const accepted = table<Row & { digest: string; time: number }>('synced_entries', {
  purpose: 'traffic',
  indexes: ['digest'],
});
const remembered = 30 * 24 * 3600_000;

/** Finds the part of an entry's address below /app; the device may know the server by another name. */
const pathOf = (entry: Body): string =>
  /\/app(\/[^?#]*?)\/?(?:[?#]|$)/.exec(text(entry.url).replace(/^\w+:\/\/[^/]*/, ''))?.[1] ?? '';

/** Reads the parameters in a call's path; undefined when the path is another call's. */
function paramsOf(pattern: string, path: string): Record<string, string> | undefined {
  const names = pattern.split('/');
  const parts = path.split('/');
  const isSame = names.every((name, index) => name.startsWith(':') || name === parts[index]);
  if (!isSame || names.length !== parts.length) return undefined;
  return Object.fromEntries(
    names.flatMap((name, index) => (name.startsWith(':') ? [[name.slice(1), parts[index]]] : [])),
  );
}

function run(request: CallRequest, entry: Body, domains: Domain[]): void {
  const { store, user } = request;
  const path = pathOf(entry);
  const pattern = syncable.find((one) => paramsOf(one, path));
  const call = domains.map(({ calls }) => calls?.[`POST ${pattern}`]).find(Boolean);
  if (!call || !pattern) throw new Refusal(404, 'This request cannot be synchronized');

  // the id alone comes back with every later edit of the same record
  const digest = digestOf([user.id, text(entry.id), entry.created_at, path, entry.obj]);
  if (store.list(accepted, { digest }).some(({ time }) => Date.now() - time < remembered)) return;

  // a device that got no answer from the path itself may have queued the same request
  const params = paramsOf(pattern, path) ?? {};
  const sent = { ...request, params, query: {}, body: objectOf(entry.obj) };
  once(sent, `/app${path}`, () => answer('POST', call, sent));
  store.add(accepted, { digest, time: Date.now() });
}

export const syncDomain = (domains: () => Domain[]): Domain => ({
  calls: {
    'POST /sync': forEverybody((request) => {
      // the newest entry comes first, but those of the clock come in their order
      const entries = listOf(request.body.requests).map(objectOf);
      const clock = entries.filter((entry) => pathOf(entry) === timer);
      const others = entries.filter((entry) => pathOf(entry) !== timer).reverse();

      const refused = new Map<string, string>();
      for (const entry of [...clock, ...others]) {
        try {
          run(request, entry, domains());
        } catch (error) {
          refused.set(text(entry.id), refusalOf(error).message);
        }
      }
      return { not_accepted: refused.size ? Object.fromEntries(refused) : [] };
    }),
  },
});
