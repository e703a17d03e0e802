/*
 * Checks how far a zoomed element can be panned and how zooms are remembered. The limits are
 * computed from plain numbers, without a page. The memory runs through the directive in a small
 * host component, where a zoom is stored and then read back from `styles`.
 */
import { Component, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { restrictToContainerEdges } from './zoom';
import { ZoomPinchPanDirective } from './zoom-pinch-pan.directive';

describe('panning in a container of 400 px', () => {
  it.each([
    ['an element that fills it stops at the near edge', 400, 2, 50, 0],
    ['and at the far edge', 400, 2, -900, -400],
    ['a narrow one stays centred while it fits', 100, 3, 80, -100],
    ['and stops at the edge once it overflows', 200, 4, 80, -100],
    ['nothing is moved without zoom', 600, 1, -80, 0],
  ])('%s', (_, size, scale, translateX, expected) => {
    // Centres the element: size 100 starts at 150. Scaled by 3 it is 300 wide and starts at 50, so
    // the result is 50 - 150 = -100, whatever translation was asked for.
    const axis = { offset: (400 - size) / 2, size, container: 400 };
    const zoom = { scale, translateX, translateY: 0 };
    expect(restrictToContainerEdges(zoom, { x: axis, y: axis }).translateX).toBe(expected);
  });
});

@Component({ imports: [ZoomPinchPanDirective], template: '<p><b appZoomPinchPan></b></p>' })
class HostComponent {
  readonly zoom = viewChild.required(ZoomPinchPanDirective);
}

it('each image gets its own zoom back, also while the gestures are disabled', async () => {
  // The directive creates an observer after rendering. This one never calls back, so no layout is
  // measured and `styles` returns the wanted zoom unrestricted.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe = vi.fn();
      disconnect = vi.fn();
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const fixture = TestBed.createComponent(HostComponent);
  await fixture.whenStable();
  const zoom = fixture.componentInstance.zoom();
  const [trunk, crown] = [{ uuid: 'trunk' }, { uuid: 'crown' }];
  const scaleOf = (image: { uuid: string }) => {
    zoom.setCurrentImageZoom(image);
    return zoom.styles().scale;
  };

  zoom.storeImageZoomedStyle(trunk, { scale: 3, translateX: -20, translateY: 0 });
  zoom.toggleZoomPinchPan(true);
  expect([scaleOf(trunk), scaleOf(crown), scaleOf(trunk)]).toEqual([3, 1, 3]);
  zoom.removeImageScale(trunk);
  expect(scaleOf(trunk)).toBe(1);
});
