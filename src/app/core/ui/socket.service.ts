// Part of the app's interface, not used by its screens.

import { Service } from '@angular/core';

export interface SocketClient {
  on(event: string, listener: (value: unknown) => void): void;
  emit(event: string, value?: unknown): void;
}

/**
 * Events over a socket client. The app provides no client, so this stays idle: the chat has a connection of its own.
 */
@Service()
export class SocketService {
  url = '';
  enabled = false;
  client?: SocketClient;

  setUrl(url: string): void {
    this.url = url;
    this.enabled = true;
  }

  on(event: string, listener: (value: unknown) => void): void {
    if (this.enabled) this.client?.on(event, listener);
  }

  emit(event: string, value?: unknown): void {
    if (this.enabled) this.client?.emit(event, value);
  }
}
