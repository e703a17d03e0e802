/*
 * Draws one foldable row for each crew member, with at most one open at a time. The component
 * keeps no amounts of its own: each change goes to FwDashboardService with the member's id and
 * just the field that changed, and the rows show what the data input holds. An emptied amount is
 * passed on as 0. The fields are closed by the day, by the user's role or by an approval.
 */
import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { SelectMoneyComponent } from '../../formengine/controls/money/select-money.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { MoneyPipe } from '../../company/format/money.pipe';
import { UserService } from '../../signin/user.service';
import { TrackerService } from '../tracker/tracker.service';
import { CrewMember, FwDashboardData, isLeader, leaderFirst } from './dashboard.model';
import { FwDashboardService } from './fw-dashboard.service';

/** Shows what each member of the crew has spent on a day. The whole crew sees it, and the leader edits it. */
@Component({
  selector: 'crew-expenses',
  imports: [IconComponent, MoneyPipe, SelectMoneyComponent, TranslatePipe, WTextareaComponent],
  host: { class: 'pad form' },
  template: `<div class="card">
    @for (member of members(); track member.id; let index = $index) {
      @let spent = member.expenses;
      @let isOpen = expTab() === index;
      @let isOff = isClosed(member);
      <div class="line">
        <button
          type="button"
          class="row"
          [id]="'dashExpenses' + member.id"
          [attr.aria-expanded]="isOpen"
          (click)="expTab.set(isOpen ? -1 : index)"
        >
          <span class="row-text">
            <span
              ><bdi [class.strong]="leads(member)">{{ member.name }}</bdi></span
            >
          </span>
          @if (isApproved(member)) {
            <span class="badge _ok"><app-icon name="check" />{{ 'f.approved' | translate }}</span>
          }
          <bdi class="num strong" dir="ltr">{{ spent.lunch + spent.extra | money }}</bdi>
          <app-icon [name]="isOpen ? 'chevron-up' : 'chevron-down'" />
        </button>
        @if (isOpen) {
          <div class="line-in">
            <div class="form-row">
              <select-money
                [inputId]="'dashLunch' + member.id"
                [label]="'f.bld' | translate"
                [disabled]="isOff"
                [value]="spent.lunch"
                (valueChange)="crew.changeExpenses(member.id, { lunch: $event ?? 0 })"
              />
              <select-money
                [inputId]="'dashExtra' + member.id"
                [label]="'f.extra' | translate"
                [disabled]="isOff"
                [value]="spent.extra"
                (valueChange)="crew.changeExpenses(member.id, { extra: $event ?? 0 })"
              />
            </div>
            <wtextarea
              [id]="'dashNote' + member.id"
              [label]="'f.expenseNote' | translate"
              [placeholder]="'c.typeHere' | translate"
              [disabled]="isOff"
              [set]="spent.note"
              (wChangeTextarea)="crew.changeExpenses(member.id, { note: $event })"
            />
          </div>
        }
      </div>
    }
  </div>`,
})
export class CrewExpensesComponent {
  private readonly users = inject(UserService);
  private readonly tracker = inject(TrackerService);
  protected readonly crew = inject(FwDashboardService);

  readonly data = input.required<FwDashboardData>();

  /**
   * The order matters beyond display, as expTab holds an index into this list.
   */
  protected readonly members = computed(() => leaderFirst(this.data()));
  /** Index of the member whose expenses are unfolded; -1 for none. It stays with the member when the office changes the crew. */
  protected readonly expTab = linkedSignal<CrewMember[], number>({
    source: this.members,
    // Finds the unfolded member again by id, because the index alone would point to someone else
    // once the list shifts. If row 1 with member 7 is open and a colleague is inserted above, the
    // result is 2. A member who has left the crew gives -1, so all rows are folded.
    computation: (members, before) => {
      // The first row opens at the start, and also when the list was empty before.
      if (!before?.source.length) return 0;
      // With all rows folded the index is -1, which finds no member and so no id; findIndex then
      // gives -1 again and the rows stay folded.
      const unfolded = before.source[before.value]?.id;
      return members.findIndex(({ id }) => id === unfolded);
    },
  });
  /**
   * Nobody may enter expenses for a day after the tracker's date, not even the leader. On other
   * days the leader alone may.
   */
  private readonly isReadOnly = computed(
    () =>
      this.data().dashboardDate > this.tracker.date() ||
      !isLeader(this.data(), this.users.UserId()),
  );

  /**
   * Asks about the member of the row, while isReadOnly asks about the signed-in user.
   */
  protected leads({ id }: CrewMember): boolean {
    return isLeader(this.data(), id);
  }

  /**
   * Both amounts must be approved; with just one of them approved, both fields stay open. Number()
   * makes the text "0" count as not approved, which would be true as a plain string.
   */
  protected isApproved({ expenses }: CrewMember): boolean {
    return !!Number(expenses.lunch_approved) && !!Number(expenses.extra_approved);
  }

  /**
   * An approval closes the fields for the leader too.
   */
  protected isClosed(member: CrewMember): boolean {
    return this.isReadOnly() || this.isApproved(member);
  }
}
