import { computed, effect, inject, Service, signal, untracked } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import type { FileRow } from '../../../../server/media/records';
import { AlertService } from '../../core/alert/alert.service';
import type { Reply } from '../../core/http.service';
import type { LibraryFileData } from '../../core/media-file';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { HeldCallsService } from '../../offline/queue/held-calls.service';
import { anyPath, isLibraryCopy } from '../../offline/calls';
import { MARK } from '../../offline/replay/outcome';
import { ReplayService } from '../../offline/replay/replay.service';
import { withServerIds } from '../../offline/queue/temporary-ids';
import { type HeldCall, isRefused, type Note, type Noted } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { AskService } from '../../offline/ask.service';

/** Finds the later requests that show or hide a waiting copy. They can only name it by the library's path. */
function hidesOf(copy: Noted<HeldCall>, calls: Noted<HeldCall>[]): Noted<HeldCall>[] {
  const fileOf = ({ item }: Noted<HeldCall>) => isLibraryCopy(item.url) && item.url.split('/')[2];
  const later = calls.filter(({ note }) => note.at > copy.note.at);
  // from the next copy of the same file on, the path means that one
  const next = later.findIndex((call) => fileOf(call) === fileOf(copy));
  const folder = new RegExp(`^uploads/file_library/\\d+/${fileOf(copy)}\\D`);
  return later
    .slice(0, next < 0 ? undefined : next)
    .filter(({ item }) => item.url.endsWith('/hide_photo') && folder.test(bodyOf(item).path ?? ''));
}

const bodyOf = ({ doc }: HeldCall) => doc as { path?: string; show?: boolean };

/**
 * The copies of library files that wait in the queue. It also deletes copies, whether they are still waiting or on the
 * server.
 */
@Service()
export class WaitingLibraryFiles {
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly work = inject(WaitingWorkService);
  private readonly replay = inject(ReplayService);

  /** Emits when the server has made a waiting copy, or, without `copy`, when the user has given it up. */
  readonly ended$ = new Subject<{ mark: string; copy?: FileRow }>();

  /**
   * Idempotency keys of requests that the queue may still list, although they are being sent for the first time, are
   * answered or taken back.
   */
  private readonly passed = signal<string[]>([]);
  readonly waiting = computed(() => {
    const posts = this.replay.waiting().filter((entry) => entry.list === 'post_requests');
    return posts
      .filter(({ path, note }) => isLibraryCopy(path) && !this.passed().includes(note.mark))
      .map((copy) => ({
        path: copy.path,
        mark: copy.note.mark,
        isRefused: isRefused(copy.note),
        isShown:
          hidesOf(copy, posts)
            .map(({ item }) => !!bodyOf(item).show)
            .at(-1) ?? true,
      }));
  });

  constructor() {
    inject(HeldCallsService).copied$.subscribe(({ mark, reply }) => {
      this.ended$.next({ mark, copy: (reply as Reply<FileRow>).data });
      this.pass(mark);
    });
    // Only a refused entry can be given up. Any other one that goes has been sent, maybe by another tab.
    let refused: string[] = [];
    effect(() => {
      const waiting = this.waiting();
      const gone = refused.filter((mark) => !waiting.some((copy) => copy.mark === mark));
      refused = waiting.filter((copy) => copy.isRefused).map(({ mark }) => mark);
      untracked(() => {
        for (const mark of gone) if (!this.passed().includes(mark)) this.ended$.next({ mark });
      });
    });
  }

  /** Sends a copy's request, and doesn't list it as waiting until the outcome is known. */
  async duringFirstTry(mark: string, send: () => Promise<ChangeOutcome>): Promise<ChangeOutcome> {
    this.pass(mark);
    const outcome = await send();
    if (outcome === 'waiting') this.passed.update((marks) => marks.filter((it) => it !== mark));
    return outcome;
  }

  /** Deletes a copy. Returns true only if none stays on the server; else the user has been told. */
  async deleteCopy({ call }: LibraryFileData, id?: number): Promise<boolean> {
    try {
      if (!id && call) {
        const neverMade = (note: Note) => !note.isTried || isRefused(note);
        if (await this.takeBack(call.mark, neverMade)) return true;
        id = await this.askForId(call);
      }
      if (!id || (await this.changes.send(`/files/${id}/delete`, {})) === 'failed') return false;
      if (call) await this.takeBack(call.mark);
      return true;
    } catch (error) {
      console.error('Error while deleting a library copy: ', error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
      return false;
    }
  }

  /**
   * Finds the id of a copy whose request was sent, but whose answer was lost. A repeat with the same idempotency key
   * gets that answer.
   */
  private async askForId({ path, mark }: { path: string; mark: string }) {
    const call = withServerIds({ path, body: { [MARK]: mark } }, (await this.work.readAll()).ids);
    const answer = await this.ask.post<FileRow>(anyPath(call.path), call.body);
    if (!answer.data?.id && answer.failure !== 'left') this.ask.tell(answer);
    return answer.data?.id;
  }

  private async takeBack(mark: string, mayGo = (_: Note) => true): Promise<boolean> {
    const isGone = await this.work.edit('post_requests', (own) => {
      const copy = own.find(({ note }) => note.mark === mark && mayGo(note));
      const gone = copy ? [copy, ...hidesOf(copy, own)] : [];
      return copy ? own.filter((call) => !gone.includes(call)) : own;
    });
    if (isGone) this.pass(mark);
    return isGone;
  }

  private pass(mark: string): void {
    this.passed.update((marks) => [...marks, mark]);
  }
}
