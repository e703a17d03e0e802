import {
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { plainPhone } from '../../formengine/controls/phone/phone-entry';
import { PhoneFormatService } from '../../formengine/controls/phone/phone-format.service';
import { FormComponent } from '../../formengine/form.component';
import { readFlag } from '../../formengine/form-rules';
import type { PreparedForm, Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import type { RecordFormView } from '../../formengine/record-form';
import { ConfigService } from '../../company/config.service';
import type { TaxModel } from '../../company/configuration.model';
import { ClientService } from '../client.service';
import type { ClientFormRecord } from '../client-payload';
import { clientForm } from './client-form-fields';
import { isClientComplete, startClient } from './client-form-rules';

/** The form for a new client with the contacts, or for a known one. Its screen gets the record, and sends it. */
@Component({
  selector: 'core-client-create',
  imports: [FormComponent, TranslatePipe],
  template: `
    @if (frame() === 'modal') {
      <h2 class="modal-head">{{ 'cl.newClient' | translate }}</h2>
    }
    @if (form(); as form) {
      <!-- What is typed while the client is being sent wouldn't go with it. -->
      <wnform
        [config]="form.config"
        [submition]="form.values"
        [inert]="form.config.isSubmitted"
        (ready)="ready.emit()"
        (wSubmit)="submit()"
      />
    } @else {
      <div class="loading"></div>
    }
  `,
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class CoreClientCreateComponent {
  readonly view = input<RecordFormView>('page');
  readonly submitButtonTitle = input('');
  /** The client to edit, of which the form makes a copy. One without an `_id` is new. */
  readonly client = input<ClientFormRecord | null>();
  /** Called with the client by a dialog, which stays open for a retry when this returns false. */
  readonly onSubmit = input<(client: ClientFormRecord) => unknown>();
  readonly close = input<() => void>();

  /** Emits the submitted client. The screen then calls `finish` once it is sent, or `clearSubmition` if that failed. */
  readonly wSubmit = output<ClientFormRecord>();
  readonly wCancel = output<void>();
  /** Emits when the form is there, with what was typed into it before. */
  readonly ready = output<void>();

  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly forms = inject(WFormService);
  private readonly phones = inject(PhoneFormatService);
  private readonly translate = inject(TranslateService);

  protected readonly frame = computed(() => (this.close() ? 'modal' : this.view()));
  protected readonly form = computed(() => {
    const given = this.client();
    return this.config.done() ? untracked(() => this.build(given)) : undefined;
  });

  /** The company's default tax as it was filled in for a new client, until the user chooses one. */
  private usualTax?: ClientFormRecord['tax'];

  constructor() {
    // the form may open with the configuration of the last run, before the server has sent a new one
    effect(() => {
      const tax = this.config.defaultTax();
      if (tax) untracked(() => this.renewUsualTax(tax));
    });
  }

  /** Disables the form while its screen sends the client later than on submit, until `finish` or `clearSubmition`. */
  markSubmitted(): void {
    const form = this.form();
    if (form) form.config.isSubmitted = true;
  }

  /** Enables the form again after the client couldn't be sent. */
  clearSubmition(): void {
    this.form()?.config.clearSubmition();
  }

  /** Deletes the typed input from the device, once the client was sent or queued. */
  finish(): void {
    this.form()?.config.kept?.end();
  }

  /** The client as the form showed them before the user has changed anything. */
  seen(): ClientFormRecord | undefined {
    return this.form()?.config.kept?.seen();
  }

  /** Whether the form began with what was typed into it before. */
  isRestored(): boolean {
    return !!this.form()?.config.kept?.isRestored();
  }

  /** The client in the form; undefined as long as something is missing that the server needs. */
  complete(): ClientFormRecord | undefined {
    const form = this.form();
    return form && !readFlag(form.config.submitDisabled) ? withPlainPhones(form.client) : undefined;
  }

  protected async submit(): Promise<void> {
    const client = withPlainPhones(this.form()!.client);
    this.wSubmit.emit(client);
    const [onSubmit, close] = [this.onSubmit(), this.close()];
    if (!onSubmit) return close?.();
    if ((await onSubmit(client)) === false) return this.clearSubmition();
    this.finish();
    close?.();
  }

  private renewUsualTax(tax: TaxModel): void {
    const client = this.form()?.client;
    if (this.usualTax && client?.tax === this.usualTax) client.tax = this.usualTax = { ...tax };
  }

  private cancel(): void {
    this.finish();
    this.wCancel.emit();
    this.close()?.();
  }

  private build(given?: ClientFormRecord | null) {
    const { clients, config, phones } = this;
    const defaults = clients.formDefaults();
    const client = startClient(given, defaults);
    this.usualTax = client._id || given?.tax?.title ? undefined : client.tax;
    const text = (key: string): string => this.translate.instant(key);
    const form: PreparedForm = this.forms.getForm('formClient', {
      record: client._id,
      seen: client._id && startClient(given, defaults),
      ...clientForm({
        client,
        view: this.frame(),
        types: clients.types,
        config,
        text,
        canSubmit: () =>
          isClientComplete(client, {
            zip: config.isZipCodeMandatory(),
            isPhone: (phone, format) => phones.isValid(phone, format),
          }),
        submitTitle: () => text(this.submitButtonTitle() || 'c.next'),
        cancel: () => this.cancel(),
      }),
    });
    return { client, values: client as Submission, config: form };
  }
}

/** Gives a client whose phone numbers lack the field's mask, as in other records. */
function withPlainPhones({ contacts, ...client }: ClientFormRecord): ClientFormRecord {
  const plain = contacts?.map((one) => ({ ...one, phone: plainPhone(one.phone ?? '') }));
  return { ...client, ...(plain && { contacts: plain }) };
}
