import {
  HttpBackend,
  HttpErrorResponse,
  HttpRequest,
  HttpResponse,
  provideHttpClient,
  withInterceptors,
} from '@angular/common/http';
import { Provider, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject, from, Observable, of, switchMap, throwError } from 'rxjs';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { DEVICE_FILES, DeviceFilesAbility } from '../core/platform/device-files';
import { PLATFORM } from '../core/platform/platform';
import { PROBE } from '../core/server-probe.service';
import { timeLimitInterceptor } from '../core/time-limit.interceptor';
import { ConfigService } from '../company/config.service';
import { UserService } from '../signin/user.service';
import { MARK } from './replay/outcome';
import { ReplayService } from './replay/replay.service';

/** A reply, or the HTTP status of a failure. */
export type Answer = object | number;
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- a test reads what it expects
type Body = any;

/** The company's server: writes down who sent what, and answers as told. */
export class Server {
  readonly log: [user: string | null, path: string, body?: Body][] = [];
  answer: (path: string, body: Body) => Answer | Promise<Answer> = () => ({ status: true });
  isAway = false;

  handle({ url, body, headers }: HttpRequest<unknown>): Observable<HttpResponse<unknown>> {
    const path = url.replace(/^https:\/\/[^/]*(\/app)?/, '');
    const answer = async () => {
      if (path === '/settings/online') return this.isAway ? 0 : { status: true };
      const read = body instanceof FormData ? await fieldsOf(body) : body;
      const user = headers.get('authorization');
      this.log.push(read ? [user, path, read] : [user, path]);
      return this.isAway ? 0 : this.answer(path, read);
    };
    return from(answer()).pipe(
      switchMap((answer) =>
        typeof answer === 'number'
          ? throwError(() => new HttpErrorResponse({ status: answer }))
          : [new HttpResponse({ body: answer })],
      ),
    );
  }

  /** Lets a path wait for its answer, and returns the function that gives it. */
  waitWith(path: string): (answer: Answer) => void {
    let give!: (answer: Answer) => void;
    const later = new Promise<Answer>((resolve) => (give = resolve));
    const others = this.answer;
    this.answer = (asked, body) => (asked === path ? later : others(asked, body));
    return (answer) => {
      this.answer = others;
      give(answer);
    };
  }

  get paths(): string[] {
    return this.log.map(([, path]) => path);
  }

  bodiesOf(path: string): Body[] {
    return this.log.filter(([, asked]) => asked === path).map(([, , body]) => body);
  }
}

/** Fields of a form, in which a file stands as its text. */
async function fieldsOf(form: FormData): Promise<object> {
  const fields = [...(form as unknown as Map<string, string | Blob>)]
    .filter(([name]) => name !== MARK)
    .map(async ([name, value]) => [name, typeof value === 'string' ? value : await value.text()]);
  return Object.fromEntries(await Promise.all(fields));
}

/** A phone with the app on it, signed in as "ann" and online. What it stores outlasts `start`. */
export class Device {
  readonly server = new Server();
  /** Texts of the alerts that the user has seen. */
  told: string[] = [];
  readonly files = new Map<string, Blob>();
  private starts = 0;
  private readonly isOnline = signal(true);
  private readonly isOnline$ = new BehaviorSubject(true);

  constructor(private readonly providers: Provider[] = []) {
    localStorage.clear();
    this.start();
    this.signIn('ann');
  }

  get replay(): ReplayService {
    return TestBed.inject(ReplayService);
  }

  start(): void {
    // A replay of the app that has ended must not go on beside the new one.
    const start = ++this.starts;
    const isOnline = () => this.isOnline() && start === this.starts;
    const tell = (alert: string | { text: string }) =>
      void this.told.push(typeof alert === 'string' ? alert : alert.text);
    const files: DeviceFilesAbility = {
      read: async (path) => this.files.get(path) ?? null,
      write: async (path, bytes) => void this.files.set(path, bytes),
      remove: async (path) => void this.files.delete(path),
      removeFolder: async (folder) =>
        this.files.forEach((_, path) => path.startsWith(`${folder}/`) && this.files.delete(path)),
    };
    const [isOnline$, nothing] = [this.isOnline$, () => undefined];
    TestBed.resetTestingModule().configureTestingModule({
      providers: [
        ...this.providers,
        provideHttpClient(withInterceptors([timeLimitInterceptor])),
        { provide: PROBE, useValue: () => of(true) },
        { provide: HttpBackend, useValue: this.server },
        { provide: PLATFORM, useValue: 'android' },
        { provide: DEVICE_FILES, useValue: files },
        { provide: NetworkService, useValue: { isOnline, isOnline$, isConnected: isOnline } },
        {
          provide: ConfigService,
          useValue: {
            ...{ url: () => 'https://oak.example/', done: () => false },
            modalSpinner: signal(false),
          },
        },
        { provide: UserService, useValue: { UserId: () => localStorage.getItem('quorv_user_id') } },
        { provide: TranslateService, useValue: { instant: (key: string) => key } },
        {
          provide: AlertService,
          useValue: {
            ...{ destroy: nothing, destroyLoading: nothing },
            ...{ info: tell, success: tell, error: tell, warning: tell, show: tell },
          },
        },
      ],
    });
    TestBed.inject(ReplayService);
  }

  /** Switches the network on or off. Resolves when the replay that this starts has ended. */
  async online(value: boolean): Promise<void> {
    // waits until a replay that has begun without network has ended
    if (value && !this.isOnline()) await this.replay.sync();
    this.isOnline.set(value);
    this.isOnline$.next(value);
    TestBed.inject(CoreService).emit('online', value);
    await this.replay.sync(); // gives the replay that "online" has asked for, as it hasn't begun yet
  }

  /** Sends nothing more, and tells nobody: as when the app has been killed. */
  cutOff(): void {
    this.isOnline.set(false);
  }

  signIn(user: string, company = 'oak'): void {
    const http = TestBed.inject(HttpService);
    http.setUrl(`https://${company}.example/app`);
    http.set('authorization', user);
    localStorage.setItem('quorv_user_id', user);
  }

  signOut(): void {
    const http = TestBed.inject(HttpService);
    http.remove('authorization');
    http.removeUrl();
    localStorage.removeItem('quorv_user_id');
    TestBed.inject(CoreService).emit('logout');
  }
}

/** From now on the web view's storage holds no more than `room` characters; by default, what it holds now. */
export function limitStorage(room = Object.values(localStorage).join('').length): void {
  const { getItem, setItem } = Storage.prototype;
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    const others = Object.keys(this).filter((other) => other !== key);
    const used = others.reduce((sum, other) => sum + getItem.call(this, other)!.length, 0);
    if (used + text.length > room) throw new DOMException('full', 'QuotaExceededError');
    setItem.call(this, key, text);
  });
}

export const stored = <T>(key: string) =>
  JSON.parse(localStorage.getItem(`quorvin_${key}`) ?? 'null') as T;
