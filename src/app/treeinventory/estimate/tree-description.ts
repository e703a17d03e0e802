/** What a tree gives the description of its line, in this order. What isn't known is "". */
export interface TreeWords {
  species: string;
  size: string;
  work: string;
  remark: string;
}

const BETWEEN = '. ';

const sentences = ({ species, size, work, remark }: TreeWords) => [
  species,
  size && `DBH ${size}`,
  work,
  remark,
];

const joined = (parts: string[]) => parts.filter(Boolean).join(BETWEEN);

/** The text as a text field gives it back. */
const lineFeeds = (text: string) => text.replaceAll('\r\n', '\n');

const plain = (text: string) => text.replace(/\s+/g, ' ').trim();

/**
 * The description of a tree's line once the tree has changed. `given`: the text that the line had from the tree, which
 * `before` describes but for its note. What the user has written besides stays. A text of another kind stays as it is.
 */
export function followedDescription(
  description: string,
  given: string,
  before: Omit<TreeWords, 'remark'>,
  now: TreeWords,
): { description: string; given: string } {
  const start = joined(sentences({ ...before, remark: '' }));
  const rest = given.slice(start.length);
  const isKnown = given.startsWith(start) && (!start || !rest || rest.startsWith(BETWEEN));
  const [was, is] = [
    sentences({ ...before, remark: start ? rest.slice(BETWEEN.length) : rest }),
    sentences(now),
  ];
  const text = joined(is);
  if (!isKnown || plain(given) === plain(text)) return { description, given };
  return {
    description: replaced(lineFeeds(description), lineFeeds(given), text, was, is),
    given: text,
  };
}

const withoutStop = (text: string) => text.replace(/\.$/, '');

function replaced(text: string, given: string, now: string, was: string[], is: string[]): string {
  if (text === given) return now;
  if (!text) return text; // the user has removed it
  if (given && text.startsWith(given)) {
    // one full stop ends the tree's text, whether its note has one or the user has typed it
    const rest = text.slice(withoutStop(given).length);
    return (rest.startsWith('.') ? withoutStop(now) : now) + rest;
  }
  if (given && text.endsWith(given)) return text.slice(0, -given.length) + now;
  // the user has changed some of it: the other sentences still follow
  const all = was.reduce(
    (all, part, place) => {
      const next = is[place] && is[place] + BETWEEN;
      if (part === is[place]) return all;
      return part ? all.replace(BETWEEN + part + BETWEEN, () => BETWEEN + next) : all + next;
    },
    BETWEEN + text + BETWEEN,
  );
  return all.slice(BETWEEN.length, -BETWEEN.length);
}
