import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  input,
  OnDestroy,
  OnInit,
  signal,
  viewChild,
  viewChildren,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { EmailTemplate } from '../../../../server/messaging/records';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { holdRestartWhile } from '../../core/unsaved';
import { IconComponent } from '../../core/ui/icon.component';
import { SelectEmailComponent } from '../../formengine/controls/email/select-email.component';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { receivesTexts } from '../../formengine/controls/phone/phone-entry';
import { PhoneViewService } from '../../formengine/controls/phone/phone-view.service';
import { SelectPhoneComponent } from '../../formengine/controls/phone/select-phone.component';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { type Kept, KeptInput } from '../../formengine/kept-input.effect';
import { HtmlEditorComponent } from '../../formengine/rich-text/html-editor.component';
import { ClientService } from '../../clients/client.service';
import { LeadService } from '../../leads/lead.service';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { SeenAndNowComponent } from '../../offline/merge/seen-and-now.component';
import type { ClashText } from '../../offline/merge/shared-record';
import { ReplayService } from '../../offline/replay/replay.service';
import type { Entry } from '../../offline/queue/waiting-work';
import { AskService, isGone, isUnanswered } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import type { RawEstimate } from '../../company/models/estimate.model';
import type { RawInvoice } from '../../company/models/invoice.model';
import {
  changesSince,
  type CompanyText,
  companyTextIn,
  emailTemplate,
  type EmailTemplateRequest,
  type LetterBasis,
  rewrittenSince,
  smsTemplate,
  type TemplateCall,
  type TemplateReply,
  withNews,
} from '../company-text';
import {
  contentOf,
  emailPayload,
  getEmailFailPushData,
  isBlank,
  MailDetails,
  type MailTemplates,
  trim,
} from '../mail';
import { newsSince, type Progress, progressOf, subjectPath } from '../letter-subject';
import { type Look, MessageSenderService, type SendOutcome } from '../message-sender.service';
import {
  chosenRecipients,
  contactsSeen,
  presentRecipients,
  type Reachable,
  type RecipientKind,
} from '../present-recipients';
import { saveAndSend } from '../save-and-send';

/** What the templates have filled in. */
interface FilledIn {
  letter: MailDetails;
  sms: string;
}

interface Parts {
  email?: boolean;
  sms?: boolean;
}

/** System label of the text message that tells a client that the crew is coming now. */
const ON_THE_WAY = 'crews_on_the_way_sms';
/** A company's text that is another one at each look, as it names the time of day, must not keep a message back for ever. */
const MOST_NOTICES = 2;
const WITH_PDF = ['new_estimate_for', 'invoice_for_tree_services', 'confirmed_estimate'];

/**
 * Dialog that sends the company's e-mail or text message about a record, or edits an e-mail that its caller sends
 * later.
 */
@Component({
  selector: 'email-sms-modal',
  imports: [
    HtmlEditorComponent,
    IconComponent,
    IncompleteDirective,
    SeenAndNowComponent,
    SelectEmailComponent,
    SelectPhoneComponent,
    TranslatePipe,
    WInputComponent,
    WSelectComponent,
    WTextareaComponent,
  ],
  templateUrl: './email-sms.dialog.html',
  styleUrl: './email-sms.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class EmailSmsModalComponent implements OnInit, OnDestroy {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly dates = new DateFormatPipe();
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly isWanted = injectIsWanted();
  private readonly kept = inject(KeptInputService);
  private readonly leads = inject(LeadService);
  private readonly phoneView = inject(PhoneViewService);
  private readonly replay = inject(ReplayService);
  private readonly sender = inject(MessageSenderService);
  private readonly translate = inject(TranslateService);

  /** The message, whose fields the dialog changes in place. */
  readonly mail = input<MailDetails>({});
  readonly templates = input<MailTemplates>({});
  /** Whether the e-mail is only edited, and stored on the device for the caller to send. */
  readonly isCustomize = input(false);
  /** Name under which an edited e-mail is stored. */
  readonly keptAs = input('');
  readonly isInvoice = input(false);
  readonly isShow = input<Parts>({});
  readonly isHide = input<Parts>({});
  readonly addToBodyEmail = input<object>({});
  /** Called after something was sent. */
  readonly onChange = input<() => void>();
  /**
   * Called when the dialog closes; with true if the message waits for the network, or driving directions have been
   * started.
   */
  readonly onClose = input<(isDone?: true) => void>();
  /** Called when the device has all that the user has just sent, before its last part leaves. */
  readonly onStored = input<() => void>();
  /** Starts driving directions. It is called as soon as the user has pressed "Send". */
  readonly ride = input<() => void>();
  readonly onEmailsChanged = input<(emails: string[]) => void>();
  /**
   * The client's contacts as the user saw them when they chose the recipients of `mail`. These stay then, and only follow
   * the correction of an address; otherwise they give way to the project's present contact.
   */
  readonly chosenAmong = input<Reachable[]>();
  /** Which recipients of `mail` nobody has chosen, despite `chosenAmong`. */
  readonly proposed = input<RecipientKind[]>([]);
  /** A message that has waited, and shows here again as its basis has changed. It gives way to the one that is sent. */
  readonly waiting = input<Entry>();
  readonly close = input.required<() => void>();

  private readonly addresses = viewChildren(SelectEmailComponent);
  private readonly textBlock = viewChild<ElementRef<HTMLElement>>('textBlock');

  protected readonly title = computed(() =>
    this.config.isSmsEnabled() ? 'md.sendEmailSms' : 'md.sendEmail',
  );
  protected readonly canText = computed(() => this.config.isSmsEnabled() && !this.isHide().sms);
  protected readonly canSkipEmail = computed(() => !this.isHide().sms || !!this.isHide().email);
  protected readonly isReady = signal(false);
  protected readonly isSending = signal(false);
  /** Whether the e-mail has gone, but not its text message. */
  private readonly isLetterSent = signal(false);
  protected readonly withEmail = signal(true);
  protected readonly wantsSms = signal(false);
  protected readonly withSms = computed(() => this.wantsSms() && this.canText());

  /** Contents of the form. */
  protected readonly record = signal<MailDetails>({});
  protected readonly smsText = signal('');
  protected readonly showsCopies = signal(false);
  protected readonly known = signal({ emails: [] as string[], phones: [] as string[] });

  // ── templates ──

  private readonly address = signal('');
  protected readonly isCustomized = signal(false);
  private readonly hasChoice = computed(() => {
    const { ids, email } = this.templates();
    return !!ids?.length || (email?.length ?? 0) > 1;
  });
  protected readonly emailChoices = computed(() => {
    const { ids, email } = this.templates();
    const all = this.config.emailTemplates();
    if (this.isCustomized() || !this.hasChoice()) return [];
    const found = ids?.length
      ? ids.flatMap((id) => all.find(({ _id }) => _id === id) ?? [])
      : email!.flatMap((label) => all.find(({ systemLabel }) => systemLabel === label) ?? []);
    return found.map((one) => ({ ...one, title: titleAt(one.title, this.address()) }));
  });
  protected readonly smsChoices = computed(() =>
    (this.templates().sms ?? []).flatMap(
      (label) => this.config.smsTemplates().find(({ systemLabel }) => systemLabel === label) ?? [],
    ),
  );
  protected readonly emailChoice = signal<number | null>(null);
  protected readonly smsChoice = signal<string | null>(null);
  /** Whether the template is being loaded. */
  protected readonly isFilling = { email: signal(false), sms: signal(false) };
  protected readonly hasPdf = computed(() => WITH_PDF.includes(this.templates().email?.[0] ?? ''));
  /**
   * The latest request for a template: the answers to earlier ones are ignored. The set holds the names of the fields
   * that the user has changed since then, which the template doesn't overwrite.
   */
  private readonly asked: Partial<Record<'email' | 'sms', Set<string>>> = {};
  /** Values that the last template has filled in. */
  private template: MailDetails = {};
  private smsTemplate = '';
  /** The calls that have filled them in, or couldn't. */
  private readonly filledBy: { email?: TemplateCall; sms?: TemplateCall } = {};
  /** What the user had written before they chose a template. */
  private ownLetter: MailDetails = {};
  /** E-mail addresses that the text message mentions. They are replaced when the user changes the recipients. */
  private named = '';
  /** What the company writes differently now than when the user saw it. */
  protected readonly changes = signal<ClashText[]>([]);
  /** How often these have kept the message back when the user pressed "Send". */
  private notices = 0;
  private readonly notice = viewChild<ElementRef<HTMLElement>>('notice');

  protected readonly hasText = computed(() => !isBlank(this.record().text));
  protected readonly canSend = computed(() => {
    const { emails, phones, from, subject } = this.record();
    if (this.withEmail() && this.isFilling.email()) return false;
    if (this.withSms() && this.isFilling.sms()) return false;
    if (this.withEmail()) return !!emails?.length && !!from && !!subject && this.hasText();
    return this.withSms() && !!phones?.length && !!this.smsText().trim();
  });
  /**
   * Keeps what the user has typed on the device until it is sent or discarded. A text that is still the template's is
   * filled in anew, as the record's total or date may have changed.
   */
  private readonly typed: KeptInput = new KeptInput({
    name: () => this.letterName(),
    values: () => {
      const { emails, phones, cc, bcc, isAttachPDF, isAddLikeBlock, ...letter } = this.record();
      const [subject, text] = (['subject', 'text'] as const).map((name) =>
        this.isLetterSent() || letter[name] === this.template[name] ? undefined : letter[name],
      );
      const smsText = this.smsText() === this.smsTemplate ? '' : this.smsText();
      // a tick alone is no input that closing the dialog would lose
      const isTyped = [subject, text, smsText].some(Boolean);
      const parts = isTyped ? { email: this.withEmail(), sms: this.wantsSms() } : undefined;
      return {
        changes: isTyped ? this.changes() : undefined,
        emails,
        phones,
        cc,
        bcc,
        subject,
        text,
        isAttachPDF,
        isAddLikeBlock,
        smsText,
        parts,
        emailChoice: this.emailChoice(),
        ownLetter: this.emailChoice() ? this.ownLetter : undefined,
        smsChoice: this.smsChoice(),
      };
    },
    restore: ({ emailChoice, ownLetter, smsChoice, smsText, parts, changes, ...letter }) => {
      if (changes) this.changes.set(changes as ClashText[]);
      if (emailChoice) this.filling.push(this.chooseEmail(emailChoice as number));
      // the choice has taken the empty form for it
      if (ownLetter) this.ownLetter = ownLetter as MailDetails;
      if (smsChoice) this.filling.push(this.chooseSms(smsChoice as string));
      // without network the templates don't come
      const { letter: before, sms } = this.typed.seen<FilledIn>();
      const hasTemplate = !!emailChoice || !this.hasChoice();
      if (hasTemplate && !this.template.text) this.fill((this.template = before));
      if (!this.smsTemplate) this.smsText.set((this.smsTemplate = sms));
      // after the templates were asked for, which then leave out what was typed
      this.edit(letter);
      if (smsText) this.editSms(smsText as string);
      if (!parts) return;
      const { email, sms: isSmsWanted } = parts as Required<Parts>;
      this.withEmail.set(email);
      this.wantsSms.set(isSmsWanted);
    },
    seen: () => this.filledIn(),
    isSending: () => this.isSending(),
  });
  /** The templates that are loaded when the dialog opens. */
  private readonly filling: Promise<unknown>[] = [];
  private isDoneTold = false;
  /** What closing the dialog means for the message that is being sent: it stays here, or its answer hasn't come. */
  private onItsWay?: 'looked over' | 'left';
  /** Ends when the dialog closes. */
  private readonly closed = new Promise<'gone'>((end) =>
    this.destroyRef.onDestroy(() => end('gone')),
  );
  /** The recipients that come from the record, and not from the user. */
  private given = { emails: [] as string[], phones: [] as string[] };
  private seenContacts?: LetterBasis['seenContacts'];
  private progress?: Progress;

  constructor() {
    // the user may put the phone away before the device has the message
    holdRestartWhile(() => this.isSending());
  }

  ngOnInit(): void {
    const mail = this.mail();
    this.fill({
      emails: trim(mail.emails),
      phones: trim(mail.phones).filter(receivesTexts),
      from: trim([mail.from].flat())[0] ?? '',
    });
    const { emails = [], phones = [] } = this.record();
    this.given = { emails: [...emails], phones: [...phones] };
    this.seenContacts = this.chosenAmong();
    this.wantsSms.set(!!this.isShow().sms);
    void this.open();
    void this.findContacts();
    void this.findProgress();
    const { sms = [] } = this.templates();
    if (sms.length === 1 && this.canText()) this.filling.push(this.fillSms(sms[0]));
  }

  ngOnDestroy(): void {
    const { emails } = this.record();
    if (emails?.length) this.onEmailsChanged()?.(emails);
    // the user may take it for cancelled, and write it again, or take it for sent
    if (!this.onItsWay) return;
    const text = this.onItsWay === 'left' ? 'x.sending' : 'a.notSent';
    this.alert.info(this.translate.instant(text));
  }

  private async open(): Promise<void> {
    const kept = this.isCustomize() && (await this.kept.read<MailDetails>(this.keptAs()));
    if (kept) {
      const { text, subject, from, cc, bcc, isAttachPDF, isAddLikeBlock } = kept;
      this.fill({ text, subject, from, cc, bcc, isAttachPDF, isAddLikeBlock });
      const basis = kept.basis as LetterBasis | undefined;
      if (basis) this.template = { subject: basis.subject, text: basis.text };
      this.filledBy.email = basis?.template;
      this.isCustomized.set(true);
    } else if (!this.hasChoice()) {
      await this.fillFirst();
    } else {
      void this.findAddress();
      void this.findSender();
    }
    await this.typed.open(this.waitingLetter());
    this.isReady.set(true);
    await Promise.all(this.filling);
    this.takeNews(this.typed.seen<FilledIn>());
    this.typed.seeAnew();
  }

  /** The message that has waited, as the user has left it. */
  private waitingLetter(): Kept | undefined {
    const waiting = this.waiting();
    if (!waiting) return undefined;
    const { subject, text, sms = '', letter } = waiting.note.seen!.at(-1) as LetterBasis;
    const { to: emails, number: phones, from, cc, bcc, ...sent } = waiting.body;
    const typed = (words: unknown, company?: string) => (words === company ? undefined : words);
    const values = {
      ...(emails
        ? {
            ...{ emails, from, cc, bcc, emailChoice: letter.choice },
            subject: typed(sent.subject, subject),
            text: typed(sent.body, text),
            isAttachPDF: sent.attach_pdf,
            isAddLikeBlock: sent.add_like_block,
          }
        : { phones, smsChoice: letter.choice, smsText: typed(sent.message, sms) }),
      parts: { email: !!emails, sms: !!phones },
    };
    const changed = Object.entries(values).flatMap(([name, value]) => (value == null ? [] : name));
    return { values, changed, seen: { letter: { subject, text }, sms } satisfies FilledIn };
  }

  /** Name under which the typed text is kept, by the record that it is about. */
  private letterName(): string {
    if (this.isCustomize()) return `${this.keptAs()}_typed`;
    if (this.waiting()) return `letter_waiting_${this.waiting()!.note.mark}`;
    const { entityType, entityId, invoiceId, jobId, clientId } = this.mail();
    const [label = 'own'] = this.templates().email ?? [];
    // the `entityId` of a job's letter may be that of its estimate, which other jobs share
    return ['letter', entityType, invoiceId ?? jobId ?? entityId ?? clientId, label].join('_');
  }

  private filledIn(): FilledIn {
    return { letter: this.template, sms: this.smsTemplate };
  }

  private companyText({ letter, sms } = this.filledIn()): CompanyText {
    return { subject: letter.subject, text: letter.text, sms };
  }

  /**
   * Puts what the company writes now into the message where the user hasn't typed, and shows what the client would read
   * differently. False when that is nothing.
   */
  private takeNews(seen: FilledIn): boolean {
    const [before, now] = [this.companyText(seen), this.companyText()];
    const { subject, text = '' } = this.record();
    const rewritten = rewrittenSince(before, now);
    if (rewritten.includes('subject') && subject === before.subject)
      this.fill({ subject: now.subject });
    if (rewritten.includes('text')) this.fill({ text: withNews(text, before.text, now.text) });
    if (rewritten.includes('sms') && this.smsText() === before.sms) this.smsText.set(now.sms!);
    // of a text message that isn't wanted, only the user's own words could be wrong
    const hasSms = this.withSms() || this.smsText() !== now.sms;
    const changes = changesSince({ ...before, sms: hasSms ? before.sms : undefined }, now);
    return this.show(changes);
  }

  /** Shows what has changed since the user saw it. False when that is nothing. */
  private show(changes: ClashText[]): boolean {
    if (!changes.length) return false;
    this.changes.set(changes);
    if (this.destroyRef.destroyed) return true;
    afterNextRender(() => this.notice()?.nativeElement.scrollIntoView({ block: 'nearest' }), {
      injector: this.injector,
    });
    return true;
  }

  /** Looks whether the message may leave. It stays here when the user has to read it again, or closes the dialog before. */
  private async mayLeave(): Promise<Look> {
    this.onItsWay = 'looked over';
    const found = await Promise.race([this.look(), this.closed]);
    this.onItsWay = undefined;
    if (found === 'gone' || !this.isWanted()) return 'left';
    if (found === 'changed' && ++this.notices <= MOST_NOTICES) return 'left';
    this.onItsWay = 'left';
    return found === 'unknown' ? found : 'same';
  }

  /** Reads again what the company writes, before the message leaves. "gone": what a text message is about was deleted. */
  private async look(): Promise<'same' | 'changed' | 'unknown' | 'gone'> {
    const seen = this.filledIn();
    const { email, sms: text } = this.filledBy;
    const calls = [this.withEmail() && email, this.withSms() && text].filter((call) => !!call);
    const [moved, progress, ...answers] = await Promise.all([
      this.findContacts(),
      // the letter that has just gone is no news to its user
      this.isLetterSent() ? [] : this.findProgress(),
      ...calls.map((call) => this.sender.fetch<TemplateReply>(call)),
    ]);
    if (answers.some((answer) => isUnanswered(answer) || answer.isFault)) return 'unknown';
    // the server itself refuses an e-mail about it, but would send the text message
    const refused = answers.find((answer, place) => calls[place] === text && isGone(answer));
    if (refused) {
      this.ask.tell(refused);
      return 'gone';
    }
    const texts = answers.map(({ data }) => data && companyTextIn(data));
    const now: CompanyText = Object.assign({}, ...texts);
    let hasNews = false;
    if (rewrittenSince(this.companyText(seen), now).length) {
      const { sms = this.smsTemplate, ...letter } = now;
      this.template = { ...this.template, ...letter };
      this.smsTemplate = sms;
      hasNews = this.takeNews(seen);
    }
    const others = [...moved, ...progress];
    if (others.length) hasNews = this.show(hasNews ? [...others, ...this.changes()] : others);
    return hasNews ? 'changed' : 'same';
  }

  /** What a part of the message rests on; nothing when the company has written nothing in it. */
  private basisOf(part: 'email' | 'sms'): LetterBasis | undefined {
    const { subject, text, sms } = this.companyText();
    const template = this.filledBy[part];
    if (!template || !(part === 'email' ? text : sms)) return undefined;
    // what the user has written is in the message itself
    const mail = { ...this.mail(), subject: undefined, text: undefined };
    const [templates, addToBodyEmail] = [this.templates(), this.addToBodyEmail()];
    const [isInvoice, isHide] = [this.isInvoice(), this.isHide()];
    const inputs = { mail, templates, addToBodyEmail, isInvoice, isHide };
    const basis = { template, seenContacts: this.seenContacts };
    return part === 'email'
      ? { ...basis, subject, text, letter: { ...inputs, choice: this.emailChoice() } }
      : { ...basis, sms, letter: { ...inputs, choice: this.smsChoice() } };
  }

  private fillFirst(): Promise<boolean | undefined> {
    const { clientId, entityId, invoiceId } = this.record();
    return this.fillEmail({
      system_label: this.templates().email?.[0],
      client_id: clientId,
      id: entityId,
      invoice_id: invoiceId,
      app_data: { mail: getEmailFailPushData(this.record()) },
    });
  }

  /** Discards the user's changes and fills in the company's template again. */
  protected async startOver(): Promise<void> {
    this.isCustomized.set(false);
    await this.kept.drop(this.keptAs());
    await this.fillFirst();
  }

  /** Finds the sender for an e-mail without a template. */
  private async findSender(): Promise<void> {
    const { clientId, entityId } = this.record();
    const { data } = await this.sender.fetchEmail({ client_id: clientId, id: entityId });
    if (data && !this.record().from) this.fill({ from: contentOf(data).from });
  }

  private async findAddress(): Promise<void> {
    const { leadId, leadAddress } = this.record();
    const lead = leadId ? await this.leads.fetch(leadId) : undefined;
    this.address.set(lead?.address || leadAddress || '');
  }

  /**
   * Reads the client's contacts. A recipient whom the user hasn't chosen gives way to the project's present contact, as
   * the caller's record may be hours old; one whom they have chosen only follows the correction of the address. Returns
   * what the user sees differently then.
   */
  private async findContacts(): Promise<ClashText[]> {
    const { clientId } = this.record();
    // the project may have got another contact a second ago
    this.clients.forgetDetails();
    const client = clientId ? await this.clients.fetch(clientId) : null;
    if (!client) return [];
    const { contacts = [] } = client;
    const seenBefore = this.seenContacts;
    this.seenContacts = contactsSeen(client);
    const distinct = (list: unknown[]) => [...new Set(trim(list))];
    this.known.set({
      emails: distinct(contacts.map(({ email }) => email)),
      phones: distinct(contacts.map(({ phone }) => phone)),
    });
    if (this.isCustomize() || this.waiting()) return [];
    const parts = [
      { kind: 'emails', own: 'clientEmail', name: 'c.emailTo', isSent: this.withEmail() },
      { kind: 'phones', own: 'clientPhone', name: 'c.smsTo', isSent: this.withSms() },
    ] as const;
    return parts.flatMap(({ kind, own, name, isSent }) => {
      const shown = this.record()[kind] ?? [];
      const before = shown.join(', ');
      const wasChosen = !!this.chosenAmong() && !this.proposed().includes(kind);
      const isChosen = wasChosen || before !== this.given[kind].join(', ');
      const present = isChosen
        ? chosenRecipients(kind, shown, seenBefore, this.seenContacts)
        : presentRecipients(client, this.mail(), kind, shown);
      const now = present.join(', ');
      if (now === before) return [];
      if (!isChosen) this.given[kind] = present;
      // a template for the client goes there too, if it is chosen later
      const isOwn = this.record()[own] === before;
      this.fill({ [kind]: [...present], ...(isOwn && { [own]: now }) });
      return isSent ? { name, mine: before, theirs: now } : [];
    });
  }

  /**
   * Reads how far the letter's estimate or invoice has come. Returns what is new there: a colleague may have sent the same
   * letter, or entered the client's answer.
   */
  private async findProgress(): Promise<ClashText[]> {
    const path = !this.isCustomize() && subjectPath(this.record());
    const { data } = path ? await this.ask.get<RawEstimate | RawInvoice>(path) : {};
    if (!data) return [];
    const before = this.progress;
    this.progress = progressOf(data);
    return before
      ? newsSince(before, this.progress, (time) => String(this.dates.transform(time)))
      : [];
  }

  // ── what the user does ──

  protected edit(changes: MailDetails): void {
    this.keepEdited(Object.keys(changes));
    this.fill(changes);
  }

  protected editSms(text: string): void {
    this.keepEdited(['smsText']);
    this.smsText.set(text);
  }

  protected async chooseEmail(id: number | null): Promise<void> {
    const before = this.emailChoice();
    this.emailChoice.set(id);
    if (id === before) return;
    const choice = this.emailChoices().find(({ _id }) => _id === id);
    const { clientId, entityId, subject, text } = this.record();
    if (!choice) {
      this.dropTemplate('email');
      const isEdited = subject !== this.template.subject || text !== this.template.text;
      if (isEdited) return;
      delete this.filledBy.email;
      return this.fill(this.ownLetter);
    }
    if (before === null) this.ownLetter = { subject, text };
    const isById = !!this.templates().ids?.length;
    const template = isById ? { template_id: choice._id } : { system_label: choice.systemLabel };
    const isFilled = await this.fillEmail(
      { client_id: clientId, id: entityId, ...template },
      this.recipientsOf(choice.systemLabel).email,
    );
    if (isFilled === false) this.emailChoice.set(before);
  }

  protected async chooseSms(label: string | null): Promise<void> {
    const before = this.smsChoice();
    this.smsChoice.set(label);
    if (label === before) return;
    if (!label) return this.dropTemplate('sms');
    const isFilled = await this.fillSms(label, this.recipientsOf(label).sms);
    if (isFilled === false) this.smsChoice.set(before);
  }

  /**
   * Recipients for a template. A reminder goes to the person whom it addresses; other templates keep the dialog's
   * recipients.
   */
  private recipientsOf(label?: string | null): { email?: MailDetails; sms?: MailDetails } {
    const who = /^(client|estimator)_schedule_appointment$/.exec(label ?? '')?.[1];
    if (!who) return {};
    const { [`${who}Email`]: email, [`${who}Phone`]: phone } = this.record();
    return {
      email: { emails: trim([email]) },
      sms: { phones: trim([phone]).filter(receivesTexts) },
    };
  }

  /** Scrolls the text to the top, so that it gets all the room above a keyboard. */
  protected showText(): void {
    const block = this.textBlock()?.nativeElement;
    // the frame in it keeps the user's touches to itself
    block?.dispatchEvent(new Event('pointerdown', { bubbles: true }));
    block?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }

  protected async submit(): Promise<void> {
    if (this.isSending()) return;
    const fault = this.fault();
    this.alert.destroy();
    if (fault) return this.alert.warning(this.translate.instant(fault));
    if (!this.withEmail() && !this.withSms()) return;

    this.dropTemplate('email');
    this.dropTemplate('sms');
    if (this.isCustomize()) {
      const basis = this.basisOf('email');
      const isKept = await this.kept.keep(this.keptAs(), { ...this.mail(), basis });
      if (!isKept) return this.alert.error(readable(this.translate.instant('x.deviceFull')));
      this.typed.end();
      return this.close()();
    }
    const basis = { email: this.basisOf('email'), sms: this.basisOf('sms') };
    this.isSending.set(true);
    const sending = this.send(basis);
    this.startRide();
    await sending;
    this.isSending.set(false);
    this.onItsWay = undefined;
  }

  /** Sends the e-mail, then the text message. Both are stored first, so that neither is lost or sent again. */
  private async send(basis: { email?: LetterBasis; sms?: LetterBasis }): Promise<void> {
    const isRide = !!this.ride();
    const isUrgent = isRide || this.smsChoice() === ON_THE_WAY;
    // the message is stored meanwhile, as the app may end
    const look = isUrgent ? undefined : this.mayLeave();
    // after the last notice it goes out as this look leaves it
    if (this.notices >= MOST_NOTICES && (await look) === 'left') return;

    const [hasEmail, hasSms] = [this.withEmail(), this.withSms()];
    const [numbers, message] = [this.record().phones ?? [], this.smsText()];
    const chosen = this.emailChoices().find(({ _id }) => _id === this.emailChoice());
    const label = chosen ? chosen.systemLabel : this.templates().email?.[0];
    const payload = emailPayload(this.record(), label, this.addToBodyEmail());

    const waiting = this.waiting();
    // an e-mail that has gone has left the queue: a refused text message must not bring the held back one there again
    const isReplaced = this.isLetterSent() && waiting?.path === '/templates/sendEmail';
    const replaced = isReplaced ? undefined : waiting;
    const isForSms = hasSms && (!hasEmail || waiting?.path === '/templates/sendSms');
    let texting: Promise<SendOutcome> | undefined;
    const sendText = (saved?: Promise<boolean>) => {
      if (!hasSms) return this.onStored()?.();
      texting = this.sender.sendSms(numbers, message, {
        ...{ isUrgent, basis: basis.sms, look, saved, onStored: this.onStored() },
        replaced: isForSms ? replaced : undefined,
      });
    };
    const sendLetter = (onStored: () => void) =>
      this.sender.sendEmail(payload, {
        ...{ isUrgent: isRide, basis: basis.email, look },
        onStored: isUrgent ? undefined : onStored,
        replaced: isForSms ? undefined : replaced,
      });
    const email = hasEmail && (await saveAndSend(sendLetter, sendText, (it) => it !== 'failed'));
    if (email === 'failed') return;
    if (email === 'sent') this.alert.success(this.translate.instant('a.emailSuccessfullySent'));
    if (!hasEmail) sendText();

    const sms = await texting;
    this.onItsWay = undefined;
    if (email === 'sent' || sms === 'sent') this.onChange()?.();
    if (sms === 'failed') {
      // the e-mail has gone: the next try is for the text message alone
      if (email) this.isLetterSent.set(true);
      return this.withEmail.set(false);
    }

    this.typed.end();
    // one that is sent without network, or from a full device, hasn't replaced it yet
    if (waiting) void this.replay.discard(waiting).catch(console.error);
    this.close()();
    if (email === 'waiting' || sms === 'waiting') this.tellDone();
  }

  private startRide(): void {
    if (!this.ride() || this.isDoneTold) return;
    this.ride()?.();
    this.tellDone();
  }

  private tellDone(): void {
    if (!this.isDoneTold) this.onClose()?.(true);
    this.isDoneTold = true;
  }

  private fault(): string | undefined {
    const { emails, subject, from, text, phones } = this.record();
    const faults = {
      'a.enterOneEmail': this.withEmail() && !emails?.length,
      'a.enterValidEmail': this.addresses().some((field) => field.hasWrong()),
      'a.emailSubjectEmpty': this.withEmail() && !subject,
      'a.fromFieldEmpty': this.withEmail() && !from,
      'a.emailBodyEmpty': this.withEmail() && isBlank(text),
      'a.enterPhoneNumber': this.withSms() && !phones?.length,
      'a.pleaseFillLeadPhoneField': this.withSms() && phones?.some((one) => this.isMistyped(one)),
      'a.smsTextEmpty': this.withSms() && !this.smsText().trim(),
    };
    return Object.entries(faults).find(([, isMet]) => isMet)?.[0];
  }

  /** Whether the user has mistyped a phone number. The client's own numbers are accepted as they are. */
  private isMistyped(phone: string): boolean {
    const isGiven = [...this.given.phones, ...this.known().phones].includes(phone);
    return !isGiven && this.phoneView.show(phone).isWrong;
  }

  // ── filling the form ──

  private fill(changes: MailDetails, edited = new Set<string>()): void {
    const others = Object.entries(changes).filter(([name]) => !edited.has(name));
    this.record.set({ ...Object.assign(this.mail(), Object.fromEntries(others)) });
    const emails = this.record().emails?.join(', ');
    if (!emails || !this.named) return;
    this.smsTemplate = this.smsTemplate.replaceAll(this.named, emails);
    this.smsText.update((text) => text.replaceAll(this.named, emails));
    this.named = emails;
    const { sms } = this.filledBy;
    if (sms) sms.body = { ...sms.body, additional: { '[EMAIL]': emails } };
  }

  private keepEdited(names: string[]): void {
    for (const edited of Object.values(this.asked)) names.forEach((name) => edited.add(name));
  }

  /** Ignores the answer to a template's request that is still running. */
  private dropTemplate(kind: 'email' | 'sms'): void {
    delete this.asked[kind];
    this.isFilling[kind].set(false);
  }

  /**
   * Fills in an e-mail template. Returns false when it couldn't be loaded, and undefined when another was requested
   * meanwhile.
   */
  private async fillEmail(
    request: EmailTemplateRequest,
    recipients: MailDetails = {},
  ): Promise<boolean | undefined> {
    const asked = (this.asked.email = new Set());
    this.isFilling.email.set(true);
    const call = emailTemplate(request);
    const answer = await this.sender.fetch<EmailTemplate>(call);
    if (asked !== this.asked.email) return undefined;
    this.isFilling.email.set(false);
    if (answer.data || !this.filledBy.email) this.filledBy.email = call;
    if (answer.data) {
      const content = contentOf(answer.data);
      const copies = { cc: this.withOwn('cc', content.cc), bcc: this.withOwn('bcc', content.bcc) };
      this.template = content;
      this.fill({ ...content, ...copies, ...recipients }, asked);
    } else if (answer.failure !== 'left') this.ask.tell(answer);
    return !!answer.data;
  }

  /** Merges a template's copy recipients with those that the user has added. */
  private withOwn(kind: 'cc' | 'bcc', copies: string[]): string[] {
    const own = (this.record()[kind] ?? []).filter((one) => !this.template[kind]?.includes(one));
    return [...new Set([...copies, ...own])];
  }

  private async fillSms(
    label: string | null,
    recipients: MailDetails = {},
  ): Promise<boolean | undefined> {
    const asked = (this.asked.sms = new Set());
    const { jobId, invoiceId, entityId, emails } = this.record();
    this.isFilling.sms.set(true);
    const call = smsTemplate(label, jobId ?? invoiceId ?? entityId, emails);
    const answer = await this.sender.fetch<{ sms_text?: string }>(call);
    if (asked !== this.asked.sms) return undefined;
    this.isFilling.sms.set(false);
    if (!answer.failure || !this.filledBy.sms) this.filledBy.sms = call;
    if (answer.failure && answer.failure !== 'left') this.ask.tell(answer);
    if (!answer.failure) {
      this.smsTemplate = answer.data?.sms_text ?? '';
      if (!asked.has('smsText')) {
        this.smsText.set(this.smsTemplate);
        this.named = emails?.join(', ') ?? '';
      }
      this.fill(recipients, asked);
    }
    return !answer.failure;
  }
}

/** Replaces "[ADDRESS]" in a title by the address; without one it is removed with the word before it. */
const titleAt = (title: string, address: string) =>
  address
    ? title.replace('[ADDRESS]', address)
    : title.replace(/( (at|for))? *\[ADDRESS\]/, '').trim();
