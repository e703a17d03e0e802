import type { HttpErrorResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { debounceTime, merge, startWith, Subject } from 'rxjs';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService, Reply } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { answerOf } from './answer-of';
import { turns } from './in-turn';
import { coversClientChange, isRefusal, snapshot } from './offline-request';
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

/** The server may fail, or the network for a moment, without any sign that it is back. */
const RETRY_DELAY = 30_000;

/**
 * Calls that were made without network. All services share one list of posts and one of gets; each call leaves it once
 * the server has answered it, and is only sent for the user who made it.
 */
@Service()
export class HeldCallsService {
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly network = inject(NetworkService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly inTurn = turns();
  private readonly unanswered = new Subject<void>();
  /** What the server has, but a full device couldn't let go of: it isn't sent again. */
  private readonly answered = new Set<string>();

  constructor() {
    const retry = this.unanswered.pipe(debounceTime(RETRY_DELAY));
    merge(inject(CoreService).on('online'), retry)
      .pipe(startWith(null), takeUntilDestroyed())
      .subscribe(() => void this.send());
  }

  /** Takes the place of a call that it makes needless. False when it can't be kept; the user hears of that. */
  async hold(method: Method, call: HeldCall, isOfClients = false): Promise<boolean> {
    try {
      const held = { call: snapshot(call), owner: ownerOf(this.http) };
      const isNeedless = ({ call: { url, doc }, owner }: OwnedCall) =>
        owner === held.owner &&
        url === call.url &&
        (method === 'get' || (isOfClients && coversClientChange(doc, held.call.doc)));
      await this.edit(method, (calls) => {
        const needless = calls.find(isNeedless);
        if (!needless) return [...calls, held];
        return calls.map((other) => (other === needless ? held : other));
      });
    } catch (error) {
      console.error('Error while holding a call: ', error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
      return false;
    }
    void this.send(); // the network may have come back meanwhile
    return true;
  }

  /** Sends the user's calls one after another, until all are answered or the network is gone. */
  private async send(): Promise<void> {
    try {
      await this.inTurn('held_calls', () => this.sendAll());
    } catch (error) {
      console.error('Error while sending held calls: ', error);
      this.unanswered.next();
    }
  }

  private async sendAll(): Promise<void> {
    const owner = ownerOf(this.http);
    let refused = 0;
    for (const method of ['post', 'get'] as const) {
      let calls = await this.edit(method, (held) => held);
      for (let place = 0; ;) {
        if (!owner || ownerOf(this.http) !== owner || !this.network.isOnline()) return;
        const next = calls.filter((held) => held.owner === owner)[place];
        if (!next) break;
        const outcome = await this.sendOne(method, next);
        if (outcome === 'unanswered') return this.unanswered.next();
        if (outcome === 'answered') calls = await this.remove(method, next);
        else place = ++refused;
      }
    }
    if (refused) {
      this.alert.error(`${refused} ${this.translate.instant('a.itemsNotSavedTryAgain')}`);
    }
  }

  private async sendOne(method: Method, held: OwnedCall): Promise<Outcome> {
    if (this.answered.has(JSON.stringify(held))) return 'answered';
    const { url, doc } = held.call;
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

  /** Unless another call has taken its place while it was under way. Gives the calls that are left. */
  private async remove(method: Method, held: OwnedCall): Promise<OwnedCall[]> {
    const text = JSON.stringify(held);
    this.answered.add(text);
    const left = await this.edit(method, (calls) => {
      const found = calls.find((other) => JSON.stringify(other) === text);
      return found ? calls.filter((other) => other !== found) : calls;
    });
    this.answered.delete(text);
    return left;
  }

  private async read(method: Method): Promise<OwnedCall[]> {
    const key = listKey(method);
    const calls = (await readStored<HeldCall[]>(this.store, key)) ?? [];
    const owners = await readStored<Record<number, string[]>>(this.store, `${key}_owners`);
    return calls.map((call, place) => ({
      call,
      // older lists have no owners
      owner: owners?.[calls.length]?.[place] || ownerOf(this.http),
    }));
  }

  /**
   * Gives the changed list. The owners stand beside it, for its length before and after the change: they fit, wherever
   * the writing is interrupted.
   */
  private edit(method: Method, change: (calls: OwnedCall[]) => OwnedCall[]): Promise<OwnedCall[]> {
    const key = listKey(method);
    return this.inTurn(key, async () => {
      const before = await this.read(method);
      const after = change(before);
      if (after === before) return after;
      const owners = Object.fromEntries(
        [before, after].map((calls) => [calls.length, calls.map(({ owner }) => owner)]),
      );
      await writeStored(this.store, `${key}_owners`, owners);
      await writeStored(this.store, key, after.length ? after.map(({ call }) => call) : null);
      if (!after.length) await writeStored(this.store, `${key}_owners`, null);
      return after;
    });
  }
}
