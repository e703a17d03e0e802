import type { ChatMessage } from './chat.model';

/**
 * Merges two lists of messages: each message once, in the order in which they were written. Of two versions the known one
 * stays, as a message never changes once it is sent.
 */
export function joinMessages(known: ChatMessage[], added: ChatMessage[]): ChatMessage[] {
  const byId = new Map(added.map((message) => [Number(message.id), message]));
  for (const message of known) byId.set(Number(message.id), message);
  return [...byId.values()].filter(({ message }) => message).sort((a, b) => a.id - b.id);
}

/** Adds the latest page to a chat's messages. The known messages before it stay if none can be missing in between. */
export function withLatestPage(known: ChatMessage[], page: ChatMessage[]): ChatMessage[] {
  const latest = joinMessages([], page);
  const first = latest[0]?.id;
  const isJoined = known.some(({ id }) => latest.some((message) => message.id === id));
  return isJoined ? [...known.filter(({ id }) => id < first), ...latest] : latest;
}
