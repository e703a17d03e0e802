/*
 * Plays a phone to the push service and follows tokens to the server, and taps and messages to
 * their screens. startPhone sets up an Android app with a recorder for push and starts the
 * service; a test then sends events through phone.tell or tap and looks at the requests or the
 * router's URL. showRoot is a separate step, so that a tap can come before, during or after the
 * first navigation. The routes have no screens but keep the real guards, so a URL is reached only
 * by a user who may open it.
 */
import { TestBed } from '@angular/core/testing';
import { CanActivateFn, Router, Routes } from '@angular/router';
import { AlertOptions, AlertService } from '../../core/alert/alert.service';
import { environment } from '../../core/environment';
import { HttpService } from '../../core/http.service';
import { ModalService } from '../../core/modal/modal.service';
import { PLATFORM } from '../../core/platform/platform';
import { PUSH } from '../../core/platform/push';
import { RecordingPush } from '../../core/platform/recording.testing';
import { EventsService } from '../../fieldwork/events.service';
import { SessionService } from '../../signin/session.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../../signin/session.testing';
import { AppRootComponent } from '../app-root.component';
import {
  AuthorizedGuard,
  EstimatorGuard,
  FieldworkerGuard,
  GuestGuard,
} from '../routes/app.guards';
import { PushNotificationsService } from './push-notifications.service';

/**
 * The child '**' takes whatever follows the path, so an address can be reached without a screen,
 * while the guard still decides.
 */
const area = (path: string, guard: CanActivateFn) => ({
  path,
  canActivate: [guard],
  children: [{ path: '**', children: [] }],
});
/**
 * The order matters, as the router takes the first match: the last area accepts every address, and
 * further up it would keep the estimator and fieldworker guards from running.
 */
const routes: Routes = [
  { path: '', pathMatch: 'full', canActivate: [GuestGuard], children: [] },
  area('estimator', EstimatorGuard),
  area('fieldworker', FieldworkerGuard),
  area('', AuthorizedGuard),
];

/**
 * The content travels as JSON text inside data, so the service has to parse it before it knows the
 * action.
 */
const message = (action: string, params: object, id?: string) => ({
  id,
  data: { quorvin_data: JSON.stringify({ action, params, message: { body: 'For you' } }) },
});
/**
 * Has a fixed id, so sending it twice means the same notification twice.
 */
const task = message('Agenda/est', { task_id: 9 }, 'one');
const failedMail = (mail: object) => message('Email/fail', { mail });

function startPhone(kept: Record<string, string> = signedIn(), phone = new RecordingPush()) {
  const server = startApp(kept, [
    { provide: PLATFORM, useValue: 'android' },
    { provide: PUSH, useValue: phone },
  ]);
  const router = TestBed.inject(Router);
  router.resetConfig(routes);
  const service = TestBed.inject(PushNotificationsService);
  return {
    phone,
    server,
    router,
    service,
    started: service.initPushNotifications(),
    // match also removes the requests it finds, so a second call returns only those made since the
    // first.
    registrations: () => server.match(({ url }) => url.startsWith(`${COMPANY}/auth/device/`)),
    tap: (notification: object, actionId = 'tap') =>
      phone.tell(({ onAction }) => onAction({ actionId, notification })),
  };
}

/** Starts the app after its initializer has run. */
function showRoot(): void {
  // Tests can tell from the removal of this element that the app has started.
  document.body.innerHTML = '<div id="initialPageLoader"></div>';
  TestBed.createComponent(AppRootComponent).autoDetectChanges();
  TestBed.inject(Router).initialNavigation();
}

const standsOn = (url: string) => vi.waitFor(() => expect(TestBed.inject(Router).url).toBe(url));
/**
 * Lets the promise callbacks that are already queued run first. It needs real timers: with a faked
 * clock it would wait until the clock is advanced.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  localStorage.clear();
  environment.push = true;
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  environment.push = false;
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('the token', () => {
  // wait is the time in milliseconds at which the answer is there. An event comes at 400, and
  // without one the service gives up at 5000. A row without a token expects null.
  it.each<
    [what: string, answer: 'granted' | 'denied', event: string, wait: number, token?: string]
  >([
    ['is given when it comes', 'granted', 'token', 400, 'phone:1'],
    ['is waited for five seconds', 'granted', '', 5000],
    ['isn’t waited for when the registration has failed', 'granted', 'error', 400],
    ['isn’t waited for when the user wants no messages', 'denied', '', 0],
  ])('%s', async (_, answer, event, wait, token) => {
    vi.useFakeTimers({ now: 0 });
    const asking = Object.assign(new RecordingPush(), { state: 'prompt', answer });
    const { phone, service } = startPhone({}, asking);
    // Notes the time when the answer comes, not when the test reads it. The clock starts at 0, so
    // this is also the length of the wait.
    const given = service.getNotificationsToken().then((token) => [token, Date.now()]);
    await vi.advanceTimersByTimeAsync(400);
    if (event === 'token') phone.tell(({ onToken }) => onToken('phone:1'));
    if (event === 'error') phone.tell(({ onRegistrationError }) => onRegistrationError({}));
    await vi.advanceTimersByTimeAsync(9000);
    expect(await given).toEqual([token ?? null, wait]);
  });

  it('goes to the server however late it comes, again when it changes, and nothing in its place', async () => {
    vi.useFakeTimers();
    const { phone, registrations } = startPhone();
    // Goes past the five seconds that the service waits, so the tokens below come late. A
    // substitute sent meanwhile would show up among the requests.
    await vi.advanceTimersByTimeAsync(9000);
    vi.useRealTimers();
    // Three events, but two requests are expected: the repeated phone:1 isn't sent again.
    for (const token of ['phone:1', 'phone:1', 'phone:2']) {
      phone.tell(({ onToken }) => onToken(token));
      await vi.dynamicImportSettled();
    }
    const sent = registrations().map(({ request: { url, headers } }) => [
      url.split('/').pop(),
      headers.get('Firebase-Token'),
      headers.get('Authorization'),
    ]);
    expect(sent).toEqual([
      ['phone:1', 'phone:1', tokenOf()],
      ['phone:2', 'phone:2', tokenOf()],
    ]);
  });

  it('goes again after a refresh, as the server has refused it with the expired access token', async () => {
    // exp counts seconds since 1970, so 1000 is long past.
    const [expired, renewed] = [tokenOf({ exp: 1000 }), tokenOf()];
    const refusal = [{ message: 'Expired Token' }, { status: 401, statusText: 'No' }] as const;
    const { phone, server, started } = startPhone(signedIn(expired));
    const asked = (path: string) => vi.waitFor(() => server.expectOne(COMPANY + path));
    await started;
    phone.tell(({ onToken }) => onToken('phone:1'));
    (await asked('/auth/device/phone:1')).flush(...refusal);

    // An ordinary request runs into the expired token too and brings about the refresh. After that
    // the device must be registered again, with the renewed token.
    TestBed.inject(HttpService).get('/tags');
    (await asked('/tags')).flush(...refusal);
    (await asked('/token/refresh')).flush({ status: true, data: { Token: renewed } });
    const { request } = await asked('/auth/device/phone:1');
    expect(request.headers.get('Authorization')).toBe(renewed);
  });

  it('waits for a sign-in, which adds no second listener', async () => {
    const { phone, started, registrations } = startPhone({});
    await started;
    phone.tell(({ onToken }) => onToken('phone:1'));
    await vi.dynamicImportSettled();
    expect(registrations()).toEqual([]);

    // The phone doesn't repeat its token here, so the service must have kept the one from before
    // the sign-in.
    void TestBed.inject(SessionService).start(tokenOf(), COMPANY);
    await vi.dynamicImportSettled();
    expect(registrations().map(({ request }) => request.url)).toEqual([
      `${COMPANY}/auth/device/phone:1`,
    ]);
    // The sign-in registers the device a second time but keeps the first listener.
    expect([phone.given('register').length, phone.given('listen').length]).toEqual([2, 1]);
  });
});

describe('a tap', () => {
  // In the second case the id is full of characters with a meaning in URLs. It must stay one path
  // segment, so "/" becomes %2F and "?" becomes %3F, while ":" may stay.
  it.each([
    [message('Chat/message', { from: 4 }), '/chat/4?tab=1&getUnread=1'],
    [
      message('Agenda/est', { task_id: '../../x(a:b);c?d#e' }),
      '/estimator/task/..%2F..%2Fx%28a:b%29%3Bc%3Fd%23e',
    ],
    [
      failedMail({
        entityType: 'workorder',
        entityId: 8,
        teamId: 2,
        date: '2026-05-04',
        startTime: '08:00',
        workorderId: 30,
      }),
      '/estimator/workorder/appointment?team_id=2&date=2026-05-04&workorder_id=30&start_time=08:00&event_id=8',
    ],
  ])('opens its screen (%#)', async (notification, url) => {
    const { router, tap } = startPhone();
    // Starts on a page with a query of its own, which mustn't get into the new address.
    await router.navigateByUrl('/profile?tab=1');
    tap(notification);
    await standsOn(url);
  });

  it('makes a job the current one', async () => {
    const { tap } = startPhone(signedIn(tokenOf(), { id: 7, isFieldworker: true }));
    const events = TestBed.inject(EventsService);
    // The leader is the signed-in user, 7. The job's id comes as the text '5' and must end up as
    // the number 5.
    tap(failedMail({ entityType: 'job', leaderId: 7, jobId: '5' }));
    await vi.waitFor(() => expect(events.jobId).toBe(5));
  });

  it('leads to sign-in when nobody is signed in, and isn’t kept for the next user', async () => {
    const { router, tap } = startPhone({});
    await router.navigateByUrl('/');
    tap(task);
    await settled();
    // Nothing may be stored either, or the next user to sign in would be led to this task.
    expect([router.url, localStorage.getItem('memorizeUrl')]).toEqual(['/', null]);
  });

  it('counts once within a second, and a dismissal not at all', async () => {
    const { router, tap } = startPhone();
    await router.navigateByUrl('/profile');
    const navigate = vi.spyOn(router, 'navigateByUrl');
    vi.useFakeTimers();
    // Has another id, so it can't pass for a repetition of the task: if it counted, there would be
    // two navigations below.
    tap({ ...task, id: 'other' }, 'dismiss');
    tap(task);
    tap(task);
    await vi.advanceTimersByTimeAsync(1000);
    expect(navigate).toHaveBeenCalledTimes(1);
    // The same notification counts again now that the second is over.
    tap(task);
    await vi.advanceTimersByTimeAsync(0);
    expect(navigate).toHaveBeenCalledTimes(2);
  });

  describe.each<Record<string, string>>([{ memorizeUrl: '/estimator/lead/list' }, {}])(
    'that starts the app, with %j kept,',
    (kept) => {
      // The tap must win over the kept address as well: stored before the root exists, sent while
      // the first navigation runs, or sent when it has ended.
      it.each(['before', 'during', 'after'])('wins %s the first navigation', async (when) => {
        const { router, tap } = startPhone({ ...signedIn(), ...kept });
        if (when !== 'before') showRoot();
        if (when === 'after') await vi.waitUntil(() => router.navigated);
        // a task opens for an estimator only: the user must be back by then
        tap(failedMail({ entityType: 'task', taskId: 9 }));
        if (when === 'before') await settled().then(showRoot);
        await vi.waitUntil(() => !document.getElementById('initialPageLoader'));
        // Waits one more turn, so that a late return to the kept page would show in the URL.
        await settled();
        expect(router.url).toBe('/estimator/task/9');
      });
    },
  );

  it('outlasts the restart after a long pause', async () => {
    const { router, tap } = startPhone();
    await router.navigateByUrl('/profile');
    // the page goes before it is over
    vi.spyOn(router, 'navigateByUrl').mockReturnValue(new Promise(() => undefined));
    tap(task);
    await settled();

    // Gets only the default sign-in entries, so the task can come only from what the tap has
    // stored.
    startPhone();
    showRoot();
    await standsOn('/estimator/task/9');
  });

  it('isn’t opened by the next start if the user has stayed in a dialog', async () => {
    const { router, tap } = startPhone();
    await router.navigateByUrl('/profile');
    // false means that the user has stayed in the dialog, so the navigation is off.
    const leaveAll = vi.spyOn(TestBed.inject(ModalService), 'leaveAll').mockResolvedValue(false);
    tap(task);
    await vi.waitFor(() => expect(leaveAll).toHaveBeenCalled());
    await settled();
    // The page on which the user has stayed is kept again, and not the task.
    expect(localStorage.getItem('memorizeUrl')).toBe('/profile');
  });
});

describe('a message while the app is open', () => {
  async function receive(kept: Record<string, string>, ...notifications: object[]) {
    const { phone, router } = startPhone(kept);
    await router.navigateByUrl('/profile');
    // Resolves as if no button had been pressed, so the app must stay where it is.
    const show = vi.spyOn(TestBed.inject(AlertService), 'show').mockResolvedValue(undefined);
    for (const one of notifications) phone.tell(({ onReceived }) => onReceived(one));
    await vi.dynamicImportSettled();
    return show.mock.calls.map(([alert]) => alert as AlertOptions);
  }

  it('asks once, without a time-out, and goes only when told to', async () => {
    // Neither the repeated task nor the chat message may add a second question.
    const asked = await receive(signedIn(), task, task, message('Chat/message', { from: 4 }));
    expect(asked).toMatchObject([
      { type: 'question', text: 'For you', timeout: 0, buttons: [{ text: 'Go' }] },
    ]);
    expect(TestBed.inject(Router).url).toBe('/profile');
    // Presses the button by hand, as the replaced alert shows none.
    asked[0].buttons?.[0].callback?.();
    await standsOn('/estimator/task/9');
  });

  it('isn’t shown after the sign-out', async () => {
    // Without session entries nobody is signed in, so the message is dropped.
    expect(await receive({}, task)).toEqual([]);
  });
});
