import type { HttpErrorResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService, Reply } from '../core/http.service';
import { answerOf } from './answer-of';
import { turns } from './in-turn';
import { coversClientChange, isRefusal } from './offline-request';
import { ownerOf } from './own-records';
import { readStored, writeStored } from './stored-work';

type Method = 'get' | 'post';

export interface HeldCall {
  /** Path on the company's server. */
  url: string;
  doc?: unknown;
}

interface OwnedCall {
  call: HeldCall;
  owner: string;
}

const listKey = (method: Method) => `${method}_requests`;

type Outcome = 'answered' | 'refused' | 'unanswered';

/**
 * Calls that were made without network. All services share one list of posts and one of gets; each call leaves it once
 * the server has answered it, and is only sent for the user who made it.
 */
@Service()
export class HeldCallsService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly inTurn = turns();

  /** Fails when the call can't be stored. It takes the place of one that it makes needless. */
  hold(method: Method, call: HeldCall, isOfClients: boolean): Promise<void> {
    const isNeedless = ({ url, doc }: HeldCall) =>
      url === call.url && (method === 'get' || (isOfClients && coversClientChange(doc, call.doc)));
    return this.edit(method, (calls) => {
      const owner = ownerOf(this.http);
      const place = calls.findIndex((held) => held.owner === owner && isNeedless(held.call));
      if (place < 0) return [...calls, { call, owner }];
      return calls.map((held, index) => (index === place ? { call, owner } : held));
    });
  }

  /** Sends the user's calls one after another, until all are answered or the network is gone. */
  send(): Promise<void> {
    return this.inTurn('held_calls', async () => {
      const refused = (await this.sendAll('post')) + (await this.sendAll('get'));
      if (!refused) return;
      this.alert.error(`${refused} ${this.translate.instant('a.itemsNotSavedTryAgain')}`);
    });
  }

  /** Gives the number of calls that the server refused. They stay. */
  private async sendAll(method: Method): Promise<number> {
    let refused = 0;
    for (;;) {
      const calls = await this.inTurn(listKey(method), () => this.read(method));
      const owner = ownerOf(this.http);
      const next = calls.filter((held) => held.owner === owner)[refused];
      if (!next || !this.http.header('authorization')) return refused;
      const outcome = await this.sendOne(method, next.call);
      if (outcome === 'unanswered') return refused;
      if (outcome === 'refused') refused++;
      else await this.remove(method, next);
    }
  }

  private async sendOne(method: Method, { url, doc }: HeldCall): Promise<Outcome> {
    const answer = method === 'post' ? this.http.post<Reply>(url, doc) : this.http.get<Reply>(url);
    try {
      const reply = await answerOf(answer);
      return method === 'post' && isRefusal(reply) ? 'refused' : 'answered';
    } catch (error) {
      const { status } = error as HttpErrorResponse;
      // nobody's answer, a sign-in that has ended, or a gateway without its server
      if (!status || status === 401 || status > 500) return 'unanswered';
      return method === 'post' ? 'refused' : 'answered'; // nothing is lost with a get
    }
  }

  /** Unless another call has taken its place while it was under way. */
  private remove(method: Method, { call, owner }: OwnedCall): Promise<void> {
    const sent = JSON.stringify(call);
    return this.edit(method, (calls) => {
      const place = calls.findIndex(
        (held) => held.owner === owner && JSON.stringify(held.call) === sent,
      );
      return place < 0 ? calls : calls.filter((_, index) => index !== place);
    });
  }

  private async read(method: Method): Promise<OwnedCall[]> {
    const key = listKey(method);
    const calls = (await readStored<HeldCall[]>(this.store, key)) ?? [];
    const owners = await readStored<Record<number, string[]>>(this.store, `${key}_owners`);
    return calls.map((call, place) => ({
      call,
      // older lists have no owners
      owner: owners?.[calls.length]?.[place] ?? ownerOf(this.http),
    }));
  }

  /**
   * The owners stand beside the list, for its length before and after the change: they fit, wherever the writing is
   * interrupted.
   */
  private edit(method: Method, change: (calls: OwnedCall[]) => OwnedCall[]): Promise<void> {
    const key = listKey(method);
    return this.inTurn(key, async () => {
      const before = await this.read(method);
      const after = change(before);
      if (after === before) return;
      const owners = Object.fromEntries(
        [before, after].map((calls) => [calls.length, calls.map(({ owner }) => owner)]),
      );
      await writeStored(this.store, `${key}_owners`, owners);
      await writeStored(this.store, key, after.length ? after.map(({ call }) => call) : null);
      if (!after.length) await writeStored(this.store, `${key}_owners`, null);
    });
  }
}
