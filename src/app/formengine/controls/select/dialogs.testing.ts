import { signal, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { NEVER } from 'rxjs';
import { AlertService } from '../../../core/alert/alert.service';
import type { DialogOptions } from '../../../core/modal/dialog-options';
import { MODAL_CONFIG } from '../../../core/modal/modal-config';
import { ModalService } from '../../../core/modal/modal.service';
import { NetworkService } from '../../../core/network.service';
import { dialogRegistry } from '../../../shell/dialog-registry';
import { COMPANY, signedIn, startApp, tokenOf } from '../../../signin/session.testing';
import { newUser } from '../../../signin/user.model';
import { pass } from './select.testing';

// ahead, so that it doesn't take the time of the first test
await Promise.all([
  import('../../../core/modal/modal.component'),
  import('../../filters/list-filters.dialog'),
  import('../catalogue/services-select.dialog'),
  import('../estimator/change-estimator.dialog'),
  import('../tags/tags-select.dialog'),
]);

/**
 * Starts the app with its dialogs and fake timers, for the user Zoë Łęcka with this access level. Texts are shown as
 * their keys.
 */
export async function startDialogs(access: number | null = 1) {
  const online = signal(true);
  const told: string[] = [];
  const tell = (alert: string | { text: string }) =>
    void told.push(typeof alert === 'string' ? alert : alert.text);
  const me = { ...newUser(), id: 7, name: 'Zoë Łęcka', permissions: { CL: access } };
  localStorage.clear();
  vi.useFakeTimers();
  const server = startApp(signedIn(tokenOf(), me), [
    { provide: MODAL_CONFIG, useValue: { modals: dialogRegistry } },
    { provide: NetworkService, useValue: { isOnline: online, isOnline$: NEVER } },
    { provide: AlertService, useValue: { error: tell, info: tell } },
  ]);
  TestBed.inject(TranslateService).instant = (key) => key;
  await pass();

  /** Answers the requests to a path, and returns their bodies. */
  async function answer(path: string, reply: object): Promise<unknown[]> {
    const requests = await vi.waitUntil(() => {
      const found = server.match(COMPANY + path);
      return found.length > 0 && found;
    }, 10_000);
    for (const request of requests) request.flush(reply);
    await pass();
    return requests.map(({ request }) => request.body);
  }
  return { server, online, told, answer };
}

export function endDialogs(): void {
  TestBed.inject(ModalService).destroy();
  TestBed.resetTestingModule();
  vi.useRealTimers();
}

export const openDialogs = () => document.querySelectorAll('.modal-content').length;

export async function showDialog(options: DialogOptions): Promise<void> {
  TestBed.inject(ModalService).show(options);
  await vi.waitUntil(openDialogs, 10_000);
  await pass();
}

export async function showControl<T>(control: Type<T>, inputs: object): Promise<T> {
  const fixture = TestBed.createComponent(control);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await pass();
  return fixture.componentInstance;
}

/** Finds the last button or check box whose text or accessible name begins with `text`. */
export const button = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('button, label.check')]
    .filter((one) => (one.getAttribute('aria-label') ?? one.textContent).trim().startsWith(text))
    .at(-1);

export function press(text: string): Promise<void> {
  button(text)!.click();
  return pass();
}

/** Texts of the chosen lines in the open popup. */
export const ticked = () =>
  [...document.querySelectorAll('.select-line[aria-selected=true] bdi')].map(
    ({ textContent }) => textContent,
  );
