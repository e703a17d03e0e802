import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../core.service';
import { prefetch } from '../idle';
import type { PlacedComponent } from '../ui/dom.service';
import type { AlertButton, AlertOptions, AlertType } from './alert.model';

export type { AlertButton, AlertOptions, AlertType } from './alert.model';

/**
 * Text of a question's button, or the text and class that differ from the usual ones: "_danger" where the answer can't
 * be undone.
 */
export type AlertAnswer = string | Partial<Pick<AlertButton, 'text' | 'class'>>;

const record = (alert: AlertOptions | string): AlertOptions =>
  typeof alert === 'string' ? { text: alert } : alert;

/** Shows short messages at the foot of the screen. Callers translate the texts. */
@Service()
export class AlertService {
  private readonly injector = inject(Injector);
  private readonly translate = inject(TranslateService);
  /** The alerts on the screen, by the function that closes each. */
  private readonly shown = new Map<() => void, AlertOptions>();
  private readonly uniques = new Map<string, () => void>();
  private placing?: Promise<(alert: AlertOptions) => PlacedComponent<unknown>>;

  constructor() {
    // a question to one user must not be answered by the next one
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.destroyAll());
    // many an alert says that the network has gone
    void prefetch(() => this.loadLook());
  }

  /** Shows an alert, and resolves with its element once that is on the screen. */
  async show(alert: AlertOptions | string = {}): Promise<HTMLElement | undefined> {
    const options = record(alert);
    options.type ||= 'info';
    options.position ||= 'bottomCenter';
    const { unique } = options;
    let placed: PlacedComponent<unknown> | undefined;
    const close = (options.close = () => {
      if (this.shown.delete(close) && unique && this.uniques.get(unique) === close) {
        this.uniques.delete(unique);
      }
      placed?.componentRef.destroy();
      placed?.nativeElement.remove();
    });
    const given = { ...options };
    this.shown.set(close, given);
    if (unique) {
      this.uniques.get(unique)?.();
      this.uniques.set(unique, close);
    }

    try {
      placed = (await this.loadLook())(given);
      if (!this.shown.has(close)) close();
    } catch (error) {
      console.error(error);
      if (this.shown.has(close)) tellWithoutLook(given);
      close();
      given.onClose?.();
    }
    return placed?.nativeElement;
  }

  open(alert?: AlertOptions | string): void {
    void this.show(alert);
  }

  loading(alert: AlertOptions | string): void {
    const options = record(alert);
    options.type = 'loading';
    void this.show(options);
  }

  info(alert: AlertOptions | string): void {
    this.brief(alert, 'info');
  }

  success(alert: AlertOptions | string): void {
    this.brief(alert, 'success');
  }

  warning(alert: AlertOptions | string): void {
    this.brief(alert, 'warning');
  }

  error(alert: AlertOptions | string): void {
    this.brief(alert, 'error');
  }

  /**
   * Asks a question, whose answer comes through the callback of the pressed button. The same question replaces the one
   * before, so that a double tap asks once.
   */
  question(alert: AlertOptions | string, timeout = 4000): void {
    const options = record(alert);
    options.timeout = timeout;
    options.unique ||= options.text;
    this.brief(options, 'question');
  }

  /** Asks a yes-or-no question. Anything but "yes" that ends the question counts as "no". */
  async confirm(
    text: string,
    yes?: AlertAnswer,
    no?: AlertAnswer,
    timeout?: number,
  ): Promise<boolean> {
    return !!(await this.answerTo(text, yes, no, timeout));
  }

  /** Asks a yes-or-no question. Undefined if it goes without an answer. */
  answerTo(
    text: string,
    yes?: AlertAnswer,
    no?: AlertAnswer,
    timeout?: number,
  ): Promise<boolean | undefined> {
    return new Promise((resolve) => {
      const button = (answer: AlertAnswer, usual: string, yes: boolean): AlertButton => ({
        text: this.translate.instant(usual),
        ...(typeof answer === 'string' ? { text: answer } : answer),
        callback: () => resolve(yes),
      });
      const question = {
        text,
        buttons: [
          button(yes ?? {}, 'c.yes', true),
          button(no ?? { class: '_light' }, 'c.no', false),
        ],
        onClose: () => resolve(undefined),
      };
      this.question(question, timeout);
    });
  }

  /** Removes the alerts at the foot of the screen. Their countdowns go on, and call `onClose` when they end. */
  destroy(): void {
    this.shown.forEach(({ position }, close) => position === 'bottomCenter' && close());
  }

  /** Removes the alerts of the type "loading". Failures and questions stay. */
  destroyLoading(): void {
    this.shown.forEach(({ type }, close) => type === 'loading' && close());
  }

  /** Removes the alerts in all places of the screen. */
  destroyAll(): void {
    this.shown.forEach((_, close) => close());
  }

  private brief(alert: AlertOptions | string, type: AlertType): void {
    const options = record(alert);
    options.type = type;
    options.timeout ||= 2500;
    void this.show(options);
  }

  /**
   * Loads the components that draw alerts, which aren't in the main bundle, so that the first screen doesn't wait for
   * them.
   */
  private loadLook() {
    return (this.placing ??= this.makePlace().catch((error) => {
      this.placing = undefined;
      throw error;
    }));
  }

  private async makePlace() {
    const [{ DomService }, { AlertWrapperComponent }, { AlertComponent }] = await Promise.all([
      import('../ui/dom.service'),
      import('./alert-wrapper.component'),
      import('./alert.component'),
    ]);
    const dom = this.injector.get(DomService);
    // drawn at once: the first alert looks for its place next
    dom.appendComponent(AlertWrapperComponent)?.componentRef.changeDetectorRef.detectChanges();
    return (alert: AlertOptions) => dom.appendById(AlertComponent, alert, alert.position ?? '');
  }
}

/** Shows an alert with the browser's own dialogs, for when the network went before the alert components were loaded. */
function tellWithoutLook({ text = '', type, buttons = [] }: AlertOptions): void {
  if (type === 'question') buttons[confirm(text) ? 0 : 1]?.callback?.();
  else if (type !== 'loading' && type !== 'progress') alert(text);
}
