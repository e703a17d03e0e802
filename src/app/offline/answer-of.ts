import { firstValueFrom, Observable } from 'rxjs';

/** A server that takes longer is asked again another time. */
const ANSWER_TIME = 5 * 60_000;

/** A request's answer. Fails in the end when none comes, so that what waits for the network isn't held up for ever. */
export function answerOf<T>(request: Observable<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('No answer')), ANSWER_TIME);
    void firstValueFrom(request)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}
