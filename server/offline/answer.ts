/** Runs a call, whether it was sent to its own address or comes from a device's queue. */
import { checkAccess } from '../core/access.ts';
import { type Call, type CallRequest, Reply } from '../core/domain.ts';
import { withRealIds } from './temporary-ids.ts';

/** Runs a call and returns the body of the reply. A call that throws has changed nothing. */
export function answer(method: string, call: Call, sent: CallRequest): object {
  checkAccess(call, sent.user);
  return sent.store.transaction(() => {
    const [params, query, body] = withRealIds(sent, [sent.params, sent.query, sent.body], {
      reads: method === 'GET' || call.reads,
      makes: call.makes,
    });
    const reply = call({ ...sent, params, query, body });
    return reply instanceof Reply ? reply.body : { status: true, data: reply };
  });
}
