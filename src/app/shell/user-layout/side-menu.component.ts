/*
 * Drives the side menu: navigation, the switch between two roles, the colour mode and the
 * sign-out. The parent passes in the entries and the open URL, and hears through `dismiss` that
 * the menu should close. The colour mode is kept in a signal, a class on the root element and two
 * stores, which `apply` and `set` keep in step. Role changes and sign-outs can both be refused, so
 * each acts after the answer has come.
 */
import {
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { FormsService } from '../../fieldwork/forms/forms.service';
import { PhoneViewService } from '../../formengine/controls/phone/phone-view.service';
import { PhoneComponent } from '../../formengine/controls/phone/phone.component';
import { ChatDraftsService } from '../../messaging/chat-drafts.service';
import { rowOf } from '../../offline/calls';
import { ReplayService } from '../../offline/replay/replay.service';
import { uploadedFilesAmount } from '../../offline/queue/upload-amount';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { ChosenRole, injectRole } from '../routes/app.guards';
import { homeUrl } from '../../signin/home-url';
import { currentFor, type Menus } from './menu';

/**
 * The key of the colour mode in both stores.
 */
const MODE = 'mode';
/** Milliseconds for which the question before a sign-out stays open if it warns of unsent work. */
const WARNING_TIME = 15_000;

/** The side menu. It slides in on phones and tablets, and stands beside the screen on a desktop. */
@Component({
  selector: 'app-side-menu',
  imports: [AvatarComponent, IconComponent, PhoneComponent, RouterLink, TranslatePipe],
  templateUrl: './side-menu.component.html',
  styleUrl: './side-menu.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class SideMenuComponent {
  private readonly alert = inject(AlertService);
  private readonly core = inject(CoreService);
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly translate = inject(TranslateService);
  private readonly messages = inject(ChatDraftsService);
  private readonly replay = inject(ReplayService);
  private readonly router = inject(Router);
  private readonly phones = inject(PhoneViewService);
  /**
   * Obtained here because it needs the injection context; `switchRole` calls it later, after an
   * await.
   */
  private readonly useRole = injectRole();
  protected readonly config = inject(ConfigService);
  protected readonly forms = inject(FormsService);
  protected readonly users = inject(UserService);

  readonly open = input(false);
  readonly menus = input.required<Menus>();
  /** URL of the open screen. */
  readonly url = input('');
  readonly dismiss = output<void>();

  /**
   * Templates reach only members of the class, so the imported function is exposed as one.
   */
  protected readonly currentFor = currentFor;
  protected readonly showSupMenu = signal(false);
  protected readonly supportCall = computed(
    () => this.phones.links(this.config.supportPhone()).call,
  );
  /** The colour mode: empty for light, or "dark". */
  protected readonly mode = signal(
    document.documentElement.classList.contains('dark') ? 'dark' : '',
  );

  /**
   * The role to offer in the switch, or null if the user has just one. Any current role other than
   * "estimator" leads to the offer of "estimator".
   */
  protected readonly otherRole = computed<ChosenRole | null>(() => {
    const { isEstimator, isFieldworker } = this.users.user();
    if (!isEstimator || !isFieldworker) return null;
    return this.users.role() === 'estimator' ? 'fieldworker' : 'estimator';
  });

  /**
   * The stored mode arrives later and then replaces the one read from the page. An empty value is
   * skipped, so the initial mode stays.
   */
  constructor() {
    // the web view may have lost what it stored
    void this.store.get(MODE, (mode) => mode && this.apply(mode));
  }

  /**
   * Closes the menu first, then navigates, and changes the role last, so a refused navigation
   * leaves the role untouched. The object with a single role makes `homeUrl` choose that role's
   * dashboard even though the user has both.
   */
  protected async switchRole(role: ChosenRole): Promise<void> {
    this.dismiss.emit();
    const user = { isEstimator: role === 'estimator', isFieldworker: role === 'fieldworker' };
    // the user may stay, because of unsaved changes
    if (await this.router.navigateByUrl(homeUrl(user))) this.useRole(role);
  }

  /**
   * Without an argument it chooses light. The page changes first, and the lasting copy is written
   * without waiting for it.
   */
  protected set(mode = ''): void {
    this.apply(mode);
    void this.store.set(MODE, mode);
    this.core.emit('mapreset');
  }

  /**
   * Asks before signing out and names what would be lost. Confirming discards the chat drafts
   * before `logout` is emitted; declining changes nothing.
   */
  protected async logout(): Promise<void> {
    this.alert.destroy();
    const { totalFilesToUpload, uploadedFiles } = uploadedFilesAmount();
    // the files of a message go with it
    const deleted = this.replay
      .waiting()
      .filter(({ path }) => rowOf(path).uploads === 'message').length;
    // Conditions that don't hold leave false in the list, which `flatMap` drops. Calls that belong
    // to a message are not counted as unsent work here: 3 unsent with 1 of a message warns, as 3 >
    // 1, but 1 with 1 doesn't.
    const question = [
      totalFilesToUpload > uploadedFiles && 'x.logoutEndsUploads',
      this.replay.unsent() > deleted && 'x.logoutUnsent',
      this.messages.hasUnsent() && 'x.logoutDeletesMessage',
      'a.sureLogout',
    ].flatMap((key) => (key ? [this.translate.instant(key)] : []));
    // The plain question makes a length of 1, so more means that at least one warning is included.
    // Otherwise the alert service gets no time from here.
    const timeout = question.length > 1 ? WARNING_TIME : undefined;
    if (await this.alert.confirm(question.join(' '), { class: '_danger' }, undefined, timeout)) {
      this.messages.discard();
      this.core.emit('logout');
    }
  }

  /**
   * Used for a restored and for a newly chosen mode. It doesn't write to the data store; `set`
   * does that.
   */
  private apply(mode: string): void {
    this.mode.set(mode);
    document.documentElement.classList.toggle('dark', !!mode);
    this.storage.setUnprefixed(MODE, mode); // index.html reads it before the app starts
  }
}
