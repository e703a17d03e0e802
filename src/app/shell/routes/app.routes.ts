/*
 * Maps the app's addresses to guarded areas: the sign-in screens, one area for each of the two
 * roles, and the screens open to all signed-in users. The router fetches an area's child routes
 * while it matches the URL, and its layout component after the guard has agreed. The loaders below
 * add the texts to these steps, so that they are there before a screen is created. The sign-in
 * screen itself is imported statically and doesn't wait for them.
 */
import { inject, Type } from '@angular/core';
import { Routes } from '@angular/router';
import { resolveWelcome } from '../../signin/onboarding/welcome.resolver';
import { SignInComponent } from '../../signin/sign-in/sign-in.screen';
import { GuestLayoutComponent } from '../guest-layout.component';
import { LanguageService } from '../../core/language/language.service';
import { TextsService } from '../../core/language/texts.service';
import { AuthorizedGuard, EstimatorGuard, FieldworkerGuard, GuestGuard } from './app.guards';
import { eachStep, screen } from './route-helpers';

/** Loads all texts in the user's language. */
const loadTexts = () => {
  // `inject` works only while the router's call is still running synchronously, so both services
  // are fetched before any waiting. For the same reason `withTexts` and `withFrame` must call
  // `loadTexts` before their first `await`.
  const texts = inject(TextsService);
  return inject(LanguageService).restored.then(() => texts.load());
};

/** Loads a screen together with all texts, as screens read their titles only once. */
const withTexts = (load: () => Promise<Type<unknown>>) => async () =>
  (await Promise.all([loadTexts(), load()]))[1];

/**
 * Calling this twice is cheap, as a module is loaded once and later imports get the same one. This
 * lets `withFrame` fetch ahead what `loadFrame` needs.
 */
const importFrame = () => import('../user-layout/user-layout.component');

/** Loads the layout around the screens for signed-in users. */
const loadFrame = withTexts(async () => (await importFrame()).UserLayoutComponent);

/**
 * Loads the layout and the texts together with an area's routes, which saves round trips. If this fails, `loadFrame`
 * reports it.
 */
const withFrame = (load: () => Promise<Routes>) => () => {
  // Not awaited, so the routes don't wait for the layout. Without the `catch`, a failure here
  // would also surface as an unhandled rejection.
  Promise.all([importFrame(), loadTexts()]).catch(() => undefined);
  return load();
};

/** The screens for all signed-in users, in any role. */
const userScreens: Routes = [
  screen('chat/:user_id', 'Chat', {
    // `pushTarget` builds this address for chat messages: `from: 4` leads to `/chat/4`, so
    // `user_id` is "4". A change of the path must be made there too.
    loadComponent: async () => (await import('../../messaging/chat/chat.screen')).ChatComponent,
  }),
  // misspelt, but links from outside the app may name this address
  screen('incedent', 'Forms', {
    loadComponent: async () =>
      (await import('../../fieldwork/reports/incident-form.screen')).IncidentFormComponent,
  }),
  screen('repair', 'Forms', {
    loadComponent: async () =>
      (await import('../../fieldwork/reports/repair-form.screen')).RepairFormComponent,
  }),
  {
    path: 'form',
    // Paths match whole segments, so this doesn't catch `forms` below.
    loadChildren: async () => (await import('./form.routes')).formRoutes,
  },
  screen('forms', 'Forms', {
    loadComponent: async () =>
      (await import('../../fieldwork/forms/forms-list.screen')).FormsListComponent,
  }),
  screen('profile', 'My Profile', {
    // This must stay open to users without a role. The wildcard redirect ends here, and so does
    // `FieldworkerGuard` for them; a role guard that sends them home would lead them in a circle.
    loadComponent: async () => (await import('../profile/profile.screen')).ProfilePageComponent,
  }),
  screen('messenger', 'Messenger', {
    loadComponent: async () =>
      (await import('../../messaging/messenger/messenger.screen')).MessengerComponent,
  }),
  screen('notifications', 'Notifications', {
    loadComponent: async () =>
      (await import('../../messaging/notifications/notifications.screen')).NotificationsComponent,
  }),
  screen('pdf', 'PDF', {
    loadComponent: async () =>
      (await import('../../media/pdf/pdf-viewer.screen')).PdfViewerComponent,
  }),
  screen('settings', 'Settings', {
    loadComponent: async () => (await import('../settings/settings.screen')).SettingsComponent,
  }),
];

/**
 * The first match wins, so the wildcard must stay last. `/` belongs to the guest area, whose guard
 * sends signed-in users to their home. An address such as `/settings` fits none of the guest
 * screens and falls through to the last area with an empty path. An unknown one becomes
 * `/profile`, from where `AuthorizedGuard` sends guests to the sign-in screen.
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
          async () =>
            (await import('../../signin/request-id/request-id.screen')).RequestIdComponent,
        ),
      }),
      screen('complete', 'Complete', {
        loadComponent: withTexts(
          async () => (await import('../../signin/request-id/complete.screen')).CompleteComponent,
        ),
      }),
    ],
  },
  {
    path: 'fieldworker',
    canActivate: [FieldworkerGuard],
    ...eachStep,
    loadComponent: loadFrame,
    loadChildren: withFrame(async () => (await import('./fieldworker.routes')).fieldworkerRoutes),
  },
  {
    path: 'estimator',
    canActivate: [EstimatorGuard],
    ...eachStep,
    loadComponent: loadFrame,
    loadChildren: withFrame(async () => (await import('./estimator.routes')).estimatorRoutes),
  },
  {
    path: '',
    canActivate: [AuthorizedGuard],
    loadComponent: loadFrame,
    children: userScreens,
  },
  { path: '**', redirectTo: 'profile' },
];
