import { ComponentRef, inject, Injector, reflectComponentType, Service, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../alert/alert.service';
import { CoreService } from '../core.service';
import { firstScreenShown } from '../first-screen';
import { prefetch } from '../idle';
import { APP_LIFE } from '../platform/app-life';
import { takeBackStep } from '../platform/close-on-back';
import { isRecord } from '../records';
import { DomService } from '../ui/dom.service';
import { reportUnsavedWork } from '../unsaved';
import type {
  DialogClassOptions,
  DialogOptions,
  DialogKey,
  DialogSettings,
} from './dialog-options';
import { MODAL_CONFIG } from './modal-config';
import { type DialogInput, OPEN_DIALOG, type OpenDialog } from './open-dialog';

/** The settings and inputs with which a dialog was opened. */
interface ModalOptions extends DialogSettings {
  component?: string | Type<unknown>;
  /** Any other field is passed to the dialog, if it declares an input of that name. */
  [input: string]: unknown;
}

/** A dialog's key or its class, alone or with the dialog's options. */
type Opening<Dialog> = DialogKey | Type<Dialog> | DialogOptions | DialogClassOptions<Dialog>;

/** A dialog that says when closing it would lose what the user has entered; the user is then asked first. */
export interface DialogWithChanges {
  hasChanges(): boolean;
}

/** Milliseconds in which the second tap of a double tap may land on the new dialog's backdrop, and is ignored. */
const doubleTap = 400;

type Loader = () => Promise<Type<unknown>>;

const loadContainer = () => import('./modal.component');

/** Opens dialogs by their keys, each above the ones before. */
@Service()
export class ModalService {
  private readonly alert = inject(AlertService);
  private readonly appLife = inject(APP_LIFE);
  private readonly config = inject(MODAL_CONFIG);
  private readonly dom = inject(DomService);
  private readonly translate = inject(TranslateService);

  /** The dialogs on the screen by their ids, the topmost last. */
  readonly opened = new Map<number, ModalOptions>();
  private lastId = 0;

  constructor() {
    // what a user has opened isn't for the next one
    inject(CoreService)
      .on('logout')
      .subscribe(() => this.destroy());
    // a select's popup needs nothing else, and may be opened when the network has just gone
    firstScreenShown()
      .then(loadContainer)
      .catch(() => undefined);
    // dialogs open at once, and without network too
    void prefetch(() => Promise.all(Object.values(this.config.modals).map((load) => load())));
  }

  /** Opens a dialog. The backdrop shows at once, the dialog when its code is loaded. An unknown key opens nothing. */
  show<Dialog>(modal: Opening<Dialog>): HTMLElement | undefined {
    const given = (isRecord(modal) ? modal : { component: modal }) as ModalOptions;
    const load = this.loaderOf(given.component);
    if (!load) return undefined;

    const id = (given.id = ++this.lastId);
    const element = document.createElement('lib-modal');
    const focusedBefore = document.activeElement as HTMLElement | null;
    let dialog: ComponentRef<unknown> | undefined;
    let container: ComponentRef<unknown> | undefined;
    const inputs = new Set<DialogInput>();
    const open: OpenDialog = {
      watch: (input) => {
        inputs.add(input);
        return () => inputs.delete(input);
      },
      isOpen: () => this.opened.has(id),
    };
    const hasChanges = () =>
      !!(dialog?.instance as Partial<DialogWithChanges>)?.hasChanges?.() ||
      [...inputs].some((input) => input.hasChanges());
    const drop = (given.drop = () => {
      if (!this.opened.delete(id)) return;
      clearTimeout(timer);
      leaveBackStep();
      endReport();
      const active = document.activeElement;
      const hadFocus = active === document.body || element.contains(active);
      dialog?.destroy();
      container?.destroy();
      element.remove();
      if (hadFocus) focusedBefore?.focus({ preventScroll: true });
      this.follow();
      options.onClose?.();
    });
    const close = (given.close = () => {
      inputs.forEach((input) => input.discard());
      drop();
    });

    // one record may open several dialogs: each keeps what it was opened with
    const options = this.withDefaults(given);
    const timer = options.timeout ? setTimeout(close, options.timeout) : undefined;
    let isAsking = false;
    const leave = (options.leave = async () => {
      if (isAsking) return;
      isAsking = true;
      if (!hasChanges() || (await this.confirmLeaving())) close();
      isAsking = false;
    });
    const leaveBackStep = takeBackStep(this.appLife, leave, drop);
    const endReport = reportUnsavedWork(hasChanges);
    this.opened.set(id, options);
    this.follow();
    placeBackdrop(element, options);

    Promise.all([loadContainer(), load()])
      .then(([{ ModalComponent }, component]) => {
        if (!this.opened.has(id)) return;
        dialog = this.dom.getComponentRef(component, options, {
          elementInjector: Injector.create({
            providers: [{ provide: OPEN_DIALOG, useValue: open }],
          }),
        });
        container = this.dom.getComponentRef(ModalComponent, options, {
          hostElement: element,
          projectableNodes: [[dialog.location.nativeElement]],
        });
        options.onOpen?.();
      })
      .catch((error) => {
        console.error('Error while opening a dialog', error);
        if (!this.opened.has(id)) return;
        close();
        this.alert.error(this.translate.instant('a.somethingWrong'));
      });
    return element;
  }

  open<Dialog>(modal: Opening<Dialog>): void {
    this.show(modal);
  }

  /** Loads a dialog's code in advance, for a caller that has another way when it can't be loaded. */
  async prepare(key: DialogKey): Promise<void> {
    await Promise.all([loadContainer(), this.config.modals[key]()]);
  }

  private confirmLeaving(): Promise<boolean> {
    return this.alert.confirm(this.translate.instant('x.leaveWithoutSaving'));
  }

  /** Closes all dialogs, asking the user about changes in each. Returns false when the user stays in one of them. */
  async leaveAll(): Promise<boolean> {
    for (const [id, { leave }] of [...this.opened].reverse()) {
      await leave?.();
      if (this.opened.has(id)) return false;
    }
    return true;
  }

  /** Closes every open dialog without asking; what the user has entered stays on the device. */
  destroy(): void {
    for (const { drop } of [...this.opened.values()]) drop?.();
    this.follow();
  }

  private loaderOf(component: ModalOptions['component']): Loader | undefined {
    const { modals } = this.config;
    if (typeof component === 'string') {
      return Object.hasOwn(modals, component) ? modals[component] : undefined;
    }
    return component && reflectComponentType(component) ? async () => component : undefined;
  }

  private withDefaults(given: ModalOptions): ModalOptions {
    const { modals: _, class: everywhere, ...defaults } = this.config;
    const options = { ...given };
    for (const [name, value] of Object.entries(defaults)) options[name] ??= value;
    options.class = [given.class, everywhere].filter(Boolean).join(' ');
    options.size ||= 'flex';
    return options;
  }

  /** Marks the page and listens to the escape key while a dialog is open. */
  private follow(): void {
    const open = this.opened.size > 0;
    document.body.classList.toggle('modalOpened', open);
    if (open) document.addEventListener('keydown', this.escape);
    else document.removeEventListener('keydown', this.escape);
  }

  private readonly escape = async (event: KeyboardEvent): Promise<void> => {
    // whatever lies above the dialog and closes by the same key prevents the default
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    const topmost = [...this.opened.values()].at(-1);
    if (!topmost || topmost.closable === false) return;
    // a question takes the focus only from somebody who doesn't type: this one is to be answered from the keyboard
    const typedIn = document.activeElement as HTMLElement | null;
    typedIn?.closest<HTMLElement>('.modal-content')?.focus({ preventScroll: true });
    await topmost.leave?.();
    if (this.opened.has(topmost.id!)) typedIn?.focus({ preventScroll: true });
  };

  // Part of the service's interface, not used by the app's screens.

  small<Dialog>(modal: Opening<Dialog>): void {
    this.sized(modal, 'small');
  }

  mid<Dialog>(modal: Opening<Dialog>): void {
    this.sized(modal, 'mid');
  }

  big<Dialog>(modal: Opening<Dialog>): void {
    this.sized(modal, 'big');
  }

  full<Dialog>(modal: Opening<Dialog>): void {
    this.sized(modal, 'full');
  }

  private sized<Dialog>(modal: Opening<Dialog>, size: string): void {
    const options = (isRecord(modal) ? modal : { component: modal }) as DialogClassOptions<Dialog>;
    options.size = size;
    this.show(options);
  }
}

function placeBackdrop(element: HTMLElement, options: ModalOptions): void {
  const { timestart = 0 } = options;
  const placed = Date.now();
  let pressed: EventTarget | null = element;
  element.className = ['modal', options.class, options.size].filter(Boolean).join(' ');
  element.tabIndex = -1;
  element.addEventListener('pointerdown', (event) => (pressed = event.target));
  element.addEventListener('click', (event) => {
    // neither the end of a drag out of the dialog nor the second half of a double tap
    if (event.target !== element || pressed !== element || Date.now() - placed < doubleTap) return;
    (options.onClickOutside ?? options.leave)?.();
  });
  document.body.append(element);
  const show = () => {
    element.hidden = false;
    const content = element.firstElementChild as HTMLElement | null;
    (content ?? element).focus({ preventScroll: true });
  };
  element.hidden = timestart > 0;
  if (timestart) setTimeout(show, timestart);
  else show();
}
