import { Component, input, linkedSignal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { ClashRow } from './shared-record';
import type { Choices } from './three-way';

/** Asks whose value counts where two people have changed the same, or whether a decision still holds. */
@Component({
  selector: 'app-clashes',
  imports: [TranslatePipe],
  templateUrl: './clashes.dialog.html',
  styleUrl: './clashes.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClashesModalComponent {
  readonly rows = input.required<ClashRow[]>();
  readonly isDecision = input(false);
  /** What the question is about, such as the client's name. */
  readonly about = input('');
  readonly decide = input.required<(choices: Choices) => void>();
  readonly close = input.required<() => void>();

  /** Whose value counts, as the user has chosen. Their own counts until they choose the other one. */
  protected readonly choices = linkedSignal((): Choices =>
    Object.fromEntries(this.rows().map((row) => [row.key, row.isClosed ? 'theirs' : 'mine'])),
  );
  protected readonly sides = ['mine', 'theirs'] as const;
  protected readonly names = { mine: 'x.yours', theirs: 'x.savedMeanwhile' };

  /** Whether a text is a colour as the colour picker gives it. */
  protected readonly isColour = (text: string) => /^#[\da-f]{6}$/i.test(text);

  protected choose(key: string, side: 'mine' | 'theirs'): void {
    this.choices.update((choices) => ({ ...choices, [key]: side }));
  }

  protected save(): void {
    this.decide()(this.choices());
    this.close()();
  }
}
