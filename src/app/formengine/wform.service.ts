import { Service, signal, Type } from '@angular/core';
import { injectLazy } from '../core/inject-lazy';
import { allComponents, findComponent } from './form-rules';
import type { FormComponentSpec, FormConfig, PreparedForm } from './form.model';
import type { FieldKind } from './kinds/field-kind';
import { startKinds } from './kinds/start-kinds.config';
import { makeReactive } from './reactive';

/** Prepares forms, and loads the components that render their fields. */
@Service()
export class WFormService {
  /** The Angular components that render fields, by kind. */
  readonly formComponents: Record<string, Type<FieldKind> | undefined> = { ...startKinds };
  /** Increases whenever kinds of fields were loaded. */
  readonly fetches = signal(0);

  private readonly translator = injectLazy(
    async () => (await import('./translation/wtranslate.service')).WTranslateService,
  );

  /**
   * Prepares a configuration for `wnform`, and returns the same object. Later assignments to its members, such as
   * `class`, `hidden`, `disabled` or a setting, update the form. After adding components, call it again.
   */
  getForm(formId: string, config: FormConfig): PreparedForm {
    makeReactive(config, [
      'class',
      'components',
      'isRefused',
      'isSubmitted',
      'isValid',
      'submitDisabled',
      'title',
    ]);
    allComponents(config.components).forEach(prepare);
    // until the translations are there, the texts stand as they are
    if (config.title) this.translator().then((one) => one.translateForm(config), console.error);
    return Object.assign(config, {
      formId,
      clearSubmition: () => void (config.isSubmitted = false),
      get: (key: string) => findComponent(config.components, key),
    });
  }

  /** Loads the missing kinds of fields for these components; returns undefined if none is missing. */
  loadKinds(components: FormComponentSpec[]): Promise<unknown> | undefined {
    const names = allComponents(components).flatMap(({ name }) => name ?? []);
    const missing = names.filter((name) => !this.formComponents[name]);
    return missing.length ? this.fetchKinds(missing) : undefined;
  }

  /** Loads these kinds of fields; without `names` all of them, so that every form works offline. */
  async fetchKinds(names?: string[]): Promise<void> {
    const { lazyKinds } = await import('./kinds/lazy-kinds.config');
    if (!names) await import('./kept-input.effect');
    await Promise.all(
      (names ?? Object.keys(lazyKinds)).map(
        async (name) => (this.formComponents[name] ??= await lazyKinds[name]?.()),
      ),
    );
    this.fetches.update((count) => count + 1);
  }
}

function prepare(component: FormComponentSpec): void {
  makeReactive(component, ['class', 'components', 'disabled', 'fields', 'hidden', 'required']);
  component.fields?.forEach((setting) => makeReactive(setting, ['value']));
  component.getField = (name) => component.fields?.find((setting) => setting.name === name);
  component.setField = (name, setting) => {
    Object.assign(component.getField?.(name) ?? {}, setting);
  };
}
