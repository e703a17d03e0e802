/*
 * Checks how message lists are merged and how the latest page joins a known talk, with talks
 * written as short strings.
 */
import type { ChatMessage } from './chat.model';
import { joinMessages, withLatestPage } from './talk';

/**
 * "3b" becomes message 3 with the text "b", and "5" a message without text.
 */
const talk = (text: string) =>
  text
    .split(' ')
    .filter(Boolean)
    .map(
      (word) => ({ id: Number.parseInt(word), message: word.replace(/^\d+/, '') }) as ChatMessage,
    );
const written = (messages: ChatMessage[]) =>
  messages.map(({ id, message }) => `${id}${message}`).join(' ');

it('joins messages in their order, each once, and without the empty ones', () => {
  expect(written(joinMessages(talk('1a 3a'), talk('4b 3b 2b 5')))).toBe('1a 2b 3a 4b');
});

// Without a shared id, messages may be missing in between, so the known ones go. Message 9 goes
// too, as the page doesn't have it.
it.each([
  ['', '3a 2a', '2a 3a'],
  ['1a 2a 3a', '2b 3b 4b', '1a 2b 3b 4b'],
  ['1a 2a', '4b 5b', '4b 5b'],
  ['1a 2a 9a', '2b 3b', '1a 2b 3b'],
])('of the talk %j the page %j makes %j', (known, page, all) => {
  expect(written(withLatestPage(talk(known), talk(page)))).toBe(all);
});
