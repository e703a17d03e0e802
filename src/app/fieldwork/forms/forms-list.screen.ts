/*
 * Sorts the company's forms into sections for the template, next to the general forms and two
 * fixed reports. The constructor sets the page title and starts loading, and the computed lists
 * take their forms from `FormsService`. Opening a form first stores this page as the one to return
 * to.
 */
import { Component, computed, effect, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { DataStoreService } from '../../core/data-store.service';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { formUrl } from './company-forms';
import { NAVIGATED_FROM } from './form-run.service';
import { FormsService } from './forms.service';

/**
 * These have screens of their own, so they are listed by URL and don't come from `FormsService`.
 */
const REPORTS = [
  { id: 'formsIncedent', label: 's.incidentForm', icon: 'alert-triangle', url: '/incedent' },
  { id: 'formsRepair', label: 's.repairRequest', icon: 'wrench', url: '/repair' },
];

/** Lists all forms that a user may open themselves. */
@Component({
  selector: 'app-forms-list',
  imports: [IconComponent, PullToRefreshDirective, RouterLink, TranslatePipe],
  templateUrl: './forms-list.screen.html',
})
export class FormsListComponent {
  protected readonly forms = inject(FormsService);
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);

  /**
   * A category that is missing, for instance before the forms are loaded, counts as empty.
   */
  protected readonly sections = computed(() => {
    const { app = [], clock = [] } = this.forms.byCategory();
    // Puts mandatory forms first: with an optional `one` and a mandatory `other`, 1 - 0 is
    // positive, so `other` moves ahead. Equal forms keep their order. `filter` has made a new
    // array, so sorting it leaves the service's list as it was.
    const clockForms = (kind: string) =>
      clock
        .filter(({ used_as }) => used_as === kind)
        .sort((one, other) => Number(other.mandatory) - Number(one.mandatory));
    // The filter at the end drops sections without forms, so no heading stands alone.
    return [
      {
        heading: 'c.clockIn',
        id: 'formsNavigateToClockInForm',
        icon: 'clock',
        forms: clockForms('in'),
      },
      {
        heading: 'c.clockOut',
        id: 'formsNavigateToClockOutForm',
        icon: 'clock',
        colour: 'cl-red',
        forms: clockForms('out'),
      },
      {
        heading: 'c.startMobileApp',
        id: 'formsNavigateToStartMobileAppForm',
        icon: 'check',
        forms: app,
      },
    ].filter(({ forms }) => forms.length);
  });
  protected readonly general = computed(() => this.forms.byCategory().general ?? []);
  protected readonly reports = REPORTS;

  constructor() {
    const { pageTitle } = inject(FrameService);
    const translate = inject(TranslateService);
    effect(() => pageTitle.set(translate.instant('c.forms')));
    // Not awaited, so the screen shows at once with the forms that the service already holds.
    void this.forms.load();
  }

  protected async open(form: FormDescriptor): Promise<void> {
    // Written anew for each form, because the form's screen removes the key when it closes, and
    // awaited so that it is there before the form opens.
    await this.store.setJson(NAVIGATED_FROM, '/forms');
    await this.router.navigateByUrl(formUrl(form));
  }
}
