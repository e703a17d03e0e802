import { HttpClient } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { environment } from '../core/environment';
import { HttpService } from '../core/http.service';
import { DEVICE } from '../core/platform/device';
import { injectPush } from '../shell/optional-services';

/** Tells the company's server which device a session belongs to, and where to send push notifications. */
@Service()
export class DeviceRegistrationService {
  private readonly http = inject(HttpService);
  private readonly client = inject(HttpClient);
  private readonly device = inject(DEVICE);
  private readonly push = injectPush();

  /** The headers that identify the device. Without a push token they contain the current time instead. */
  async headers(authorization: string) {
    const pushToken = await (await this.push())?.getNotificationsToken();
    return {
      Authorization: authorization,
      version: environment.web_version,
      'Firebase-Token': pushToken ?? String(Date.now()),
      'Device-Id': await this.device.id(),
    };
  }

  /** Registers the device for a session. Fails when the server refuses or doesn't answer. */
  async register(authorization: string, url: string): Promise<void> {
    const headers = await this.headers(authorization);
    await firstValueFrom(
      this.client.get(`${url}/auth/device/${headers['Firebase-Token']}`, {
        headers,
        responseType: 'text',
        timeout: 60_000,
      }),
    );
  }

  /** Registers the signed-in user's phone again. Does nothing without a push token or a session, and never fails. */
  async registerAgain(): Promise<void> {
    try {
      if (!(await (await this.push())?.getNotificationsToken())) return;
      const authorization = this.http.header('authorization');
      if (authorization) await this.register(authorization, this.http.url);
    } catch (error) {
      console.error('Error while fb token refresh: ', error);
    }
  }
}
