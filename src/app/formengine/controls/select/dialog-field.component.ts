import {
  Component,
  computed,
  ElementRef,
  inject,
  input,
  OnDestroy,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { DialogOptions } from '../../../core/modal/dialog-options';
import { ModalService } from '../../../core/modal/modal.service';
import { IconComponent } from '../../../core/ui/icon.component';
import { FaultComponent } from '../../fault.component';

let count = 0;

/** A field that looks like a select, but opens a dialog for the choice. Its projected content shows what is chosen. */
@Component({
  selector: 'dialog-field',
  imports: [FaultComponent, IconComponent, TranslatePipe],
  host: { class: 'form-label', '[class.is-req]': 'requiredIcon() && label()' },
  templateUrl: './dialog-field.component.html',
})
export class DialogFieldComponent implements OnDestroy {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly modal = inject(ModalService);

  readonly label = input('');
  readonly isEmpty = input.required<boolean>();
  readonly allowClear = input(false);
  /** Whether the choice can be cleared with a cross in the field, which replaces the arrow. */
  readonly clearable = input(false);
  readonly disabled = input(false);
  readonly requiredIcon = input(false);
  /** Whether the choice is invalid; a text tells the user what to do. */
  readonly fault = input<string | boolean>(false);

  readonly tapped = output<void>();
  readonly cleared = output<void>();

  private readonly field = viewChild.required<ElementRef<HTMLElement>>('field');

  protected readonly uid = `dialogField${++count}`;
  protected readonly isOpen = signal(false);
  protected readonly canClear = computed(
    () => this.clearable() && !this.disabled() && !this.isEmpty(),
  );
  private dialog?: DialogOptions;

  ngOnDestroy(): void {
    this.dialog?.close?.();
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  /** Opens the dialog for the choice, which closes when the field is destroyed. */
  open(dialog: DialogOptions): void {
    this.dialog?.close?.();
    // Safari gives no focus to a button that is tapped, and the dialog returns it to where it was
    this.focus();
    this.dialog = {
      ...dialog,
      onClose: () => {
        this.isOpen.set(false);
        dialog.onClose?.();
      },
    };
    this.modal.show(this.dialog)!.id = this.uid + 'Dialog';
    this.isOpen.set(true);
  }

  /** Dispatches a `change` event as inputs do, on which the surrounding form stores its values. */
  announceChange(): void {
    this.host.dispatchEvent(new Event('change', { bubbles: true }));
  }
}
