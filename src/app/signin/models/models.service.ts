import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FileRow } from '../../../../server/records';
import { TransportService } from '../../core/transport.service';
import { ConfigService } from '../config.service';
import { UxService } from '../ux.service';
import { getFormattedContact, getFormattedTag } from './contact.model';
import { getFormattedCrew } from './crew.model';
import { getFormattedEquipment } from './equipment.model';
import { getFormattedEmployee, getFormattedMember } from './member.model';
import { getFormattedFile, getFormattedNote } from './note.model';
import type { Formatter, Raw } from './raw';
import {
  getFormattedEvent,
  getFormattedItem,
  getFormattedTeam,
  getFormattedTool,
} from './schedule.model';
import { createImageFromNewBackendResponse } from './server-image';
import { getFormattedServiceEquipment } from './service-equipment';
import { getFormattedService, RawService } from './service.model';
import { getFormattedTask } from './task.model';
import { getFormattedWorkorder } from './workorder.model';

/**
 * Makes the app's records from those of the company's server. Each formatter is a function in the file of its record;
 * here they find one another, as records hold one another, and what they need to know beside the record.
 */
@Service()
export class ModelsService {
  private readonly translate = inject(TranslateService);
  readonly config = inject(ConfigService);
  readonly transport = inject(TransportService);
  readonly ux = inject(UxService);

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

  /** Nothing is made of nothing. */
  private formatter<Source, Model>(
    format: (raw: Source, models: ModelsService) => Model,
  ): Formatter<Source, Model> {
    return ((raw: Source) => (raw ? format(raw, this) : undefined)) as Formatter<Source, Model>;
  }
}
