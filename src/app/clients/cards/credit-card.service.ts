import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Card } from '../../../../server/clients/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import { questionAbout } from '../../core/text';
import { ConfigService } from '../../company/config.service';
import { Raw, toArray } from '../../company/models/raw';
import { Answer, AskService } from '../../offline/ask.service';
import { CreditCard, getFormattedCard } from './credit-card';

/** The payment cards of clients. They aren't kept on the device. */
@Service()
export class CreditCardService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly http = inject(HttpService);
  private readonly translate = inject(TranslateService);

  private readonly _cards = signal<Record<number, CreditCard[] | undefined>>({});
  /** The cards of each client, by the client's id, the oldest first; undefined if they were never loaded. */
  readonly cards = this._cards.asReadonly();

  /** The last request for each client's cards; the answer to an earlier one is dropped. */
  private readonly last = new Map<number, object>();

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        this.last.clear();
        this._cards.set({});
      });
  }

  /** Loads a client's cards, and always ends. After a failure the user is told, and the known cards are returned. */
  async load(clientId: number): Promise<CreditCard[]> {
    this.tell(await this.read(clientId));
    return this.cards()[clientId] ?? [];
  }

  /** Deletes a card after asking the user. False when the card stays. */
  async delete(clientId: number, cardId: number): Promise<boolean> {
    const card = this.cards()[clientId]?.find(({ _id }) => _id === cardId);
    const question = questionAbout(
      this.translate.instant('a.confirmDeletionCredit'),
      card?.name,
      card?.number,
    );
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return false;

    const body = { client_id: clientId, card_id: cardId };
    const answer = await this.ask.post('/creditcards/delete_card', body);
    this.tell(answer);
    if (answer.failure) return false;
    this.put(
      clientId,
      (this.cards()[clientId] ?? []).filter(({ _id }) => _id !== cardId),
    );
    await this.read(clientId);
    return true;
  }

  /**
   * The address of the server's page on which a card for this client is entered. It is opened in a frame, which can't
   * renew the session's token, so a call is made first: that renews a token that has expired. Undefined when the server
   * can't be reached, as the user has been told.
   */
  async formAddress(clientId: number): Promise<string | undefined> {
    const answer = await this.read(clientId);
    this.tell(answer);
    if (answer.failure) return undefined;
    const address = new URL(`${this.config.url()}app/creditcards/get_card_form/${clientId}`);
    address.searchParams.set('authorization', this.http.header('authorization') ?? '');
    const isDark = document.documentElement.classList.contains('dark');
    if (isDark) address.searchParams.set('dark', 'true');
    return address.href;
  }

  private async read(clientId: number): Promise<Answer<unknown>> {
    const read = {};
    this.last.set(clientId, read);
    const body = { client_id: clientId };
    const answer = await this.ask.post<Raw<Card>[]>('/creditcards/get_cards', body);
    if (this.last.get(clientId) !== read) return {};
    if (!answer.failure) this.put(clientId, toArray(answer.data).map(getFormattedCard));
    return answer;
  }

  private tell(answer: Answer<unknown>): void {
    if (answer.failure && answer.failure !== 'left') this.ask.tell(answer);
  }

  private put(clientId: number, cards: CreditCard[]): void {
    this._cards.update((all) => ({ ...all, [clientId]: cards }));
  }
}
