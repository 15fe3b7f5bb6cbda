/*
 * Runs saveLiveVoice against a fake client and compares the requests it sends, in their order,
 * with the expected ones. The save helper applies a change to the default form and returns the
 * recorded requests together with the error text, so a test can also see how far a rejected save
 * came.
 */
import { expect, it, vi } from 'vitest';
import { normalizeConfig } from '../../../engine/records/config';
import { makeBot } from '../../../shell/engineState/testEngine';
import { fakeClient, fakeEngine } from '../../../shell/stores/testing/fakes';
import { fillLiveVoiceForm, type LiveVoiceForm } from './liveVoiceForm';
import { formatSaveError, saveLiveVoice } from './saveLiveVoice';

const initial = fillLiveVoiceForm(normalizeConfig({}), null);

async function save(change: Partial<LiveVoiceForm>, answer: object = {}) {
  const { api, method } = fakeClient();
  const bot = makeBot('a');
  const engine = fakeEngine({ selectedBot: bot });
  const sent: unknown[] = [];
  // Only the last argument of each call is recorded, so the expected lists hold a name and a
  // payload without what precedes it.
  for (const name of ['putConfig', 'patchLiveSettings', 'patchBot']) {
    method(name).mockImplementation(async (...args: unknown[]) => {
      sent.push([name, args.at(-1)]);
      // The default answer is an empty configuration, which is not ready for Azure; the Azure case
      // below relies on that.
      return normalizeConfig(answer);
    });
  }
  const onConfig = vi.fn();
  // Gives null on success and the formatted text on failure, so that the requests sent before an
  // error can still be checked.
  const error = await saveLiveVoice(
    { ...engine.state, api } as never,
    { ...initial, ...change },
    onConfig,
  ).then(() => null, formatSaveError);
  return { sent, error };
}

const shared = { voice: 'marin', readTypedReplies: false, idleMinutes: 5 };
/**
 * The form's empty bot voice is sent as null.
 */
const noVoice = ['patchBot', { liveVoice: null }];

it.each<[string, Partial<LiveVoiceForm>, unknown[]]>([
  [
    'OpenAI with a new key',
    { key: ' sk-1 ' },
    [
      ['putConfig', { live: { provider: 'openai', key: 'sk-1' } }],
      ['patchLiveSettings', { provider: 'openai', ...shared, standby: false }],
      noVoice,
    ],
  ],
  [
    'an own server with another provider for the bot',
    { provider: 'custom', customEndpoint: ' https://a.example ', botProvider: 'fish' },
    [
      [
        'putConfig',
        { live: { provider: 'custom', customEndpoint: 'https://a.example', customModel: '' } },
      ],
      ['patchLiveSettings', shared],
      noVoice,
      ['patchBot', { liveOverride: { provider: 'fish' } }],
    ],
  ],
  [
    'Fish Audio with a key that is also used for reading aloud',
    { provider: 'fish', key: 'f', botVoice: 'coral' },
    [
      ['putConfig', { tts: { fishKey: 'f' } }],
      ['patchLiveSettings', { provider: 'fish', ...shared }],
      ['patchBot', { liveVoice: 'coral' }],
    ],
  ],
])('saves the settings for %s', async (_case, change, sent) => {
  expect(await save(change)).toEqual({ sent, error: null });
});

// The number counts the requests sent before the rejection: codex and a bad address fail before
// the first one, Azure only after putConfig has answered.
it.each<[Partial<LiveVoiceForm>, number, RegExp]>([
  [{ provider: 'codex' }, 0, /Desktop/],
  [{ provider: 'custom', customEndpoint: 'http://10.0.0.1' }, 0, /https:/],
  [{ provider: 'azure', azureDeployment: 'd' }, 1, /Azure/],
])('rejects %j with a reason', async (change, steps, reason) => {
  const { sent, error } = await save(change);
  expect(sent).toHaveLength(steps);
  expect(error).toMatch(reason);
});
