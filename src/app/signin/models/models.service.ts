import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { TransportService } from '../../core/transport.service';
import { ConfigService } from '../config.service';
import { UxService } from '../ux.service';
import { getFormattedContact, getFormattedTag } from './contact.model';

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

  /** Stands for the name of somebody who isn't there. */
  notAssigned(): string {
    return this.translate.instant('c.notAssigned');
  }
}
