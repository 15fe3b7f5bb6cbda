// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { makeBot, makeMessage, makeThread } from '../../engineState/testEngine';
import { botListSubtitle } from './botListSubtitle';

beforeEach(() => localStorage.clear());

/**
 * The kind can be set because botListSubtitle skips messages of the kind "activity".
 */
const createMessage = (text: string, kind = 'text') => makeMessage(text, 1, { text, kind });

// In the row with three messages the search starts from the end: "ran a tool" is skipped for its
// kind and " " for being blank, so "one\n\ntwo" is shown on one line. "working" is a bare state
// and gives way to the general text. A finished answer or a user's question that mentions 401 or a
// quota must stay as written.
it.each([
  [{ busy: true, activity: 'Reading the letters' }, 'Reading the letters'],
  [{ busy: true, activity: 'working' }, 'Working on a response…'],
  [{ tasks: [makeThread('t', { busy: true })] }, 'Working on a response…'],
  [
    {
      messages: [
        createMessage('one\n\ntwo'),
        createMessage(' '),
        createMessage('ran a tool', 'activity'),
      ],
    },
    'one two',
  ],
  [
    { messages: [createMessage('old'), createMessage('401 Unauthorized')] },
    'Model not connected · open AI settings',
  ],
  [
    { messages: [createMessage('You have hit your usage limit')] },
    "No reply: this model's quota ran out",
  ],
  [
    { messages: [makeMessage('Error 401 means: unauthorized', 1, { turnTerminal: true })] },
    'Error 401 means: unauthorized',
  ],
  [{ messages: [makeMessage('What is my quota?', 1, { role: 'user' })] }, 'What is my quota?'],
  [{ description: 'Plans trips' }, 'Plans trips'],
  [{}, 'Open main thread'],
])('the row of a bot with %j shows "%s"', (values, subtitle) => {
  // The values are laid over a test bot, so {} covers the last fallback, with neither a message
  // nor a description.
  expect(botListSubtitle(makeBot('a', values))).toBe(subtitle);
});
