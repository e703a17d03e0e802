import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  OnInit,
  output,
  signal,
} from '@angular/core';
import { DataStoreService } from '../core/data-store.service';
import { copy, isRecord } from '../core/records';
import { FormFieldComponent } from './form-field.component';
import { allComponents, canSubmit, focusInvalid, isInvalid, isOn, storedCopy } from './form-rules';
import type { FormConfig, Submission } from './form.model';
import { WFormService } from './form.service';
import { watch } from './watch';

/** How long a submit waits; a change meanwhile cancels it. */
const SUBMIT_DELAY = 100;
const RESTORE_DELAY = 200;

/** Draws a form. The fields write what is typed straight into the submission, which is the screen's own record. */
@Component({
  selector: 'wnform',
  imports: [FormFieldComponent],
  template: `
    @let form = this.form();
    <form
      class="w-forms {{ form.config.class }}"
      [id]="form.config.formId"
      novalidate
      (submit)="$event.preventDefault(); submit()"
    >
      @if (form.config.title) {
        <h2 class="head">{{ form.config.title }}</h2>
      }
      @if (isReady()) {
        @for (component of form.config.components; track component) {
          @if (!isOn(component.hidden)) {
            <form-component
              [id]="form.config.formId + '_' + (component.key ?? '')"
              class="{{ form.config.formId }}_{{ $index }} {{ component.class }} {{
                form.config.formId
              }}"
              [component]="component"
              [config]="form.config"
              [submition]="form.submition"
              (wSubmit)="submit()"
              (wChange)="change()"
            />
          }
        }
      }
    </form>
  `,
})
export class FormComponent implements OnInit {
  readonly config = input.required<FormConfig>();
  readonly submition = input<Submission>({});

  readonly wChange = output<Submission>();
  readonly wSubmit = output<Submission>();
  /** The stored copy is back, or there is none. */
  readonly wLoaded = output<void>();

  private readonly forms = inject(WFormService);
  private readonly store = inject(DataStoreService);
  private readonly destroyRef = inject(DestroyRef);

  protected readonly isOn = isOn;
  /** All kinds of field are there, so that the form comes as a whole. */
  protected readonly isReady = signal(false);

  protected readonly form = computed(() => {
    const config = this.config();
    const keys = allComponents(config.components).flatMap(({ key }) => key ?? []);
    const submition = watch(this.submition(), keys);
    config.valid = () => !config.components.some((component) => isInvalid(component, submition));
    return { config, submition, valid: config.valid, storeKey: 'local_form_' + config.formId };
  });

  /** One timer for changes and submits: the later cancels the earlier. */
  private pending?: ReturnType<typeof setTimeout>;
  private isRestoring = false;

  constructor() {
    this.destroyRef.onDestroy(() => clearTimeout(this.pending));
  }

  async ngOnInit(): Promise<void> {
    const { config, submition, storeKey } = this.form();
    this.isRestoring = !!config.store && !config.skipStoreLoad;
    const loading = this.forms.loadKinds(config.components);
    if (loading) await loading;
    this.isReady.set(true);
    if (!this.isRestoring) return;

    const stored = await this.store.getJsonAsync(storeKey);
    const drawn = { ...submition };
    await new Promise((resolve) => setTimeout(resolve, RESTORE_DELAY));
    if (this.destroyRef.destroyed) return;
    if (isRecord(stored)) {
      // what was typed meanwhile counts
      const untouched = Object.entries(stored).filter(([key]) => submition[key] === drawn[key]);
      copy(Object.fromEntries(untouched), submition);
    }
    this.isRestoring = false;
    this.wLoaded.emit();
  }

  protected change(): void {
    const { config, submition, valid, storeKey } = this.form();
    config.isValid = valid();
    if (this.isRestoring) return;
    this.schedule(0, () => {
      this.wChange.emit(submition);
      if (config.store) void this.store.set(storeKey, storedCopy(config.components, submition));
    });
  }

  protected submit(): void {
    const { config, submition, valid } = this.form();
    if (config.isSubmitted) return;
    this.schedule(SUBMIT_DELAY, () => {
      config.isSubmitted = valid() && canSubmit(config);
      if (config.isSubmitted) this.wSubmit.emit(submition);
      else focusInvalid(config.components, submition);
    });
  }

  private schedule(delay: number, work: () => void): void {
    clearTimeout(this.pending);
    this.pending = setTimeout(work, delay);
  }
}
