import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import type { MediaFile } from '../../core/media-file';
import { FileService } from '../../offline/files/file.service';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { avatarOf, PICTURE_TYPES } from './picture';

/** Changes the user's profile picture, even if they leave the screen meanwhile. */
@Service()
export class PictureService {
  private readonly server = inject(AskService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly files = inject(FileService);
  private readonly users = inject(UserService);

  private readonly sending = signal(false);
  readonly isSending = this.sending.asReadonly();

  /** Lets the user edit a picture, and uploads it. The old one is shown until the server has accepted the new one. */
  async change(file: File): Promise<void> {
    if (this.sending()) return;
    this.sending.set(true);
    try {
      const edited = await this.edit(file);
      if (edited?.editedUrl) await this.send(await avatarOf(edited.editedUrl));
    } catch {
      this.alert.error(this.translate.instant('x.choosePicture'));
    }
    this.sending.set(false);
  }

  /**
   * Opens the picture in the editor. Returns undefined if the user cancels, and throws if the file isn't a JPEG or PNG.
   */
  private async edit(file: File): Promise<MediaFile | undefined> {
    if (!PICTURE_TYPES.includes(file.type)) throw new Error(`Not a picture: ${file.type}`);
    const image = await this.files.processFileToImageConversion(file, '');
    let edited: MediaFile | undefined;
    // when the user adds more pictures there, the last one counts
    await this.files.openCropper([image], false, (all) => (edited = all.at(-1)), undefined, true);
    return edited;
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
