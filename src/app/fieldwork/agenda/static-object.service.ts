import { inject, Service, signal } from '@angular/core';
import type { StaticObject } from '../../../../server/fieldwork/records';
import { CoreService } from '../../core/core.service';
import { AskService } from '../../offline/ask.service';

/** Milliseconds before a failed request for the company's places is repeated. */
const PAUSE = 10_000;
const MOST_TRIES = 11;

/** Loads the company's places that crews see on the map, such as a yard, once in each run of the app. */
@Service()
export class StaticObjectService {
  private readonly ask = inject(AskService);

  readonly objects = signal<readonly StaticObject[]>([]);

  private isWanted = false;
  private triesLeft = MOST_TRIES;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const core = inject(CoreService);
    core.on('logout').subscribe(() => {
      clearTimeout(this.timer);
      this.objects.set([]);
      this.isWanted = false;
      this.triesLeft = MOST_TRIES;
    });
    core.on('online').subscribe((isOnline) => isOnline && this.isWanted && void this.fetch());
  }

  load(): void {
    if (this.isWanted) return;
    this.isWanted = true;
    void this.fetch();
  }

  private async fetch(): Promise<void> {
    clearTimeout(this.timer);
    if (!this.triesLeft) return;
    const { data, failure } = await this.ask.get<StaticObject[]>('/jobs/staticObjects');
    if (!failure) {
      this.triesLeft = 0;
      this.objects.set(Array.isArray(data) ? data : []);
    } else if (failure !== 'offline' && failure !== 'left' && --this.triesLeft > 0) {
      this.timer = setTimeout(() => void this.fetch(), PAUSE);
    }
  }
}
