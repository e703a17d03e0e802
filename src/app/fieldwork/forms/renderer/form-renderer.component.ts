import {
  Component,
  effect,
  type ElementRef,
  inject,
  input,
  type OnDestroy,
  output,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FormDefinition } from '../../../../../server/fieldwork/records';
import { deepCopy } from '../../../core/deep-copy';
import { isUnanswered } from '../../../offline/ask.service';
import { ConfigService } from '../../../company/config.service';
import { spokenIn } from '../../../core/language/language';
import { FormListsService } from '../form-lists.service';
import type { ShownForm } from './form-engine';
import type { HiddenAnswers } from './hidden-answers';
import { loadRenderer } from './load-renderer';
import type { OpenRow } from './open-rows';
import { rendererTexts } from './renderer-texts';
import { safeDefinition } from './safe-definition';

/** A filled form as the renderer submits it: its values, and additional fields. */
export interface RenderedSubmission {
  data: Record<string, unknown>;
  [member: string]: unknown;
}

/**
 * Renders a form of the company's form service, and emits what the user fills in. Each new `definition` restarts the
 * form with the current `data`.
 */
@Component({
  selector: 'app-form-renderer',
  // what is typed before the first values are there would be lost to them
  template: `<div class="form-host" [style.visibility]="isReady() ? null : 'hidden'" #host></div>`,
  styleUrl: './form-renderer.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class FormRendererComponent implements OnDestroy {
  private readonly lists = inject(FormListsService);
  private readonly company = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  readonly definition = input.required<FormDefinition>();
  /** The initial values. */
  readonly data = input<Record<string, unknown>>({});
  /** Rows that were open when the form was left, to be opened again. */
  readonly openRows = input<OpenRow[]>([]);
  /** Answers that a condition had hidden when the form was left, for when it shows them again. */
  readonly hiddenAnswers = input<HiddenAnswers>();

  readonly submitted = output<RenderedSubmission>();
  /** Emits the form's values after each change by the user. */
  readonly changed = output<Record<string, unknown>>();
  /** Emits when the user taps the form's own button that clears it, which is left to the page. */
  readonly resetAsked = output<void>();
  readonly ready = output<void>();
  /** Emits when the form can't be rendered. */
  readonly failed = output<void>();

  private readonly host = viewChild.required<ElementRef<HTMLElement>>('host');
  protected readonly isReady = signal(false);
  private shown?: ShownForm;
  private turn = 0;

  constructor() {
    effect(() => {
      this.definition();
      this.company.lang();
      untracked(() => void this.show());
    });
    effect(() => {
      if (this.company.online()) untracked(() => this.shown?.reloadLists());
    });
  }

  /** Unlike a callback of `DestroyRef`, this can still emit what was typed last. */
  ngOnDestroy(): void {
    this.clear();
  }

  /** Ends the busy state of the submit button. After a refusal the values stay for another attempt. */
  submitDone(isTaken: boolean): void {
    this.shown?.submitDone(isTaken);
  }

  /** Fills the form with these answers, and submits it with all that follows from them, unless the user has to mend it. */
  async submitAnswers(data: Record<string, unknown>): Promise<void> {
    await this.shown?.submitAnswers(data);
  }

  /** Emits what was typed last, with all that follows from it. Otherwise that takes until the user pauses. */
  settle(): void {
    this.shown?.settle();
  }

  /** The rows of edit grids that are open now. `changed` lacks what was typed there. */
  unsavedRows(): OpenRow[] {
    return this.shown?.openRows() ?? [];
  }

  /** The answers that a condition hides now. `changed` lacks them, as they aren't sent. */
  unsentAnswers(): HiddenAnswers | undefined {
    return this.shown?.hiddenAnswers();
  }

  private async show(): Promise<void> {
    this.clear();
    this.isReady.set(false);
    const turn = this.turn;
    const [definition, data] = [this.definition(), this.data()];
    try {
      const { engine, sandbox } = await loadRenderer();
      if (turn !== this.turn) return;
      const text = (key: string) => this.text(key);
      const language = spokenIn(this.company.lang());
      const shown = engine.showForm(this.host().nativeElement, {
        definition: safeDefinition(definition, text('c.send')),
        data: deepCopy(data),
        openRows: untracked(this.openRows),
        hidden: untracked(this.hiddenAnswers),
        sandbox: sandbox(),
        texts: rendererTexts(text, language),
        language,
        request: (address) => this.request(address),
        submitted: (submission) => this.submitted.emit(submission),
        changed: (values) => this.changed.emit(values),
        resetAsked: () => this.resetAsked.emit(),
      });
      this.shown = shown;
      await shown.ready;
      if (turn !== this.turn) return;
      this.isReady.set(true);
      this.ready.emit();
    } catch (error) {
      console.error(error);
      if (turn === this.turn) this.failed.emit();
    }
  }

  /** Answers a form's request for list values. */
  private async request(address: string): Promise<unknown> {
    const answer = await this.lists.load(address);
    if (isUnanswered(answer)) throw new Error(this.text('fo.listNeedsNetwork'));
    if (answer.failure) throw new Error(this.text('fo.listFailed'));
    return answer.reply;
  }

  private text(key: string): string {
    return String(this.translate.instant(key));
  }

  private clear(): void {
    this.turn++;
    this.shown?.destroy();
    this.shown = undefined;
  }
}
