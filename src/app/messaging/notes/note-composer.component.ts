import {
  ApplicationRef,
  Component,
  computed,
  inject,
  input,
  output,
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
import { Answer, AskService } from '../../offline/ask.service';
import { UserService } from '../../signin/user.service';
import type { NoteDraft, SentNote } from './note-drafts.service';

const ACCEPTED =
  'application/msword,.docx,text/plain,video/mp4,.mov,audio/mp3,.mp3,application/pdf,' +
  'image/jpeg,image/jpg,image/png';

/** The form for a client's note: a text and one file, which stay until the server has accepted them. */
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
  },
})
export class NoteComposerComponent {
  private readonly app = inject(ApplicationRef);
  private readonly ask = inject(AskService);
  private readonly camera = inject(CameraPreviewService);
  private readonly core = inject(CoreService);
  private readonly users = inject(UserService);
  private readonly picker = viewChild.required(FileInputComponent);

  readonly draft = input.required<NoteDraft>();
  readonly clientId = input.required<number>();
  /** Id of the project that the note is about. */
  readonly leadId = input<number>();
  /** Emits when the server may have accepted the note, but its answer was lost. */
  readonly unanswered = output<void>();

  protected readonly accepted = ACCEPTED;
  /** Key with which the image editor stores no state of the picture, which is gone once it is sent. */
  protected readonly backupKey = CHAT_ATTACHMENT;
  /** Whether there is a camera button. On iOS the file picker offers the camera. */
  protected readonly hasCamera = inject(PLATFORM) !== 'ios';

  protected readonly isSending = computed(() => this.draft().isSending());
  protected readonly isNoteEmpty = computed(() => this.draft().isEmpty());
  protected readonly tile = computed((): Tile | undefined => {
    const file = this.draft().file();
    if (!file) return undefined;
    const { uuid, name, ext } = file;
    const url = addressOf(file);
    const isOnItsWay = { isUploading: false, isHeld: false };
    return { item: { uuid, name, ext, url }, addresses: [url], canHide: false, ...isOnItsWay };
  });

  protected readonly clearAndSetFile = ({ files, action }: FilesChange): void => {
    if (action !== 'add') return;
    // of a picked file only these would be stored
    const { uuid, name, ext, url, editedUrl, show_client } = files[0];
    this.draft().change({ file: { uuid, name, ext, url, editedUrl, show_client } });
  };

  protected openCamera(): void {
    void this.camera.getPhoto((photo) => void this.picker().addFromOutside(photo), true);
  }

  protected onFileDelete(): void {
    this.draft().change({ file: undefined });
  }

  /** Sends the note. The user may go on writing meanwhile, or leave the screen. */
  protected async createNote(): Promise<void> {
    if (this.isSending() || this.isNoteEmpty()) return;
    const draft = this.draft();
    const note = draft.begin(this.core.UUID());
    draft.isSending.set(true);
    const answer = await this.send(note).catch((error): Answer<unknown> => {
      console.error(error); // the file can't be read
      return { failure: 'refused' };
    });
    draft.isSending.set(false);
    if (!answer.failure) {
      draft.forget(note);
      this.app.tick(); // before the next key, which would bring the sent text back with what is in the box
      return draft.sent$.next(note);
    }
    if (answer.failure === 'silence') this.unanswered.emit();
    if (answer.failure !== 'left') this.ask.tell(answer);
  }

  private async send({ text, file, mark, at }: SentNote): Promise<Answer<unknown>> {
    const lead = this.leadId();
    const form = new FormData();
    form.set('author', String(this.users.UserId()));
    form.set('client_id', String(this.clientId()));
    form.set('robot', 'no');
    form.set('description', text);
    form.set('client_note_date', String(new Date(at)));
    if (lead) form.set('lead_id', String(lead));
    form.set(MARK, mark);
    if (file) form.set('file', await asyncUrlToBlob(addressOf(file)), file.name);
    return this.ask.post('/clientsNotes/addNote', form);
  }
}

const addressOf = ({ editedUrl, url }: MediaFile) => editedUrl || url || '';
