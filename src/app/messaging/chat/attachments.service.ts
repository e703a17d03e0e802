import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { asyncUrlToBlob } from '../../core/bytes';
import { fileType } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import { applyReply } from '../../media/file-input/file-input-rules';
import { FileService } from '../../offline/files/file.service';
import type { UploadReply } from '../../offline/files/upload.model';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { ChatDraftsService } from '../chat-drafts.service';
import { ImageCacheService } from '../image-cache.service';

/** Folder in which the device stores the files of unsent messages. */
export const attachmentFolder = (userId?: number) => `chat_${userId}`;

/**
 * Uploads the files of unsent messages, and adds their addresses to the drafts. Uploads go on when the user leaves the
 * chat.
 */
@Service()
export class AttachmentsService {
  private readonly drafts = inject(ChatDraftsService);
  private readonly images = inject(ImageCacheService);
  private readonly files = inject(FileService);
  private readonly work = inject(WaitingWorkService);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  private readonly travelling = signal<readonly string[]>([]);
  /** The `uuid` of each file that is being uploaded. A file that is neither here nor uploaded waits for the network. */
  readonly uploading = this.travelling.asReadonly();

  attach(chatId: number, files: MediaFile[]): void {
    this.drafts.addFilesToMap(
      chatId,
      files.map(({ uuid, ext }) => ({ uuid, ext })),
    );
    for (const file of files) void this.upload(chatId, file);
  }

  /**
   * Removes files from a draft whose upload was cut off by the end of the app, before the device stored them for later.
   */
  async dropLost(chatId: number): Promise<void> {
    await this.drafts.restored;
    // before the draft, which learns of an upload before its file leaves this list
    const held = (await this.work.read('uploadRequests')).map(({ item }) => item.files[0].uuid);
    const known = [...held, ...this.uploading()];
    const { files } = this.drafts.getChatCombinedData(chatId);
    const lost = files.filter(({ uuid, serverUrl }) => !serverUrl && !known.includes(uuid));
    for (const { uuid } of lost) this.drafts.deleteFileFromMap(chatId, uuid);
    if (lost.length) this.alert.error(this.translate.instant('x.fileLost'));
  }

  /** Removes a file from a draft, also while it is being uploaded. */
  remove(chatId: number, uuid: string): void {
    this.drafts.deleteFileFromMap(chatId, uuid);
    void this.files.removeHeldFile(uuid);
  }

  private async upload(chatId: number, file: MediaFile): Promise<void> {
    const { uuid, name, ext } = file;
    this.travelling.update((uuids) => [...uuids, uuid]);
    const content = fileType(ext) === 'image' && (file.editedUrl || file.url);
    const picture = content && (await asyncUrlToBlob(content).catch(() => undefined));
    const drop = () => this.drafts.deleteFileFromMap(chatId, uuid);
    const cb = ({ data }: UploadReply) => {
      const entry = data?.[0];
      if (!entry) {
        this.alert.error(`${this.translate.instant('a.errorFileUploading')} ${name}`);
        return drop();
      }
      // held on the device: the server's entry comes later
      if (!entry.id) return;
      applyReply(file, entry, this.config.url());
      const { serverType, serverUrl = '' } = file;
      if (picture) this.images.keep(serverUrl, picture);
      this.drafts.updateFileInMap(chatId, { uuid, serverType, serverUrl, url: serverUrl });
    };
    await this.files
      .addFiles({
        files: [file],
        uploadRequest: {
          requestUrl: '/chat/attachment',
          filesAttachedAlias: 'chatAttachment',
          requestPayload: { to: chatId },
          parseFilesSeparately: true,
        },
        directory: attachmentFolder(this.users.UserId()),
        cb,
        errorHandler: drop,
      })
      .catch(console.error);
    this.travelling.update((uuids) => uuids.filter((other) => other !== uuid));
    // the session may have ended meanwhile, and another one of the same user begun
    await this.drafts.restored;
    // the upload may have been cut off, and its file held, after the user had removed it
    if (!this.drafts.getChatIdByUuid(uuid)) void this.files.removeHeldFile(uuid);
  }
}
