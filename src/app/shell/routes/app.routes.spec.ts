import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { ScreensService } from '../../core/screens.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { appRoutes } from './app.routes';
import { estimatorRoutes } from './estimator.routes';
import { fieldworkerRoutes } from './fieldworker.routes';

const areas = { estimator: estimatorRoutes, fieldworker: fieldworkerRoutes };

@Component({ template: '' })
class Dashboard {}

// Imported ahead, so that it doesn't count towards the time limit of the first test.
await Promise.all([
  import('../user-layout/user-layout.component'),
  import('../profile/profile.screen'),
]);

it.each<[roles: object, areaWithDashboard: keyof typeof areas, url: string]>([
  [{ isEstimator: true, isFieldworker: true }, 'estimator', '/estimator/dashboard'],
  [{ isEstimator: false, isFieldworker: true }, 'fieldworker', '/fieldworker/dashboard'],
  [{ isEstimator: false, isFieldworker: true }, 'estimator', '/profile'],
  [{ isEstimator: false, isFieldworker: false }, 'estimator', '/profile'],
])('leads %o to the first screen that exists', async (roles, area, url) => {
  areas[area].push({ path: 'dashboard', component: Dashboard });
  onTestFinished(() => void areas[area].pop());
  localStorage.clear();
  startApp(signedIn(undefined, roles));
  const router = TestBed.inject(Router);
  router.resetConfig(appRoutes);
  await router.navigateByUrl('/');
  expect(router.url).toBe(url);
  // The frame's menus know the screens of an area that the user hasn't entered.
  expect(TestBed.inject(ScreensService).hasScreen(`/${area}/dashboard`)).toBe(true);
});
