import { TestBed } from '@angular/core/testing';
import { PLATFORM } from '../core/platform/platform';
import { startApp } from '../signin/session.testing';
import { appInitializer } from './app.initializer';

it("keeps a phone's first screen clear of its bars", async () => {
  startApp({}, [{ provide: PLATFORM, useValue: 'android' }]);
  await TestBed.runInInjectionContext(appInitializer);
  const { style } = document.documentElement;
  expect(style.getPropertyValue('--android-safe-area-top')).toBe('28px');
  style.cssText = document.body.className = '';
});
