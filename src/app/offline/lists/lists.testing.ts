import type { HttpTestingController } from '@angular/common/http/testing';
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { NEVER } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { NetworkService } from '../../core/network.service';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';

export const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

/** A signed-in app with a network that the test switches, and what its user was told. */
export function startLists(kept: Record<string, string> = signedIn(), providers: unknown[] = []) {
  const online = signal(true);
  const told: string[] = [];
  const tell = (alert: string | { text: string }) =>
    void told.push(typeof alert === 'string' ? alert : alert.text);
  const server: HttpTestingController = startApp(kept, [
    ...providers,
    { provide: NetworkService, useValue: { isOnline: online, isOnline$: NEVER } },
    {
      provide: AlertService,
      useValue: {
        ...{ error: tell, info: tell, show: tell, success: tell, warning: tell },
        destroy: () => undefined,
        confirm: () => Promise.resolve(true),
      },
    },
  ]);
  // the texts are loaded late, so the tests read their keys
  TestBed.inject(TranslateService).instant = (key) => key;

  /** Answers the one request to a path, and gives its body. */
  async function answer(path: string, reply: object, status = 200): Promise<unknown> {
    await settled();
    // on a busy machine it comes later
    const request = await vi.waitFor(() => server.expectOne(COMPANY + path));
    request.flush(reply, { status, statusText: String(status) });
    await settled();
    return request.request.body;
  }
  return { server, online, told, answer };
}

export const idsOf = (records: { _id: number }[]) => records.map(({ _id }) => _id);
