import { Component, ElementRef, inject, input, output, viewChild } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { isEmail } from '../../../core/value-checks';
import { RecipientsComponent } from '../recipients/recipients.component';
import { addressesIn, countEnds } from './addresses';

/** Collects e-mail addresses, which are typed, pasted as a list, or picked from the client's. */
@Component({
  selector: 'select-email',
  imports: [RecipientsComponent, TranslatePipe],
  template: `
    @let name = label() ?? ('c.emailTo' | translate);
    <app-recipients
      icon="mail"
      [label]="name"
      [required]="required()"
      [chosen]="emails()"
      [known]="list()"
      [knownTitle]="'cl.clientsEmails' | translate"
      [identity]="identity"
      [ids]="ids"
      (changed)="wChange.emit($event)"
      (picked)="pick($event)"
      (removed)="keepFocus()"
    >
      <ng-template let-email
        ><bdi dir="ltr">{{ email }}</bdi></ng-template
      >
      <!-- an input of the type "email" hides the blank at its end -->
      <input
        #box
        id="emailsEmailField"
        name="email"
        inputmode="email"
        enterkeyhint="done"
        autocomplete="off"
        autocapitalize="none"
        autocorrect="off"
        spellcheck="false"
        [placeholder]="'c.addEmail' | translate"
        [attr.aria-label]="name"
        [attr.aria-required]="required() && !emails().length"
        (input)="watch()"
        (keydown.enter)="$event.preventDefault(); addTyped()"
        (blur)="addTyped()"
      />
    </app-recipients>
  `,
})
export class SelectEmailComponent {
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  /** The chosen addresses. The list is changed in place. */
  readonly emails = input<string[]>([]);
  /** The client's addresses, to pick from. */
  readonly list = input<readonly string[]>([]);
  readonly label = input<string>();
  readonly required = input(false);
  /** Emits all chosen addresses after one was added or removed. */
  readonly wChange = output<string[]>();

  private readonly recipients = viewChild.required(RecipientsComponent);
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');

  protected readonly identity = (email: string) => email.trim().toLowerCase();
  protected readonly ids = {
    remove: 'emailsEmailRemove',
    toggle: 'emailsToogle',
    known: 'emailsEmail',
    added: 'emailsEmailAdded',
  };
  /**
   * Number of separators in the text when it was last checked. Refused addresses stay there with commas between them.
   */
  private ends = 0;

  /**
   * Adds the typed address once a separator follows. It compares the text, as phone keyboards don't report their keys.
   */
  protected watch(): void {
    const before = this.ends;
    this.ends = countEnds(this.box().nativeElement.value);
    if (this.ends > before) this.addTyped();
  }

  /** Whether the text field contains something that isn't an e-mail address, and so wasn't added. */
  hasWrong(): boolean {
    return !addressesIn(this.box().nativeElement.value).every(isEmail);
  }

  protected addTyped(): void {
    const typed = addressesIn(this.box().nativeElement.value);
    const wrong = typed.filter((address) => !isEmail(address));
    const repeated = this.recipients().add(typed.filter(isEmail));
    this.leave(typed.length === 1 ? [...wrong, ...repeated] : wrong);
    if (!wrong.length && !repeated.length) return;
    this.alert.destroy();
    this.alert.warning(
      this.translate.instant(wrong.length ? 'a.enterValidEmail' : 'a.emailExists'),
    );
  }

  /** Adds the picked address. It replaces a partly typed one; complete addresses in the field are added too. */
  protected pick(email: string): void {
    const { nativeElement: box } = this.box();
    const typed = addressesIn(box.value).filter(isEmail);
    box.value = [...typed, email].join(', ');
    this.addTyped();
  }

  /** Moves the focus to the text field when a removed row had it. */
  protected keepFocus(): void {
    if (this.host.contains(document.activeElement)) this.box().nativeElement.focus();
  }

  private leave(addresses: string[]): void {
    const text = addresses.join(', ');
    this.box().nativeElement.value = text;
    this.ends = countEnds(text);
  }
}
