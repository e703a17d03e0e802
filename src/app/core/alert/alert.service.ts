import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { DomService } from '../ui/dom.service';
import { AlertWrapperComponent } from './alert-wrapper.component';
import { AlertComponent } from './alert.component';
import type { AlertButton, AlertOptions, AlertType } from './alert.model';

export type { AlertButton, AlertOptions, AlertType } from './alert.model';

/** An answer's text, and its class when the answer can't be undone. */
export type AlertAnswer = string | Pick<AlertButton, 'text' | 'class'>;

const record = (alert: AlertOptions | string): AlertOptions =>
  typeof alert === 'string' ? { text: alert } : alert;

/** Short messages at the foot of the screen. Texts come translated. */
@Service()
export class AlertService {
  private readonly dom = inject(DomService);
  private readonly translate = inject(TranslateService);
  /** Of each alert on the screen, what takes it off. */
  private readonly shown = new Set<() => void>();
  private readonly uniques = new Map<string, () => void>();

  constructor() {
    this.dom.appendComponent(AlertWrapperComponent);
  }

  /** Returns the element of the alert. */
  show(alert: AlertOptions | string = {}): HTMLElement {
    const options = record(alert);
    options.type ||= 'info';
    options.position ||= 'bottomCenter';
    const { unique } = options;
    const close = () => {
      if (!this.shown.delete(close)) return;
      if (unique && this.uniques.get(unique) === close) this.uniques.delete(unique);
      componentRef.destroy();
      nativeElement.remove();
    };
    options.close = close;
    const { nativeElement, componentRef } = this.dom.appendById(
      AlertComponent,
      options,
      options.position,
    );
    this.shown.add(close);
    if (unique) {
      this.uniques.get(unique)?.();
      this.uniques.set(unique, close);
    }
    return nativeElement;
  }

  open(alert?: AlertOptions | string): void {
    this.show(alert);
  }

  loading(alert: AlertOptions | string): void {
    const options = record(alert);
    options.type = 'loading';
    this.show(options);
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

  /** The answer comes through the callback of the button that is pressed, if one is. */
  question(alert: AlertOptions | string): void {
    const options = record(alert);
    options.timeout = 4000;
    this.brief(options, 'question');
  }

  /** Asks for a yes. Anything else that ends the question is a no. */
  confirm(text: string, yes?: AlertAnswer, no?: AlertAnswer): Promise<boolean> {
    return new Promise((resolve) => {
      const button = (answer: AlertAnswer, yes: boolean): AlertButton => ({
        ...(typeof answer === 'string' ? { text: answer } : answer),
        callback: () => resolve(yes),
      });
      this.question({
        text,
        buttons: [
          button(yes ?? this.translate.instant('c.yes'), true),
          button(no ?? { text: this.translate.instant('c.no'), class: '_light' }, false),
        ],
        onClose: () => resolve(false),
      });
    });
  }

  /** Takes every alert off the screen. Their countdowns go on, and call `onClose` when they end. */
  destroy(): void {
    this.shown.forEach((close) => close());
  }

  private brief(alert: AlertOptions | string, type: AlertType): void {
    const options = record(alert);
    options.type = type;
    options.timeout ||= 2500;
    this.show(options);
  }
}
