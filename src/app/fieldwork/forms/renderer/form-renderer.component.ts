import {
  Component,
  DestroyRef,
  effect,
  type ElementRef,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FormDefinition } from '../../../../../server/fieldwork/records';
import { HttpService } from '../../../core/http.service';
import { AskService } from '../../../signin/ask.service';
import { ConfigService } from '../../../signin/config.service';
import type { ShownForm } from './form-engine';
import { loadRenderer } from './load-renderer';
import { rendererLanguage, rendererTexts } from './renderer-texts';
import { safeDefinition } from './safe-definition';

/**
 * The company's paths that a form may read: its people, tags and catalogue, and the crew's jobs. What it reads can leave with
 * the answers, and elsewhere a GET may even delete a file or end the session.
 */
const READABLE =
  /^\/(users|tags|estimates\/items|jobs\/staticObjects|jobs\/(agenda|fetch)\/[\d-]+\/[\d-]+)(\?|$)/;

/** What the renderer gives of a filled form: its values, and what stands beside them. */
export interface RenderedSubmission {
  data: Record<string, unknown>;
  [member: string]: unknown;
}

/**
 * Shows a form of the company's form service in form display, and gives what the user fills in. Each new `definition`
 * starts the form anew, with the values that `data` has then.
 */
@Component({
  selector: 'app-form-renderer',
  // what is typed before the first values are there would be lost to them
  template: `<div class="form-host" [style.visibility]="isReady() ? null : 'hidden'" #host></div>`,
  styleUrl: './form-renderer.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class FormRendererComponent {
  private readonly ask = inject(AskService);
  private readonly http = inject(HttpService);
  private readonly company = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  readonly definition = input.required<FormDefinition>();
  /** The first values. */
  readonly data = input<Record<string, unknown>>({});

  readonly submitted = output<RenderedSubmission>();
  /** The values after each change by the user. */
  readonly changed = output<Record<string, unknown>>();
  readonly ready = output<void>();
  /** The form can't be drawn. */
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
    inject(DestroyRef).onDestroy(() => this.clear());
  }

  /** Ends the busy state of the button that has sent the form. After a refusal the values stay for another try. */
  submitDone(isTaken: boolean): void {
    this.shown?.submitDone(isTaken);
  }

  private async show(): Promise<void> {
    this.clear();
    this.isReady.set(false);
    const turn = this.turn;
    const [definition, data] = [this.definition(), this.data()];
    try {
      const { engine, sandbox } = await loadRenderer();
      if (turn !== this.turn) return;
      const text = (key: string) => String(this.translate.instant(key));
      const language = rendererLanguage(this.company.lang());
      const shown = engine.showForm(this.host().nativeElement, {
        definition: safeDefinition(definition, text('c.send')),
        data: structuredClone(data),
        sandbox: sandbox(),
        texts: rendererTexts(text, language),
        language,
        request: (address) => this.request(address),
        submitted: (submission) => this.submitted.emit(submission),
        changed: (values) => this.changed.emit(values),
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

  /** Lists of a form may come from the company's server, and from no other. Only such a request bears the token. */
  private async request(address: string): Promise<unknown> {
    const path = address.startsWith(`${this.http.url}/`) && address.slice(this.http.url.length);
    if (!path || !READABLE.test(path)) throw new Error('A form may not read this');
    const { reply, failure } = await this.ask.get(path);
    if (failure) throw new Error(failure);
    return reply;
  }

  private clear(): void {
    this.turn++;
    this.shown?.destroy();
    this.shown = undefined;
  }
}
