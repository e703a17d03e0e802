/*
 * Starts Mixpanel with the token of the environment, keeping its state in `localStorage` and
 * leaving page views uncounted.
 */
import { inject, Service } from '@angular/core';
import { environment } from '../core/environment';
import { ANALYTICS } from '../core/platform/analytics';

@Service()
export class AnalyticsInitService {
  private readonly analytics = inject(ANALYTICS);

  /** Starts the analytics. If this fails, the app runs without them. */
  async mixpanelInit(): Promise<void> {
    try {
      await this.analytics.init(environment.mixpanel_token, {
        debug: !environment.production,
        track_pageview: false,
        persistence: 'localStorage',
      });
    } catch (error) {
      // The error ends here, so the promise resolves either way and callers can't tell that the
      // start failed.
      console.error('❌ Failed to initialize Mixpanel:', error);
    }
  }
}
