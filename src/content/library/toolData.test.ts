/*
 * Checks how typed JSON is accepted or refused, and which JSON block of a chat is picked.
 */
import { expect, test } from 'vitest';
import type { Message } from '../../engine/records/types';
import { lastJsonBlock, parseToolData } from './toolData';

// The third text has 524,287 letters and two quotes, so it is one byte above the limit of 524,288.
test.each([
  [' \n', { error: 'empty' }],
  ['[1,]', { error: 'not-json' }],
  [`"${'x'.repeat(524_287)}"`, { error: 'too-large' }],
  [' 0 ', { data: 0 }],
])('checks the typed JSON data %#', (text, result) => {
  expect(parseToolData(text)).toEqual(result);
});

// `[3,]` is newer but invalid, and `[4]` comes from the user, so `[2]` is left.
test('finds the newest valid JSON block in the messages of the bot', () => {
  const createMessage = (role: string, text: string) => ({ role, text }) as Message;
  const json = (text: string) => `\`\`\`json\n${text}\n\`\`\``;
  const messages = [
    createMessage('bot', json('{"old": 1}')),
    createMessage('bot', `${json('[1]')}\nand\n${json(' [2] ')}\nbut\n${json('[3,]')}`),
    createMessage('user', json('[4]')),
    createMessage('bot', ''),
  ];
  expect(lastJsonBlock(messages)).toBe('[2]');
  expect(lastJsonBlock([])).toBeNull();
});
