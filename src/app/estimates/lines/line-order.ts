import type { ServiceModel } from '../../company/models/service.model';

/** Numbers each line within its list. Only the lines of a bundle have a `parentIndex`: the place of their bundle. */
export function setItemIndexes(items: ServiceModel[], parentIndex?: number): void {
  items.forEach((line, index) => {
    line.serviceIndex = index;
    if (parentIndex === undefined) delete line.parentIndex;
    else line.parentIndex = parentIndex;
    if (line.items) setItemIndexes(line.items, index);
  });
}

/** All lines in one list, each bundle before its own lines. */
export const allLines = (items: ServiceModel[]): ServiceModel[] =>
  items.flatMap((line) => [line, ...(line.items ?? [])]);

export function setItemPositions(items: ServiceModel[]): void {
  allLines(items).forEach((line, position) => (line.position = position));
}

export const isInBundle = ({ parentIndex }: ServiceModel) => typeof parentIndex === 'number';

/** The key that tells a line from the others, also once the estimate was loaded anew. */
export const keyOfLine = ({ _id, tempId, position }: ServiceModel) => _id || tempId || position;

/** Finds the same line in an estimate that was loaded anew. */
export function sameLine(
  estimate: { items: ServiceModel[] } | undefined,
  line: ServiceModel,
): ServiceModel | undefined {
  const lines = allLines(estimate?.items ?? []);
  if (lines.includes(line)) return line;
  return lines.find((other) => keyOfLine(other) === keyOfLine(line));
}
