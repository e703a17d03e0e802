/*
 * Builds a fixed list of numbered trees, each with two services, from a small table of status
 * pairs. `works` goes through `service`, which adds a style suffix from `STATES` to each status,
 * and the result is made once per component and never changed. Opening the filters passes nothing
 * to the dialog and takes nothing back.
 */
import { Component, inject, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { FilterButtonComponent } from '../../formengine/controls/list/filter-button.component';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { MapComponent } from '../../maps/map/map.component';
import { ListWithMapComponent } from '../../maps/split/list-with-map.component';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';

type Status = 'Finished' | 'Pending' | 'Skipped';

/**
 * Typed as a full record, so a new `Status` without an entry here fails to compile.
 */
const STATES: Record<Status, string> = {
  Finished: '_ok',
  Pending: '_warning',
  Skipped: '_danger',
};

const service = (name: string, status: Status) => ({ name, status, state: STATES[status] });

/**
 * One row per tree: the status of its pruning, then that of its deadwood.
 */
const works: [first: Status, second: Status][] = [
  ['Finished', 'Finished'],
  ['Finished', 'Pending'],
  ['Pending', 'Pending'],
  ['Skipped', 'Pending'],
  ['Pending', 'Skipped'],
  ['Pending', 'Pending'],
];

/** A layout for a crew's work on each tree. Its content is a sample, and its controls have no effect. */
@Component({
  selector: 'app-trees',
  imports: [
    FilterButtonComponent,
    IconComponent,
    ListWithMapComponent,
    MapComponent,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    WInputComponent,
  ],
  templateUrl: './trees.screen.html',
  styleUrl: './trees.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class TreesComponent {
  private readonly modal = inject(ModalService);
  protected readonly config = inject(ConfigService);
  protected readonly ux = inject(UxService);

  /**
   * Numbers start at 1, while the index starts at 0. The second row, Finished and Pending, becomes
   * id 2, "Tree #2", with the states `_ok` and `_warning`.
   */
  protected readonly trees = works.map(([first, second], index) => ({
    id: index + 1,
    name: `Tree #${index + 1}`,
    services: [service('Prune the crown', first), service('Remove deadwood', second)],
  }));

  /**
   * Both `inject` calls work only while the component is being constructed. The title is
   * translated once, here.
   */
  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('c.treeInventory'));
  }

  protected openFilters(): void {
    this.modal.show('treesFilters');
  }
}
