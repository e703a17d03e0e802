/**
 * The first script in a sandbox, which finds the function `writeLocal` there; returns the functions `read`, which makes a script's values from JSON, and `call`,
 * which calls a script with them. Only `call` has a time limit. The engine checks it only every 10,000 steps, and never
 * inside a built-in function. So expensive built-ins are wrapped to check the time and the size of their input first,
 * and those that can't be limited are removed.
 */
export default `(() => {
  'use strict';
  const { parse, stringify } = JSON;
  const { apply, ownKeys } = Reflect;
  const { defineProperty, getOwnPropertyDescriptor, getPrototypeOf } = Object;
  const LONGEST = 100000;
  const MOST_COMPARISONS = 50000000;
  const { now } = Date;
  let deadline = Infinity;

  const guard = (holder, names, isLight) => {
    for (const name of names) {
      const native = getOwnPropertyDescriptor(holder, name)?.value;
      if (typeof native !== 'function' || name === 'constructor') continue;
      const guarded = {
        [name](...sent) {
          if (now() > deadline || !isLight(this, sent)) throw new RangeError('Too much work');
          return apply(native, this, sent);
        },
      }[name];
      defineProperty(guarded, 'length', { value: native.length });
      defineProperty(holder, name, { value: guarded });
    }
  };

  const isShort = (list) =>
    typeof list !== 'object' || !list || getOwnPropertyDescriptor(list, 'length')?.value <= LONGEST;
  const isList = (value) => Array.isArray(value);
  guard(Array.prototype, ownKeys(Array.prototype), (list, sent) => {
    if (!isShort(list)) return false;
    for (let at = 0; at < sent.length; at++) if (isList(sent[at]) && !isShort(sent[at])) return false;
    return true;
  });
  const searches = ['indexOf', 'lastIndexOf', 'includes', 'split', 'replace', 'replaceAll'];
  const growths = ['repeat', 'padStart', 'padEnd'];
  guard(String.prototype, searches, (text, [sought]) =>
    typeof sought !== 'string' || ('' + text).length * sought.length <= MOST_COMPARISONS,
  );
  guard(String.prototype, growths, (text, [count]) => ('' + text).length * count <= LONGEST);

  const global = globalThis;
  const { writeLocal } = global;
  delete global.writeLocal;
  const localWriter = (kind) => (value, locales, options) => {
    const settings = stringify([locales, options]);
    if (now() > deadline || settings.length > LONGEST) throw new RangeError('Too much work');
    return writeLocal(kind, +value, settings);
  };
  // the engine itself writes dates and amounts in one way, whatever language and options it is asked for
  const writeLocally = (holder, kind, name) => {
    const write = localWriter(kind);
    const method = { [name](locales, options) { return write(this, locales, options); } }[name];
    defineProperty(holder, name, { value: method });
  };
  writeLocally(Number.prototype, 'number', 'toLocaleString');
  writeLocally(Date.prototype, 'dateAndTime', 'toLocaleString');
  writeLocally(Date.prototype, 'day', 'toLocaleDateString');
  writeLocally(Date.prototype, 'time', 'toLocaleTimeString');
  const formatOf = (kind) => {
    const write = localWriter(kind);
    return function (locales, options) {
      return { format: (value = kind === 'date' ? now() : NaN) => write(value, locales, options) };
    };
  };
  global.Intl = { NumberFormat: formatOf('number'), DateTimeFormat: formatOf('date') };

  const gone = 'eval Proxy BigInt Atomics SharedArrayBuffer ArrayBuffer DataView WeakRef FinalizationRegistry';
  for (const name of Object.getOwnPropertyNames(global)) {
    if (gone.split(' ').includes(name) || /Array$/.test(name) && name !== 'Array') delete global[name];
  }
  delete String.raw;

  // no script is made at run time: a number such as 5n is found by reading the script
  const NoFunction = function () {
    throw new TypeError('Not available');
  };
  NoFunction.prototype = Function.prototype;
  for (const made of [function () {}, function* () {}, async function () {}, async function* () {}]) {
    defineProperty(getPrototypeOf(made), 'constructor', { value: NoFunction });
  }
  global.Function = NoFunction;
  global.self = global; // by this the libraries know where they are

  const read = (json) => parse(json);
  const call = (script, values, limit) => {
    deadline = now() + limit;
    try {
      const returned = apply(script, undefined, values);
      // a list would make null of them
      return stringify(returned === undefined || returned !== returned ? [] : [returned]);
    } finally {
      deadline = Infinity; // a library that is loaded later has its own time
    }
  };
  return { read, call };
})()`;
