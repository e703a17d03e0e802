import { Component, input, ViewEncapsulation } from '@angular/core';

/** The pictures of the onboarding's steps, side by side. They use the page's colours, and follow its text direction. */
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
