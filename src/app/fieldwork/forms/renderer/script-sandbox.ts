import variant from '@jitl/quickjs-singlefile-browser-release-sync';
import {
  newQuickJSWASMModuleFromVariant,
  type QuickJSContext,
  type QuickJSHandle,
  type QuickJSRuntime,
  type QuickJSWASMModule,
} from 'quickjs-emscripten-core';
import BOOTSTRAP from './sandbox-bootstrap';

/**
 * The libraries that scripts in forms count on, as source texts by the global that each one makes. `applyLogic` answers
 * rules of JSON logic.
 */
export type Libraries = Record<'_' | 'moment' | 'applyLogic', string>;

/** Made of the library's own source. */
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
/** Rules may name what lodash has. */
const JOIN = `if (globalThis.jsonLogic && globalThis._)
  for (const name of _.functions(_)) jsonLogic.add_operation('_' + name, _[name]);`;

/** What a script may see. Each is a copy, and only of what the form holds. */
export const VISIBLE = ['data', 'row', 'value', 'input', 'rowIndex', 'items', 'date'] as const;
export type Visible = Partial<Record<(typeof VISIBLE)[number], unknown>>;

/** Milliseconds for one run. */
const LIMIT = 100;
/** A run that takes longer is slow. Ordinary scripts take a fraction of a millisecond. */
const SLOW = 20;
/** How long slow scripts may keep the page waiting in all; a tenth of the time that passes comes back. */
const ALLOWANCE = 400;
const MEMORY = 16 * 1024 * 1024;
const STACK = 64 * 1024;
/** Such as 5n: a single sum of them can take minutes, and can't be cut off. */
const BIG_NUMBER = /(^|[^\w$])\d\w*n(?![\w$])/;

let engine: Promise<QuickJSWASMModule> | undefined;

export const loadEngine = (): Promise<QuickJSWASMModule> =>
  (engine ??= newQuickJSWASMModuleFromVariant(variant).catch((error: unknown) => {
    engine = undefined; // without network: again next time
    throw error;
  }));

/**
 * Runs the scripts of one form in a JavaScript engine of their own. There they have no page, no storage and no network.
 * A script that doesn't end is cut off, and slow ones are no longer run once they have used up their time together.
 */
export class ScriptSandbox {
  private readonly runtime: QuickJSRuntime;
  private readonly context: QuickJSContext;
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
    this.call = this.context.unwrapResult(this.context.evalCode(BOOTSTRAP));
  }

  /** Runs the body of a function. Gives what it returns, as JSON can tell it, or null when it fails. */
  run(script: string, values: Visible): { returned: unknown } | null {
    if (!this.loadLibraries(script)) return null;
    const start = performance.now();
    this.allowance = Math.min(ALLOWANCE, this.allowance + (start - this.lastRun) / 10);
    this.lastRun = start;
    if (this.allowance < -SLOW * 5 || (this.allowance < SLOW && this.slow.has(script))) return null;
    const limit = Math.max(SLOW, Math.min(LIMIT, this.allowance));
    this.deadline = start + limit;
    try {
      return this.runOnce(script, values, limit);
    } catch (error) {
      console.warn('A script in a form has failed', error);
      return null;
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

  dispose(): void {
    for (const script of this.scripts.values()) script?.dispose();
    this.call.dispose();
    this.context.dispose();
    this.runtime.dispose();
  }

  private runOnce(script: string, values: Visible, limit: number): { returned: unknown } | null {
    const compiled = this.compiled(script);
    if (!compiled) return null;
    // what a script doesn't name needn't be copied
    const named = VISIBLE.map((name) => (script.includes(name) ? values[name] : undefined));
    const sent = this.context.newString(JSON.stringify(named));
    const time = this.context.newNumber(limit);
    const { undefined: none } = this.context;
    const result = this.context.callFunction(this.call, none, compiled, sent, time);
    sent.dispose();
    const handle = this.context.unwrapResult(result);
    const json = this.context.getString(handle);
    handle.dispose();
    return { returned: JSON.parse(json)[0] };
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

  /** Those that the script names. It costs more than most scripts, so it is done once, and not counted as theirs. */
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
