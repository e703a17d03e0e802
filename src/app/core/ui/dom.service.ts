import {
  ApplicationRef,
  ComponentRef,
  createComponent,
  inject,
  Injector,
  reflectComponentType,
  Service,
  Type,
} from '@angular/core';

export interface PlacedComponent<T> {
  nativeElement: HTMLElement;
  componentRef: ComponentRef<T>;
}

/** Creates components from code. They stay until their creator destroys them. */
@Service()
export class DomService {
  private readonly app = inject(ApplicationRef);
  private readonly provided = new Set<unknown>();

  /** Creates a component in the element with that id; without such an element it exists unseen. */
  appendById<T>(component: Type<T>, inputs: object, id: string): PlacedComponent<T> {
    return this.place(component, inputs, document.getElementById(id));
  }

  /**
   * Creates a component in an element. With `providedIn` in the inputs it is created once: the next call with the same
   * text does nothing.
   */
  appendComponent<T>(
    component: Type<T>,
    inputs: object & { providedIn?: string } = {},
    parent: Element = document.body,
  ): PlacedComponent<T> | undefined {
    if (inputs.providedIn) {
      if (this.provided.has(inputs.providedIn)) return undefined;
      this.provided.add(inputs.providedIn);
    }
    return this.place(component, inputs, parent);
  }

  /** Creates a component without adding it to the page, unless it gets a `hostElement` that is there already. */
  getComponentRef<T>(
    component: Type<T>,
    inputs: object = {},
    place: { hostElement?: Element; projectableNodes?: Node[][]; elementInjector?: Injector } = {},
  ): ComponentRef<T> {
    const environmentInjector = this.app.injector;
    const componentRef = createComponent(component, { environmentInjector, ...place });
    this.projectComponentInputs(componentRef, inputs);
    this.app.attachView(componentRef.hostView);
    return componentRef;
  }

  /** Sets those inputs that the component declares. */
  projectComponentInputs(componentRef: ComponentRef<unknown>, inputs: object): void {
    const values = inputs as Record<string, unknown>;
    for (const input of reflectComponentType(componentRef.componentType)?.inputs ?? []) {
      const value = values[input.propName];
      if (value !== undefined) componentRef.setInput(input.templateName, value);
    }
  }

  private place<T>(component: Type<T>, inputs: object, parent: Element | null): PlacedComponent<T> {
    const componentRef = this.getComponentRef(component, inputs);
    const nativeElement: HTMLElement = componentRef.location.nativeElement;
    parent?.append(nativeElement);
    return { nativeElement, componentRef };
  }
}
