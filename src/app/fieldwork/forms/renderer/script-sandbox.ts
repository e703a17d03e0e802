import variant from '@jitl/quickjs-singlefile-browser-release-sync';
import {
  newQuickJSWASMModuleFromVariant,
  type QuickJSContext,
  type QuickJSHandle,
  type QuickJSRuntime,
  type QuickJSWASMModule,
} from 'quickjs-emscripten-core';
import { FileContents } from './file-contents';
import BOOTSTRAP from './sandbox-bootstrap';

/**
 * Source code of the libraries that scripts in forms use, by the global that each defines. `applyLogic` evaluates JSON
 * logic rules.
 */
export type Libraries = Record<'_' | 'moment' | 'applyLogic', string>;

/** Builds the source code of `applyLogic` from the source of the JSON logic library. */
export const logicLibrary = (source: string): string => `${source}
;
(() => {
  const { jsonLogic } = globalThis;
  const day = 24 * 60 * 60 * 1000;
  const dayAt = (days) => new Date(Date.now() + days * day).toISOString();
  const more = {
    log: (value) => value,
    getDate: (date) => new Date(date ?? Date.now()).toISOString(),
    relativeMinDate: (days) => dayAt(-days),
    relativeMaxDate: (days) => dayAt(days),
  };
  for (const name in more) jsonLogic.add_operation(name, more[name]);
  globalThis.applyLogic = (rule, values) => jsonLogic.apply(rule, values);
})();`;
/** Source code that makes lodash's functions available to JSON logic rules. */
const JOIN = `if (globalThis.jsonLogic && globalThis._)
  for (const name of _.functions(_)) jsonLogic.add_operation('_' + name, _[name]);`;

/** Names of the values that a script may read. Each is a copy of the form's data. */
export const VISIBLE = [
  'data',
  'row',
  'value',
  'input',
  'rowIndex',
  'items',
  'date',
  'form',
] as const;
export type Visible = Partial<Record<(typeof VISIBLE)[number], unknown>>;

/** Maximum milliseconds for one run of a script. */
const LIMIT = 100;
/** Milliseconds after which a run counts as slow. Ordinary scripts take a fraction of a millisecond. */
const SLOW = 20;
/** Total milliseconds for which slow scripts may block the page. A tenth of the time that passes is given back. */
const ALLOWANCE = 400;
const MEMORY = 16 * 1024 * 1024;
const STACK = 64 * 1024;
/** Matches BigInt literals such as 5n: one operation on them can take minutes, and can't be interrupted. */
const BIG_NUMBER = /(^|[^\w$])\d\w*n(?![\w$])/;

type Writer = (value: number, locales?: string, options?: object) => string;

/** Writes numbers and dates as scripts ask for it by `toLocaleDateString`, `Intl.NumberFormat` and the like. */
const WRITERS: Record<string, Writer> = {
  number: (value, ...how) => value.toLocaleString(...how),
  date: (value, ...how) => new Intl.DateTimeFormat(...how).format(value),
  dateAndTime: (value, ...how) => new Date(value).toLocaleString(...how),
  day: (value, ...how) => new Date(value).toLocaleDateString(...how),
  time: (value, ...how) => new Date(value).toLocaleTimeString(...how),
};

let engine: Promise<QuickJSWASMModule> | undefined;

export const loadEngine = (): Promise<QuickJSWASMModule> =>
  (engine ??= newQuickJSWASMModuleFromVariant(variant).catch((error: unknown) => {
    engine = undefined; // without network: again next time
    throw error;
  }));

/**
 * Runs the scripts of one form in a separate JavaScript engine, without page, storage or network. A script that doesn't
 * end is interrupted, and slow ones no longer run once their common time is used up.
 */
export class ScriptSandbox {
  private readonly runtime: QuickJSRuntime;
  private readonly context: QuickJSContext;
  private readonly read: QuickJSHandle;
  private readonly call: QuickJSHandle;
  private readonly scripts = new Map<string, QuickJSHandle | null>();
  private readonly libraries: Map<string, string>;
  private readonly slow = new Set<string>();
  private allowance = ALLOWANCE;
  private lastRun = performance.now();
  private deadline = Infinity;

  constructor(engine: QuickJSWASMModule, libraries: Libraries) {
    this.libraries = new Map(Object.entries(libraries));
    this.runtime = engine.newRuntime();
    this.runtime.setMemoryLimit(MEMORY);
    this.runtime.setMaxStackSize(STACK);
    this.runtime.setInterruptHandler(() => performance.now() > this.deadline);
    this.context = this.runtime.newContext();
    const writer = this.context.newFunction('writeLocal', (kind, value, settings) => {
      const how = JSON.parse(this.context.getString(settings)) as [string | null, object | null];
      const [locales, options] = how.map((one) => one ?? undefined) as [string?, object?];
      const write = WRITERS[this.context.getString(kind)]!;
      return this.context.newString(write(this.context.getNumber(value), locales, options));
    });
    this.context.setProp(this.context.global, 'writeLocal', writer);
    writer.dispose();
    const functions = this.context.unwrapResult(this.context.evalCode(BOOTSTRAP));
    this.read = this.context.getProp(functions, 'read');
    this.call = this.context.getProp(functions, 'call');
    functions.dispose();
  }

  /**
   * Runs a script as the body of a function. Returns its result as JSON can express it, or null when it fails. The script
   * sees short texts in place of the contents of files and signatures; in its result, they are the contents again.
   */
  run(script: string, values: Visible): { returned: unknown } | null {
    if (!this.loadLibraries(script)) return null;
    const now = performance.now();
    this.allowance = Math.min(ALLOWANCE, this.allowance + (now - this.lastRun) / 10);
    this.lastRun = now;
    if (this.allowance < -SLOW * 5 || (this.allowance < SLOW && this.slow.has(script))) return null;
    // what a script doesn't name needn't be copied
    const named = VISIBLE.map((name) => (script.includes(name) ? values[name] : undefined));
    const contents = new FileContents();
    let given: QuickJSHandle | undefined;
    try {
      given = this.copy(contents.stringify(named));
      const json = this.runInTime(script, given);
      return json === null ? null : { returned: (contents.parse(json) as unknown[])[0] };
    } catch (error) {
      console.warn('A script in a form has failed', error);
      return null;
    } finally {
      given?.dispose();
    }
  }

  dispose(): void {
    for (const script of this.scripts.values()) script?.dispose();
    this.read.dispose();
    this.call.dispose();
    this.context.dispose();
    this.runtime.dispose();
  }

  private copy(json: string): QuickJSHandle {
    const sent = this.context.newString(json);
    const result = this.context.callFunction(this.read, this.context.undefined, sent);
    sent.dispose();
    return this.context.unwrapResult(result);
  }

  /** Runs a script, and counts the time that it takes itself. Returns its result as JSON. */
  private runInTime(script: string, given: QuickJSHandle): string | null {
    const limit = Math.max(SLOW, Math.min(LIMIT, this.allowance));
    const start = performance.now();
    this.deadline = start + limit;
    try {
      const compiled = this.compiled(script);
      if (!compiled) return null;
      const time = this.context.newNumber(limit);
      const { undefined: none } = this.context;
      const result = this.context.callFunction(this.call, none, compiled, given, time);
      const handle = this.context.unwrapResult(result);
      const json = this.context.getString(handle);
      handle.dispose();
      return json;
    } finally {
      this.deadline = Infinity;
      this.lastRun = performance.now();
      const took = this.lastRun - start;
      if (took > SLOW) {
        this.slow.add(script);
        this.allowance -= Math.min(took, LIMIT); // one bad script doesn't stop the good ones
      }
    }
  }

  private compiled(script: string): QuickJSHandle | null {
    let found = this.scripts.get(script);
    if (found === undefined && BIG_NUMBER.test(script)) found = null;
    if (found === undefined) {
      const made = this.context.evalCode(`(function (${VISIBLE.join(', ')}) {${script}\n})`);
      found = made.error ? null : made.value;
      made.error?.dispose();
      this.scripts.set(script, found);
    }
    return found;
  }

  /**
   * Loads the libraries that a script mentions. This takes longer than most scripts, so it is done once and not counted
   * in their time.
   */
  private loadLibraries(script: string): boolean {
    for (const [name, source] of this.libraries) {
      if (!script.includes(name)) continue;
      this.libraries.delete(name);
      const loaded = this.context.evalCode(`${source}\n;${JOIN}`);
      loaded.dispose();
      if (loaded.error) return false;
    }
    return true;
  }
}
