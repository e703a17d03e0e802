import { Component, signal } from '@angular/core';

/** What the controls of a page have reported, a line each: `(modelChange)="reports.add('size', $event)"`. */
@Component({
  selector: 'bench-reports',
  template: `<ol id="reports" dir="ltr" style="overflow-wrap: anywhere">
    @for (line of lines(); track $index) {
      <li>{{ line }}</li>
    }
  </ol>`,
})
export class ReportsComponent {
  protected readonly lines = signal<string[]>([]);

  add(name: string, value?: unknown): void {
    this.lines.update((lines) => [...lines, `${name} ${JSON.stringify(value) ?? ''}`.trim()]);
  }
}
