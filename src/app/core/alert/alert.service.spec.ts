/*
 * Tests `AlertService` together with the real alert components, and reads the results from the
 * document. Each test gets a new service, whose components are loaded and drawn once in real time.
 * Only then are the timers faked, so that countdowns and the fade of 350 ms that follows them can
 * be stepped through.
 */
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreService } from '../core.service';
import { AlertOptions, AlertService } from './alert.service';

describe('AlertService', () => {
  let alert: AlertService;

  beforeEach(async () => {
    TestBed.configureTestingModule({ providers: [provideTranslateService()] });
    alert = TestBed.inject(AlertService);
    await alert.show({ timeout: 0 }); // the first one waits for its code
    // With timeout 0 the first alert has no countdown, so it must be removed by hand before the
    // tests read the column.
    alert.destroy();
    // a rendering that real timers have begun would draw the next alert late
    await TestBed.inject(ApplicationRef).whenStable();
    vi.useFakeTimers();
  });

  afterEach(() => {
    // The selectors here search the whole document, and would find elements that an earlier test
    // left in the body.
    document.body.replaceChildren();
    vi.useRealTimers();
  });

  const texts = () =>
    [...document.querySelectorAll('#bottomCenter p')].map((text) => text.textContent);
  const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
  const pointer = (kind: string) =>
    document.querySelector('.qix-alert')?.dispatchEvent(new Event(kind));

  // The number is the countdown that really applies, null for none. `info` replaces a timeout of 0
  // by 2500, `question` overwrites the 9 with its own default of 4000, and only `show` takes 0 as
  // "stay open".
  it.each<[string, number | null, (options: AlertOptions) => void]>([
    ['info without a time', 2500, (o) => alert.info({ ...o, timeout: 0 })],
    ['error with a time of its own', 6000, (o) => alert.error({ ...o, timeout: 6000 })],
    ['loading', 2500, (o) => alert.loading(o)],
    ['a question, whatever time it asks for', 4000, (o) => alert.question({ ...o, timeout: 9 })],
    ['show without a countdown', null, (o) => alert.show({ ...o, timeout: 0 })],
  ])('closes %s after %s ms', async (_, time, show) => {
    const onClose = vi.fn();
    show({ text: 'Saved', onClose });
    // The fade takes 350 ms after the countdown: with 2500 the alert is still there at 2840 and
    // gone at 2860. Without a countdown, a minute stands for "stays".
    await vi.advanceTimersByTimeAsync((time ?? 60_000) + 340);
    expect(texts()).toEqual(['Saved']);
    expect(onClose).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(20);
    expect(texts()).toEqual(time ? [] : ['Saved']);
    expect(onClose).toHaveBeenCalledTimes(time ? 1 : 0);
  });

  it.each<[string, () => void, () => void]>([
    ['the pointer rests on it', () => pointer('pointermove'), () => pointer('pointerleave')],
    [
      'the keyboard is in it, also when the pointer goes',
      () => {
        document.getElementById('alertClose')?.focus();
        pointer('pointermove');
        pointer('pointerleave');
      },
      () => document.getElementById('alertClose')?.blur(),
    ],
  ])('waits while %s', async (_, come, go) => {
    alert.info('Saved');
    await vi.advanceTimersByTimeAsync(500);
    come();
    await vi.advanceTimersByTimeAsync(1000);
    go();
    // About 2000 of the 2500 ms were left when the pause began, and the pause used up none of
    // them. Together with the fade that makes 2350 ms from here: still visible after 2300, gone
    // after 2360.
    await vi.advanceTimersByTimeAsync(2300);
    expect(texts()).toEqual(['Saved']);
    await vi.advanceTimersByTimeAsync(60);
    expect(texts()).toEqual([]);
  });

  it('lets a new alert take the place of the one with the same key, and a question that of the same one', async () => {
    alert.question('Leave?');
    alert.question('Leave?');
    alert.warning({ text: 'First', unique: 'network' });
    alert.warning({ text: 'Other' });
    alert.warning({ text: 'Second', unique: 'network' });
    await vi.advanceTimersByTimeAsync(50);
    // A question without a key uses its text as one, so the second "Leave?" closes the first.
    // "Second" closes "First" and is added at the end, hence after "Other", which has no key.
    expect(texts()).toEqual(['Leave?', 'Other', 'Second']);
  });

  it('answers a question at once and says that it closed once', async () => {
    const said: string[] = [];
    const callback = () => said.push('yes');
    alert.question({ buttons: [{ text: 'Yes', callback }], onClose: () => said.push('closed') });
    await vi.advanceTimersByTimeAsync(50);
    press('#alertBtn0');
    press('#alertBtn0');
    // The callback runs during the press, while `onClose` waits for the fade. The second press
    // finds the alert closing already and starts no second fade.
    expect(said[0]).toBe('yes');
    await vi.advanceTimersByTimeAsync(10_000);
    expect(said.filter((word) => word === 'closed')).toEqual(['closed']);
  });

  it('sweeps all alerts off when their user signs out, leaves no view behind, and still says that they closed', async () => {
    const views = TestBed.inject(ApplicationRef).viewCount;
    const onClose = vi.fn();
    alert.question({ text: 'New message', onClose });
    alert.show({ text: 'Wait', timeout: 0, onClose: () => expect.fail('it had no countdown') });
    await vi.advanceTimersByTimeAsync(50);
    TestBed.inject(CoreService).emit('logout');
    expect(texts()).toEqual([]);
    expect(TestBed.inject(ApplicationRef).viewCount).toBe(views);
    // The countdown outlives the removed view: `onClose` is due 4000 + 350 = 4350 ms after the
    // question was shown. This step reaches 4250, the next one 4450.
    await vi.advanceTimersByTimeAsync(4200);
    expect(onClose).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(200);
    expect(onClose).toHaveBeenCalledOnce();
  });

  // The close icon and the timeout resolve with undefined, which `confirm` turns into false. After
  // a button, the later `onClose` changes nothing, as a promise settles once. In the last case the
  // pointer has paused the countdown; destroying the view must end that pause, or the promise
  // would stay pending.
  it.each<[string, boolean, () => void]>([
    ['yes', true, () => press('#alertBtn0')],
    ['no', false, () => press('#alertBtn1')],
    ['closed', false, () => press('#alertClose')],
    ['no answer in time', false, () => undefined],
    [
      'swept away under the pointer',
      false,
      () => {
        pointer('pointermove');
        alert.destroy();
      },
    ],
  ])('settles a confirmation: %s', async (_, answer, act) => {
    const settled = vi.fn();
    void alert.confirm('Leave?').then(settled);
    await vi.advanceTimersByTimeAsync(50);
    act();
    await vi.advanceTimersByTimeAsync(4400);
    expect(settled.mock.calls).toEqual([[answer]]);
  });

  it('takes the focus for a question and gives it back, but not from somebody who types', async () => {
    document.body.insertAdjacentHTML('beforeend', '<button id="ask"></button><input id="name" />');
    for (const [id, taken] of [
      ['ask', true],
      ['name', false],
    ] as const) {
      const before = document.getElementById(id)!;
      before.focus();
      alert.question('Leave?');
      await vi.advanceTimersByTimeAsync(50);
      expect(document.activeElement !== before).toBe(taken);
      press('#alertClose');
      // For the button, closing hands the focus back. The input never lost it, and `click()` from
      // a script doesn't move the focus either.
      expect(document.activeElement).toBe(before);
      // Outlasts the fade, so that the first question is gone before the next round looks for
      // `#alertClose`.
      await vi.advanceTimersByTimeAsync(400);
    }
  });
});
