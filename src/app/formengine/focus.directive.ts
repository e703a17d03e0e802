import { afterNextRender, Directive, ElementRef, inject, input, OnInit } from '@angular/core';
import type { FieldContext } from './form.model';

/** Lets a form focus this element, or the input inside it, and writes the field's initial value. */
@Directive({ selector: '[focus]' })
export class FocusDirective implements OnInit {
  readonly focus = input.required<FieldContext>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    afterNextRender(() => {
      if (this.focus().component.focused) this.take();
    });
  }

  ngOnInit(): void {
    const { component, submition } = this.focus();
    component.focus = () => this.take();
    if (component.key && component.set !== undefined) submition[component.key] = component.set;
  }

  private take(): void {
    (this.element.querySelector<HTMLElement>('input, textarea') ?? this.element).focus();
  }
}
