/*
 * Derives what the crew page shows from a single data input: sorted people and jobs, tools joined
 * into text, and a note that is cleaned, then shortened. The signals with "showFull" in their
 * names only switch between short and full forms and leave the data as it is. The work order PDF
 * opens on a page of its own, which gets the address as a query parameter.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { cleanHtml } from '../../core/clean-html';
import { CleanHtmlPipe } from '../../core/ui/clean-html.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { beginningOf } from './beginning-of';
import { CrewAddonsComponent } from './crew-addons.component';
import { DashboardEquipmentComponent } from './dashboard-equipment.component';
import { DashboardEventComponent } from './dashboard-event.component';
import { DashboardUserComponent } from './dashboard-user.component';
import { FwDashboardData, isLeader, leaderFirst, sortByStart } from './dashboard.model';

/** The crew of a day: its people, note, machines and tools, and what its jobs need. */
@Component({
  selector: 'crew-info',
  imports: [
    CleanHtmlPipe,
    CrewAddonsComponent,
    DashboardEquipmentComponent,
    DashboardEventComponent,
    DashboardUserComponent,
    IconComponent,
    TranslatePipe,
  ],
  host: { class: 'pad cols' },
  templateUrl: './crew-info.component.html',
})
export class CrewInfoComponent {
  private readonly router = inject(Router);
  private readonly users = inject(UserService);
  private readonly config = inject(ConfigService);

  readonly data = input.required<FwDashboardData>();

  protected readonly members = computed(() => leaderFirst(this.data()));
  /**
   * Sorted here, so the template doesn't depend on the order in which the jobs arrive.
   */
  protected readonly jobs = computed(() => sortByStart(this.data().events));
  protected readonly tools = computed(() => namesOf(this.data().tools));
  protected readonly suggestedTools = computed(() => namesOf(this.data().suggested_tools));

  protected readonly showFullNote = signal(false);
  /**
   * Cleaned before it is shortened, so that the full and the short note come from the same text
   * and isLongNote can compare them.
   */
  private readonly note = computed(() => cleanHtml(this.data().team.team_note));
  private readonly shortNote = computed(() => beginningOf(this.note()));
  /**
   * beginningOf returns its input unchanged up to 500 visible characters, so a difference means
   * that something was cut. A note of 500 characters is not long; one of 501 is cut to 500 and
   * "...".
   */
  protected readonly isLongNote = computed(() => this.shortNote() !== this.note());
  protected readonly shownNote = computed(() =>
    this.showFullNote() ? this.note() : this.shortNote(),
  );

  /** Index of the equipment row that shows its driver's full name; -1 for none. */
  protected readonly showFullDriver = signal(-1);
  protected readonly showFullTools = signal(false);
  /**
   * Counts what the jobs need, not the jobs: a day with three jobs but without suggested tools,
   * add-ons or tags gives false.
   */
  protected readonly hasJobs = computed(() => {
    const { suggested_tools, addons, tags } = this.data();
    return suggested_tools.length + addons.length + tags.length > 0;
  });

  /**
   * Needs a connection, the company's setting and the lead of this crew. Number() makes a setting
   * of "0" count as off.
   */
  protected readonly showsPdf = computed(
    () =>
      this.config.online() &&
      !!Number(this.config.show_crew_pdf_fieldworker()) &&
      isLeader(this.data(), this.users.UserId()),
  );

  /**
   * Accepts an id as number or text. Null and 0 become 0, and a missing id becomes NaN, so none of
   * them counts as a driver.
   */
  protected isHadDriver(id: unknown): boolean {
    return Number(id) > 0;
  }

  /**
   * The path is appended without a slash, so the configured url has to end with one.
   */
  protected showTeamPdf(): void {
    const url = `${this.config.url()}schedule/workorder_overview/${this.data().teamId}`;
    void this.router.navigate(['/pdf'], { queryParams: { url } });
  }
}

/**
 * An empty list gives an empty text.
 */
const namesOf = (named: { name: string }[]) => named.map(({ name }) => name).join(', ');
