import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  Injector,
  input,
  output,
  PendingTasks,
  runInInjectionContext,
  signal,
  untracked,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { addLeaveCheck } from '../core/leaving';
import type { MediaFile } from '../core/media-file';
import { copy, isRecord } from '../core/records';
import { currentOwner } from '../offline/cache/own-records';
import { TypedAddresses } from './controls/address/typed-addresses.service';
import { FormFieldComponent } from './form-field.component';
import {
  allComponents,
  canSubmit,
  focusInvalid,
  isInvalid,
  readFlag,
  storedValues,
} from './form-rules';
import type { FormConfig, Submission } from './form.model';
import { WFormService } from './wform.service';
import type { InputToKeep, KeptInput } from './kept-input.effect';
import { makeReactive } from './reactive';

/** Milliseconds before a submit takes effect; a change meanwhile cancels it. */
const SUBMIT_DELAY = 100;
const RESTORE_DELAY = 200;

/** Key of the unfinished uploads among the stored values, which no field can have. */
const UPLOADS = '#uploads';

/** Renders a form. Its fields write the user's input directly into `submition`, which is the screen's own record. */
@Component({
  selector: 'wnform',
  imports: [FormFieldComponent, TranslatePipe],
  template: `
    @let form = this.form();
    <form
      class="w-forms {{ form.config.class }}"
      [id]="form.config.formId"
      novalidate
      (submit)="$event.preventDefault(); submit()"
      (keydown.enter)="holdEnter($event)"
      (input)="keep()"
      (change)="keep()"
    >
      @if (form.config.title) {
        <h2 class="head">{{ form.config.title }}</h2>
      }
      @if (kept()?.isRestored() && !kept()?.isInDialog) {
        <p class="notice _info form-restored" role="status">
          {{ 'x.inputIsBack' | translate }}
          <button type="button" class="link-btn" (click)="kept()?.startOver()">
            {{ 'x.startOver' | translate }}
          </button>
        </p>
      }
      @if (hasFailed()) {
        <p class="empty" role="alert">
          {{ 'a.somethingWrongNoInternet' | translate }}
          <button type="button" class="btn _secondary" (click)="open()">
            {{ 'c.tryAgain' | translate }}
          </button>
        </p>
      }
      @if (isReady()) {
        @for (component of form.config.components; track component) {
          @if (!readFlag(component.hidden)) {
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
export class FormComponent {
  readonly config = input.required<FormConfig>();
  readonly submition = input<Submission>({});

  readonly wSubmit = output<Submission>();
  /** Emits when the stored values were restored, or there were none. */
  readonly wLoaded = output<void>();
  /**
   * Emits when `submition` contains the stored input, if there is any, before the fields are rendered; also when the
   * user starts over. A form with `store` never emits it.
   */
  readonly ready = output<void>();

  private readonly forms = inject(WFormService);
  private readonly store = inject(DataStoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly tasks = inject(PendingTasks);
  /** The signed-in user, to whom the stored values belong. */
  private readonly owner = currentOwner(inject(HttpService));

  protected readonly readFlag = readFlag;
  /** Whether all kinds of fields in the form are loaded, so that it is rendered at once. */
  protected readonly isReady = signal(false);
  protected readonly hasFailed = signal(false);

  protected readonly form = computed(() => {
    const config = this.config();
    const keys = allComponents(config.components).flatMap(({ key }) => key ?? []);
    const submition = makeReactive(this.submition(), keys);
    config.uploads ??= signal({});
    config.valid = () => !config.components.some((component) => isInvalid(component, submition));
    const storeKey = `local_form_${config.formId} ${this.owner}`.trim();
    return { config, submition, valid: config.valid, storeKey };
  });

  private readonly toKeep: InputToKeep = {
    name: () => {
      const { record = '', formId } = this.form().config;
      return record === null ? undefined : `${formId} ${record}`.trim();
    },
    values: () => ({ ...this.form().submition, [UPLOADS]: this.form().config.uploads!() }),
    restore: ({ [UPLOADS]: uploads, ...values }) => {
      if (uploads) this.form().config.uploads!.set(uploads as Record<string, MediaFile[]>);
      Object.assign(this.form().submition, values);
      if (this.isReady()) this.ready.emit();
    },
    seen: () => this.form().config.seen,
    isSending: () => !!this.form().config.isSubmitted && !this.isCompleting,
    secrets: () =>
      allComponents(this.form().config.components).flatMap(({ store, key }) =>
        store === false && key ? key : [],
      ),
    lasting: () =>
      allComponents(this.form().config.components).flatMap(({ keepsInitial, key }) =>
        keepsInitial && key ? key : [],
      ),
  };

  /** Stores the user's input, in a form without `store`. */
  protected readonly kept = signal<KeptInput | undefined>(undefined);

  /** The timer for both changes and submits, so that the later cancels the earlier. */
  private pending?: ReturnType<typeof setTimeout>;
  private opened?: string;
  private isRestoring = false;
  /** Whether the user has submitted the form while its stored values were still being read. */
  private submitsWhenRestored = false;
  /**
   * Whether typed addresses are being located after a submit, or files held that hang. Nothing is sent yet, so the input
   * is still stored.
   */
  private isCompleting = false;
  private readonly addresses = inject(TypedAddresses);
  private hasInput = false;

  constructor() {
    this.destroyRef.onDestroy(() => clearTimeout(this.pending));
    effect(() => {
      this.form();
      untracked(() => void this.open().finally(this.tasks.add()));
    });
  }

  protected async open(): Promise<void> {
    const form = this.form();
    const { config, storeKey } = form;
    this.hasFailed.set(false);
    const loading = this.forms.loadKinds(config.components);
    const restoring = config.store ? undefined : this.keepInput();
    try {
      if (loading) await loading;
      if (restoring) await restoring;
    } catch (error) {
      console.error(error);
      return this.hasFailed.set(true);
    }
    if (restoring) {
      if (form !== this.form() || this.destroyRef.destroyed) return;
      config.kept = this.kept();
      this.ready.emit();
    }
    this.isReady.set(true);
    if (this.opened === storeKey || this.destroyRef.destroyed) return;
    this.opened = storeKey;
    this.hasInput = false;
    this.isRestoring = !!config.store && !config.skipStoreLoad;
    // the fields write their first values when they are drawn
    if (this.isRestoring) afterNextRender(() => void this.restore(), { injector: this.injector });
  }

  /** Starts storing the user's input. Its code is loaded on demand, as the sign-in form doesn't need it. */
  private async keepInput(): Promise<void> {
    const { KeptInput } = await import('./kept-input.effect');
    if (this.destroyRef.destroyed) return;
    const kept =
      this.kept() ?? runInInjectionContext(this.injector, () => new KeptInput(this.toKeep));
    this.kept.set(kept);
    await kept.open();
  }

  private async restore(): Promise<void> {
    const { submition, storeKey } = this.form();
    const drawn = { ...submition };
    const stored = await this.store.getJsonAsync(storeKey);
    await new Promise((resolve) => setTimeout(resolve, RESTORE_DELAY));
    if (this.opened !== storeKey) return;
    // the form must not change the screen's record after it was destroyed
    const isGone = this.destroyRef.destroyed;
    const values = isGone ? { ...submition } : this.form().submition;
    if (isRecord(stored)) {
      // what was typed meanwhile counts; a field's own first value doesn't, however late it came
      const untouched = Object.entries(stored).filter(
        ([key]) => !this.hasInput || submition[key] === drawn[key],
      );
      // a nested record, such as the company's tax, may be shared, so it is copied; a new object is redrawn, too
      for (const [key] of untouched) if (isRecord(values[key])) values[key] = { ...values[key] };
      copy(Object.fromEntries(untouched), values);
    }
    this.isRestoring = false;
    if (this.hasInput) this.keep(values);
    if (isGone) return;
    this.wLoaded.emit();
    if (this.submitsWhenRestored) this.submit();
  }

  /** Stores the values at once, as the user may leave the screen, and for kinds of fields that don't report changes. */
  keep(values = this.form().submition): void {
    const { config, storeKey } = this.form();
    this.hasInput = true;
    if (!config.store || this.isRestoring) return;
    // after what the field's `onChange` makes of it
    queueMicrotask(() => void this.store.set(storeKey, storedValues(config.components, values)));
  }

  protected change(): void {
    const { config, submition, valid } = this.form();
    config.isValid = valid();
    this.keep();
    if (!this.isRestoring) this.schedule(0, () => this.wChange.emit(submition));
  }

  protected submit(): void {
    const { config, submition, valid } = this.form();
    // or else it would send the first values in place of the stored ones
    this.submitsWhenRestored = this.isRestoring;
    if (config.isSubmitted || this.isRestoring) return;
    this.schedule(SUBMIT_DELAY, () => {
      config.isSubmitted = valid() && canSubmit(config);
      config.isRefused = !config.isSubmitted;
      if (!config.isSubmitted) return focusInvalid(config.components, submition);
      const steps = [this.addresses.located(), config.holdUploads?.()].filter(Boolean);
      if (!steps.length) return this.wSubmit.emit(submition);
      const completed = Promise.all(steps);
      this.isCompleting = true;
      // a screen that is left now would never send the form
      const endCheck = addLeaveCheck(() => completed.then(() => true));
      void completed.then(() => {
        this.isCompleting = false;
        endCheck();
        if (!this.destroyRef.destroyed) this.wSubmit.emit(submition);
      });
    });
  }

  /**
   * Prevents the browser from submitting the form on Enter, such as in a half-typed address. Kinds of fields that
   * submit on Enter do so themselves.
   */
  protected holdEnter(event: Event): void {
    if (event.target instanceof HTMLInputElement) event.preventDefault();
  }

  private schedule(delay: number, work: () => void): void {
    clearTimeout(this.pending);
    this.pending = setTimeout(work, delay);
  }

  // Part of the component's interface, not used by the app's screens.

  readonly wChange = output<Submission>();
}
