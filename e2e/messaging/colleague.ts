import type { Page } from '@playwright/test';
import type { Company } from '../company.ts';
import { signIn } from '../fixtures.ts';
import { Office } from '../office.ts';

/** A user of the seed company with a device of their own. */
export class Colleague extends Office {
  write(to: number, message: string): Promise<unknown> {
    return this.ask('/chat/sendMessage', { to, message, type: 'text' });
  }

  read(to: number): Promise<unknown> {
    return this.ask('/chat/getHistoryRoom', { to });
  }

  async unread(): Promise<number> {
    const request = { method: 'POST', body: '{}' };
    const { totalCount } = await this.reply<{ totalCount: number; status: boolean }>(
      '/chat/getListUnreadMessages',
      request,
    );
    return totalCount;
  }

  /** Reads the pushes that the user's phones were sent, the newest first. */
  async pushes(): Promise<string[]> {
    const { data } = await this.get<{ data: { body: string }[] }>('/notifications');
    return data.map(({ body }) => body);
  }
}

export const colleague = (company: Company, username: string): Promise<Colleague> =>
  new Colleague(company.port, username).signIn();

/** Signs in, and waits for the live connection, which alone tells the app to ask for a new message. */
export async function signInConnected(page: Page, username: string): Promise<void> {
  const connected = new Promise<void>((resolve) =>
    page.on('websocket', (socket) =>
      socket.on('framesent', ({ payload }) => {
        if (payload.includes('getChatOnline')) resolve();
      }),
    ),
  );
  await signIn(page, username);
  await connected;
}

/** Sends the app to the background, or brings it back. */
export const show = (page: Page, state: 'visible' | 'hidden'): Promise<void> =>
  page.evaluate((state) => {
    Object.defineProperty(document, 'visibilityState', { configurable: true, value: state });
    document.dispatchEvent(new Event('visibilitychange'));
  }, state);
