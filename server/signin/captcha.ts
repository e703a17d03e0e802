/** The captcha: a check box whose answer is valid for two minutes and one sign-in. */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Domain } from '../core/domain.ts';
import { type Row, type Store, table } from '../core/store.ts';

const answers = table<Row & { answer: string; time: number }>('captcha_answers', {
  purpose: 'traffic',
});

const seconds = 120;

/** Uses an answer up, as it is valid only once. Returns whether it was given and hasn't expired. */
export function spendAnswer(store: Store, answer: string): boolean {
  const found = store.find(answers, { answer });
  if (found) store.remove(answers, found.id);
  return !!found && Date.now() - found.time < seconds * 1000;
}

const script = readFileSync(new URL('captcha.browser.js', import.meta.url), 'utf8');

export const captchaDomain: Domain = {
  routes(app, { store }) {
    app.get('/captcha/api.js', (c) =>
      c.body(script, 200, { 'Content-Type': 'text/javascript; charset=utf-8' }),
    );
    app.post('/captcha/answer', (c) => {
      const { answer } = store.add(answers, { answer: randomUUID(), time: Date.now() });
      return c.json({ answer, seconds });
    });
  },
};
