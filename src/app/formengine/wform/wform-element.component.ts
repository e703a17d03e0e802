import { NgTemplateOutlet } from '@angular/common';
import {
  ChangeDetectorRef,
  Component,
  computed,
  inject,
  input,
  OnInit,
  signal,
  TemplateRef,
  viewChild,
} from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { WButtonComponent } from '../controls/button/wbutton.component';
import { WInputComponent } from '../controls/input/winput.component';
import { WSelectComponent } from '../controls/select/wselect.component';
import { WTextareaComponent } from '../controls/textarea/wtextarea.component';
import { readFlag } from '../form-rules';
import { isButtonDisabled } from './wform-rules';
import type { WFormElementSpec } from './wform.model';

/** The members of a form that its entries use. */
export interface WFormHost {
  /** The form group. A template that reads it is updated when a value or the validity changes. */
  group(): FormGroup;
  slot(entry: WFormElementSpec): { template: TemplateRef<unknown>; context: object } | undefined;
  onChange(): void;
  /** Called when the user presses Enter in a text field. */
  enter(): void;
}

/**
 * The current component of each entry, which keeps its `focus` function although it is rendered anew each time it is
 * shown.
 */
const drawn = new WeakMap<WFormElementSpec, WFormElementComponent>();

/** Renders one entry of a `wform`: a slot, a group or an element. */
@Component({
  selector: 'form-component',
  imports: [
    IconComponent,
    NgTemplateOutlet,
    TranslatePipe,
    WButtonComponent,
    WInputComponent,
    WSelectComponent,
    WTextareaComponent,
  ],
  templateUrl: './wform-element.component.html',
})
export class WFormElementComponent implements OnInit {
  readonly component = input.required<WFormElementSpec>();
  readonly host = input.required<WFormHost>();

  private readonly view = inject(ChangeDetectorRef);
  private readonly control = viewChild<{ focus(): void }>('control');
  private readonly select = viewChild(WSelectComponent);

  protected readonly readFlag = readFlag;
  protected readonly isButtonDisabled = isButtonDisabled;
  protected readonly slot = computed(() => this.host().slot(this.component()));
  protected readonly showsPassword = signal(false);

  ngOnInit(): void {
    const entry = this.component();
    if (!entry.module) return;
    drawn.set(entry, this);
    entry.focus ??= () => drawn.get(entry)?.control()?.focus();
    if (entry.module === 'wselect')
      entry.canShow = (value) => this.select()?.canShow(value) ?? true;
  }

  protected update(value: unknown): void {
    const entry = this.component();
    const control = this.host().group().controls[entry.input ?? ''];
    entry.set = value;
    control?.markAsDirty();
    control?.setValue(value);
    // so that restoring the old value counts as a change of the element
    this.view.detectChanges();
    this.host().onChange();
    entry.onChange?.(value);
  }

  protected togglePassword(): void {
    this.showsPassword.update((shows) => !shows);
  }
}
