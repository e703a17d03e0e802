import { isRecord } from '../../core/records';
import { joinTexts } from '../merge/join-texts';
import { mergeThree, saysSame } from '../merge/three-way';
import type { Payload } from '../queue/offline-request';

/**
 * The answers to send when the user has changed a submission (`mine`) that the office may have corrected meanwhile
 * (`theirs`). `versions`: the answers with which the user began and, behind them, each version that they have sent since
 * without an answer. An answer that the user hasn't changed is the office's; one that both have changed is the user's.
 * Lists are joined row by row, and boxes one by one.
 */
export function withAnswersOfOthers(versions: Payload[], mine: Payload, theirs: Payload): Payload {
  const { merged, clashes } = mergeThree(versions, mine, theirs, {});
  for (const { key } of clashes) {
    const seen = versions.map((version) => version[key]);
    const [own, other] = [mine[key], theirs[key]];
    if (Array.isArray(own) && Array.isArray(other)) merged[key] = joinRows(seen, own, other);
    else if (isBoxes(own) && isBoxes(other))
      merged[key] = withAnswersOfOthers(seen.filter(isBoxes), own, other);
  }
  return merged;
}

/** Whether an answer consists of boxes to tick. The members of any other record, such as an address, belong together. */
const isBoxes = (value: unknown): value is Payload =>
  isRecord(value) && Object.values(value).every((box) => typeof box === 'boolean');

/**
 * Joins the rows of a data grid, or the files of an answer, as the lines of a text are joined: they have no ids, and a
 * deleted row moves up those below it. Where both have changed the same row, the user's stays.
 */
function joinRows(seen: unknown[], mine: unknown[], theirs: unknown[]): unknown[] {
  const lists = [...seen, mine, theirs].map((list) => (Array.isArray(list) ? list : []));
  const rows = lists.flat();
  // with a space between its members, a row that was corrected is still recognised by the others
  const lineOf = (row: unknown) =>
    JSON.stringify(rows.find((known) => saysSame(known, row)) ?? null, null, 1).replaceAll(
      '\n',
      '',
    );
  const texts = lists.map((list) => list.map(lineOf).join('\n'));
  const [own, other] = texts.splice(-2);
  const joined = joinTexts(texts, own, other, (versions, isAddition) =>
    isAddition ? undefined : versions.mine,
  );
  return joined
    .split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line));
}
