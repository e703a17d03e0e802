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

/** What an entry needs of its form. */
export interface WFormHost {
  /** Whoever reads it in a template is drawn again when a value or the validity changes. */
  group(): FormGroup;
  slot(entry: WFormElementSpec): { template: TemplateRef<unknown>; context: object } | undefined;
  onChange(): void;
  /** The user has pressed Enter in a line. */
  enter(): void;
}

/** An entry is drawn anew each time it is shown, and keeps its `focus`. */
const drawn = new WeakMap<WFormElementSpec, WFormElementComponent>();

/** One entry of a `wform`: a slot, a group or an element. */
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
