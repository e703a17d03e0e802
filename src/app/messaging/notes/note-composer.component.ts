import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { asyncUrlToBlob } from '../../core/bytes';
import { CoreService } from '../../core/core.service';
import type { MediaFile } from '../../core/media-file';
import { PLATFORM } from '../../core/platform/platform';
import { IconComponent } from '../../core/ui/icon.component';
import { RichTextComponent } from '../../formengine/rich-text/rich-text.component';
import { CameraPreviewService } from '../../media/capture/camera-preview.service';
import { FileInputComponent, FilesChange } from '../../media/file-input/file-input.component';
import { PhotoTileComponent, Tile } from '../../media/photos/photo-tile.component';
import { CHAT_ATTACHMENT } from '../../offline/files/editor-options';
import { MARK } from '../../offline/replay/outcome';
import { Answer, AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import { UserService } from '../../signin/user.service';
import { isBlank } from './feed';

const ACCEPTED =
  'application/msword,.docx,text/plain,video/mp4,.mov,audio/mp3,.mp3,application/pdf,' +
  'image/jpeg,image/jpg,image/png';

export interface WrittenNote {
  text: string;
  file?: MediaFile;
}

/** The foot of a client's notes: a text and one file, which stay until the server has taken them. */
@Component({
  selector: 'note-composer',
  imports: [
    FileInputComponent,
    IconComponent,
    PhotoTileComponent,
    RichTextComponent,
    TranslatePipe,
  ],
  templateUrl: './note-composer.component.html',
  host: {
    class: 'composer',
    '[class._sending]': 'isSending()',
    '(beforeinput)': '!isSending()', // false prevents it
  },
})
export class NoteComposerComponent {
  private readonly ask = inject(AskService);
  private readonly camera = inject(CameraPreviewService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly users = inject(UserService);
  private readonly picker = viewChild.required(FileInputComponent);

  readonly clientId = input.required<number>();
  /** The project that the note is about. */
  readonly leadId = input<number>();
  /** The server has taken it. */
  readonly sent = output<WrittenNote>();

  protected readonly accepted = ACCEPTED;
  /** The image editor keeps no state of a picture that is sent and gone. */
  protected readonly backupKey = CHAT_ATTACHMENT;
  /** On iOS the file picker has the camera. */
  protected readonly hasCamera = inject(PLATFORM) !== 'ios';

  protected readonly text = signal('');
  protected readonly file = signal<MediaFile | undefined>(undefined);
  protected readonly isSending = signal(false);
  protected readonly isNoteEmpty = computed(() => !this.file() && isBlank(this.text()));
  protected readonly tile = computed((): Tile | undefined => {
    const file = this.file();
    if (!file) return undefined;
    const { uuid, name, ext } = file;
    const url = addressOf(file);
    const isOnItsWay = { isUploading: false, isHeld: false };
    return { item: { uuid, name, ext, url }, addresses: [url], canHide: false, ...isOnItsWay };
  });

  /** What was sent last, and its mark: if the answer was lost, the server knows the same note by it. */
  private attempt?: { key: unknown[]; mark: string };

  protected clearAndSetFile({ files, action }: FilesChange): void {
    if (action === 'add') this.file.set(files[0]);
  }

  protected openCamera(): void {
    void this.camera.getPhoto((photo) => void this.picker().addFromOutside(photo), true);
  }

  protected onFileDelete(): void {
    this.file.set(undefined);
  }

  protected async createNote(): Promise<void> {
    if (this.isSending() || this.isNoteEmpty()) return;
    const note: WrittenNote = { text: this.text(), file: this.file() };
    this.isSending.set(true);
    this.config.modalSpinner.set(true);
    const answer = await this.send(note).catch((error): Answer<unknown> => {
      console.error(error); // the file can't be read
      return { failure: 'refused' };
    });
    this.config.modalSpinner.set(false);
    this.isSending.set(false);
    if (answer.failure) {
      if (answer.failure !== 'left') this.ask.tell(answer);
      return;
    }
    this.text.set('');
    this.file.set(undefined);
    if (!this.destroyRef.destroyed) this.sent.emit(note);
  }

  private async send({ text, file }: WrittenNote): Promise<Answer<unknown>> {
    const [client, lead] = [this.clientId(), this.leadId()];
    const key = [text, file, client, lead];
    if (!this.attempt?.key.every((part, index) => part === key[index])) {
      this.attempt = { key, mark: this.core.UUID() };
    }
    const form = new FormData();
    form.set('author', String(this.users.UserId()));
    form.set('client_id', String(client));
    form.set('robot', 'no');
    form.set('description', text);
    form.set('client_note_date', String(new Date()));
    if (lead) form.set('lead_id', String(lead));
    form.set(MARK, this.attempt.mark);
    if (file) form.set('file', await asyncUrlToBlob(addressOf(file)), file.name);
    const answer = await this.ask.post('/clientsNotes/addNote', form);
    if (!answer.failure) this.attempt = undefined;
    return answer;
  }
}

const addressOf = ({ editedUrl, url }: MediaFile) => editedUrl || url || '';
