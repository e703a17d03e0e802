/*
 * Checks when the spinner appears, offers its close button and ends, with fake timers in place of
 * real waiting. The tests switch it through `ConfigService` and look at the rendered elements.
 * Signing a user in comes first where the spinner is expected to show.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { ConfigService } from '../company/config.service';
import { newUser } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { SpinnerComponent } from './spinner.component';

describe('SpinnerComponent', () => {
  let fixture: ComponentFixture<SpinnerComponent>;
  let config: ConfigService;

  const find = (selector: string) =>
    (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>(selector);
  const shown = () => !!find('.pageload');
  // The async variant also lets promises run between the timers, so the page is rendered by the
  // time the test looks.
  const after = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

  beforeEach(() => {
    // Must come before the component is created, so that its timers are fake ones.
    vi.useFakeTimers();
    TestBed.configureTestingModule({ providers: [provideTranslateService()] });
    config = TestBed.inject(ConfigService);
    fixture = TestBed.createComponent(SpinnerComponent);
  });
  afterEach(() => vi.useRealTimers());

  it('offers to close after 8 s and closes itself after 12, and so for each new wait', async () => {
    TestBed.inject(UserService).setAuthorizedUser(newUser());
    // The second pass would fail if the first left its timers or its close button behind.
    for (let wait = 0; wait < 2; wait++) {
      config.spinnerOn();
      await after(7.9);
      expect([shown(), !!find('.icon-x')]).toEqual([true, false]);
      // Now at 8.1 s, just past the limit of 8; the 4 s below lead to 12.1, just past 12.
      await after(0.2);
      expect(find('.icon-x')).toBeTruthy();
      await after(4);
      expect([shown(), config.showSpinner()]).toEqual([false, false]);
    }
  });

  it('counts on while it is away for a moment', async () => {
    TestBed.inject(UserService).setAuthorizedUser(newUser());
    config.spinnerOn();
    await after(1);
    config.spinnerOff();
    await after(4);
    expect(shown()).toBe(false);
    config.spinnerOn();
    // 1 + 4 + 3.1 makes 8.1 s since the first start, though the spinner was visible for only 4.1
    // of them.
    await after(3.1);
    expect(find('.icon-x')).toBeTruthy();
    find('.icon-x')?.click();
    await after(0.1);
    expect(shown()).toBe(false);
  });

  it('leaves the sign-in screens alone', async () => {
    config.spinnerOn();
    // Longer than the 12 s limit: without a signed-in user no timer starts, so the request for a
    // spinner is still there.
    await after(13);
    expect([shown(), config.showSpinner()]).toEqual([false, true]);
  });
});
