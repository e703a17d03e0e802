/*
 * Sends one payment three times through `during`, each time with another ending, and after each
 * checks whether its lasting message is still unread.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
import { HttpService } from '../../core/http.service';
import { currentOwner } from '../../offline/cache/own-records';
import { LastingAlertsService } from '../../offline/lasting-alerts.service';
import { startLists } from '../../offline/lists/lists.testing';
import { UnansweredPayments } from './unanswered-payments.service';

it('the message about a payment that got no answer stays until another try has got one', async () => {
  const app = startLists();
  TestBed.inject(AlertService).show = async () => undefined;
  const payments = TestBed.inject(UnansweredPayments);
  const owner = currentOwner(TestBed.inject(HttpService));
  const noted = { payment: 'cash', owner, clientId: 10010, amount: 100 };
  // This key is what `alertOf` builds from the digest `cash`, so the two must change together.
  const isTold = () => !!TestBed.inject(LastingAlertsService).unread('payment cash');
  app.online.set(false);
  await payments.during(noted, async () => ({ failure: 'left' }));
  await payments.tell();
  const told = [isTold()];
  // An `offline` answer removes the stored note but leaves the message, and an answer without a
  // failure closes it: hence true, then false.
  for (const answer of [{ failure: 'offline' }, {}]) {
    await payments.during(noted, async () => answer);
    told.push(isTold());
  }
  expect(told).toEqual([true, true, false]);
});
