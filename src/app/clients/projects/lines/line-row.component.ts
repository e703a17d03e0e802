import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  computed,
  contentChild,
  inject,
  input,
  linkedSignal,
  TemplateRef,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ColonPipe } from '../../../core/ui/colon.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { lookOf } from '../../../fieldwork/job-items/job-line';
import { ConfigService } from '../../../company/config.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ServiceModel } from '../../../company/models/service.model';
import { iconOf, remarksOn, writeQuantity } from './line-texts';

/** The lines that are unfolded. They stay so when the user goes to another tab and back. */
const opened = new WeakSet<ServiceModel>();

/**
 * A line of a project: its name and its price, in a row that unfolds. The caller's `ng-template` is what it unfolds to,
 * and is made only then. A `line-remark` stands below the name, and other content before the line's icon, such as a
 * check box.
 */
@Component({
  selector: 'line-row',
  imports: [ColonPipe, IconComponent, MoneyPipe, NgTemplateOutlet, TranslatePipe],
  template: `
    @let line = this.line();
    <div class="row">
      <ng-content />
      <button type="button" [id]="rowId()" [attr.aria-expanded]="isOpen()" (click)="toggle()">
        <app-icon [name]="iconOf(line)" [class]="look()?.colour" />
        <span class="row-text">
          <span>
            @if (line.TI?.title) {
              <bdi>{{ line.TI?.title }}</bdi>, {{ 'c.priority' | translate | colon }}
              {{ line.TI?.priority }}
            } @else {
              <bdi>{{ line.name }}</bdi>
            }
          </span>
          @if (line.type === 'product') {
            <span>
              {{ 'e.quantity' | translate }} {{ quantity() }}, {{ 'e.costInline' | translate }}
              <bdi>{{ line.cost | money }}</bdi>
            </span>
          }
          @if (remarks().length) {
            <span>
              @for (remark of remarks(); track remark) {
                {{ remark | translate }}{{ $last ? '' : ', ' }}
              }
            </span>
          }
          <ng-content select=".line-remark" />
        </span>
        <b class="num" dir="ltr">{{ line.price | money }}</b>
        <app-icon [name]="isOpen() ? 'chevron-up' : 'chevron-down'" />
      </button>
    </div>
    @if (isOpen()) {
      <div class="line-in"><ng-container [ngTemplateOutlet]="details()" /></div>
    }
  `,
  styleUrl: './line-row.component.css',
  encapsulation: ViewEncapsulation.None,
  host: { class: 'line' },
})
export class LineRowComponent {
  private readonly config = inject(ConfigService);

  readonly line = input.required<ServiceModel>();
  /** Id of the button that folds the line. */
  readonly rowId = input('');

  protected readonly details = contentChild.required(TemplateRef);
  protected readonly isOpen = linkedSignal<ServiceModel, boolean>({
    source: this.line,
    computation: (line, before) => before?.value ?? opened.has(line),
  });
  protected readonly iconOf = iconOf;
  protected readonly look = computed(() => lookOf(this.line().statusId ?? 0));
  protected readonly remarks = computed(() => remarksOn(this.line()));
  protected readonly quantity = computed(() =>
    writeQuantity(this.line().quantity, this.config.currency().separator),
  );

  protected toggle(): void {
    this.isOpen.update((isOpen) => !isOpen);
    if (this.isOpen()) opened.add(this.line());
    else opened.delete(this.line());
  }
}
