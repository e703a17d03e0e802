import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../core/alert/alert.service';
import { signedIn, startApp } from '../signin/session.testing';
import { AskService } from './ask.service';

it('shows the reason of a refusal until it can be read', async () => {
  startApp(signedIn());
  await TestBed.inject(AlertService).show({ timeout: 0 }); // the first one waits for its code
  // a rendering that real timers have begun would draw the next alert late
  await TestBed.inject(ApplicationRef).whenStable();
  vi.useFakeTimers();
  const message = 'Tax and discount cannot be changed in a financial period that is closed';
  TestBed.inject(AskService).tell({ failure: 'refused', message });
  await vi.advanceTimersByTimeAsync(4000);
  expect(document.body.textContent).toContain(message);
  await vi.advanceTimersByTimeAsync(4000);
  expect(document.body.textContent).not.toContain(message);
  vi.useRealTimers();
});
