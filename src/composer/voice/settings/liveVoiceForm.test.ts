/*
 * Checks both directions of the form: stored settings become field values, and a changed form
 * becomes the fields to send. Both tables build on one form, filled from an empty configuration
 * and no bot.
 */
import { expect, it } from 'vitest';
import { normalizeConfig } from '../../../engine/records/config';
import { makeBot } from '../../../shell/engineState/testEngine';
import { fillLiveVoiceForm, type LiveVoiceForm, liveParityFields } from './liveVoiceForm';

const initial = fillLiveVoiceForm(normalizeConfig({}), null);

it('fills the form from the saved settings, with defaults for unknown values', () => {
  expect(initial).toMatchObject({
    provider: 'openai',
    voice: 'marin',
    idleMinutes: '5',
    geminiModel: 'gemini-3.8-live',
    historyMessages: '',
  });
  // An unlisted voice falls back to the default for calls, but to an empty string for the bot.
  const live = { geminiModel: 'models/g-1', geminiVoice: 'Nobody', historyMessages: 3, voice: 'x' };
  const bot = makeBot('a', { liveVoice: 'unknown' });
  expect(fillLiveVoiceForm(normalizeConfig({ live }), bot)).toMatchObject({
    geminiModel: 'g-1',
    geminiVoice: 'Puck',
    historyMessages: '3',
    voice: 'marin',
    botVoice: '',
  });
});

it.each<[Partial<LiveVoiceForm>, object]>([
  [
    { historyMessages: '250', historyMessageChars: '99.6', historyTotalChars: 'many' },
    { historyMessages: 200, historyMessageChars: 100, standby: false },
  ],
  [{ historyMessages: '-3' }, { historyMessages: 0, standby: false }],
  [
    { standby: true, standbyIdleSeconds: '3' },
    { standby: true, standbyIdleSeconds: 5 },
  ],
  [
    { provider: 'gemini', geminiModel: 'two words' },
    { geminiVoice: 'Puck', geminiModel: 'gemini-3.8-live', freeTalk: false },
  ],
  [{ provider: 'azure' }, {}],
])('sends only valid settings for %j', (change, fields) => {
  // An extra field would fail here, so 'many' must be left out entirely, while '99.6' is rounded
  // to 100 and '250' is limited to 200.
  expect(liveParityFields({ ...initial, ...change })).toEqual(fields);
});
