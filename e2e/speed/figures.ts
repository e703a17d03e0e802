/** The type of the test annotations that carry figures. */
export const FIGURE = 'figure';

/** One measurement of one run. */
export interface Figure {
  name: string;
  value: number;
  /** The goal, as an upper limit: measure the slow frames, not the quick ones. */
  goal: { atMost: number; unit: string };
}

function median(sorted: number[]): number {
  const middle = (sorted.length - 1) / 2;
  return (sorted[Math.floor(middle)] + sorted[Math.ceil(middle)]) / 2;
}

const rounded = (value: number) => Number(value.toFixed(value < 100 ? 1 : 0));

/** Writes a line for each name: the median of its runs, their range, and whether the median meets the goal. */
export function summarize(figures: Figure[]): string[] {
  return [...Map.groupBy(figures, ({ name }) => name)].map(([name, runs]) => {
    const { atMost, unit } = runs[0].goal;
    const values = runs.map(({ value }) => value).sort((a, b) => a - b);
    const verdict = median(values) <= atMost ? 'met ' : 'MISS';
    const range = `${values.length} runs: ${rounded(values[0])} to ${rounded(values.at(-1)!)}`;
    return `${verdict}  ${name}: ${rounded(median(values))} ${unit}, goal ${atMost} ${unit} (${range})`;
  });
}
