import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { HttpService } from '../../core/http.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { createMutex } from '../../core/mutex';
import { questionAbout } from '../../core/text';
import { MoneyPipe } from '../../company/format/money.pipe';
import { currentOwner } from '../../offline/cache/own-records';
import { LastingAlertsService } from '../../offline/lasting-alerts.service';
import { ClientService } from '../client.service';

/** A payment that was begun, and whose end the user hasn't been told. */
interface UnansweredPayment {
  /** Digest of the payment, as in `SentPayment`. */
  payment: string;
  /** Whose payment it is: see `currentOwner`. */
  owner: string;
  clientId: number;
  amount: number;
}

const KEY = 'unanswered_payments';

const alertOf = (payment: string) => `payment ${payment}`;

/**
 * Notes each payment while it is being sent. If the app ends meanwhile, or the user signs out, they are told when they are back:
 * Marcus puts the phone into his pocket, and the cash would never be in the books.
 */
@Service()
export class UnansweredPayments {
  private readonly clients = inject(ClientService);
  private readonly http = inject(HttpService);
  private readonly lastingAlerts = inject(LastingAlertsService);
  private readonly money = new MoneyPipe();
  private readonly storage = inject(LocalStorageService);
  private readonly translate = inject(TranslateService);

  /** Allows one payment at a time in all tabs. What is noted outside of a turn has got no answer. */
  private readonly inTurn = createMutex();

  /**
   * Sends a payment when no other one is under way, and notes it until `send` has ended. It stays noted if the answer is for nobody,
   * as the user has signed out.
   */
  during<T extends { failure?: string }>(
    noted: UnansweredPayment,
    send: () => Promise<T>,
  ): Promise<T> {
    return this.inTurn('payment', async () => {
      this.keep([...this.without(noted), noted]);
      const answer = await send();
      if (answer.failure !== 'left') this.keep(this.without(noted));
      // without network, nobody knows more of an earlier try than before
      if (!['left', 'offline'].includes(answer.failure ?? ''))
        this.lastingAlerts.close(alertOf(noted.payment));
      return answer;
    });
  }

  /** Tells the user of their payments that got no answer. The messages stay until they have been closed. */
  async tell(): Promise<void> {
    const isOwn = ({ owner }: UnansweredPayment) => owner === currentOwner(this.http);
    if (!this.all().some(isOwn)) return;
    await this.inTurn('payment', async () => {
      for (const noted of this.all().filter(isOwn)) {
        const client = await this.clients.fetch(noted.clientId);
        if (!isOwn(noted)) return; // the user has signed out
        const text = this.translate.instant('a.paymentLeftUnanswered');
        this.lastingAlerts.show({
          text: questionAbout(text, client?.name, this.money.inText(noted.amount)),
          type: 'warning',
          timeout: 0,
          position: 'topCenter',
          unique: alertOf(noted.payment),
        });
        this.keep(this.without(noted));
      }
    });
  }

  private all(): UnansweredPayment[] {
    return this.storage.get<UnansweredPayment[]>(KEY) || [];
  }

  private without({ payment }: UnansweredPayment): UnansweredPayment[] {
    return this.all().filter((one) => one.payment !== payment);
  }

  private keep(payments: UnansweredPayment[]): void {
    this.storage.set(KEY, payments);
  }
}
