/** Marks a stand-in. No answer contains it, as it is made anew at each start. */
const MARK = `content${Math.random().toString(36).slice(2)}x`;
const STAND_IN = new RegExp(`${MARK}(\\d+)/`, 'g');

/** Minimum length of a content that is replaced. */
const LONG = 200;

/**
 * Writes a form's answers as JSON with short stand-ins for the contents of files and signatures, which are often
 * megabytes, and puts the contents back into what was made of it.
 */
export class FileContents {
  /** Each content by its stand-in's number. */
  private readonly contents: string[] = [];
  private readonly standIns = new Map<string, string>();

  stringify(answers: unknown): string {
    return JSON.stringify(answers, (_, value: unknown) =>
      typeof value === 'string' && value.length > LONG && value.startsWith('data:')
        ? this.standInFor(value)
        : value,
    );
  }

  parse(json: string): unknown {
    if (!json.includes(MARK)) return JSON.parse(json);
    return JSON.parse(json, (_, value: unknown) =>
      typeof value === 'string'
        ? value.replace(STAND_IN, (_, at: string) => this.contents[Number(at)] ?? '')
        : value,
    );
  }

  /** The beginning of a data URL, which tells the type of its file, and a number in place of the rest. */
  private standInFor(url: string): string {
    let standIn = this.standIns.get(url);
    if (!standIn) {
      const start = url.indexOf(',') + 1;
      standIn = `${url.slice(0, start)}${MARK}${this.contents.length}/`;
      this.contents.push(url.slice(start));
      this.standIns.set(url, standIn);
    }
    return standIn;
  }
}
