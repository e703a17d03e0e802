/** The browser globals that the app uses; stubs when there is no browser. */
export interface Host {
  storage: Storage;
  document: Document;
  window: Window;
  navigator: Navigator;
  /** Whether the app is rendered outside a browser, where the other members are stubs. */
  ssr: boolean;
}

export function hostOf(scope: Partial<typeof globalThis>): Host {
  const { localStorage: storage, document, window, navigator } = scope;
  if (storage && document && window && navigator) {
    return { storage, document, window, navigator, ssr: false };
  }
  const nothing = () => undefined;
  const none = () => null;
  return {
    storage: {
      length: 0,
      key: none,
      getItem: none,
      setItem: nothing,
      removeItem: nothing,
      clear: nothing,
    },
    document: {
      documentElement: {},
      body: {},
      getElementById: none,
      querySelector: none,
      querySelectorAll: () => [],
      addEventListener: nothing,
      removeEventListener: nothing,
    } as unknown as Document,
    window: {
      location: { hostname: '' },
      addEventListener: nothing,
      removeEventListener: nothing,
      setTimeout: nothing,
      clearTimeout: nothing,
      setInterval: nothing,
      clearInterval: nothing,
    } as unknown as Window,
    navigator: { userAgent: '', platform: '' } as Navigator,
    ssr: true,
  };
}
