import { computed, DestroyRef, inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FormComponentSpec, Submission } from '../../formengine/form.model';
import { makeReactive } from '../../formengine/reactive';
import { EditorImageService } from '../../media/editor/editor-image.service';
import { ConfigService } from '../../company/config.service';
import { CreditCardService } from '../cards/credit-card.service';
import { isComplete, newPayment, type PaymentEntry } from './payment';
import { paymentForm, type PaymentHooks } from './payment-form';
import { PaymentService } from './payment.service';

/** The payment that the user is entering. Each dialog has a draft of its own. */
@Injectable()
export class PaymentDraft {
  private readonly cardService = inject(CreditCardService);
  private readonly config = inject(ConfigService);
  private readonly images = inject(EditorImageService);
  private readonly translate = inject(TranslateService);

  /** The entered values, into which the form writes. */
  readonly entry = reactive(newPayment());
  readonly isComplete = computed(() => isComplete(this.entry, this.config));
  /** The client's cards, the oldest first. */
  readonly cards = computed(() => this.cardService.cards()[this.entry.clientId ?? 0] ?? []);

  constructor() {
    const payments = inject(PaymentService);
    inject(DestroyRef).onDestroy(() => {
      // what was drawn on this receipt isn't for the next one
      this.dropDrawing();
      payments.hideUnanswered();
    });
  }

  /** Begins another client's payment. The method and the company's account stay, but not the client's bank account. */
  begin(clientId?: number): void {
    this.dropDrawing();
    const { paymentMethod, paymentAccountId } = this.entry;
    Object.assign(this.entry, newPayment(clientId), { paymentMethod, paymentAccountId });
    void this.loadCards();
  }

  fields(hooks: PaymentHooks = {}): FormComponentSpec[] {
    return paymentForm({
      ...hooks,
      entry: this.entry,
      config: this.config,
      cards: this.cards,
      text: (key) => this.translate.instant(key),
    });
  }

  /** Loads the client's cards, and chooses the newest, unless the user has chosen another meanwhile. */
  async loadCards(): Promise<void> {
    const { clientId, cardId } = this.entry;
    if (!clientId) return;
    await this.cardService.load(clientId);
    if (this.entry.clientId === clientId && this.entry.cardId === cardId) this.chooseCard();
  }

  /** Loads the cards after the user's earlier input was restored, and keeps the chosen one if it still exists. */
  async resume(): Promise<void> {
    if (this.entry.clientId) await this.cardService.load(this.entry.clientId);
    if (!this.cards().some(({ _id }) => _id === this.entry.cardId)) this.chooseCard();
  }

  chooseCard(): void {
    this.entry.cardId = this.cards().at(-1)?._id ?? null;
  }

  private dropDrawing(): void {
    for (const { uuid } of this.entry.file) void this.images.dropDrawing(uuid);
  }
}

/** Makes all members of an entry reactive, as a form does this only for those that it has fields for. */
const reactive = (entry: PaymentEntry): PaymentEntry & Submission =>
  makeReactive({ ...entry }, Object.keys(entry) as (keyof PaymentEntry)[]);
