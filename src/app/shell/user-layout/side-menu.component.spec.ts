/*
 * Tests the role switch of the side menu with a real router and a restored session. `open` builds
 * the app for a user with the given roles and hands out the means to search the menu and wait for
 * it. The role is read from the `role` header of `HttpService`, so the tests cover what requests
 * would send.
 */
import { TestBed } from '@angular/core/testing';
import { Route, Router } from '@angular/router';
import { HttpService } from '../../core/http.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { newUser } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { menusFor } from './menu';
import { SideMenuComponent } from './side-menu.component';

/**
 * Empty routes are enough for a navigation to succeed without loading any screen.
 */
const dashboards = ['estimator', 'fieldworker'].map((path): Route => ({
  path,
  children: [{ path: 'dashboard', children: [] }],
}));

/**
 * The session must be started and restored before the menu is created. Clearing the storage first
 * keeps one test's state from reaching the next.
 */
async function open(roles: object) {
  localStorage.clear();
  startApp(signedIn(undefined, { ...newUser(), ...roles }));
  TestBed.inject(Router).resetConfig(dashboards);
  await TestBed.inject(UserService).restored;
  const menu = TestBed.createComponent(SideMenuComponent);
  // The input is required; no audiences give empty lists, which suffice for the role switch.
  menu.componentRef.setInput('menus', menusFor([]));
  await menu.whenStable();
  const element: HTMLElement = menu.nativeElement;
  return {
    find: (selector: string) => element.querySelector<HTMLElement>(selector),
    whenStable: () => menu.whenStable(),
  };
}

it('who has both roles switches between their dashboards', async () => {
  const { find, whenStable } = await open({ isEstimator: true, isFieldworker: true });
  const http = TestBed.inject(HttpService);
  // The order matters: the session starts as an estimator, so the field worker's button comes
  // first, and the way back after it. The header calls a field worker "worker".
  for (const [button, url, role] of [
    ['#usRoleFieldworker', '/fieldworker/dashboard', 'worker'],
    ['#usRoleEstimator', '/estimator/dashboard', 'estimator'],
  ]) {
    find(button)!.click();
    await whenStable();
    expect([TestBed.inject(Router).url, http.header('role')]).toEqual([url, role]);
  }
  expect(find('[aria-current]')?.textContent?.trim()).toBe('u.estimator');
});

it('who stays on a screen with unsaved changes stays in their role', async () => {
  const { find, whenStable } = await open({ isEstimator: true, isFieldworker: true });
  // A guard that refuses stands in for a screen with unsaved changes. The navigation resolves to
  // false, so the role must remain.
  const stay = { path: 'fieldworker/dashboard', canActivate: [() => false], children: [] };
  TestBed.inject(Router).resetConfig([stay]);
  find('#usRoleFieldworker')!.click();
  await whenStable();
  expect(TestBed.inject(HttpService).header('role')).toBe('estimator');
});

it('who has one role has nothing to switch', async () => {
  const { find } = await open({ isFieldworker: true });
  expect(find('.side-role')).toBeNull();
});
