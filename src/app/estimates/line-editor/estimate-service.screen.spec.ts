/*
 * Opens a line's editor by real navigation and changes the estimate's list of lines around it, as
 * merges from another device would. The screen has to follow the line itself and not its place in
 * the list. The steps build on each other: the line moves while the screen opens, moves again
 * while it is open, and is finally deleted.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import type { ServiceModel } from '../../company/models/service.model';
import { UxService } from '../../company/ux.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { EstimateState } from '../estimate-state.service';
import { EstimateService } from '../estimate.service';
import { setItemPositions } from '../lines/line-order';
import type { WorkingEstimate } from '../working-estimate.model';
import { EstimateServiceComponent } from './estimate-service.screen';

/**
 * Keeps the behaviour of the real screen but renders just the line's name, so the test can read
 * from the text which line is being edited.
 */
@Component({ selector: 'line-name', template: '{{ line()?.name }}' })
class LineNameComponent extends EstimateServiceComponent {}

it('edits the tapped line, whatever another device adds or deletes, and closes when that is deleted', async () => {
  const lineOf = (tempId: number, name: string) =>
    ({ tempId, name, type: 'service', files: [], images: [] }) as unknown as ServiceModel;
  const [prune, fell, grind] = [lineOf(1, 'Prune'), lineOf(2, 'Fell'), lineOf(3, 'Grind')];
  startApp(signedIn());
  const state = TestBed.inject(EstimateState);
  // Numbers the lines anew and opens the same estimate with the new list. It needs an open
  // estimate, so an empty one is opened before the first call.
  const merge = (...items: ServiceModel[]) => {
    setItemPositions(items);
    state.open(Object.assign(state.estimate()!, { items }));
  };
  // Replaced so that going back doesn't navigate and can be counted.
  const goBack = vi.spyOn(TestBed.inject(UxService), 'historyBack').mockReturnValue();
  state.open({ items: [], discount: {}, tax: {}, scheme: {} } as unknown as WorkingEstimate);
  merge(prune, grind);
  // The guard runs after the tap but before the screen exists: Grind is second when tapped and
  // third when the screen is created.
  TestBed.inject(Router).resetConfig([
    {
      path: 'estimator/service/:type/:position',
      component: LineNameComponent,
      // another device's line arrives while the screen opens
      canActivate: [() => (merge(prune, fell, grind), true)],
    },
  ]);

  const harness = await RouterTestingHarness.create();
  const shown = async () => {
    await harness.fixture.whenStable();
    return harness.fixture.nativeElement.textContent;
  };
  await TestBed.inject(EstimateService).openLine(grind);
  expect(await shown()).toBe('Grind');
  // Grind moves to the first place and Prune disappears, which must neither switch the line nor
  // close the screen.
  merge(grind, fell);
  expect(await shown()).toBe('Grind');
  expect(goBack).not.toHaveBeenCalled();
  // Now the edited line itself is gone, so the name becomes empty and the screen goes back exactly
  // once.
  merge(fell);
  state.redraw();
  expect(await shown()).toBe('');
  expect(goBack).toHaveBeenCalledOnce();
});
