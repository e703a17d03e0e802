import type { Reporter, TestCase, TestResult } from '@playwright/test/reporter';
import { type Figure, FIGURE, summarize } from './figures.ts';

/** Prints the medians at the end. A missed goal doesn't fail the command; a benchmark that breaks does. */
export default class SpeedReporter implements Reporter {
  readonly #figures: Figure[] = [];

  onTestEnd(_test: TestCase, { status, annotations }: TestResult): void {
    if (status !== 'passed') return;
    for (const { type, description } of annotations) {
      if (type === FIGURE) this.#figures.push(JSON.parse(description!) as Figure);
    }
  }

  onEnd(): void {
    console.log(`\n${summarize(this.#figures).join('\n')}\n`);
  }
}
