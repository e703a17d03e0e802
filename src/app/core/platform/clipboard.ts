import { InjectionToken } from '@angular/core';

export interface ClipboardAbility {
  /** Copies a text. Fails when it isn't on the clipboard afterwards. Must be called in answer to a tap. */
  write(text: string): Promise<void>;
  /**
   * Reads the clipboard: HTML if there is any, else text. Fails when the user or the browser refuses. Must be called in
   * answer to a tap.
   */
  read(): Promise<{ type: string; text: string }>;
}

/** Copies a text by the older browser command, for pages without https and web views that refuse the newer API. */
function copyByCommand(text: string): boolean {
  let isWritten = false;
  const write = (event: ClipboardEvent) => {
    event.preventDefault();
    event.clipboardData?.setData('text/plain', text);
    isWritten = !!event.clipboardData;
  };
  document.addEventListener('copy', write);
  try {
    return document.execCommand('copy') && isWritten;
  } finally {
    document.removeEventListener('copy', write);
  }
}

// a phone's web view reaches the clipboard as a browser does
const clipboard: ClipboardAbility = {
  async write(text) {
    try {
      await navigator.clipboard.writeText(text);
    } catch (error) {
      if (!copyByCommand(text)) throw error;
    }
  },
  async read() {
    const [item] = await navigator.clipboard.read();
    const type = item.types.includes('text/html') ? 'text/html' : 'text/plain';
    return { type, text: await (await item.getType(type)).text() };
  },
};

export const CLIPBOARD = new InjectionToken<ClipboardAbility>('clipboard', {
  factory: () => clipboard,
});
