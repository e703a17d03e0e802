import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FileRow } from '../../../../server/media/records';
import { TransportService } from '../../core/transport.service';
import { ConfigService } from '../config.service';
import {
  getFormattedClient,
  getFormattedClientAddress,
  getFormattedClientAddressLead,
} from './client.model';
import { getFormattedContact } from './contact.model';
import { getFormattedCrew } from './crew.model';
import { getFormattedEquipment } from './equipment.model';
import { DraftSource, getFormattedEstimateDraft } from './estimate-draft.model';
import { getFormattedEstimate, getSchemePathIfExist } from './estimate.model';
import { getFormattedInvoice } from './invoice.model';
import { getFormattedLead } from './lead.model';
import { getFormattedEmployee, getFormattedMember } from './member.model';
import { getFormattedFile, getFormattedNote } from './note.model';
import { getFormattedPayment } from './payment.model';
import { Formatter, Raw, omitBy } from './raw';
import {
  getFormattedEvent,
  getFormattedItem,
  getFormattedTeam,
  getFormattedTool,
} from './schedule.model';
import { createImageFromNewBackendResponse } from './server-image';
import { getFormattedServiceEquipment } from './service-equipment';
import { getFormattedService, RawService } from './service.model';
import { getFormattedTag } from './tag.model';
import { getFormattedTask } from './task.model';
import { getFormattedWorkorder } from './workorder.model';

/**
 * Converts records of the company's server into the app's models. Each formatter is a function in the file of its
 * model; this class connects them, as records contain one another, and gives them the configuration. Screens reach them
 * through `UxService`.
 */
export abstract class Formatters {
  private readonly translate = inject(TranslateService);
  readonly config = inject(ConfigService);
  readonly transport = inject(TransportService);

  /** The company's time zone. */
  readonly timezone = this.config.timezone.asReadonly();
  /** Pictures of property schemes that are hidden already, and are removed when the estimate is saved. */
  filesToRemoveOnEstUpdate: string[] = [];

  readonly getFormattedCrew = getFormattedCrew;

  /** Reads a service, product or bundle. `shown` lists the paths of the files that the client sees. */
  readonly getFormattedService = (raw: RawService, shown?: string[]) =>
    getFormattedService(raw, this, shown);

  readonly getFormattedClient = this.formatter(getFormattedClient);
  readonly getFormattedClientAddress = this.formatter(getFormattedClientAddress);
  /** Reads a lead. Its files can be passed as well, where the server sends them beside it. */
  readonly getFormattedLead = this.formatter(getFormattedLead);
  readonly getFormattedEstimate = this.formatter(getFormattedEstimate);
  readonly getFormattedInvoice = this.formatter(getFormattedInvoice);
  readonly getFormattedPayment = this.formatter(getFormattedPayment);

  readonly getFormattedEstimateDraft = (source: DraftSource) =>
    getFormattedEstimateDraft(source, this);

  readonly getSchemePathIfExist = (paths: string[] | null | undefined) =>
    getSchemePathIfExist(paths, this.filesToRemoveOnEstUpdate);

  readonly getFormattedWorkorder = this.formatter(getFormattedWorkorder);
  readonly getFormattedTeam = this.formatter(getFormattedTeam);
  readonly getFormattedMember = this.formatter(getFormattedMember);
  readonly getFormattedEquipment = this.formatter(getFormattedEquipment);
  readonly getFormattedTask = this.formatter(getFormattedTask);
  readonly getFormattedNote = this.formatter(getFormattedNote);

  /** The name to show where nobody is assigned. */
  notAssigned(): string {
    return this.translate.instant('c.notAssigned');
  }

  /**
   * Wraps a formatter: a missing record stays undefined, and fields that the server left out are left out here too, so
   * that they don't overwrite known values when the model is merged into a cached record.
   */
  private formatter<Source, Model extends object, More extends unknown[]>(
    format: (raw: Source, models: Formatters, ...more: More) => Model,
  ): Formatter<Source, Model, More> {
    return ((raw: Source, ...more: More) =>
      raw
        ? omitBy(format(raw, this, ...more), (value) => value === undefined)
        : undefined) as Formatter<Source, Model, More>;
  }

  // Part of the service's interface, not used by the app's screens.

  readonly getFormattedContact = getFormattedContact;
  readonly getFormattedTag = getFormattedTag;
  readonly getFormattedServiceEquipment = getFormattedServiceEquipment;

  /** Reads a file of the company's server. `key` identifies it on the screen. */
  readonly createImageFromNewBackendResponse = (raw: Raw<FileRow>, key?: string) =>
    createImageFromNewBackendResponse(raw, this.config.url(), key);

  readonly getFormattedClientAddressLead = this.formatter(getFormattedClientAddressLead);
  readonly getFormattedEvent = this.formatter(getFormattedEvent);
  readonly getFormattedTool = this.formatter(getFormattedTool);
  readonly getFormattedItem = this.formatter(getFormattedItem);
  readonly getFormattedEmployee = this.formatter(getFormattedEmployee);
  readonly getFormattedFile = this.formatter(getFormattedFile);
}
