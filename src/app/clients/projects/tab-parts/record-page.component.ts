import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { ClientInfoComponent } from '../../client-card/client-info.component';
import { ProjectTabBase } from '../project-tab.base';

/**
 * The page of one record: below the client stands the tab's content, and beside that its `.col`. The round button opens
 * the record's menu.
 */
@Component({
  selector: 'record-page',
  imports: [ClientInfoComponent, IconComponent, PullToRefreshDirective, TranslatePipe],
  template: `
    <div
      class="scroll-box"
      appPullToRefresh
      [vertMinDistanceToInvoke]="60"
      (invokeToRefresh)="pulled.emit()"
    >
      <div class="pad cols">
        <div class="col">
          <client-info
            [client]="client()"
            [isShowAddress]="false"
            [leadId]="lead()?._id"
            [projectContactId]="contactId()"
            [projectContactChanged]="onProjectContactChanged"
          />
          <ng-content />
        </div>
        <ng-content select=".col" />
      </div>
    </div>
    <button
      type="button"
      class="float-btn"
      [id]="menuId()"
      [attr.aria-label]="'x.menu' | translate"
      (click)="menu.emit()"
    >
      <app-icon name="more-vert" />
    </button>
  `,
})
export class RecordPageComponent extends ProjectTabBase {
  readonly menuId = input.required<string>();
  readonly menu = output();
  /** Emits when the user pulls down the page to load it anew. */
  readonly pulled = output();
}
