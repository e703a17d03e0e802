import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import { UserService } from '../../signin/user.service';
import { avatarOf } from './picture';

/** Changes the user's picture; he may go on to other screens meanwhile. */
@Service()
export class PictureService {
  private readonly server = inject(AskService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);

  private readonly sending = signal(false);
  readonly isSending = this.sending.asReadonly();

  /** The old picture stays until the server has taken the new one. */
  async change(file: File): Promise<void> {
    if (this.sending()) return;
    this.sending.set(true);
    const dataUrl = await avatarOf(file);
    if (dataUrl) await this.send(dataUrl);
    else this.alert.error(this.translate.instant('x.choosePicture'));
    this.sending.set(false);
  }

  private async send(dataUrl: string): Promise<void> {
    const form = new FormData();
    form.set('dataUrl', dataUrl);
    const answer = await this.server.post<{ picture?: string; error?: string }>(
      '/users/picture',
      form,
    );
    const path = answer.data?.picture;
    if (path) this.updateAvatar(path, dataUrl);
    else if (answer.failure === 'left')
      this.alert.error(this.translate.instant('a.errorFileUploading'));
    else this.server.tell({ message: answer.data?.error, ...answer });
  }

  private updateAvatar(path: string, dataUrl: string): void {
    const picture = this.config.url() + path;
    this.users.update({ picture, thumb: picture, sentPicture: { path, dataUrl } });
  }
}
