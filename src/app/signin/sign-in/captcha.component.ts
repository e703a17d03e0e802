import { afterNextRender, Component, ElementRef, inject, input, viewChild } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { environment } from '../../core/environment';

/** The captcha provider's API, which its script adds to the page. */
interface Provider {
  ready?(callback: () => void): void;
  render(
    element: HTMLElement,
    options: {
      sitekey: string;
      callback: (answer: string) => void;
      'expired-callback': () => void;
    },
  ): number;
  reset(widget: number): void;
}

let provider: Promise<Provider> | undefined;

function loadProvider(): Promise<Provider> {
  provider ??= new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = environment.captcha.script;
    script.onload = () => {
      const { grecaptcha } = window as unknown as { grecaptcha: Provider };
      if (grecaptcha.ready) grecaptcha.ready(() => resolve(grecaptcha));
      else resolve(grecaptcha);
    };
    script.onerror = () => {
      provider = undefined;
      reject(new Error('The captcha is not available'));
    };
    document.head.append(script);
  });
  return provider;
}

/** Shows a captcha when the server wants to know whether a person is signing in. */
@Component({ selector: 'app-captcha', template: `<div #place tabindex="-1"></div>` })
export class CaptchaComponent {
  /** Called with the captcha's answer, or with null when it has expired. */
  readonly resolved = input.required<(answer: string | null) => void>();

  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly place = viewChild.required<ElementRef<HTMLElement>>('place');
  private provider?: Provider;
  private widget = 0;
  private showing?: Promise<void>;

  constructor() {
    afterNextRender(() => this.ask());
  }

  /** Resets the captcha for the next attempt, as an answer is valid only once. */
  reset(): void {
    this.provider?.reset(this.widget);
  }

  /** Shows the captcha, or resets it, and moves the focus to it. */
  ask(): void {
    if (this.provider) {
      this.reset();
      this.place().nativeElement.focus();
    } else this.showing ??= this.show().finally(() => (this.showing = undefined));
  }

  private async show(): Promise<void> {
    try {
      const provider = await loadProvider();
      const place = this.place().nativeElement;
      this.widget = provider.render(place, {
        sitekey: environment.captcha.siteKey,
        callback: (answer) => this.resolved()(answer),
        'expired-callback': () => this.resolved()(null),
      });
      this.provider = provider;
      place.focus();
    } catch (error) {
      console.error(error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
    }
  }
}
