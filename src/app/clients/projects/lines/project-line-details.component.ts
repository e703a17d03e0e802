/*
 * Renders the facts and photos of one line, leaving out those that the line lacks. Line texts are
 * computed from the `line` input, while the visibility of photos comes from the project shared
 * through `ProjectService`. That makes a loop: the photo strip calls the function from `shown`,
 * which updates the project, and `paths` and then `photos` are computed anew from it. The `stage`
 * and `recordId` inputs must therefore name the record that the line is shown in, since they
 * select both what is read and what is changed.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { MediaFile } from '../../../core/media-file';
import { ColonPipe } from '../../../core/ui/colon.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { EditFontPipe } from '../../../formengine/controls/textarea/edit-font.pipe';
import { pathOnServer } from '../../../media/gallery/gallery-item';
import { PhotosComponent } from '../../../media/photos/photos.component';
import { ConfigService } from '../../../company/config.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ServiceModel } from '../../../company/models/service.model';
import { shownPaths, showToClient } from '../project-files';
import type { ProjectStage } from '../project.model';
import { ProjectService } from '../project.service';
import { addonsText, equipmentText } from './line-texts';

/** The details of a line of the open project, with its photos. */
@Component({
  selector: 'project-line-details',
  imports: [
    ColonPipe,
    DateFormatPipe,
    EditFontPipe,
    IconComponent,
    MoneyPipe,
    PhotosComponent,
    TranslatePipe,
  ],
  template: `
    @let line = this.line();
    @if (line.description) {
      <p dir="auto" [innerHTML]="line.description | editFont"></p>
    }
    <p class="line-facts">
      @if (line.scheduleDate) {
        <span><app-icon name="agenda" />{{ line.scheduleDate | dateFormat: 'date' }}</span>
      }
      @if (line.type !== 'bundle') {
        @if (line.nonTaxable) {
          <span><app-icon name="percent" />{{ 'e.serviceTaxFree' | translate }}</span>
        }
        @if (line.class?.name) {
          <span><app-icon name="tag" />{{ line.class?.name }}</span>
        }
        @if (account()) {
          <span><app-icon name="hash" />{{ account() }}</span>
        }
      }
      @if (line.type === 'service') {
        @if (crews()) {
          <span><app-icon name="users" />{{ crews() }}</span>
        }
        @for (set of equipment(); track $index) {
          <span><app-icon name="truck" />{{ set }}</span>
        }
        @if (line.TI) {
          @if (line.TI.workTypesString) {
            <span>
              <app-icon name="axe" />{{ 'w.workTypes' | translate | colon }}
              {{ line.TI.workTypesString }}
            </span>
          }
          <span>
            <app-icon name="stump" />{{ 's.stump' | translate | colon }}
            <bdi>{{ line.TI.stump | money }}</bdi>
          </span>
          <span>
            <app-icon name="dollar-sign" />{{ 's.cost' | translate | colon }}
            <bdi>{{ line.TI.cost | money }}</bdi>
          </span>
        } @else {
          <span>
            <app-icon name="clock" />{{ 'e.serviceTime' | translate }} {{ line.time || 0 }}h,
            {{ 'e.travelTime' | translate }} {{ line.travelTime || 0 }}h
          </span>
        }
      }
      @if (addons()) {
        <span><app-icon name="plus" />{{ 'e.addOns' | translate | colon }} {{ addons() }}</span>
      }
    </p>
    @if (line.type !== 'bundle' && photos().length) {
      <photos
        [photos]="photos()"
        [galleryActions]="{
          allowDelete: false,
          allowDownload: true,
          allowEditing: false,
          allowHide: true,
        }"
        [info]="{ entityType: stage(), entityId: recordId() }"
        [visibilityChanged]="shown()"
      />
    }
  `,
})
export class ProjectLineDetailsComponent {
  private readonly config = inject(ConfigService);
  private readonly projects = inject(ProjectService);

  readonly line = input.required<ServiceModel>();
  /** The stage of the record whose document shows the photos. */
  readonly stage = input.required<ProjectStage>();
  /**
   * May be left out; undefined is then passed on both when the shown paths are read and when they
   * are changed.
   */
  readonly recordId = input<number>();

  /**
   * Without an accounting code no lookup is made, and the falsy code itself is returned, which
   * makes the template skip the entry.
   */
  protected readonly account = computed(() => {
    const { accountingCode } = this.line();
    return accountingCode && this.config.account(accountingCode);
  });
  /**
   * Two crews named "North" and "South" give "North, South". No crews give an empty text, which
   * the template treats as nothing to show.
   */
  protected readonly crews = computed(() =>
    (this.line().crews ?? []).map(({ name }) => name).join(', '),
  );
  /**
   * One text for each set, so every set gets an entry of its own, whereas crews and add-ons are
   * joined into one.
   */
  protected readonly equipment = computed(() => (this.line().equipments ?? []).map(equipmentText));
  /**
   * The thousands separator of the company's currency is used for quantities as well, so 1200
   * reads like an amount of money does.
   */
  protected readonly addons = computed(() =>
    addonsText(this.line(), this.config.currency().separator),
  );

  /**
   * Kept apart from `photos` so that the record's list of shown paths is worked out from the
   * project alone, independently of the line. Undefined while no project is open.
   */
  private readonly paths = computed(() => {
    const project = this.projects.project();
    return project && shownPaths(project, this.stage(), this.recordId());
  });
  /** The line's photos as copies, because the strip completes its records in place. */
  protected readonly photos = computed(() => {
    // A set built from undefined is empty, so without an open project every photo is marked as not
    // shown. The set also spares a search through the whole list for each file.
    const shown = new Set(this.paths());
    const files = this.line().files ?? [];
    // Visibility is decided by the record's paths and overrides any `show_client` that the file
    // already carries. With files a.jpg and b.jpg and only b.jpg among the paths, the copies get
    // false and true. The copies are shallow, so only their top-level fields are separate from the
    // line's files.
    return files.map((file) => ({ ...file, show_client: shown.has(file.filepath ?? '') }));
  });
  /** Shows or hides a photo in the record's document, unless another project is open when the answer comes. */
  protected readonly shown = computed(() => {
    // Read outside the returned function, so that each callback keeps the stage, record and
    // project it was made for. Reading them inside would take whatever is open when the answer
    // arrives, and the check below would then compare the open project with itself.
    const [stage, id, projectId] = [this.stage(), this.recordId(), this.projects.projectId()];
    return (file: MediaFile, isShown: boolean) => {
      const path = pathOnServer(file);
      // The comparison runs inside the updater because that is where the current project is known.
      // If the ids differ, the same object is returned, which leaves the other project as it was.
      this.projects.update((project) =>
        project.lead._id === projectId ? showToClient(project, stage, path, isShown, id) : project,
      );
    };
  });
}
