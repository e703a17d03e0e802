import { isRecord } from '../../core/records';
import { joinTexts } from '../merge/join-texts';
import { mergeThree, saysSame } from '../merge/three-way';
import type { Payload } from '../queue/offline-request';
import type { QueuedFormSubmission } from './form-submission';

type Words = QueuedFormSubmission['words'];

/**
 * The answers to send when the user has changed a submission (`mine`) that the office may have corrected meanwhile
 * (`theirs`). `versions`: the answers with which the user began and, behind them, each version that they have sent since
 * without an answer. An answer that the user hasn't changed is the office's; one that both have changed is the user's.
 * Lists are joined row by row, and the fields of a row, the questions of a survey and boxes one by one. The form's `words`
 * tell which these are.
 */
export function withAnswersOfOthers(
  versions: Payload[],
  mine: Payload,
  theirs: Payload,
  words: Words = {},
): Payload {
  const { merged, clashes } = mergeThree(versions, mine, theirs, {});
  for (const { key } of clashes) {
    const seen = versions.map((version) => version[key]);
    const [own, other] = [mine[key], theirs[key]];
    const hasParts = (value: unknown): value is Payload =>
      isBoxes(value) || isSurvey(key, value, words) || hasFields(value, words);
    if (Array.isArray(own) && Array.isArray(other)) merged[key] = joinRows(seen, own, other, words);
    else if (hasParts(own) && hasParts(other))
      merged[key] = withAnswersOfOthers(seen.filter(hasParts), own, other, words);
  }
  return merged;
}

// The members of any other record belong together, such as those of an address, a file or an entry of a list.

const isBoxes = (value: unknown): value is Payload =>
  isRecord(value) && Object.values(value).every((box) => typeof box === 'boolean');

const isSurvey = (key: string, value: unknown, words: Words = {}): value is Payload =>
  isRecord(value) && Object.keys(value).some((question) => `${key}:${question}` in words);

/** Whether a record holds the answers of several fields. A form within the form has them in its `data`. */
const hasFields = (value: unknown, words: Words = {}): value is Payload =>
  isRecord(value) && Object.keys(value).every((key) => key in words || key === 'data');

/**
 * Joins the rows of a data grid, or the files of an answer, as the lines of a text are joined: they have no ids, and a
 * deleted row moves up those below it.
 */
function joinRows(seen: unknown[], mine: unknown[], theirs: unknown[], words: Words): unknown[] {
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
  const joined = joinTexts(texts, own, other, (versions, isAddition, before) =>
    isAddition ? undefined : joinChangedRows(before, versions.mine, versions.theirs, words),
  );
  return joined
    .split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line));
}

/** Joins rows that both have changed, each in a line. If one of them has also added or deleted some, the user's stay. */
function joinChangedRows(
  before: string[],
  mine: string[],
  theirs: string[],
  words: Words,
): string[] {
  if (mine.length !== before.length || theirs.length !== before.length) return mine;
  return mine.map((line, place) => {
    const [seen, own, other] = [before[place], line, theirs[place]].map((row) => JSON.parse(row));
    const haveFields = [seen, own, other].every((row) => hasFields(row, words));
    return haveFields ? JSON.stringify(withAnswersOfOthers([seen], own, other, words)) : line;
  });
}
