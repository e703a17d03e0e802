/*
 * Maps addresses to screens and attaches the guards, tab titles and texts that they need. The
 * router takes the first entry that matches, so the guest screens come first and the catch-all
 * last. A screen's own settings are spread after the defaults, so a route that brings its own
 * `canActivate` or `data` replaces them whole. Where `withTexts` wraps a loader, the component
 * arrives after both its code and the call for the texts have finished.
 */
import { inject, Type } from '@angular/core';
import { Route, Routes } from '@angular/router';
import { MetaGuard } from '../core/meta/meta.guard';
import { resolveWelcome } from '../signin/onboarding/welcome.resolver';
import { SignInComponent } from '../signin/sign-in/sign-in.screen';
import { AuthorizedGuard, EstimatorGuard, FieldworkerGuard, GuestGuard } from './app.guards';
import { GuestLayoutComponent } from './guest-layout.component';
import { TextsService } from './i18n/texts.service';

/** A screen, with the title that the browser's tab shows. */
const screen = (path: string, title: string, route: Route): Route => ({
  path,
  canActivate: [MetaGuard],
  data: { meta: { title } },
  ...route,
});

/** Loads a screen together with all texts. */
const withTexts = (load: () => Promise<Type<unknown>>) => async () =>
  (await Promise.all([load(), inject(TextsService).load()]))[0];

/** The frame around the screens of a signed-in user. */
const loadFrame = withTexts(
  async () => (await import('./user-layout/user-layout.component')).UserLayoutComponent,
);

/** An area's own address shows no screen. */
const areaStart: Route = { path: '', pathMatch: 'full', redirectTo: '/profile' };

/** For whoever is signed in, in either role or in none. */
export const userScreens: Routes = [
  screen('profile', 'My Profile', {
    // Needs no `withTexts`, because the frame around these screens already waits for the texts.
    loadComponent: async () => (await import('./profile/profile.screen')).ProfilePageComponent,
  }),
  screen('settings', 'Settings', {
    loadComponent: async () => (await import('./settings/settings.screen')).SettingsComponent,
  }),
];

/**
 * Two entries have an empty path. For `/settings` the router tries the guest entry, finds no child
 * of that name and goes on to the later empty one, whose children are `userScreens`. A guest child
 * named `settings` would hide that screen.
 */
export const appRoutes: Routes = [
  {
    path: '',
    canActivate: [GuestGuard],
    component: GuestLayoutComponent,
    children: [
      screen('', 'Sign', { component: SignInComponent, resolve: { welcome: resolveWelcome } }),
      screen('request-id', 'Request', {
        loadComponent: withTexts(
          async () => (await import('../signin/request-id/request-id.screen')).RequestIdComponent,
        ),
      }),
      screen('complete', 'Complete', {
        loadComponent: withTexts(
          async () => (await import('../signin/request-id/complete.screen')).CompleteComponent,
        ),
      }),
    ],
  },
  {
    path: 'fieldworker',
    canActivate: [FieldworkerGuard],
    loadComponent: loadFrame,
    children: [areaStart],
  },
  {
    path: 'estimator',
    canActivate: [EstimatorGuard],
    loadComponent: loadFrame,
    children: [areaStart],
  },
  {
    path: '',
    canActivate: [AuthorizedGuard],
    loadComponent: loadFrame,
    children: userScreens,
  },
  { path: '**', redirectTo: 'profile' },
];
