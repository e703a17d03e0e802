import { Component } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { ControlKind } from './control-kind';

/** A link to create a client who isn't in the picker yet. */
@Component({
  selector: 'form-client-link',
  imports: [RouterLink, TranslatePipe],
  template: `<p>
    <a class="link-btn" routerLink="/estimator/client/create" [id]="'formLink_' + key()">
      {{ 'c.createClient' | translate }}
    </a>
  </p>`,
})
export class ClientLinkField extends ControlKind {}

/** A link to create a lead that isn't in the picker yet; it calls the setting `click`. */
@Component({
  selector: 'form-create-lead',
  imports: [IconComponent, TranslatePipe],
  template: `<button
    type="button"
    class="ibtn"
    [id]="'formAddLead_' + key()"
    [attr.aria-label]="'s.newLead' | translate"
    [disabled]="isDisabled()"
    (click)="call('click')"
  >
    <app-icon name="plus" />
  </button>`,
})
export class CreateLeadField extends ControlKind {}
