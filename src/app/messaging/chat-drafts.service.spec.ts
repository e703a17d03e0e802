/*
 * Follows drafts through restarts, finished uploads and changes of user. Local storage is emptied
 * before each test but not within one, so a second `open` finds what the first has stored. The
 * service loads drafts asynchronously, and much here depends on whether a call comes before or
 * after `restored` has resolved.
 */
import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { HeldFilesService } from '../offline/files/held-files.service';
import type { HeldFile } from '../offline/queue/waiting-work';
import { COMPANY, signedIn, startApp, tokenOf } from '../signin/session.testing';
import { UserService } from '../signin/user.service';
import { ChatDraftsService } from './chat-drafts.service';

/**
 * Starts the app and waits until the drafts and the user are loaded. Without an argument it stands
 * for the next start of the same device.
 */
async function open(kept: Record<string, string> = {}): Promise<ChatDraftsService> {
  startApp(kept);
  const drafts = TestBed.inject(ChatDraftsService);
  await Promise.all([drafts.restored, TestBed.inject(UserService).restored]);
  return drafts;
}

const file = { uuid: 'a', ext: 'jpg' };

beforeEach(() => localStorage.clear());

it('keeps texts and files for the next start', async () => {
  const drafts = await open(signedIn());
  drafts.setMessage(5, '<b>Hi</b>');
  drafts.addFilesToMap(5, [file, { uuid: 'b', ext: 'pdf' }]);
  // A file whose uuid the draft already holds isn't added twice.
  drafts.addFilesToMap(5, [file]);
  drafts.updateFileInMap(5, { uuid: 'a', serverUrl: 'https://oak.example/a.jpg' });
  // No draft holds the uuid "c", so this changes nothing and adds no file.
  drafts.updateFileInMap(5, { uuid: 'c', serverUrl: 'https://oak.example/c.jpg' });
  drafts.deleteFileFromMap(5, 'b');
  drafts.setMessage(6, 'Bye');

  const restored = await open();
  const files = [{ ...file, serverUrl: 'https://oak.example/a.jpg' }];
  expect(restored.getChatCombinedData(5)).toEqual({ message: '<b>Hi</b>', files });
  expect(restored.getChatCombinedData(6)).toEqual({ message: 'Bye', files: [] });
  expect(['a', 'b'].map((uuid) => restored.getChatIdByUuid(uuid))).toEqual([5, undefined]);
});

it('keeps them when the user writes before they are loaded', async () => {
  const drafts = await open(signedIn());
  drafts.setMessage(5, 'Half a sentence');
  drafts.addFilesToMap(5, [file]);
  // This chat isn't touched after the restart. It is found again only if the list of ids written
  // then still names it.
  drafts.setMessage(6, 'Bye');
  startApp({});
  // Comes before the stored drafts are loaded, so the text stays in memory at first. Loading then
  // puts it after the stored one, joined by a line break.
  TestBed.inject(ChatDraftsService).setMessage(5, 'and more');
  await TestBed.inject(ChatDraftsService).restored;

  const restored = await open();
  const message = 'Half a sentence<br>and more';
  expect(restored.getChatCombinedData(5)).toEqual({ message, files: [file] });
  expect(restored.getChatCombinedData(6).message).toBe('Bye');
});

it('learns the end of the files that wait for the next start', async () => {
  (await open(signedIn())).addFilesToMap(5, [file, { uuid: 'b', ext: 'pdf' }]);
  const restored = await open();
  const serverUrl = 'https://oak.example/a.jpg';
  const stored = { filepath: serverUrl, type: 'image' };
  const { ended$ } = TestBed.inject(HeldFilesService);
  // Gives file "a" its address. The later event without `stored` therefore leaves it in the draft,
  // while "b", which has no address, is removed.
  ended$.next({ file: { uuid: 'a' } as HeldFile, stored });
  // each leaves the waiting list afterwards, sent or given up
  for (const uuid of ['a', 'b']) ended$.next({ file: { uuid } as HeldFile });
  // The three handlers began to wait for this promise earlier, so they have finished when the test
  // goes on.
  await restored.restored;
  const uploaded = { ...file, serverType: 'image', serverUrl, url: serverUrl };
  expect(restored.getChatCombinedData(5).files).toEqual([uploaded]);
});

it.each([
  ['by the server', 'Half a sentence'],
  ['by the user, who was told so', ''],
])('a session that is ended %s leaves "%s", for its user alone', async (how, left) => {
  const drafts = await open(signedIn());
  const core = TestBed.inject(CoreService);
  const endSession = async () => {
    // Subscribes before the sign-out is emitted, so that its completion can't be missed.
    const ended = firstValueFrom(core.on('logout_complete'));
    core.emit('logout');
    // The sign-out has already cleared the owner, so this text is neither shown nor stored.
    drafts.setMessage(5, 'written by a screen that closes');
    await ended;
  };
  const signIn = async (id: number) => {
    localStorage.setItem('quorv_user_id', `${id}`);
    const http = TestBed.inject(HttpService);
    http.setUrl(COMPANY);
    http.set('authorization', tokenOf());
    core.emit('login', true);
    // Read only after the login event, whose handler replaces `restored` with the loading for the
    // new user.
    await drafts.restored;
    return drafts.getChatCombinedData(5);
  };
  drafts.setMessage(5, 'Half a sentence');
  drafts.addFilesToMap(5, [file]);
  // Must come before the sign-out, which clears the drafts and the owner that are needed to find
  // what to delete.
  if (how !== 'by the server') drafts.discard();
  await endSession();

  expect([await signIn(8), drafts.hasUnsent()]).toEqual([{ message: '', files: [] }, false]);
  // Uses the same chat id as the first user. The keys contain the owner, so neither draft replaces
  // the other.
  drafts.setMessage(5, 'Of the next user');
  await endSession();
  expect(await signIn(7)).toEqual({ message: left, files: left ? [file] : [] });
});
