// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { normalizeConfig } from '../../engine/records/config';
import { makeBot } from '../../shell/engineState/testEngine';
import { isReadAloud } from './Announcer';

// Each row gives changes to the voice settings of the test bot, changes to the speech settings,
// and the expected result. The last row names no provider, so 'system' stays. There,
// `voiceNoteEveryReply: false` wins over `everyReply: true`, because `??` falls back only on null
// or undefined.
it.each([
  [
    'yes for a bot that reads its answers aloud',
    { speakReplies: true },
    { provider: 'openai' },
    true,
  ],
  [
    'yes if the device reads every answer aloud',
    {},
    { provider: 'system', everyReply: true },
    true,
  ],
  [
    'no if the answer gets a voice note instead',
    {},
    { provider: 'openai', everyReply: true },
    false,
  ],
  [
    'no for a bot excluded from reading aloud',
    { voiceNoteEveryReply: false },
    { everyReply: true },
    false,
  ],
])('decides whether an answer is read aloud: %s', (_case, voice, tts, isRead) => {
  const config = normalizeConfig({ tts: { provider: 'system', ...tts } });
  expect(
    isReadAloud(makeBot('ada', { voice656: { ...makeBot('ada').voice656, ...voice } }), config),
  ).toBe(isRead);
});
