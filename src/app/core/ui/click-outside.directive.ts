import { Directive, ElementRef, inject, output } from '@angular/core';

@Directive({ selector: '[clickOutside]', host: { '(document:click)': 'check($event)' } })
export class ClickOutsideDirective {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  readonly clickOutside = output<Event>();

  protected check(event: Event): void {
    // the path also knows what the click itself has taken off the page
    if (!event.composedPath().includes(this.host)) this.clickOutside.emit(event);
  }
}
