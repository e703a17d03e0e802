import { Service } from '@angular/core';

/** The start of the signed-in state. */
@Service()
export class SessionService {
  /**
   * From an access token to the user's first screen. False when the device couldn't be registered or the token can't be
   * read; nothing of the session is kept then.
   */
  async start(_token: string): Promise<boolean> {
    return false;
  }
}
