import { inject, Service } from '@angular/core';
import { BROWSER } from './platform/browser';
import { LAUNCHER } from './platform/launcher';
import { PLATFORM } from './platform/platform';

export type Coordinate = number | string | null | undefined;

const webPage = (destination: string) => `https://maps.google.com/maps?daddr=${destination}`;

/** The navigation apps, the preferred one first. */
const apps = {
  android: (destination: string) => [`${webPage(destination)}&dirflg=d`],
  ios: (destination: string) => [
    `comgooglemaps://?daddr=${destination}&directionsmode=driving`,
    `maps://?daddr=${destination}&dirflg=d`,
  ],
};

/** The place to navigate to. A record whose place is unknown has the coordinates 0, 0, and is found by its address. */
function destinationOf(address: string, lat: Coordinate, long: Coordinate): string {
  const position = [lat, long].map((degrees) => parseFloat(String(degrees)));
  const isKnown = position.every(Number.isFinite) && position.some(Boolean);
  return encodeURIComponent(address) + (isKnown ? `@${position.join(',')}` : '');
}

/** Shows the way to a place by car: in the phone's navigation app, else on the web. */
@Service()
export class DirectionsService {
  private readonly browser = inject(BROWSER);
  private readonly launcher = inject(LAUNCHER);
  private readonly platform = inject(PLATFORM);

  async ride(address: string, lat?: Coordinate, long?: Coordinate): Promise<void> {
    const destination = destinationOf(address, lat, long);
    if (this.platform !== 'web') {
      try {
        for (const url of apps[this.platform](destination)) {
          if (await this.launcher.launch(url)) return;
        }
        throw new Error('No navigation app');
      } catch (error) {
        // the web view's own box: a message of ours would lie hidden under the page that opens next
        const reason = error instanceof Error ? error.message : error;
        alert(`Error launching navigator${JSON.stringify(reason)}`);
      }
    }
    await this.browser.openPage(webPage(destination));
  }
}
