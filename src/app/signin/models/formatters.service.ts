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
 * Makes the app's records from those of the company's server. Each formatter is a function in the file of its record;
 * here they find one another, as records hold one another, and what they need to know beside the record. Screens reach
 * them through `UxService`.
 */
export abstract class Formatters {
  private readonly translate = inject(TranslateService);
  readonly config = inject(ConfigService);
  readonly transport = inject(TransportService);

  /** The company's. */
  readonly timezone = this.config.timezone.asReadonly();
  /** Pictures of a property scheme that go when the estimate is saved: they aren't shown any longer. */
  filesToRemoveOnEstUpdate: string[] = [];

  readonly getFormattedContact = getFormattedContact;
  readonly getFormattedTag = getFormattedTag;
  readonly getFormattedCrew = getFormattedCrew;
  readonly getFormattedServiceEquipment = getFormattedServiceEquipment;

  /** `shown`: paths of the files that the client sees. */
  readonly getFormattedService = (raw: RawService, shown?: string[]) =>
    getFormattedService(raw, this, shown);

  /** `key` tells the file apart on the screen. */
  readonly createImageFromNewBackendResponse = (raw: Raw<FileRow>, key?: string) =>
    createImageFromNewBackendResponse(raw, this.config.url(), key);

  readonly getFormattedClient = this.formatter(getFormattedClient);
  readonly getFormattedClientAddress = this.formatter(getFormattedClientAddress);
  readonly getFormattedClientAddressLead = this.formatter(getFormattedClientAddressLead);
  /** Takes the lead's files too, where they come beside it. */
  readonly getFormattedLead = this.formatter(getFormattedLead);
  readonly getFormattedEstimate = this.formatter(getFormattedEstimate);
  readonly getFormattedInvoice = this.formatter(getFormattedInvoice);
  readonly getFormattedPayment = this.formatter(getFormattedPayment);

  readonly getFormattedEstimateDraft = (source: DraftSource) =>
    getFormattedEstimateDraft(source, this);

  readonly getSchemePathIfExist = (paths: string[] | null | undefined) =>
    getSchemePathIfExist(paths, this.filesToRemoveOnEstUpdate);

  readonly getFormattedWorkorder = this.formatter(getFormattedWorkorder);
  readonly getFormattedEvent = this.formatter(getFormattedEvent);
  readonly getFormattedTeam = this.formatter(getFormattedTeam);
  readonly getFormattedTool = this.formatter(getFormattedTool);
  readonly getFormattedItem = this.formatter(getFormattedItem);
  readonly getFormattedMember = this.formatter(getFormattedMember);
  readonly getFormattedEmployee = this.formatter(getFormattedEmployee);
  readonly getFormattedEquipment = this.formatter(getFormattedEquipment);
  readonly getFormattedTask = this.formatter(getFormattedTask);
  readonly getFormattedNote = this.formatter(getFormattedNote);
  readonly getFormattedFile = this.formatter(getFormattedFile);

  /** Stands for the name of somebody who isn't there. */
  notAssigned(): string {
    return this.translate.instant('c.notAssigned');
  }

  /**
   * Nothing is made of nothing. A field that the server left out is left out here too: laid over a copy on the device, it
   * must not wipe what is known.
   */
  private formatter<Source, Model extends object, More extends unknown[]>(
    format: (raw: Source, models: Formatters, ...more: More) => Model,
  ): Formatter<Source, Model, More> {
    return ((raw: Source, ...more: More) =>
      raw
        ? omitBy(format(raw, this, ...more), (value) => value === undefined)
        : undefined) as Formatter<Source, Model, More>;
  }
}
