import { ChangeDetectorRef, Component, computed, inject, viewChildren } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { areIdsEqual } from '../../core/records';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { WSelectComponent } from '../controls/select/wselect.component';
import { ControlKind } from './control-kind';

type ByUser = Record<number, number | undefined>;

/**
 * Chooses the work classification of each member of a job's crew. A change is sent to the server at once, or passed to
 * the setting `Save`, which returns false if it was refused.
 */
@Component({
  selector: 'form-users',
  imports: [TranslatePipe, WSelectComponent],
  template: `<div class="form-part">
    @for (user of crew(); track user.id) {
      <wselect
        #select
        [label]="user.name"
        [innerLabel]="'f.workClassification' | translate"
        [placeholder]="'f.workClassificationIsNotSelected' | translate"
        [requiredIcon]="true"
        [disabled]="isDisabled()"
        [items]="classifications()"
        [set]="recorded()[user.id ?? 0]"
        (modelChange)="choose(user.id ?? 0, $event, select)"
      />
    }
  </div>`,
})
export class UsersField extends ControlKind {
  private readonly ask = inject(AskService);
  private readonly users = inject(UserService).users;
  private readonly view = inject(ChangeDetectorRef);
  private readonly selects = viewChildren(WSelectComponent);

  protected readonly classifications = inject(ConfigService).pw_work_classifications;
  protected readonly crew = computed(() => {
    const ids = this.setting<unknown[]>('UsersIds') ?? [];
    return this.users().filter((user) => ids.some((id) => areIdsEqual(id, user.id)));
  });
  /** The chosen classifications by user. The record belongs to the screen, and is changed in place. */
  protected readonly recorded = computed(
    () => this.setting<ByUser>('PwWorkClassificationsByUserId') ?? {},
  );

  /** Changes that are being sent, by user. Each resolves with the classification that the server then has. */
  private readonly sending = new Map<number, Promise<number | undefined>>();

  protected override focus(): void {
    const selects = this.selects();
    (selects.find((select) => !select.chosen().length) ?? selects[0])?.focus();
  }

  protected async choose(user: number, chosen: number, select: WSelectComponent): Promise<void> {
    const recorded = this.recorded();
    if (areIdsEqual(recorded[user], chosen)) return;
    const sent = this.send(user, chosen, this.sending.get(user) ?? recorded[user]);
    this.sending.set(user, sent);
    recorded[user] = chosen;

    const saved = await sent;
    if (this.sending.get(user) !== sent) return; // chosen again meanwhile
    this.sending.delete(user);
    if (saved === chosen) return;
    recorded[user] = saved;
    select.restore();
    this.view.markForCheck();
  }

  /** Sends a change after the previous one for the same user, so that the last choice wins. */
  private async send(
    user_id: number,
    chosen: number,
    before?: number | Promise<number | undefined>,
  ) {
    const body = {
      ...this.setting<object>('PwWorkBody'),
      pw_work_classification_id: chosen,
      user_id,
    };
    const held = await before;
    const save = this.setting<(user: number, chosen: number) => Promise<boolean>>('Save');
    if (save) return (await save(user_id, chosen)) ? chosen : held;
    const answer = await this.ask.post('/jobs/change_pw_work_classification', body);
    if (!answer.failure) return chosen;
    if (answer.failure !== 'left') this.ask.tell(answer);
    return held;
  }
}
