import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../core.service';
import { whenIdle } from '../idle';
import type { PlacedComponent } from '../ui/dom.service';
import type { AlertButton, AlertOptions, AlertType } from './alert.model';

export type { AlertButton, AlertOptions, AlertType } from './alert.model';

/** An answer's text, or what differs from the usual answer: the class "_danger" where it can't be undone. */
export type AlertAnswer = string | Partial<Pick<AlertButton, 'text' | 'class'>>;

const record = (alert: AlertOptions | string): AlertOptions =>
  typeof alert === 'string' ? { text: alert } : alert;

/** Short messages at the foot of the screen. Texts come translated. */
@Service()
export class AlertService {
  private readonly injector = inject(Injector);
  private readonly translate = inject(TranslateService);
  /** Of each alert on the screen, what takes it off, and its place and type. */
  private readonly shown = new Map<() => void, AlertOptions>();
  private readonly uniques = new Map<string, () => void>();
  private placing?: Promise<(alert: AlertOptions) => PlacedComponent<unknown>>;

  constructor() {
    // a question to one user must not be answered by the next one
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.destroyAll());
    // many an alert says that the network has gone
    whenIdle()
      .then(() => this.loadLook())
      .catch(() => undefined); // the next alert tries again
  }

  /** Gives the alert's element when it is there. */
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
   * The answer comes through the callback of the button that is pressed, if one is. The same question takes the place of
   * the one before: a double tap asks once.
   */
  question(alert: AlertOptions | string, timeout = 4000): void {
    const options = record(alert);
    options.timeout = timeout;
    options.unique ||= options.text;
    this.brief(options, 'question');
  }

  /** Asks for a yes. Anything else that ends the question is a no. */
  confirm(text: string, yes?: AlertAnswer, no?: AlertAnswer, timeout?: number): Promise<boolean> {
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
        onClose: () => resolve(false),
      };
      this.question(question, timeout);
    });
  }

  /** Takes away the alerts at the foot of the screen. Their countdowns go on, and call `onClose` when they end. */
  destroy(): void {
    this.shown.forEach(({ position }, close) => position === 'bottomCenter' && close());
  }

  /** Takes away those that say "please wait". Failures and questions stay. */
  destroyLoading(): void {
    this.shown.forEach(({ type }, close) => type === 'loading' && close());
  }

  /** The same in all places. */
  destroyAll(): void {
    this.shown.forEach((_, close) => close());
  }

  private brief(alert: AlertOptions | string, type: AlertType): void {
    const options = record(alert);
    options.type = type;
    options.timeout ||= 2500;
    void this.show(options);
  }

  /** The first screen comes without it. */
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

/** The browser's own dialogs stand in when the network went before the look had come. */
function tellWithoutLook({ text = '', type, buttons = [] }: AlertOptions): void {
  if (type === 'question') buttons[confirm(text) ? 0 : 1]?.callback?.();
  else if (type !== 'loading' && type !== 'progress') alert(text);
}
