/*
 * Runs `ScriptSandbox` with the real engine and real library sources, and checks what comes back
 * to the form. A result arrives as `{ returned }`, while a script that fails, is cut off or isn't
 * allowed to start gives a plain null. The first tests cover ordinary scripts and large photos,
 * the later ones what a script can't reach and how endless work ends. All go through `run`, which
 * uses the sandbox made for the current test.
 */
import { loadEngine, logicLibrary, ScriptSandbox, type Visible } from './script-sandbox';

declare const process: {
  getBuiltinModule(name: 'fs'): { readFileSync(path: string, encoding: 'utf8'): string };
};
/**
 * The path is relative to the working directory, so the tests must start where `node_modules` is.
 */
const source = (path: string) =>
  process.getBuiltinModule('fs').readFileSync(`node_modules/${path}`, 'utf8');
/**
 * The keys matter: a library is loaded when a script's text contains its key.
 */
const libraries = {
  _: source('lodash/lodash.min.js'),
  moment: source('moment/min/moment.min.js'),
  applyLogic: logicLibrary(source('json-logic-js/logic.js')),
};

let sandbox: ScriptSandbox;
// The time allowance, the list of slow scripts and the loaded libraries belong to a sandbox, so a
// new one keeps tests independent. The engine itself is loaded once and shared.
beforeEach(async () => {
  sandbox = new ScriptSandbox(await loadEngine(), libraries);
});
afterEach(() => sandbox.dispose());

const run = (script: string, values: Visible = {}) => sandbox.run(script, values);

describe('ScriptSandbox', () => {
  // Results pass through JSON, so a date comes back as ISO text. Both undefined and NaN come back
  // as undefined, but null stays null.
  it.each<[string, unknown]>([
    ['var value; value = data.a * data.b; return value', 6],
    ['return row.list.map(function (one) { return one * 2; }).join("-")', '2-4'],
    ['return _.sum(_.map(data.rows, "hours"))', 7.5],
    ['return moment(data.day).add(1, "month").format("YYYY-MM-DD")', '2026-02-28'],
    ['return moment(data.day).toDate()', '2026-01-31T00:00:00.000Z'],
    ['return applyLogic({ "*": [{ var: "data.a" }, 4] }, { data })', 8],
    ['return applyLogic({ _sum: { _map: [{ var: "data.rows" }, "hours"] } }, { data })', 7.5],
    ['return new Date(data.day).toLocaleDateString("en-CA", { timeZone: "UTC" })', '2026-01-31'],
    ['return new Date(2026, 0, 31).toLocaleDateString("en-US", { weekday: "long" })', 'Saturday'],
    ['return data.b.toLocaleString("en-US", { style: "currency", currency: "USD" })', '$3.00'],
    ['return new Intl.NumberFormat("en-US").format(12345.5)', '12,345.5'],
    ['return Intl.DateTimeFormat("en-US", { year: "numeric" }).format(new Date(2026, 5))', '2026'],
    ['return input === "x" ? true : "Not this"', 'Not this'],
    ['return data.none && data.none > 5', undefined],
    ['return data.none - data.a', undefined],
    ['return null', null],
  ])('%s', (script, returned) => {
    const data = { a: 2, b: 3, day: '2026-01-31T00:00:00Z', rows: [{ hours: 3 }, { hours: 4.5 }] };
    expect(run(script, { data, row: { list: [1, 2] }, input: 'y' })).toEqual({ returned });
  });

  it('keeps what a script does to its values to that run', () => {
    const data = { a: [1] };
    expect(run('data.a.push(2); return data.a.length', { data })).toEqual({ returned: 2 });
    expect(run('return data.a.length', { data })).toEqual({ returned: 1 });
    expect(data.a).toEqual([1]);
  });

  describe('with photos among the answers', () => {
    // Each photo has over a million characters, and the sandbox has 16 MB of memory for
    // everything.
    const photo = (letter: string) => `data:image/jpeg;base64,${letter.repeat(1e6)}`;
    const photos = ['A', 'B', 'C', 'D', 'E'].map((name) => ({ name, size: 3e6, url: photo(name) }));
    const data = { photos, signature: photo('S'), hours: 2 };

    // The values are copied before the clock of a run starts. If copying counted, runs above 20 ms
    // would use up the 400 ms allowance long before the hundredth.
    it('runs each time, as copying them costs a script no time', () => {
      for (let hours = 1; hours <= 100; hours++) {
        const returned = hours * 5;
        const answers = { data: { ...data, hours } };
        expect(run('return data.hours * data.photos.length', answers)).toEqual({ returned });
      }
    });

    it.each<[string, unknown]>([
      ['return data.photos[1]', photos[1]],
      ['return data.photos.filter(function (one) { return one.name > "C"; })', photos.slice(3)],
      ['return "<img src=" + data.signature + ">"', `<img src=${data.signature}>`],
      ['return data.photos[0].url === value', true],
      ['return /^data:image.png;base64,[\\w+/=]+$/.test(data.signature)', false],
      ['return /^data:image.jpeg;base64,[\\w+/=]+$/.test(data.signature)', true],
    ])('%s', (script, returned) => {
      // no `toEqual`: it would print megabytes
      const result = run(script, { data, value: photo('A') });
      expect(JSON.stringify(result) === JSON.stringify({ returned })).toBe(true);
    });
  });

  it('loads a library whenever the first script names it', async () => {
    // This run names no library, so both load after its deadline has passed. They can load only
    // because `call` resets that deadline. The result is 3 + 120 = 123.
    run('return 1');
    await new Promise((resolve) => setTimeout(resolve, 150)); // longer than a script may run
    expect(run('return _.max([1, 3, 2]) + moment.duration(2, "hours").asMinutes()')).toEqual({
      returned: 123,
    });
  });

  // The last entry closes the function around the script early, and still finds no `fetch`.
  it.each([
    'window',
    'document',
    'localStorage',
    'fetch',
    'XMLHttpRequest',
    'WebSocket',
    'require("fs")',
    'Function("return 1")()',
    'data.constructor.constructor("return 1")()',
    '(function*(){}).constructor("yield 1")().next()',
    'this.constructor.constructor("return this")()',
    'eval("1")',
    'data.token',
    '})(), (function () { return fetch',
  ])('gives a script no %s', (expression) => {
    expect(run(`return ${expression}.toString()`, { data: {} })).toBeNull();
  });

  // These end in different ways: loops are interrupted, oversized input to built-ins throws at
  // once, and a script with `3n` is refused before it runs.
  it.each([
    'while (true) {}',
    'return /^(a+)+$/.test("a".repeat(40) + "!")',
    '(function again() { try { again(); } finally { again(); } })()',
    'var all = []; while (true) all.push("x".repeat(1e6) + all.length)',
    'return Array.prototype.indexOf.call({ length: 4e9 }, 1)',
    'return new Array(4e9).indexOf(1)',
    'return [].concat(new Array(4e9)).length',
    'return "a".repeat(8e6).indexOf("a".repeat(4e6) + "b")',
    'return (3n ** 90000000n) > 1',
    'return { toJSON: function () { while (true) {} } }',
    'var n = 0; return [].indexOf.call({ get length() { return n++ ? 4e9 : 1; } }, 1)',
    'Promise.resolve().then(function again() { return Promise.resolve().then(again); }); return {}.x.y',
  ])('ends %s', (script) => {
    expect(run(script)).toBeNull();
    // The same sandbox must stay usable: one bad script costs at most 100 of the 400 ms.
    expect(run('return 1 + 1')).toEqual({ returned: 2 });
  });

  it('soon gives up on scripts that never end, however many there are', () => {
    // A script that is cut off logs a warning, one that isn't begun logs none, so the calls count
    // the scripts begun.
    const cutOff = vi.spyOn(console, 'warn').mockReturnValue();
    const endless = Array.from({ length: 500 }, (_, index) => `for (;;) ${index};`);
    // Each text differs, so none is known as slow beforehand. Four runs of 100 ms use up the
    // allowance, then runs of 20 ms take it down to -100, where nothing more starts: about ten in
    // all.
    endless.forEach((script) => run(script));
    // most of them aren't even begun
    expect(cutOff.mock.calls.length).toBeLessThan(endless.length / 10);
    cutOff.mockRestore();
  });
});
