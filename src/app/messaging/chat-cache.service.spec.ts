/*
 * Checks the limits of the chat cache, how it merges messages, and what sign-out does to a pending
 * write. Each test begins with empty storage and a new service. Writes queue up inside the
 * service, so awaiting the last one covers those before it.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { signedIn, startApp } from '../signin/session.testing';
import { ChatCacheService } from './chat-cache.service';
import type { ChatMessage } from './chat.model';

const said = (id: number, message = `It's ${id}`): ChatMessage => ({
  ...{ id, message, from: 4, to: 7 },
  ...{ type: 'text', sent: '2026-03-18 09:00:00' },
});
const talk = (length: number, first = 1) => Array.from({ length }, (_, i) => said(first + i));
const ids = (messages: ChatMessage[]) => messages.map(({ id }) => id);

let copies: ChatCacheService;

beforeEach(() => {
  localStorage.clear();
  startApp(signedIn());
  copies = TestBed.inject(ChatCacheService);
});

it('keeps the latest messages of the latest chats, as they were written', async () => {
  // The 51st chat pushes out chat 1. Chat 2 is then written again with 201 messages, of which the
  // first is cut off, so its copy begins with id 2.
  for (let chat = 1; chat <= 51; chat++) void copies.keep(chat, talk(1));
  await copies.keep(2, talk(201));
  const kept = await copies.read(2);
  expect([kept.length, kept[0]]).toEqual([200, said(2)]);
  expect(await copies.read(1)).toEqual([]);
  expect(await copies.read(3)).toEqual([said(1)]);
});

it('adds to a copy what it lacks, and makes none', async () => {
  await copies.keep(2, talk(2));
  await Promise.all([copies.add(2, [said(3), said(2)]), copies.add(5, talk(2))]);
  expect([ids(await copies.read(2)), await copies.read(5)]).toEqual([[1, 2, 3], []]);
});

it('writes nothing of a user who has signed out', async () => {
  // Not awaited: the write has noted its session but stores nothing until the sign-out below has
  // replaced that session.
  const written = copies.keep(2, talk(2));
  TestBed.inject(CoreService).emit('logout');
  await written;
  expect(await copies.read(2)).toEqual([]);
});
