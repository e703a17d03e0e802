import { Service } from '@angular/core';
import { Observable, Subject } from 'rxjs';
import type { AppEvents, AppLatch } from './app-events';
import { hostOf } from './host';
import { copy } from './records';

export type Device = 'Windows Phone' | 'Android' | 'iOS' | 'Web' | '';

/**
 * Connects services without direct references: named signals that any service emits and any number of others listen to,
 * latches that a service completes once and others wait for, and named locks.
 */
@Service()
export class CoreService {
  private readonly streams = new Map<string, Subject<unknown>>();
  private readonly latches = new Map<string, unknown>();
  private readonly latchWaiters = new Map<string, ((value: unknown) => void)[]>();
  private readonly timers = new Map<unknown, ReturnType<typeof setTimeout>>();
  private readonly host = hostOf(globalThis);

  readonly storage = this.host.storage;
  readonly navigator = this.host.navigator;

  deviceID = '';
  device: Device = '';
  version = '1.0.0';
  appVersion = '';
  dateVersion = '';

  constructor() {
    this.deviceID = this.storage.getItem('deviceID') || this.UUID();
    try {
      this.storage.setItem('deviceID', this.deviceID);
    } catch (error) {
      console.error(error); // storage full: the app starts all the same
    }
    this.detectDevice();
  }

  // ── signals ──

  /** Delivers the value to the present listeners of a named signal; later ones don't get it. */
  emit<Name extends keyof AppEvents>(
    name: Name,
    ...[value]: undefined extends AppEvents[Name] ? [AppEvents[Name]?] : [AppEvents[Name]]
  ): void {
    this.stream(name).next(value);
  }

  on<Name extends keyof AppEvents>(name: Name): Observable<AppEvents[Name]> {
    return this.stream(name).asObservable() as Observable<AppEvents[Name]>;
  }

  private stream(name: string): Subject<unknown> {
    let stream = this.streams.get(name);
    if (!stream) this.streams.set(name, (stream = new Subject()));
    return stream;
  }

  // ── latches ──

  complete(name: AppLatch, value: unknown = true): void {
    this.latches.set(name, value);
    const waiters = this.latchWaiters.get(name) ?? [];
    this.latchWaiters.delete(name);
    waiters.forEach((resolve) => resolve(value));
  }

  onComplete<T = unknown>(name: AppLatch): Promise<T> {
    const value = this.latches.get(name);
    if (value) return Promise.resolve(value as T);
    return new Promise((resolve) => {
      const waiters = this.latchWaiters.get(name) ?? [];
      this.latchWaiters.set(name, [...waiters, resolve as (value: unknown) => void]);
    });
  }

  completed(name: AppLatch): unknown {
    return this.latches.get(name);
  }

  clearCompleted(name: AppLatch): void {
    this.latches.delete(name);
  }

  // ── utilities ──

  /**
   * Debounces callbacks: of a burst of calls with one key only the last callback runs, `delay` ms after the last call.
   */
  afterWhile(callback: () => void): void;
  afterWhile(key: string | object, callback: () => void, delay?: number): void;
  afterWhile(key: unknown, callback?: unknown, delay: unknown = 1000): void {
    if (typeof key === 'function') [key, callback, delay] = ['common', key, 1000];
    if (typeof callback !== 'function' || typeof delay !== 'number') return;
    if (typeof key !== 'string' && (typeof key !== 'object' || !key)) {
      console.warn('badly configured after while');
      return;
    }
    clearTimeout(this.timers.get(key));
    const run = callback as () => void;
    this.timers.set(
      key,
      setTimeout(() => {
        this.timers.delete(key);
        run();
      }, delay),
    );
  }

  UUID(): string {
    if ('randomUUID' in crypto) return crypto.randomUUID();
    return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => {
      const digit = Math.floor(Math.random() * 16);
      return (place === 'x' ? digit : (digit & 3) | 8).toString(16);
    });
  }

  // ── device and version ──

  detectDevice(): void {
    const agent = this.navigator.userAgent || this.navigator.vendor;
    if (/windows phone/i.test(agent)) this.device = 'Windows Phone';
    else if (/android/i.test(agent)) this.device = 'Android';
    else if (/iPad|iPhone|iPod/.test(agent)) this.device = 'iOS';
    else this.device = 'Web';
  }

  setAppVersion(version: string): void {
    this.appVersion = version;
    this.setVersion();
  }

  setVersion(): void {
    this.version = [this.appVersion, this.dateVersion].filter(Boolean).join(' ');
  }

  // Part of the service's interface, not used by the app's screens.

  private readonly locks = new Map<string, (() => void)[]>();
  readonly document = this.host.document;
  readonly window = this.host.window;
  readonly ssr = this.host.ssr;
  readonly linkCollections: string[] = [];
  readonly linkRealCollectionName: Record<string, string> = {};

  /** The ids of each linked collection. The lists are changed in place, so whoever holds one sees every change. */
  readonly linkIds: Record<string, unknown[]> = {};

  /** Ends a named signal's stream for all its listeners. */
  off(name: keyof AppEvents): void {
    const stream = this.streams.get(name);
    this.streams.delete(name);
    stream?.complete();
  }

  lock(name: string): void {
    if (!this.locks.has(name)) this.locks.set(name, []);
  }

  unlock(name: string): void {
    const waiters = this.locks.get(name) ?? [];
    this.locks.delete(name);
    waiters.forEach((resolve) => resolve());
  }

  onUnlock(name: string): Promise<void> {
    const waiters = this.locks.get(name);
    return waiters ? new Promise((resolve) => waiters.push(resolve)) : Promise.resolve();
  }

  locked(name: string): boolean {
    return this.locks.has(name);
  }

  /**
   * Keeps the ids of a collection in `linkIds`, from its latch "…_loaded" on, and updates them at its signal
   * "…_changed".
   */
  addLink(name: string, ids: () => unknown[], realName = ''): void {
    this.linkCollections.push(name);
    this.linkRealCollectionName[name] = realName || name;
    const key = name.toLowerCase();
    void this.onComplete(`${key}_loaded`).then(() => (this.linkIds[name] = ids()));
    this.on(`${key}_changed`).subscribe(() => {
      const list = this.linkIds[name];
      if (!list) return;
      const now = [...ids()]; // it may be the very list
      list.length = 0;
      now.forEach((id) => list.push(id));
    });
  }

  /** Merges the source into the target, record by record; lists, dates and plain values are replaced. */
  copy(source: object, target: object): void {
    copy(source, target);
  }

  /** Lists a record's values (or keys) without the empty ones; 0 and false stay. */
  ota(value: unknown, keysOnly = false): unknown[] {
    if (Array.isArray(value)) return value;
    if (!value || typeof value !== 'object') return [];
    return Object.entries(value)
      .filter(([, v]) => v || typeof v === 'number' || typeof v === 'boolean')
      .map(([key, v]) => (keysOnly ? key : v));
  }

  /** Returns the elements of `list` whose field doesn't occur in `remove`. */
  splice<T>(remove: T[], list: T[], field = '_id'): T[] {
    if (!Array.isArray(remove) || !Array.isArray(list)) return list;
    const value = (item: T) => (item as Record<string, unknown>)[field];
    const gone = new Set(remove.map(value));
    return list.filter((item) => !gone.has(value(item)));
  }

  /** Makes one text from a set of ids, whatever their order. */
  ids2id(...ids: (string | number)[]): string {
    const start = (id: string | number) => Number(String(id).slice(0, 8));
    return [...ids].sort((a, b) => start(a) - start(b)).join(',');
  }

  isMobile(): boolean {
    return this.device !== 'Web' && this.device !== '';
  }

  isTablet(): boolean {
    return this.isIos() && this.navigator.userAgent.includes('iPad');
  }

  isWeb(): boolean {
    return this.device === 'Web';
  }

  isAndroid(): boolean {
    return this.device === 'Android';
  }

  isIos(): boolean {
    return this.device === 'iOS';
  }

  setDateVersion(version: string): void {
    this.dateVersion = version;
    this.setVersion();
  }
}
