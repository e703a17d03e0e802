import { inject, Service } from '@angular/core';
import type { Lead } from '../../server/leads/records';
import type { UserPosition } from '../../server/maps/records';
import { hasAllWords } from '../app/core/text';
import { MarkersBaseService, type StoredMetaData } from '../app/maps/markers/markers.base';
import { AskService } from '../app/signin/ask.service';
import { UserService } from '../app/signin/user.service';

interface Meta extends StoredMetaData {
  text: string;
}

const PIN = { iconSize: { width: 30, height: 38 }, iconAnchor: { x: 15, y: 38 } };
const DAY = 24 * 3600_000;

/** A small marker store: the company's open leads, and where its users were last. */
@Service()
export class PinsStoreService extends MarkersBaseService<Meta> {
  private readonly ask = inject(AskService);
  private readonly users = inject(UserService);

  constructor() {
    super({ storeId: 'BenchPins' });
  }

  async load(): Promise<void> {
    // Nothing is awaited after the answers below: by then another user might be signed in.
    if (!this.core.completed('usersLoaded')) await this.users.load();
    const [book, positions] = await Promise.all([
      this.ask.get<{ leads: Lead[] }>('/leads/get'),
      this.ask.get<UserPosition[]>('/gps/show_latest'),
    ]);
    if (!book.data || !positions.data) return this.loadEnded('failed');
    this.reset();
    book.data.leads.forEach((lead) => this.addLead(lead));
    positions.data.forEach((position) => this.addUser(position));
    await this.loadEnded('loaded');
  }

  filter(search: string): void {
    const kept = this.allMarkers().filter(({ metaData }) => hasAllWords([metaData.text], search));
    this.markers.set(this.withOffice(kept));
  }

  private addLead(lead: Lead): void {
    const { estimator, call, client, priority } = lead;
    const office = this.config.office();
    const id = `lead${lead.id}`;
    const colour = estimator?.color ?? '';
    const days = Math.max(0, Math.floor((Date.now() - Date.parse(lead.date_created)) / DAY));
    const iconUrlParams = [colour, !!estimator, call, client?.workorders_count, priority, days];
    this.addMarker({
      ...PIN,
      mId: id,
      coordinate: { lat: lead.latitude || office.lat, lng: lead.longitude || office.lon },
      metaData: { id, text: `${client?.name} ${lead.address}`, iconUrl: 'leadPin', iconUrlParams },
      iconId: this.mapService.lead_pin_id(colour, { ...lead, lead_days: days }),
    });
  }

  private addUser({ ut_user_id, ut_lat, ut_lng, ut_date }: UserPosition): void {
    const user = this.users._susers().get(ut_user_id);
    if (!user || ut_lat === 0.1) return;
    const id = `user${user.id}`;
    this.addMarker({
      ...PIN,
      mId: id,
      coordinate: { lat: ut_lat, lng: ut_lng },
      metaData: { id, text: user.full_name },
      iconUrl: this.mapService.user_pin(user),
      iconId: this.mapService.user_pin_id(user),
      title: user.full_name,
      snippet: ut_date,
    });
  }
}
