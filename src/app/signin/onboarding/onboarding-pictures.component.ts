import { Component, input, ViewEncapsulation } from '@angular/core';

/** A drawing for each step of the onboarding, side by side. They take the page's colours, and turn with its text. */
@Component({
  selector: 'app-onboarding-pictures',
  host: { class: 'tour-strip', 'aria-hidden': 'true', '[style.--step]': 'step()' },
  templateUrl: './onboarding-pictures.component.html',
  styleUrl: './onboarding-pictures.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class OnboardingPicturesComponent {
  readonly step = input.required<number>();
}
