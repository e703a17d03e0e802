// jsdom has none, and the phone masks ask it as they load
globalThis.matchMedia ??= () => ({ matches: false }) as MediaQueryList;
