import { Component, ViewEncapsulation } from '@angular/core';

/**
 * The element that a `NativeMap` draws in. It fills its parent and contains the style sheet for the library's elements.
 */
@Component({
  selector: 'native-map-host',
  template: '',
  styleUrl: './native-map-host.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class NativeMapHostComponent {}
