import { inject, Service } from '@angular/core';
import type { IncidentJob, RepairType } from '../../../../server/fieldwork/records';
import type { EquipmentItem } from '../../../../server/workorders/records';
import { DataStoreService } from '../../core/data-store.service';
import { AskService } from '../../offline/ask.service';

export interface EquipmentPage {
  data: Pick<EquipmentItem, 'eq_id' | 'eq_name'>[];
  last_page: number;
}

const JOBS = 'incidentFormJobs';
const EQUIPMENT = 'repairFormEquipment';
const REPAIR_TYPES = 'repairFormEquipmentTypes';

/** Maximum number of dates, and of searches, whose results are stored on the device. */
const KEPT = 50;

/** The lists to choose from in reports. Without network, the last known ones are used. */
@Service()
export class ReportListsService {
  private readonly ask = inject(AskService);
  private readonly store = inject(DataStoreService);

  /** The jobs of all crews on a day. */
  async jobs(date: string): Promise<IncidentJob[]> {
    const { data } = await this.ask.get<IncidentJob[]>(`/safety/incident_jobs/${date}`);
    const known = await this.copies<IncidentJob[]>(JOBS);
    if (!Array.isArray(data)) return known[date] ?? [];
    this.keep(JOBS, known, date, data);
    return data;
  }

  /** A page of the equipment list; undefined without network if the device hasn't stored that page. */
  async equipment(query: string, page: number): Promise<EquipmentPage | undefined> {
    const { data, reply } = await this.ask.post('/equipment/ajax_get_equipment', { query, page });
    const known = await this.copies<Record<number, EquipmentPage>>(EQUIPMENT);
    if (!Array.isArray(data)) return known[query]?.[page];
    const sent = reply as EquipmentPage;
    this.keep(EQUIPMENT, known, query, { ...known[query], [page]: sent });
    return sent;
  }

  async repairTypes(): Promise<RepairType[]> {
    const asked = { query: '', page: 1 };
    const { data } = await this.ask.post<RepairType[]>('/equipment/ajax_get_types', asked);
    if (!Array.isArray(data)) return (await this.store.getJsonAsync(REPAIR_TYPES)) ?? [];
    void this.store.setJson(REPAIR_TYPES, data);
    return data;
  }

  private async copies<T>(key: string): Promise<Record<string, T | undefined>> {
    return (await this.store.getJsonAsync(key)) ?? {};
  }

  /** Stores a result under its name, and drops the oldest ones beyond the limit. */
  private keep(key: string, copies: Record<string, unknown>, name: string, copy: unknown): void {
    const others = Object.entries(copies).filter(([other]) => other !== name);
    const latest = [...others, [name, copy]].slice(-KEPT) as [string, unknown][];
    void this.store.setJson(key, Object.fromEntries(latest));
  }
}
