import type { QuickJSWASMModule } from 'quickjs-emscripten-core';
import { fetchBytes } from '../../../core/bytes';
import { whenIdle } from '../../../core/idle';
import type { Libraries } from './script-sandbox';

export interface Renderer {
  engine: typeof import('./form-engine');
  /** Creates a sandbox for the scripts of one form. */
  sandbox(): import('./script-sandbox').ScriptSandbox;
}

let loading: Promise<Renderer> | undefined;

/** Loads the form renderer's libraries, which only companies with forms need. */
export const loadRenderer = (): Promise<Renderer> =>
  (loading ??= load().catch((error: unknown) => {
    loading = undefined; // without network: again next time
    throw error;
  }));

/** Loads and warms up the form renderer in idle time, so that the first form opens offline too. */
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
