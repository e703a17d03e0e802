import type { Locator, Page } from '@playwright/test';

export type At = [x: number, y: number];

/** The middle of an element, once it can be pressed: a dialog that has just opened doesn't take that yet. */
export async function middleOf(target: Locator): Promise<At> {
  await target.hover({ trial: true });
  const { x, y, width, height } = (await target.boundingBox())!;
  return [x + width / 2, y + height / 2];
}

/** Real touch input for a page. Each path is one finger's, from where it comes down to where it lifts. */
export async function fingersOn(page: Page) {
  const device = await page.context().newCDPSession(page);
  const send = (
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    points: At[],
    timestamp?: number,
  ) =>
    device.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y], id) => ({ x, y, id })),
      timestamp,
    });
  const between = ([ax, ay]: At, [bx, by]: At, share: number): At => [
    ax + (bx - ax) * share,
    ay + (by - ay) * share,
  ];

  /** Puts fingers down and moves them along their paths, without lifting them. */
  async function press(...paths: At[][]): Promise<void> {
    await send(
      'touchStart',
      paths.map((path) => path[0]),
    );
    await follow(...paths);
  }
  async function follow(...paths: At[][]): Promise<void> {
    for (let leg = 1; leg < paths[0].length; leg++) {
      for (const share of [0.25, 0.5, 0.75, 1]) {
        await send(
          'touchMove',
          paths.map((path) => between(path[leg - 1], path[leg], share)),
        );
      }
    }
  }
  const lift = () => send('touchEnd', []);
  /** Moves a finger at once, as a user does on a busy phone. `drag` waits for the page at each step. */
  async function swipe(from: At, to: At): Promise<void> {
    const steps = [0.25, 0.5, 0.75, 1].map((share) => between(from, to, share));
    await Promise.all([
      send('touchStart', [from]),
      ...steps.map((step) => send('touchMove', [step])),
      lift(),
    ]);
  }
  const drag = (...paths: At[][]) => press(...paths).then(lift);

  return {
    press,
    lift,
    /** Moves the fingers that are down. */
    follow,
    cancel: () => send('touchCancel', []),
    drag,
    swipe,
    /** Moves two fingers side by side around a point, from one distance to another. */
    pinch: ([x, y]: At, from: number, to: number) =>
      drag(...[-0.5, 0.5].map((side) => [from, to].map((gap): At => [x + side * gap, y]))),
    /** Taps twice. The events carry their own times, so that a busy machine doesn't part the taps. */
    async doubleTap(point: At): Promise<void> {
      const now = Date.now() / 1000;
      for (const time of [now, now + 0.15]) {
        await send('touchStart', [point], time);
        await send('touchEnd', [], time + 0.03);
      }
    },
  };
}
