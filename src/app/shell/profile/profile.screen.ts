/*
 * Connects the profile page's template with the shared services for the user, the picture and the
 * working time. A new picture takes two steps: choosePicture opens the file dialog, and
 * takePicture passes the chosen file to PictureService, whose isSending signal blocks the dialog
 * during an upload.
 */
import { Component, DestroyRef, inject, ViewEncapsulation } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { TrackerWidgetComponent } from '../../fieldwork/tracker/tracker-widget.component';
import { TrackerService } from '../../fieldwork/tracker/tracker.service';
import { PhoneComponent } from '../../formengine/controls/phone/phone.component';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { PICTURE_TYPES } from './picture';
import { PictureService } from './picture.service';
import { TrackerChartComponent } from './tracker-chart.component';

/** Shows the signed-in user and their working time. */
@Component({
  selector: 'app-profile',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    IconComponent,
    PhoneComponent,
    TrackerChartComponent,
    TrackerWidgetComponent,
    TranslatePipe,
  ],
  templateUrl: './profile.screen.html',
  styleUrl: './profile.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class ProfilePageComponent {
  private readonly server = inject(AskService);
  protected readonly config = inject(ConfigService);
  protected readonly users = inject(UserService);
  protected readonly picture = inject(PictureService);
  protected readonly tracker = inject(TrackerService);

  /**
   * Gives "image/jpeg,image/jpg,image/png", the comma-separated form that a file input's accept
   * attribute takes.
   */
  protected readonly accept = PICTURE_TYPES.join();
  protected readonly todayTracked = this.tracker.getTimeTracked('hh:mm');

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('c.userProfile'));
    const { hideCorners } = inject(UxService);
    hideCorners.set(true);
    void this.tracker.load();
    // Both settings live in shared services, so without this they would outlast the page.
    inject(DestroyRef).onDestroy(() => {
      hideCorners.set(false);
      this.tracker.showToday();
    });
  }

  protected choosePicture(chooser: HTMLInputElement): void {
    // Tells an offline user before a picture is chosen and edited in vain.
    if (!this.config.online()) this.server.tell({ failure: 'offline' });
    else if (!this.picture.isSending()) chooser.click();
  }

  protected takePicture(chooser: HTMLInputElement): void {
    // The file is taken before the reset below, which also empties the chooser's list. It is
    // undefined when nothing was chosen, and then nothing is sent.
    const file = chooser.files?.[0];
    chooser.value = ''; // the same file may be chosen again after a failure
    if (file) void this.picture.change(file);
  }
}
