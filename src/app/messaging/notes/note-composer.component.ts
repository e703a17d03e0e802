import { Component, computed, inject, input, viewChild } from '@angular/core';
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
import { UserService } from '../../signin/user.service';
import { isBlank } from './feed';
import type { NoteDraft, WrittenNote } from './note-drafts.service';

const ACCEPTED =
  'application/msword,.docx,text/plain,video/mp4,.mov,audio/mp3,.mp3,application/pdf,' +
  'image/jpeg,image/jpg,image/png';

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
  private readonly core = inject(CoreService);
  private readonly users = inject(UserService);
  private readonly picker = viewChild.required(FileInputComponent);

  readonly draft = input.required<NoteDraft>();
  readonly clientId = input.required<number>();
  /** The project that the note is about. */
  readonly leadId = input<number>();

  protected readonly accepted = ACCEPTED;
  /** The image editor keeps no state of a picture that is sent and gone. */
  protected readonly backupKey = CHAT_ATTACHMENT;
  /** On iOS the file picker has the camera. */
  protected readonly hasCamera = inject(PLATFORM) !== 'ios';

  protected readonly isSending = computed(() => this.draft().isSending());
  protected readonly isNoteEmpty = computed(() => {
    const { file, text } = this.draft();
    return !file() && isBlank(text());
  });
  protected readonly tile = computed((): Tile | undefined => {
    const file = this.draft().file();
    if (!file) return undefined;
    const { uuid, name, ext } = file;
    const url = addressOf(file);
    const isOnItsWay = { isUploading: false, isHeld: false };
    return { item: { uuid, name, ext, url }, addresses: [url], canHide: false, ...isOnItsWay };
  });

  protected clearAndSetFile({ files, action }: FilesChange): void {
    if (action === 'add') this.draft().file.set(files[0]);
  }

  protected openCamera(): void {
    void this.camera.getPhoto((photo) => void this.picker().addFromOutside(photo), true);
  }

  protected onFileDelete(): void {
    this.draft().file.set(undefined);
  }

  /** The user may go elsewhere meanwhile. */
  protected async createNote(): Promise<void> {
    if (this.isSending() || this.isNoteEmpty()) return;
    const draft = this.draft();
    const note: WrittenNote = { text: draft.text(), file: draft.file() };
    draft.isSending.set(true);
    const answer = await this.send(draft, note).catch((error): Answer<unknown> => {
      console.error(error); // the file can't be read
      return { failure: 'refused' };
    });
    draft.isSending.set(false);
    if (!answer.failure) draft.taken(note);
    else if (answer.failure !== 'left') this.ask.tell(answer);
  }

  private async send(draft: NoteDraft, { text, file }: WrittenNote): Promise<Answer<unknown>> {
    const [client, lead] = [this.clientId(), this.leadId()];
    const sent = [text, file, client, lead];
    const { attempt } = draft;
    const isSame = attempt?.sent.every((part, index) => part === sent[index]);
    const { mark } = (draft.attempt = isSame ? attempt! : { sent, mark: this.core.UUID() });
    const form = new FormData();
    form.set('author', String(this.users.UserId()));
    form.set('client_id', String(client));
    form.set('robot', 'no');
    form.set('description', text);
    form.set('client_note_date', String(new Date()));
    if (lead) form.set('lead_id', String(lead));
    form.set(MARK, mark);
    if (file) form.set('file', await asyncUrlToBlob(addressOf(file)), file.name);
    return this.ask.post('/clientsNotes/addNote', form);
  }
}

const addressOf = ({ editedUrl, url }: MediaFile) => editedUrl || url || '';
