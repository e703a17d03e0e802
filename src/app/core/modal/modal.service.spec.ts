/*
 * Opens dialogs through `ModalService` and checks the page itself: the `.modal` elements, the
 * body's class and the focused element. Each test gets a fresh service with two keys: `tax` loads
 * at once, and `slow` stays pending until the test calls `arrive` or `fail`. A dialog's frame is
 * there as soon as `show` returns, but its contents come later, so tests wait with `shown` before
 * they touch what is inside. The tests share one document, which is emptied after each.
 */
import { Component, input, signal, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AlertService } from '../alert/alert.service';
import { CoreService } from '../core.service';
import { APP_LIFE } from '../platform/app-life';
import { hasUnsavedWork } from '../unsaved';
import { MODAL_CONFIG, ModalConfig } from './modal-config';
import { ModalService } from './modal.service';

@Component({
  template: `<h3 class="modal-head">Tax of {{ client() }}</h3>
    <button id="first" (click)="close()()">Save</button>`,
})
class TaxDialog {
  readonly client = input('nobody');
  /**
   * A required input throws when it is read without a value, so the button works only if the
   * service hands `close` over.
   */
  readonly close = input.required<() => void>();
}

/** `ModalService` without the types of the app's dialogs, as these tests open dialogs of their own. */
interface AnyModalService extends Pick<ModalService, 'destroy' | 'opened'> {
  show(modal: unknown): HTMLElement | undefined;
  small(modal: unknown): void;
}

describe('ModalService', () => {
  let modal: AnyModalService;
  let arrive: (dialog: Type<unknown>) => void;
  let fail: (error: Error) => void;

  const dialogs = () => document.querySelectorAll('.modal');
  // Counts titles that have text, not frames: a frame exists while its code is still loading, and
  // a title is empty until it has been rendered.
  const shown = (count: number) =>
    vi.waitFor(() => {
      const titles = [...document.querySelectorAll('.modal-head')].map((head) => head.textContent);
      expect(titles.filter(Boolean).length).toBe(count);
    });
  // Sent from the focused element, so that the key bubbles through the dialog up to the document,
  // where `ModalComponent` listens. A scripted Tab moves no focus by itself: a change of focus
  // comes from the code under test.
  const press = (key: string, shiftKey = false) =>
    (document.activeElement ?? document).dispatchEvent(
      new KeyboardEvent('keydown', { key, shiftKey, bubbles: true, cancelable: true }),
    );

  // The reset lets a test call this again with other dialogs, after `beforeEach` has already built
  // a service.
  const start = (modals: ModalConfig['modals']) => {
    TestBed.resetTestingModule().configureTestingModule({
      providers: [provideTranslateService(), { provide: MODAL_CONFIG, useValue: { modals } }],
    });
    modal = TestBed.inject(ModalService);
  };

  // what comes on first use may take long on a busy machine
  beforeAll(async () => {
    await Promise.all([import('./modal.component'), import('../alert/alert.component')]);
  });

  beforeEach(() => {
    // The promise's two functions are taken out, so that a test decides when, and whether, the
    // dialog's code arrives.
    const slow = new Promise<Type<unknown>>((resolve, reject) => {
      [arrive, fail] = [resolve, reject];
    });
    start({ tax: async () => TaxDialog, slow: () => slow });
  });

  afterEach(() => {
    modal.destroy();
    vi.useRealTimers();
    document.body.replaceChildren();
  });

  it('opens a dialog by its key, hands it what it declares, and closes once', async () => {
    const onClose = vi.fn();
    modal.small({ component: 'tax', client: 'Priya', unknown: 1, class: '_popup', onClose });
    await shown(1);
    expect(dialogs()[0].className).toBe('modal _popup small');
    expect(dialogs()[0].textContent).toContain('Tax of Priya');
    expect(document.body.className).toBe('modalOpened');
    const save = document.getElementById('first');
    // `save` still refers to the button after the first click has removed the dialog, so the
    // second click repeats the call on a closed one. `onClose` must not run again.
    save?.click();
    save?.click();
    expect([dialogs().length, document.body.className, modal.opened.size]).toEqual([0, '', 0]);
    expect(onClose).toHaveBeenCalledOnce();
  });

  // "constructor" is a property that every plain object inherits, so a bare lookup in `modals`
  // would find something under it. The record names no component, and the arrow function isn't a
  // component's class.
  it.each(['taxes', 'constructor', {}, (() => undefined) as unknown as Type<unknown>])(
    'opens nothing for %s',
    (unknown) => {
      expect(modal.show(unknown)).toBeUndefined();
      expect(dialogs().length).toBe(0);
    },
  );

  it('shows one dialog above the other, also from one record, and closes all on a step back', async () => {
    const onClose = vi.fn();
    // The same record opens two dialogs, so the record can't serve as a dialog's identity.
    const options = { component: 'tax', onClose };
    modal.show(options);
    modal.show(options);
    await shown(2);
    document.getElementById('first')?.click();
    expect(dialogs().length).toBe(1);
    modal.show(TaxDialog);
    // Two dialogs are open here: one left from the record, and one from the bare class. The first
    // step back closes both, and the second finds nothing. `onClose` ran once for the click and
    // once for the step, as the bare class has none.
    dispatchEvent(new PopStateEvent('popstate'));
    dispatchEvent(new PopStateEvent('popstate'));
    expect([dialogs().length, document.body.className]).toEqual([0, '']);
    expect(onClose).toHaveBeenCalledTimes(2);
  });

  it("closes the topmost alone on the phone's back button: what was typed underneath stays", () => {
    const listeners = new Set<() => void>();
    // Stands in for the phone: it keeps the listeners that are registered, and the returned
    // function removes one again.
    vi.spyOn(TestBed.inject(APP_LIFE), 'onBackButton').mockImplementation((listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    });
    const closed: string[] = [];
    for (const name of ['filters', 'calendar']) {
      modal.show({ component: 'tax', onClose: () => closed.push(name) });
    }
    // One press calls all the listeners that are registered, and still only "calendar", the later
    // dialog, may close. After the second press no listener may be left.
    listeners.forEach((press) => press());
    expect(closed).toEqual(['calendar']);
    listeners.forEach((press) => press());
    expect([closed, listeners.size]).toEqual([['calendar', 'filters'], 0]);
  });

  it('leaves with the user who opened it', async () => {
    modal.show('tax');
    await shown(1);
    TestBed.inject(CoreService).emit('logout');
    expect(dialogs().length).toBe(0);
  });

  it('covers the page at once, survives a double tap, and closes on a later one', () => {
    // Only `Date` is faked, so promises and timers go on as usual.
    vi.useFakeTimers({ toFake: ['Date'] });
    const backdrop = modal.show('slow');
    // The tap at 200 ms has to be ignored and the one at 500 ms has to close the dialog, so the
    // limit lies between the two.
    vi.advanceTimersByTime(200);
    backdrop?.click();
    expect(dialogs().length).toBe(1);
    vi.advanceTimersByTime(300);
    backdrop?.click();
    expect(dialogs().length).toBe(0);
  });

  it('does not bring back a dialog that was closed while its code was loading', async () => {
    const options = { component: 'slow', onOpen: vi.fn() };
    modal.show(options);
    press('Escape');
    // The code arrives after Escape has closed its dialog. Waiting for the tax dialog gives the
    // late one time to appear, and then `shown(1)` would count two titles.
    arrive(TaxDialog);
    modal.show('tax');
    await shown(1);
    expect(options.onOpen).not.toHaveBeenCalled();
  });

  it('asks before a tap beside it, Escape or a step back closes a dialog with changes', async () => {
    @Component({ template: '<h3 class="modal-head">Tax</h3>' })
    class ChangedDialog {
      /**
       * This method is how a dialog reports changes: while it returns true, `hasUnsavedWork` does
       * too, and closing asks first.
       */
      readonly hasChanges = () => true;
    }
    const confirm = vi.spyOn(TestBed.inject(AlertService), 'confirm').mockResolvedValue(false);
    modal.show({ component: ChangedDialog });
    await shown(1);
    expect(hasUnsavedWork()).toBe(true);

    press('Escape');
    // Both presses come before the first question is answered, and the second must not ask again.
    // The answer is no, so the dialog stays.
    press('Escape');
    await confirm.mock.results[0].value;
    expect([confirm.mock.calls.length, dialogs().length]).toEqual([1, 1]);

    confirm.mockResolvedValue(true);
    press('Escape');
    await vi.waitFor(() => expect(dialogs().length).toBe(0));
    expect(hasUnsavedWork()).toBe(false);
  });

  it('has fetched the dialogs before the network goes', async () => {
    // The timers must be faked before `start` builds the service, or the delay before it fetches
    // the dialogs would run in real time.
    vi.useFakeTimers();
    const missing = vi.fn(() => Promise.reject(new Error('offline')));
    const tax = vi.fn(async () => TaxDialog);
    start({ missing, tax });
    await vi.advanceTimersByTimeAsync(1000);
    expect(missing).not.toHaveBeenCalled(); // the first screen comes first
    // After 5 seconds in all, each loader has run once. The failure of `missing`, which stands
    // first, doesn't keep `tax` from being fetched.
    await vi.advanceTimersByTimeAsync(4000);
    expect([missing.mock.calls.length, tax.mock.calls.length]).toEqual([1, 1]);
  });

  it('says so when the code cannot be loaded', async () => {
    const log = vi.spyOn(console, 'error').mockReturnValue();
    const onClose = vi.fn();
    modal.show({ component: 'slow', onClose });
    fail(new Error('offline'));
    // No translations are provided, so the alert shows the key itself. The dialog never showed its
    // contents, but its frame goes and `onClose` runs.
    await vi.waitFor(() =>
      expect(document.querySelector('.qix-alert')?.textContent).toContain('a.somethingWrong'),
    );
    expect([dialogs().length, onClose.mock.calls.length]).toEqual([0, 1]);
    log.mockRestore();
  });

  it('keeps the focus, and gives it back', async () => {
    document.body.insertAdjacentHTML('beforeend', '<button id="opener"></button>');
    const focused = () => document.activeElement?.id || document.activeElement?.className;
    document.getElementById('opener')?.focus();
    modal.show({ component: 'tax', closable: false });
    modal.show('tax');
    await shown(2);
    await vi.waitFor(() => expect(focused()).toBe('modal-content'));
    // Tab goes from the sheet to its first button, Shift+Tab wraps round from there to the close
    // icon, which is last, and Tab wraps back to the first.
    const way = [false, true, false].map((back) => {
      press('Tab', back);
      return focused();
    });
    expect(way).toEqual(['first', 'modalClose', 'first']);
    // The first Escape closes the upper dialog. The second meets the one with `closable: false`,
    // which stays until `destroy` removes it and the focus returns to the opener.
    press('Escape');
    press('Escape');
    expect(dialogs().length).toBe(1);
    modal.destroy();
    expect(focused()).toBe('opener');
  });

  it('can be left by keyboard: from a field that came late, by a question that takes the focus', async () => {
    const isReady = signal(false);
    @Component({
      template: `<h3 class="modal-head">Payment</h3>
        @if (isReady()) {
          <input id="amount" />
        }
        <button id="cancel">Cancel</button>`,
    })
    class PaymentDialog {
      readonly isReady = isReady;
      readonly hasChanges = () => true;
    }
    document.body.insertAdjacentHTML('beforeend', '<button id="opener"></button>');
    const focused = () => document.activeElement?.id || document.activeElement?.className;
    document.getElementById('opener')?.focus();
    modal.show({ component: PaymentDialog });
    await vi.waitFor(() => expect(focused()).toBe('modal-content'));
    // The field appears above the button that was there first, while the sheet has the focus. Tab
    // must look up the elements anew to reach it.
    isReady.set(true);
    await vi.waitFor(() => expect(document.getElementById('amount')).toBeTruthy());
    press('Tab');
    expect(focused()).toBe('amount');

    press('Escape');
    await vi.waitFor(() => expect(focused()).toContain('qix-alert'));
    // The question has the focus now, so this Escape dismisses it and not the dialog, and the
    // focus returns to the field.
    press('Escape');
    await vi.waitFor(() => expect(focused()).toBe('amount'));
    expect(dialogs().length).toBe(1);

    press('Escape');
    await vi.waitFor(() => expect(focused()).toContain('qix-alert'));
    const yes = document.getElementById('alertBtn0');
    // A scripted `click` doesn't move the focus, so the button is focused first. The focus then
    // lies in the question when both close, and still has to find its way to the opener.
    yes?.focus();
    yes?.click();
    await vi.waitFor(() => expect(dialogs().length).toBe(0));
    expect(focused()).toBe('opener');
  });
});
