/*
 * Sets the page title as the screen is created and opens the history dialog on request. It injects
 * no service that reads or stores trees, so the only state here is the `showTreeMap` flag, which
 * starts off and is lost with the component.
 */
import { Component, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';

/** A layout for a tree's form. Its content is a sample, and nothing is saved. */
@Component({
  selector: 'app-tree-details',
  imports: [
    IconComponent,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    WInputComponent,
    WSelectComponent,
    WTextareaComponent,
  ],
  templateUrl: './tree-details.screen.html',
})
export class TreeDetailsComponent {
  private readonly modal = inject(ModalService);

  protected readonly showTreeMap = signal(false);

  constructor() {
    inject(FrameService).pageTitle.set('Tree details');
  }

  /**
   * The dialog is found by its registered name, a plain string, and gets no tree: what it shows
   * can't depend on this screen.
   */
  protected openHistory(): void {
    this.modal.show('treeWorkHistory');
  }
}
