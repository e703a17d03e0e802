import { Component, inject, signal, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { environment } from '../../core/environment';
import { BROWSER } from '../../core/platform/browser';
import { IconComponent } from '../../core/ui/icon.component';
import { demoUrl } from '../onboarding/demo-url';

/** Thanks a user who has requested a company ID, and says what they can do meanwhile. */
@Component({
  selector: 'app-complete',
  imports: [IconComponent, RouterLink, TranslatePipe],
  templateUrl: './complete.screen.html',
  styleUrls: ['../guest-page.css', './complete.screen.css'],
  encapsulation: ViewEncapsulation.None,
})
export class CompleteComponent {
  private readonly browser = inject(BROWSER);

  protected readonly demo = demoUrl(environment.demo, 'web');
  protected readonly callBack = environment.site + '/request-a-call';
  /** Address of the video; empty once it has failed to load. */
  protected readonly video = signal(environment.video);

  protected openAppStoreUrl(url: string): void {
    this.browser.openPage(url).catch(console.error);
  }
}
