import { effect, inject, Service } from '@angular/core';
import { DataStoreService } from '../core/data-store.service';
import { whenIdle } from '../core/idle';
import { useZone } from '../core/zones';
import { ConfigService } from './config.service';

/** Key under which the device keeps the company's zone, so that the first clock-in after a start is right too. */
const KEY = 'time_zone';

/** The file with all zones, as the package moment-timezone has it. A zone's other names are among the links. */
interface ZoneFile {
  zones: string[];
  links: string[];
}

/** Gives the company's time zone the app's own rules, as those of a phone without updates may be old. */
@Service()
export class CompanyZoneService {
  private readonly config = inject(ConfigService);
  private readonly store = inject(DataStoreService);

  constructor() {
    effect(() => {
      const zone = this.config.timezone();
      // until it is read, and if it lacks the zone, the device's rules count
      if (this.config.done()) this.follow(zone).catch(console.error);
    });
  }

  private async follow(name: string): Promise<void> {
    const kept = await this.store.getJsonAsync<{ name: string; row: string }>(KEY);
    if (kept?.name === name) useZone(name, kept.row);
    await whenIdle();
    const reply = await fetch(new URL('assets/momenttz/latest.json', document.baseURI));
    const row = rowOf((await reply.json()) as ZoneFile, name);
    if (!row || this.config.timezone() !== name) return;
    useZone(name, row);
    await this.store.setJson(KEY, { name, row });
  }
}

function rowOf({ zones, links }: ZoneFile, name: string): string | undefined {
  const main = links.find((link) => link.endsWith(`|${name}`))?.split('|')[0] ?? name;
  return zones.find((row) => row.startsWith(`${main}|`));
}
