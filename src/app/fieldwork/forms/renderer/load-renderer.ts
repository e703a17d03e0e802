import type { QuickJSWASMModule } from 'quickjs-emscripten-core';
import { fetchBytes } from '../../../core/bytes';
import { whenIdle } from '../../../core/idle';
import type { Libraries } from './script-sandbox';

export interface Renderer {
  engine: typeof import('./form-engine');
  /** A sandbox for the scripts of one form. */
  sandbox(): import('./script-sandbox').ScriptSandbox;
}

let loading: Promise<Renderer> | undefined;

/** The libraries of the form renderer, which only a company with forms needs. */
export const loadRenderer = (): Promise<Renderer> =>
  (loading ??= load().catch((error: unknown) => {
    loading = undefined; // without network: again next time
    throw error;
  }));

/** For idle time, so that a first form opens without network too. */
export async function preload(): Promise<void> {
  try {
    const { engine } = await loadRenderer();
    await engine.warmUp();
  } catch {
    // without network: when the first form opens
  }
}

async function load(): Promise<Renderer> {
  const [engine, scripts, lodash, moment, logic] = await Promise.all([
    import('./form-engine'),
    import('./script-sandbox'),
    sourceOf('lodash.min.js'),
    sourceOf('moment.min.js'),
    sourceOf('logic.js'),
  ]);
  const machine: QuickJSWASMModule = await scripts.loadEngine();
  const applyLogic = scripts.logicLibrary(logic);
  const libraries: Libraries = { _: lodash, moment, applyLogic };
  const make = () => new scripts.ScriptSandbox(machine, libraries);
  // the next form finds its sandbox ready
  let spare: ReturnType<typeof make> | undefined = make();
  const sandbox = () => {
    const taken = spare ?? make();
    spare = undefined;
    void whenIdle().then(() => (spare ??= make()));
    return taken;
  };
  return { engine, sandbox };
}

async function sourceOf(file: string): Promise<string> {
  const address = new URL(`form-scripts/${file}`, document.baseURI).href;
  return (await fetchBytes(address)).text();
}
