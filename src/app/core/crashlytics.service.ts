import { inject, Service } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { APP_LIFE } from './platform/app-life';
import { CRASH_REPORTS, CustomKeyOptions } from './platform/crash-reports';

export const crashCustomKeys = Object.freeze({
  buttonPressed: 'button_pressed',
  dataLength: 'data_length',
  serviceInit: 'on_service_init',
  scheme: 'on_scheme_issue',
});

export interface CrashReport {
  customKeyOptions?: CustomKeyOptions;
  userIdOptions?: { userId: string };
  crashLogOptions?: { message: string };
}

/** The user's data that goes into crash reports. */
export interface CrashUser {
  companyUrl: string;
  name: string;
  email: string;
  roles: object;
}

/**
 * Session storage key that says that this run of the app has checked for an earlier crash. It outlasts a reload of the
 * page, such as the one after a long pause.
 */
const ASKED_KEY = 'quorv_crash_asked';

/** Sends crashes and chosen problems to the crash service. In a browser, and in a build without it, nothing is sent. */
@Service()
export class CrashlyticsService {
  private readonly reports = inject(CRASH_REPORTS);
  private readonly appLife = inject(APP_LIFE);
  private user = (): CrashUser => ({ companyUrl: '', name: '', email: '', roles: {} });

  readonly crashCustomKeys = crashCustomKeys;
  /** Details that are sent with the next crash or exception. */
  readonly setCrushReport = new BehaviorSubject<CrashReport>({});
  serviceIsInit = false;

  initCrashLytics(user: () => CrashUser): void {
    this.user = user;
    if (!this.serviceIsInit) void this.switchOn('on service init previous run was crashed');
    this.appLife.onActive((isActive) => void this.switchOn(`App state change on: ${isActive}`));
    this.setCrushReport.subscribe((report) => this.apply(report));
  }

  createCustomKeyOptions(key: unknown, value: unknown): CrashReport['customKeyOptions'] {
    if (typeof key !== 'string') return undefined;
    if (typeof value === 'string') return { key, value, type: 'string' };
    if (typeof value === 'boolean') return { key, value, type: 'boolean' };
    return typeof value === 'number' ? { key, value, type: numberType(value) } : undefined;
  }

  createUserIdOptions(additionalInfo: unknown): CrashReport['userIdOptions'] {
    if (typeof additionalInfo !== 'string') return undefined;
    const { companyUrl, name, email, roles } = this.user();
    return {
      userId:
        `company url: ${companyUrl} user name: ${name} user email: ${email}` +
        ` user role: ${JSON.stringify(roles)} additionalInfo: ${additionalInfo}`,
    };
  }

  createLogOptions(message: unknown): CrashReport['crashLogOptions'] {
    return typeof message === 'string' ? { message } : undefined;
  }

  getButtonPressedKeyWithName(name: unknown): string {
    return (typeof name === 'string' ? name : '') + crashCustomKeys.buttonPressed;
  }

  private async switchOn(reason: string): Promise<void> {
    if (!this.reports) return;
    try {
      await this.reports.enable();
      this.serviceIsInit = true;
      if (sessionStorage.getItem(ASKED_KEY)) return;
      sessionStorage.setItem(ASKED_KEY, '1');
      if (!(await this.reports.didCrashOnPreviousExecution())) return;
      this.setCrushReport.next({
        customKeyOptions: this.createCustomKeyOptions(crashCustomKeys.serviceInit, 'some value'),
        userIdOptions: this.createUserIdOptions('user id there'),
        crashLogOptions: this.createLogOptions(reason),
      });
    } catch (error) {
      console.error(error);
    }
  }

  private apply({ customKeyOptions, userIdOptions, crashLogOptions }: CrashReport): void {
    const failed = (text: string) => (error: unknown) => console.error(text, error);
    if (customKeyOptions) {
      this.reports
        ?.setCustomKey(customKeyOptions)
        .catch(failed('Error while setting custom key: '));
    }
    if (userIdOptions) {
      this.reports?.setUserId(userIdOptions).catch(failed('Error while setting user ID: '));
    }
    if (crashLogOptions) {
      this.reports?.log(crashLogOptions).catch(failed('Error while logging crashlytics: '));
    }
  }

  // Part of the service's interface, not used by the app's screens.

  /** Sends an exception to the crash service. Never fails, as its caller is dealing with a failure already. */
  async recordExceptionWithStacktrace(error: unknown): Promise<void> {
    if (!this.reports) return;
    try {
      const { parse } = await import('error-stack-parser-es');
      const frames = error instanceof Error ? parse(error, { allowEmpty: true }) : [];
      await this.reports.recordException({
        message: 'This is a non-fatal message.',
        stacktrace: frames.map(({ functionName, fileName, lineNumber }) => ({
          functionName,
          fileName,
          lineNumber,
        })),
      });
    } catch (failure) {
      console.error(failure);
    }
  }
}

/** Finds the first of the phone's number types that holds the value unchanged. */
function numberType(value: number): CustomKeyOptions['type'] {
  if (!Number.isFinite(value)) {
    throw new Error('error: value is not a number or too large for handling');
  }
  if (Math.fround(value) === value) return 'float';
  if (!Number.isInteger(value)) return 'double';
  return Math.abs(value) < 2 ** 31 ? 'int' : 'long';
}
