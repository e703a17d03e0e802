import { WritableSignal } from '@angular/core';
import { signalFields } from '../core/signal-fields';
import {
  BrandModel,
  ClassModel,
  ClientReference,
  configurationDefaults,
  CrewType,
  LeadStatus,
  Named,
  TaxModel,
} from './configuration.model';

/** An entry of the configuration, or one with the id -1 when there is none. */
type Found<T> = Partial<T> & Named;

type Id = number | string | null | undefined;

/** Name of a lead's status that the company doesn't list. */
export const ESTIMATED = 'Estimated';

const plain = (name: string) => name.trim().toLowerCase();

/** The values of the company's configuration, and look-ups in them. A look-up always returns something to show. */
export class ConfigurationLookups extends signalFields(configurationDefaults) {
  leadStatus = (id: Id) => this.find(this.leadStatuses, id, ESTIMATED);
  estimateStatus = (id: Id) => this.find(this.estimateStatuses, id);
  workorderStatus = (id: Id, name?: string) => this.find(this.workorderStatuses, id, name);
  invoiceStatus = (id: Id) => this.find(this.invoiceStatuses, id);
  leadDeclinedReason = (id: Id) => this.find(this.leadDeclinedReasons, id);
  estimateDeclinedReason = (id: Id) => this.find(this.estimateDeclinedReasons, id);
  estimateServiceStatus = (id: Id) => this.find(this.estimateServiceStatuses, id);
  brand = (id: Id) => this.find<BrandModel>(this.brands, id);

  crew(id: Id): CrewType {
    const none = { _id: -1, name: '', color: '', rate: 0 };
    return this.crewTypes().find(({ _id }) => _id === Number(id)) ?? none;
  }

  /** Finds a class by its id, at any depth; an empty record when there is none. */
  class(id: Id): Partial<ClassModel> {
    const search = (classes: ClassModel[]): ClassModel | undefined => {
      for (const entry of classes) {
        const found = entry._id === Number(id) ? entry : search(entry.children);
        if (found) return found;
      }
      return undefined;
    };
    return search(this.classes()) ?? {};
  }

  getReference(id: Id): Partial<ClientReference> {
    return this.clientReferences().find((reference) => reference.id === id) ?? {};
  }

  /** Finds the reference (how a client heard of the company) that stands for another client. */
  getClientReference(): ClientReference | undefined {
    return this.clientReferences().find((reference) => reference.isClient);
  }

  account(id: Id): string {
    return this.accounts().find((account) => String(account.id) === String(id))?.text ?? '';
  }

  /**
   * The statuses of open leads: by their usual names, or by their meaning if the company has other names, also for new
   * leads alone.
   */
  getDefaultLeadsStatuses(): number[] {
    const statuses = this.leadStatuses();
    const names = this.defaultLeadStatusesFilters();
    const named = statuses.filter(({ name }) => names.includes(plain(name)));
    const isOpen = ({ estimated, declined, name }: LeadStatus) =>
      !estimated && !declined && name !== ESTIMATED;
    const ofNewLeads = statuses.find((status) => status.default);
    const isUsual = named.length > 0 && (!ofNewLeads || named.includes(ofNewLeads));
    return (isUsual ? named : statuses.filter(isOpen)).map(({ id }) => id);
  }

  getConfirmedStatusId(): number | undefined {
    const statuses = this.workorderStatuses();
    const named = statuses.find(({ name }) => plain(name) === 'confirmed');
    return (named ?? statuses.find(({ confirmed }) => confirmed))?.id;
  }

  /** Whether a new lead needs a source: there is no default one, and there are some to choose from. */
  needsReference(): boolean {
    return this.defaultReferredBy() === null && this.clientReferences().length > 0;
  }

  /**
   * Finds a tax of the company by its name and its rate in per cent, as several may share a name. If the company no
   * longer has that rate, it is the only tax of that name.
   */
  companyTax({ name, value }: Pick<TaxModel, 'name' | 'value'>): TaxModel | undefined {
    const named = this.taxes().filter((tax) => tax.name === name);
    const only = named.length === 1 ? named[0] : undefined;
    return named.find((tax) => tax.value === Number(value)) ?? only;
  }

  /** The terms and conditions that a brand sets for a type of client. */
  getBrandsTermsAndConditions(brandId: number, clientType: number): string {
    if (!Number.isInteger(brandId) || !Number.isInteger(clientType)) return '';
    const { estimateTerms: all = [], termsDependsClientType: byType } = this.brand(brandId);
    const terms =
      byType && all.length > 1
        ? all.find(({ client_type }) => Number(client_type) === clientType)
        : all[0];
    return terms?.terms.replaceAll('<pagebreak>', '') ?? '';
  }

  /** Position of the map key that `getKey` has returned last. */
  protected gmapsKeyIndex = -1;

  /** Returns one of the company's map keys, each in turn. */
  getKey(): string {
    this.gmapsKeyIndex = (this.gmapsKeyIndex + 1) % this.gmapsKeys().length;
    return this.gmapsKeys()[this.gmapsKeyIndex];
  }

  /**
   * Whether a day lies in a closed accounting period, in which records can't be changed. A number is a time in seconds.
   */
  financialLocked(date: number | string): boolean {
    const lock = this.lock_financial_period_date();
    if (!lock) return false;
    if (typeof date === 'number') {
      const [year, month, day] = lock.split('.').map(Number);
      return date < new Date(year, month - 1, day).getTime() / 1000;
    }
    const day = date.split('T')[0].replaceAll('-', '.');
    if (!/^\d{4}\.\d\d\.\d\d/.test(day)) console.error(`Invalid date format: ${date}`);
    return day < lock;
  }

  /**
   * Finds an entry by its id. With a `name` for one that the company lacks, the list gets an entry under the negative
   * id, so that a record's status can be shown among the others.
   */
  private find<T extends Named>(list: WritableSignal<T[]>, id: Id, name = ''): Found<T> {
    const found = list().find((entry) => entry.id === Number(id));
    if (found) return found;
    const isMissing = () => list().length > 0 && !list().some((entry) => entry.name === name);
    if (name && Number(id) > 0 && isMissing()) {
      // later: a template that looks something up can't change it
      queueMicrotask(() => {
        if (isMissing()) list.update((all) => [...all, { id: -Number(id), name } as T]);
      });
    }
    return { id: -1, name } as Found<T>;
  }

  // Part of the service's interface, not used by the app's screens.

  service = (id: Id) => this.find(this.services, id);
  product = (id: Id) => this.find(this.products, id);
  bundle = (id: Id) => this.find(this.bundles, id);

  addon(id: Id) {
    return this.addons().find((addon) => addon.id === id) ?? { id: -1, name: '' };
  }

  /** The English name of a job's state. */
  event_status(state: Id): string {
    return ['Scheduled', 'On my way', 'In progress'][Number(state)] ?? 'Finished';
  }

  service_status(status: Id): string {
    return this.serviceStatuses()[Number(status)] ?? 'Completed';
  }

  /** Finds a tax by its name. With a rate it is the one of that rate, or a new tax when the company has none. */
  getTax(name: string, rate?: number | string): TaxModel | undefined {
    if (rate === undefined) return this.taxes().find((tax) => tax.name === name);
    const value = Number(rate);
    return this.companyTax({ name, value }) ?? { name, value, title: `${name} (${value}%)` };
  }

  getTaxByTitle(title: string): TaxModel | undefined {
    return this.taxes().find((tax) => tax.title === title);
  }

  /** Compares two times of day such as "9", "9:30" or "9:30:15"; returns -1, 0 or 1. */
  compareTimes(a: string, b: string): number {
    const seconds = (time: string) => {
      const [hours, minutes, rest] = String(time)
        .split(':')
        .map((part) => Number(part) || 0);
      return hours * 3600 + (minutes ?? 0) * 60 + (rest ?? 0);
    };
    return Math.sign(seconds(a) - seconds(b));
  }
}
