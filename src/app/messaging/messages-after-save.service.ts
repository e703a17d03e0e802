import { effect, inject, Service } from '@angular/core';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { ModalService } from '../core/modal/modal.service';
import { HeldCallsService } from '../offline/queue/held-calls.service';
import { createMutex } from '../core/mutex';
import { currentOwner } from '../offline/cache/own-records';
import { aboutSame, awaitedBy } from '../offline/replay/order';
import { MARK } from '../offline/replay/outcome';
import { ReplayService } from '../offline/replay/replay.service';
import type { Entry } from '../offline/queue/waiting-work';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import type { Answer } from '../offline/ask.service';
import { unwrittenEmail, type UnwrittenMessage } from './unwritten-message';

const LEFT: Answer<never> = { failure: 'left' };

const isToWord = ({ note }: Entry) => note.followsSave === 'by the user';

/**
 * Opens the e-mails that users want to word themselves, once their estimate is saved. Each stays in the queue until it is
 * sent, or its window closed: if the app ends before, the window opens again.
 */
@Service()
export class MessagesAfterSave {
  private readonly calls = inject(HeldCallsService);
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly modal = inject(ModalService);
  private readonly replay = inject(ReplayService);
  private readonly work = inject(WaitingWorkService);

  private readonly inTurn = createMutex();

  constructor() {
    // those whose save has waited
    effect(() => {
      if (this.replay.waiting().some(isToWord)) void this.openNext().catch(console.error);
    });
  }

  /** Opens an e-mail when `saved` says that its estimate is; if the save has to wait, when the server has that. */
  async word(message: UnwrittenMessage, saved: Promise<boolean>): Promise<void> {
    const mark = this.core.UUID();
    await this.calls.tryOrHold<Answer<never>>(
      { url: '/templates/sendEmail', doc: { ...unwrittenEmail(message), [MARK]: mark } },
      async (_path, _body, [known]) => {
        if (!(await saved)) return LEFT;
        return (await this.isClosed(known as UnwrittenMessage, mark)) ? LEFT : undefined;
      },
      { note: { seen: [message], followsSave: 'by the user' } },
    );
  }

  /** Takes back what was to follow earlier saves of the same estimate: the latest one says what is sent. */
  async takeBack(message: UnwrittenMessage): Promise<void> {
    const { entries, ids } = await this.work.readAll();
    const call = { path: '/templates/sendEmail', body: unwrittenEmail(message) };
    const former = entries.filter(
      ({ note }) => note.followsSave && !this.work.firstTries.endOf(note.mark),
    );
    const marks = aboutSame(former, call, ids).map(({ note }) => note.mark);
    if (marks.length) await this.remove(marks);
  }

  /** Opens the first e-mail whose estimate is on the server by now, unless it is open already, in any tab. */
  private async openNext(): Promise<void> {
    const next = await this.inTurn('letters', async () => {
      const [waiting, opened] = [await this.work.readAll(), await this.work.firstTries.marks()];
      const letter = waiting.entries.find(
        (entry) =>
          isToWord(entry) &&
          !opened.includes(entry.note.mark) &&
          !awaitedBy(waiting, entry, entry.note.mark).length,
      );
      return letter && { letter, end: await this.work.firstTries.begin(letter.note.mark) };
    });
    if (!next) return;
    const { letter, end } = next;
    const { mark } = letter.note;
    const message = this.replay.seenOf(letter).at(-1) as UnwrittenMessage;
    if (await this.isClosed(message, mark)) await this.remove([mark]);
    await end();
  }

  /** Shows an e-mail until the user has sent it or closed its window. False if they have signed out before. */
  private async isClosed(message: UnwrittenMessage, mark: string): Promise<boolean> {
    const { letter, seenContacts: chosenAmong = [], proposed = [] } = message;
    const owner = currentOwner(this.http);
    const onStored = () => void this.remove([mark]).catch(console.error);
    await new Promise<void>((onClose) =>
      this.modal.show({
        ...{ component: 'email', ...letter, chosenAmong, proposed, onStored },
        onClose: () => onClose(),
      }),
    );
    return owner === currentOwner(this.http);
  }

  private remove(marks: string[]): Promise<boolean> {
    return this.work.remove('post_requests', ({ note }) => marks.includes(note.mark));
  }
}
