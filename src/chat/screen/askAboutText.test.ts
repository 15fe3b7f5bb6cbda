// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setDraft } from '../../composer';
import { getReplyTo, setReplyTo } from '../../engine/replyTarget';
import { connectedEngine } from '../../shell/engineState/testEngine';
import { makeChatParts } from '../testing/testChat';
import { askAboutText, quoteReply } from './askAboutText';

beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
  // Only the two timeout functions are faked, so dates and the other timers stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
  // The reply target lives outside the chat parts, so it would survive into the next test.
  setReplyTo(null);
});

it('quotes the selected text before the draft and replies to its message', async () => {
  const parts = makeChatParts(await connectedEngine());
  setDraft(parts.composer, 'a-main', 'why?');
  const quoted = { text: 'It rains', messageId: 'm1' };
  askAboutText(parts, quoted);
  // The second call finds the draft already starting with the quote and must not add it again.
  askAboutText(parts, quoted);
  expect(parts.composer.get().drafts['a-main']).toBe('> It rains\n\nwhy?');
  expect(getReplyTo()).toMatchObject({ threadId: 'a-main', messageId: 'm1', author: 'a' });
});

// The rows cover blank text, line breaks with surplus blank lines, and 1300 characters cut to 1199
// plus the ellipsis.
it.each([
  [' \r\n\t', ''],
  ['one  \r\n\n\n\n two\u00a0', '> one\n>\n>  two\n\n'],
  ['x'.repeat(1300), `> ${'x'.repeat(1199)}…\n\n`],
])('formats %j as a quote', (text, quote) => expect(quoteReply(text)).toBe(quote));
