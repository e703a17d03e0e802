import { inject, Service } from '@angular/core';
import type { AlertOptions } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { LocalStorageService } from '../core/local-storage.service';
import { currentOwner } from './cache/own-records';

/** Storage key of the alerts that haven't been closed, by their users. */
const UNREAD = 'unread_alerts';

interface LastingAlert extends Pick<AlertOptions, 'text' | 'type' | 'timeout' | 'position'> {
  /** Key of the alert, as in `AlertOptions`. */
  unique: string;
  /** What the text tells, for whoever adds to it. */
  about?: unknown;
}

/**
 * Shows alerts that are there until they have been closed, also when the app restarts meanwhile: the phone may be in a pocket
 * when they come.
 */
@Service()
export class LastingAlertsService {
  private readonly alert = inject(AlertService);
  private readonly http = inject(HttpService);
  private readonly storage = inject(LocalStorageService);
  /** The alerts on the screen, by their keys. */
  private readonly open = new Map<string, AlertOptions>();

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.open.clear());
  }

  show(alert: LastingAlert): void {
    const owner = currentOwner(this.http);
    this.keep(owner, alert.unique, alert);
    this.put(owner, alert);
  }

  /** Closes an alert that no longer holds. */
  close(unique: string): void {
    this.open.get(unique)?.close?.();
    this.open.delete(unique);
    this.keep(currentOwner(this.http), unique);
  }

  /** The alert with this key, if the user hasn't closed it. */
  unread(unique: string): LastingAlert | undefined {
    return this.all()[currentOwner(this.http)]?.find((alert) => alert.unique === unique);
  }

  /** Shows the alerts that were still there when the app ended, or when the user signed out. */
  showAgain(): void {
    const owner = currentOwner(this.http);
    for (const alert of this.all()[owner] ?? [])
      if (!this.open.has(alert.unique)) this.put(owner, alert);
  }

  private put(owner: string, { about: _, ...alert }: LastingAlert): void {
    const onClose = () => {
      // the countdown of a brief alert goes on when another one has taken its place
      if (this.open.get(alert.unique) !== options) return;
      this.open.delete(alert.unique);
      this.keep(owner, alert.unique);
    };
    const options: AlertOptions = { ...alert, onClose };
    this.open.set(alert.unique, options);
    void this.alert.show(options);
  }

  private all(): Record<string, LastingAlert[]> {
    return this.storage.get(UNREAD) || {};
  }

  /** Stores an alert in place of the one with the same key, or only removes that. */
  private keep(owner: string, unique: string, alert?: LastingAlert): void {
    const { [owner]: own = [], ...others } = this.all();
    const kept = [...own.filter((one) => one.unique !== unique), ...(alert ? [alert] : [])];
    this.storage.set(UNREAD, kept.length ? { ...others, [owner]: kept } : others);
  }
}
