import { ChangeDetectorRef, Component, computed, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { FrameService } from '../../core/frame.service';
import { IconComponent } from '../../core/ui/icon.component';
import { ignoreSecondTap } from '../../core/ui/second-tap';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { PopmenuComponent } from '../../core/ui/popmenu.component';
import { MenuAction, menuActions, MenuItem } from '../../core/ui/menu-actions';

/** The menu of a record's actions. A screen opens it with `openMenu` of `FrameService`. */
@Component({
  selector: 'core-menu',
  imports: [DateFormatPipe, IconComponent, PopmenuComponent, TranslatePipe],
  templateUrl: './action-menu.component.html',
})
export class ActionMenuComponent {
  private readonly view = inject(ChangeDetectorRef);
  protected readonly config = inject(ConfigService);
  protected readonly frame = inject(FrameService);
  protected readonly actions: Partial<Record<MenuItem['name'], MenuAction>> = menuActions;

  readonly menu = computed(() => this.frame.menu().filter((item) => !item.hidden));

  protected choose(item: MenuItem): void {
    // Gone before the item runs: no second tap finds it, the item may open another menu, and a dialog that it opens
    // gives the focus back to the screen.
    this.frame.menu.set([]);
    this.view.detectChanges();
    ignoreSecondTap();
    item.click();
  }
}
