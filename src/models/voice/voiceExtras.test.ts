/*
 * Checks how typed voice settings turn into the patch to save. Each table row lays a few changed
 * fields over a form filled from the default configuration and compares the whole patch, so an
 * unexpected field with a value fails as well. The second test covers the helpers for languages,
 * pauses and voices.
 */
import { expect, it } from 'vitest';
import { normalizeConfig } from '../../engine/records/config';
import {
  buildExtrasPatch,
  CARTESIA_LANGUAGE_RE,
  getPauseChoices,
  toExtrasForm,
} from './voiceExtras';
import { buildVoicePatch, toVoiceForm } from './voiceForm';
import { defaultVoiceFor } from './voiceProviders';

const savedSettings = normalizeConfig({}).parity656.tts;
const formWith = (change: object) => ({ ...toExtrasForm(savedSettings), ...change });

// A pause of 9000 is cut to 5000, while 'x' is not a number and gives 1700. An empty `topP`
// becomes 0, but the unreadable speed falls back to 1. An empty `fishModel` is sent only because a
// model was already saved.
it.each([
  ['a pause above the maximum', { pause: '9000' }, { provider: 'openai' }, { callPauseMs: 5000 }],
  ['an invalid pause', { pause: 'x' }, { provider: 'openai' }, { callPauseMs: 1700 }],
  [
    'speech recognition by ElevenLabs',
    { hearWith: 'elevenlabs', hearLanguage: 'ru' },
    { provider: 'openai', hasElevenLabsKey: true },
    { hearLanguage: 'ru', callPauseMs: 1700, hearWith: 'elevenlabs' },
  ],
  [
    'Fish Audio values outside their limits',
    { temperature: '3', topP: '', speed: 'x', mp3Bitrate: '96' },
    { provider: 'fish' },
    { fishSynthesis: { temperature: 1, topP: 0, speed: 1, mp3Bitrate: 128 } },
  ],
  [
    'Fish Audio values with a decimal comma',
    { temperature: '0,3', topP: '0,55', speed: '1,5' },
    { provider: 'fish' },
    { fishSynthesis: { temperature: 0.3, topP: 0.55, speed: 1.5, mp3Bitrate: 128 } },
  ],
  [
    'the default Fish Audio model',
    { fishModel: '' },
    { provider: 'fish', fishModel: 'drama-3' },
    {
      fishModel: '',
      fishSynthesis: { temperature: 0.7, topP: 0.7, speed: 1, mp3Bitrate: 128 },
    },
  ],
  ['no language for Cartesia', {}, { provider: 'cartesia' }, { cartesiaLanguage: '' }],
])('builds the changed voice settings with %s', (_case, form, known, expected) => {
  // `known` is spread last, so a row can turn the ElevenLabs key on.
  const patch = buildExtrasPatch(formWith(form), { hasElevenLabsKey: false, ...known });
  expect(patch).toEqual({ tts: { hearLanguage: '', callPauseMs: 1700, ...expected } });
});

// The region in a language code must be in capitals, so pt-br is rejected. With Azure saved for
// calls, a new OpenAI key must leave the call provider alone.
it('validates language codes, lists pause lengths and picks default voices', () => {
  const languages = ['', 'ru', 'pt-BR', 'pt-br', 'r', 'RU'];
  expect(languages.filter((code) => CARTESIA_LANGUAGE_RE.test(code))).toEqual(['', 'ru', 'pt-BR']);
  expect(getPauseChoices('9000')).toEqual([1200, 1700, 2500, 3500, 9000]);
  expect(defaultVoiceFor('openai', ' Coral ')).toBe('coral');
  expect(defaultVoiceFor('deepseek', 'coral')).toBe('stella');
  const { tts, live } = normalizeConfig({ live: { provider: 'azure' } });
  const form = { ...toVoiceForm(tts), provider: 'openai' };
  expect(buildVoicePatch(form, 'sk-1', live)).not.toHaveProperty('live');
});
