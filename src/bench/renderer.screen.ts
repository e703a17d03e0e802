import { Component, signal } from '@angular/core';
import type { FormDefinition } from '../../server/fieldwork/records';
import {
  FormRendererComponent,
  type RenderedSubmission,
} from '../app/fieldwork/forms/renderer/form-renderer.component';
import { preload } from '../app/fieldwork/forms/renderer/load-renderer';

interface Sample {
  definition: FormDefinition;
  data: Record<string, unknown>;
}

/** The form renderer alone. A test gives it definitions by the function `showForm`. */
@Component({
  selector: 'bench-renderer',
  imports: [FormRendererComponent],
  template: `<div class="scroll-box">
    @if (sample(); as shown) {
      <div class="pad">
        <app-form-renderer
          #form
          [definition]="shown.definition"
          [data]="shown.data"
          (submitted)="submission.set($event)"
          (changed)="changes.set($event)"
          (ready)="isReady.set(true)"
        />
        <p class="form-row">
          <button type="button" class="btn _light" (click)="form.submitDone(true)">Taken</button>
          <button type="button" class="btn _light" (click)="form.submitDone(false)">Refused</button>
        </p>
      </div>
    }
  </div>`,
  host: { '[attr.data-ready]': 'isReady()' },
})
export default class RendererScreen {
  protected readonly sample = signal<Sample | null>(null);
  protected readonly submission = signal<RenderedSubmission | null>(null);
  protected readonly changes = signal<Record<string, unknown> | null>(null);
  protected readonly isReady = signal(false);

  constructor() {
    Object.assign(window, {
      preloadForms: preload,
      showForm: (definition: FormDefinition, data: Record<string, unknown> = {}) => {
        this.isReady.set(false);
        this.submission.set(null);
        this.changes.set(null);
        this.sample.set({ definition, data });
      },
      formState: () => ({ submission: this.submission(), changes: this.changes() }),
    });
  }
}
