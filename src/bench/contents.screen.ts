/*
 * Lists a link for each entry of the route's `pages` data, which is read once from the snapshot on
 * creation; without a leading slash the links resolve relative to the current route.
 */
import { Component, inject } from '@angular/core';
import { ActivatedRoute, RouterLink } from '@angular/router';

@Component({
  selector: 'bench-contents',
  imports: [RouterLink],
  template: `<div class="scroll-box">
    <nav class="pad">
      <div class="card">
        @for (page of pages; track page) {
          <a class="row" [routerLink]="page">{{ page }}</a>
        }
      </div>
    </nav>
  </div>`,
})
export default class ContentsScreen {
  protected readonly pages: string[] = inject(ActivatedRoute).snapshot.data['pages'];
}
