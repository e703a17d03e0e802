import {
  ApplicationRef,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreService } from '../../core/core.service';
import { fileNameOf } from '../../core/files';
import { NetworkService } from '../../core/network.service';
import { isNative } from '../../core/platform/platform';
import { isWebAddress } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { RichTextComponent } from '../../formengine/rich-text/rich-text.component';
import { CameraPreviewService } from '../../media/capture/camera-preview.service';
import { VoiceRecorderService } from '../../media/capture/voice-recorder.service';
import { FileInputComponent, FilesChange } from '../../media/file-input/file-input.component';
import { PhotoTileComponent, Tile } from '../../media/photos/photo-tile.component';
import { SwipeDirectivesService } from '../../media/swipe/swipe-directives.service';
import { CHAT_ATTACHMENT } from '../../offline/files/editor-options';
import { MARK } from '../../offline/replay/outcome';
import { Answer, AskService } from '../../offline/ask.service';
import { UserService } from '../../signin/user.service';
import { ChatDraftsService } from '../chat-drafts.service';
import type { ChatMessage, DraftFile } from '../chat.model';
import { ImageCacheService } from '../image-cache.service';
import { typedSince } from '../typed-since';
import { attachmentFolder, AttachmentsService } from './attachments.service';
import { toMessageText } from './chat-text';

/** The composer of a chat. Text and files stay in the chat's draft until they are sent. */
@Component({
  selector: 'app-composer',
  imports: [
    FileInputComponent,
    IconComponent,
    PhotoTileComponent,
    RichTextComponent,
    TranslatePipe,
  ],
  templateUrl: './composer.component.html',
  // without network all of it stays behind the note, unless the user is writing: a photo may be on its way through the editor
  host: {
    class: 'composer',
    '[class._offline]': '!online() && !isRecording()', // the microphone never stays open without its button
  },
})
export class ComposerComponent {
  readonly partner = input.required<number>();
  /** The known messages of the chat. */
  readonly messages = input.required<readonly ChatMessage[]>();
  /** Whether `messages` is up to date with the server. */
  readonly isCurrent = input.required<boolean>();
  /** Emits messages that the server has accepted. */
  readonly sent = output<ChatMessage[]>();

  private readonly app = inject(ApplicationRef);
  private readonly core = inject(CoreService);
  private readonly server = inject(AskService);
  private readonly drafts = inject(ChatDraftsService);
  private readonly attachments = inject(AttachmentsService);
  private readonly images = inject(ImageCacheService);
  private readonly recorder = inject(VoiceRecorderService);
  private readonly camera = inject(CameraPreviewService);
  private readonly users = inject(UserService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly picker = viewChild(FileInputComponent);

  protected readonly isNative = isNative;
  protected readonly backupKey = CHAT_ATTACHMENT;
  protected readonly online = inject(NetworkService).isOnline;
  protected readonly folder = computed(() => attachmentFolder(this.users.UserId()));
  protected readonly draft = computed(() => this.drafts.getChatCombinedData(this.partner()));
  protected readonly text = computed(() => toMessageText(this.draft().message));
  protected readonly tiles = computed(() =>
    this.draft().files.map((file): Tile => {
      const { uuid, ext, serverUrl = '' } = file;
      const isUploading = this.attachments.uploading().includes(uuid);
      return {
        item: { uuid, ext, name: fileNameOf(serverUrl) || ext, url: serverUrl },
        addresses: [serverUrl && this.images.getImage(serverUrl)].filter(Boolean),
        canHide: false,
        isUploading: isUploading && !serverUrl,
        isHeld: !isUploading && !isSendable(file),
      };
    }),
  );
  protected readonly isUploading = computed(
    () => !!this.picker()?.reading() || this.tiles().some(({ isUploading }) => isUploading),
  );
  protected readonly canSend = computed(
    () =>
      this.online() &&
      !this.isSending() &&
      this.draft().files.every(isSendable) &&
      !!(this.text() || this.draft().files.length),
  );
  protected readonly isSending = signal(false);
  protected readonly isOpeningMicrophone = signal(false);
  protected readonly isRecording = signal(false);

  constructor() {
    // a swipe from the edge would leave the chat while its files are looked through
    const swipe = inject(SwipeDirectivesService);
    effect(() => swipe.toggleGlobalSwipe(!this.draft().files.length));
    this.destroyRef.onDestroy(() => swipe.toggleGlobalSwipe());
    effect(() => void this.attachments.dropLost(this.partner()).catch(console.error));
    effect(() => {
      this.messages();
      if (!this.isSending()) untracked(() => this.forgetLost());
    });
  }

  protected write(html: string): void {
    // whoever empties the field and writes the same words again means another message
    if (this.draft().attempt && !toMessageText(html))
      this.drafts.setAttempt(this.partner(), undefined);
    this.drafts.setMessage(this.partner(), html);
  }

  protected readonly attach = ({ files, action }: FilesChange): void => {
    if (action === 'add') this.attachments.attach(this.partner(), files);
  };

  protected remove(uuid: string): void {
    this.attachments.remove(this.partner(), uuid);
  }

  protected takePhoto(): void {
    void this.camera.getPhoto((photo) => void this.picker()?.readFiles([photo]), true);
  }

  /**
   * Starts a voice message. The button that ends it appears when the microphone is open, so that the user knows when to
   * speak.
   */
  protected async record(): Promise<void> {
    if (this.isOpeningMicrophone()) return;
    this.isOpeningMicrophone.set(true);
    this.isRecording.set(!!(await this.recorder.start(this.destroyRef)));
    this.isOpeningMicrophone.set(false);
  }

  protected async endRecord(): Promise<void> {
    this.isRecording.set(false);
    const file = await this.recorder.stop();
    if (file) await this.picker()?.addFromOutside(file);
  }

  /** Sends the text, then each file. Accepted parts leave the draft at once, the others stay. */
  protected async send(): Promise<void> {
    if (!this.canSend()) return;
    const to = this.partner();
    const text = this.text();
    const { files } = this.draft();
    this.isSending.set(true);
    let failure = text ? await this.sendText(to, text) : undefined;
    for (const { uuid, serverUrl, serverType, after = this.latestId() } of files) {
      if (failure && failure.failure !== 'refused') break;
      this.drafts.updateFileInMap(to, { uuid, after });
      const body = { to, path: serverUrl, type: serverType, message: '', [MARK]: uuid };
      const end = await this.post(body, () => this.drafts.deleteFileFromMap(to, uuid));
      failure ??= end;
    }
    this.isSending.set(false);
    if (failure && failure.failure !== 'left') this.server.tell(failure);
  }

  private sendText(to: number, text: string): Promise<Answer<unknown> | undefined> {
    const { attempt, message: html } = this.draft();
    const { mark, after } =
      attempt?.text === text ? attempt : { mark: this.core.UUID(), after: this.latestId() };
    this.drafts.setAttempt(to, { text, html, mark, after });
    const body = { to, message: text, type: 'text', [MARK]: mark };
    return this.post(body, () => {
      this.forgetText(to, html);
      this.app.tick(); // before the next key, which would bring the sent text back with what is in the box
    });
  }

  /** Id of the latest message; undefined if the chat may not be up to date. */
  private latestId(): number | undefined {
    return this.isCurrent() ? (this.messages().at(-1)?.id ?? 0) : undefined;
  }

  /** Sends a message. Returns the answer if it is a failure. */
  private async post(body: object, onTaken: () => void): Promise<Answer<unknown> | undefined> {
    const answer = await this.server.post<ChatMessage | ChatMessage[]>('/chat/sendMessage', body);
    if (!answer.data) return { ...answer, failure: answer.failure ?? 'refused' };
    onTaken();
    if (!this.destroyRef.destroyed) this.sent.emit([answer.data].flat());
    return undefined;
  }

  /** Removes a sent text from the draft, but not what the user has typed since. */
  private forgetText(chatId: number, html: string): void {
    const { message } = this.drafts.getChatCombinedData(chatId);
    this.drafts.setMessage(chatId, typedSince(message, html));
    this.drafts.setAttempt(chatId, undefined);
  }

  /**
   * Removes from the draft what the server has accepted although its answer was lost, by finding it among the messages.
   */
  private forgetLost(): void {
    const { attempt, files } = this.draft();
    const own = this.messages().filter(({ from }) => Number(from) === this.users.UserId());
    const isSent = (content: string | undefined, after: number | undefined) =>
      after !== undefined && own.some(({ id, message }) => id > after && message === content);
    if (attempt && isSent(attempt.text, attempt.after))
      this.forgetText(this.partner(), attempt.html);
    for (const { uuid, serverUrl, after } of files)
      if (isSent(serverUrl, after)) this.drafts.deleteFileFromMap(this.partner(), uuid);
  }
}

const isSendable = ({ serverUrl }: DraftFile) => isWebAddress(serverUrl ?? '');
