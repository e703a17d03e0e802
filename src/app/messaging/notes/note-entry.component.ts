/*
 * Shows one note of a feed with its author, text and files. What the template needs is computed
 * from the `note` input, so it follows when the parent passes another note. The component changes
 * no note itself: it emits `pinned` and `followed`, and the parent acts on them. The height of the
 * rendered text is measured after the first render and decides whether the note counts as long.
 * Files open in the gallery or are downloaded, depending on their type.
 */
import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { CleanHtmlPipe } from '../../core/ui/clean-html.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { PhoneComponent } from '../../formengine/controls/phone/phone.component';
import { fileIcon } from '../../media/file-icon';
import { SeenPictureDirective } from '../../media/gallery/seen-picture.directive';
import { FileService } from '../../offline/files/file.service';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MomentDatePipe } from '../../company/format/moment-date.pipe';
import type { NoteFile } from '../../company/models/note.model';
import { UserService } from '../../signin/user.service';
import { FeedNote, isPinned, leadsSomewhere, withLinks } from './feed';

/**
 * Height in pixels above which a text is cut off until the user opens it. The style sheet sets the height that remains.
 */
const LONG_TEXT = 150;

/**
 * File types that `openGallery` hands to the gallery; a file of another type is downloaded, which
 * needs the network.
 */
const SHOWN_IN_GALLERY = ['image', 'pdf', 'audio', 'video', 'document', 'text'];

/** One entry of a client's feed. */
@Component({
  selector: 'note-entry',
  imports: [
    AvatarComponent,
    CleanHtmlPipe,
    DateFormatPipe,
    IconComponent,
    MomentDatePipe,
    PhoneComponent,
    SeenPictureDirective,
    TranslatePipe,
  ],
  templateUrl: './note-entry.component.html',
  // the keyboard has the button that names the record
  host: { class: 'note', role: 'article', '(click)': 'tap($event)' },
})
export class NoteEntryComponent {
  private readonly alert = inject(AlertService);
  private readonly files = inject(FileService);
  private readonly modal = inject(ModalService);
  /**
   * Keeps the signal, not its value, so that `openGallery` reads the state at the moment of the
   * tap.
   */
  private readonly online = inject(NetworkService).isOnline;
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  protected readonly config = inject(ConfigService);

  readonly note = input.required<FeedNote>();
  readonly isPinning = input(false);
  /** Emits when the user pins or unpins the note. */
  readonly pinned = output();
  /** Emits when the user wants to open the record that the note is about. */
  readonly followed = output();

  /**
   * A picture or initials are enough to show the author; the initials from the user list go before
   * those in the note. With neither, as may happen for a note without an author, the logo stands
   * in. An `authorId` of 0 or null is looked up as undefined.
   */
  protected readonly author = computed(() => {
    const { authorId, user } = this.note();
    const { picture, shortName, color } = this.users.getUser(authorId || undefined);
    const initials = shortName || user?.initials;
    return picture || initials
      ? { picture, initials: initials ?? '', color }
      : { picture: 'assets/img/logo.svg', initials: 'A', color: '' };
  });
  protected readonly text = computed(() => withLinks(this.note().text ?? ''));
  protected readonly isPinned = computed(() => isPinned(this.note()));
  protected readonly canFollow = computed(() => leadsSomewhere(this.note()));
  protected readonly icon = fileIcon;

  /**
   * Required, so reading it before the view exists throws; the constructor therefore waits for the
   * first render.
   */
  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');
  protected readonly isLong = signal(false);
  protected readonly isOpen = signal(false);

  constructor() {
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => {
      // Observed rather than measured once, as the height changes when the width does or when
      // content loads late. A text of exactly 150 pixels isn't long yet.
      const size = new ResizeObserver(([{ contentRect }]) =>
        this.isLong.set(contentRect.height > LONG_TEXT),
      );
      size.observe(this.content().nativeElement);
      // Ends the observation with the component, so that no callback sets a signal of a destroyed
      // entry.
      destroyRef.onDestroy(() => size.disconnect());
    });
  }

  /** Opens the note's record by a tap on its text, unless the tap follows a link or ends a selection. */
  protected tap({ target }: Event): void {
    // `closest` stops at the nearest match: for a link within the text that is the `a`, which
    // isn't `.note-text`, so the tap is left to the link. Outside both it gives null, and nothing
    // is emitted.
    const isOnText = (target as Element).closest('a, .note-text')?.matches('.note-text');
    // Compared with false because `getSelection` may return null, which counts as nothing
    // selected.
    if (isOnText && this.canFollow() && getSelection()?.isCollapsed !== false) this.followed.emit();
  }

  protected openGallery({ url, name, ext, type }: NoteFile): void {
    if (SHOWN_IN_GALLERY.includes(type)) {
      // The gallery gets just this file, so the index is 0, and the user can download it but not
      // change, hide or delete it.
      this.modal.open({
        component: 'gallery',
        files: [{ url: url ?? '', name: name ?? '', ext: ext ?? undefined, type }],
        currentIndex: 0,
        actions: { allowDelete: false, allowDownload: true, allowEditing: false, allowHide: false },
      });
    } else if (this.online()) void this.files.downloadFile(url ?? '', name ?? '');
    else this.alert.error(this.translate.instant('a.alertDownloadInOffline'));
  }
}
