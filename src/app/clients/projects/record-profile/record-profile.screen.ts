/*
 * Shows the project tabs for one record, with the page title and the record to load both picked by
 * the stage in the route's data.
 */
import { Component, DestroyRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { FrameService } from '../../../core/frame.service';
import type { ProjectStage } from '../project.model';
import { ProjectTabsComponent } from '../project-screen/project-tabs.component';
import { ProjectService } from '../project.service';

const TITLES: Record<ProjectStage, string> = {
  lead: 'c.leadProfile',
  estimate: 'b.estProfile',
  workorder: 'b.woProfile',
  invoice: 'c.invoiceProfile',
};

/** The screen of one record alone, for when its project can't be loaded. The route's data name the stage. */
@Component({
  selector: 'record-profile',
  imports: [ProjectTabsComponent],
  template: '<project-tabs />',
})
export class RecordProfileComponent {
  constructor() {
    const projects = inject(ProjectService);
    const route = inject(ActivatedRoute);
    const stage = route.snapshot.data['stage'] as ProjectStage;
    inject(FrameService).pageTitle.set(inject(TranslateService).instant(TITLES[stage]));
    // The id is followed, not read once, because Angular keeps this component when only the
    // route's parameters change. A missing or non-numeric id is loaded as 0. Without an argument,
    // takeUntilDestroyed works only in an injection context such as this constructor.
    route.paramMap
      .pipe(takeUntilDestroyed())
      .subscribe((path) => void projects.loadRecord(stage, Number(path.get('id')) || 0));
    inject(DestroyRef).onDestroy(() => projects.close());
  }
}
