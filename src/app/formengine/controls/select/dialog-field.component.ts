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
import { ModalOptions, ModalService } from '../../../core/modal/modal.service';
import { IconComponent } from '../../../core/ui/icon.component';
import { FaultComponent } from '../../fault.component';

let count = 0;

/** A field that looks like a select's and whose choice is made in a dialog. Its content shows what is chosen. */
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
  /** As `allowClear`, with a cross in the place of the arrow. */
  readonly clearable = input(false);
  readonly disabled = input(false);
  readonly requiredIcon = input(false);
  /** The choice is wrong; a text says what to do about it. */
  readonly fault = input<string | boolean>(false);

  readonly tapped = output<void>();
  readonly cleared = output<void>();

  private readonly field = viewChild.required<ElementRef<HTMLElement>>('field');

  protected readonly uid = `dialogField${++count}`;
  protected readonly isOpen = signal(false);
  protected readonly canClear = computed(
    () => this.clearable() && !this.disabled() && !this.isEmpty(),
  );
  private dialog?: ModalOptions;

  ngOnDestroy(): void {
    this.dialog?.close?.();
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  /** The dialog goes when the field does. */
  open(dialog: ModalOptions): void {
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

  /** As any input does: a form around it keeps its stored copy by this. */
  announceChange(): void {
    this.host.dispatchEvent(new Event('change', { bubbles: true }));
  }
}
