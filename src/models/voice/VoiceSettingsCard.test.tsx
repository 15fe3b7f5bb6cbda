/*
 * Tests the voice settings as a user sees them, with a simulated engine behind them. A helper
 * renders the settings with a configuration that remembers patches, and the tests then type, press
 * buttons and check both the patches sent and the text shown. They cover saving keys, choosing a
 * voice, switching providers, the jump from the composer, the sample and the settings per bot.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { normalizeConfig } from '../../engine/records/config';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { VoiceSettings } from '../providers/AiModelsSettings';
import { openVoiceSettings, takeVoicePrefill } from './openVoiceSettings';

/**
 * Shared by all tests, so that a single one can make the next playback fail with
 * mockRejectedValueOnce.
 */
const play = vi.fn(async () => {});
beforeEach(() => {
  // A bare event target is enough for the player: play resolves at once, and no ended event is
  // sent, so a sound goes on until it is stopped.
  vi.stubGlobal(
    'Audio',
    class extends EventTarget {
      play = play;
      pause() {}
    },
  );
  // The sample arrives as a blob, and the player needs some URL for it. The text of the URL does
  // not matter.
  URL.createObjectURL = () => 'blob:sample';
  URL.revokeObjectURL = () => {};
  HTMLElement.prototype.scrollIntoView = vi.fn();
});
// Unmounts the page and empties the session storage, so that nothing left by one test shows up in
// the next.
afterEach(() => {
  cleanup();
  sessionStorage.clear();
  vi.unstubAllGlobals();
});

/** Shows the voice settings. The mocked engine stores the changes that they send. */
async function show(config: object, bots = [makeBot('Ada')]) {
  const { api, method } = fakeClient();
  const engine = fakeEngine({ bots, instances: [], sectionErrors: {} });
  // The bots reload without a change, so the card of the bot voices shows the same bot after each
  // patch.
  const state = { ...engine.state, api, refreshBots: vi.fn(async () => bots) };
  const settingsStore = createSettingsStore(state as never, api);
  let stored: Record<string, object> = config as never;
  // Reads the variable at the time of the call, so a reload after a save returns the merged values
  // and not those from the start.
  method('getConfig').mockImplementation(async () => normalizeConfig(stored));
  const save = method('patchConfig').mockImplementation(async (change: Record<string, object>) => {
    // Merges each group of the patch over the stored one, so fields that were not sent survive. A
    // group with a key also gets configured: true, as { key: 'sk-123' } does, which is what turns
    // the voice ready later.
    const merged = Object.entries(change).map(([name, group]) => [
      name,
      { ...stored[name], ...group, ...('key' in group && { configured: true }) },
    ]);
    stored = { ...stored, ...Object.fromEntries(merged) };
    return normalizeConfig(stored);
  });
  method('getVoices').mockResolvedValue([]);
  method('getMediaCatalog656').mockResolvedValue({ images: [], videos: [] });
  // The configuration has to be in the store before rendering, because the tests use the fields at
  // once.
  await settingsStore.loadConfig();
  render(inWorkspace(<VoiceSettings />, { engine: state as never, settingsStore }));
  // Lets pending promises and the updates they cause finish before the test goes on.
  await act(async () => {});
  return { method, save, settingsStore };
}

const field = (label: string | RegExp) => screen.getByLabelText<HTMLInputElement>(label);
const type = (label: string | RegExp, value: string) =>
  fireEvent.change(field(label), { target: { value } });
/**
 * The asynchronous act waits for the work that the click starts, such as a save followed by the
 * loading of voices.
 */
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

it('saves the OpenAI key with the voice settings, and clears the key field', async () => {
  const { save } = await show({ tts: { provider: 'system', ready: true, voice: 'Alex' } });
  type('Provider', 'openai');
  expect(field('Voice or voice ID').value).toBe('marin');
  // A blank voice is not sent as such. The patch below still carries 'marin', the default that
  // came with the provider.
  type('Voice or voice ID', ' ');
  type('OpenAI API key', ' sk-123 ');
  await press('Save voice');
  // Exactly one save is expected: the voice list is empty, so there is no first voice to store in
  // a second patch. The spaces around the key are gone.
  expect(save).toHaveBeenCalledExactlyOnceWith({
    openai: { key: 'sk-123' },
    live: { provider: 'openai' },
    tts: {
      provider: 'openai',
      voice: 'marin',
      baseUrl: '',
      model: '',
      everyReply: false,
      playbackRate: 1,
    },
  });
  expect(field('OpenAI API key').value).toBe('');
  expect(screen.getByText(/^OpenAI key saved\./)).toBeTruthy();
  expect(screen.getByText('Voice ready')).toBeTruthy();
  expect(field('Voice or voice ID').value).toBe('marin');

  type('OpenAI API key', 'sk-456');
  // The second attempt fails, and the key field must be emptied then too.
  save.mockRejectedValueOnce(new EngineError('no', 429));
  await press('Save voice');
  expect(screen.getByRole('alert').textContent).toMatch(/requests/);
  expect(field('OpenAI API key').value).toBe('');
});

it('confirms saving for a provider that needs no key', async () => {
  await show({ tts: { provider: 'system' } });
  type('Speed', '1.5');
  await press('Save voice');
  // The lookup by role fails if there are several matches. It works here because the row of
  // readiness pills, which has the same role, appears just for OpenAI.
  expect(screen.getByRole('status').textContent).toBe('Saved');
});

it('selects the first listed voice when the new provider has no voice yet', async () => {
  const { save, method } = await show({ tts: { provider: 'system' } });
  // Replaces the empty list after rendering, so the new voice is first seen by the load that
  // follows the save.
  method('getVoices').mockResolvedValue([{ id: 'v1', name: 'Ann' }]);
  type('Provider', 'elevenlabs');
  type('New key for ElevenLabs', 'el-123');
  await press('Save voice');
  // The first patch stores the key with an empty voice. The second one adds the voice 'v1' and
  // must not repeat the key.
  expect(save.mock.calls.map(([{ tts }]) => [tts.voice, tts.key])).toEqual([
    ['', 'el-123'],
    ['v1', undefined],
  ]);
  expect(field('Voice or voice ID').value).toBe('v1');
});

it('lists the available and the saved provider, and restores the saved values', async () => {
  const tts = { provider: 'chatterbox', voice: 'ann', baseUrl: 'http://a:1', model: 'm' };
  const { settingsStore } = await show({ tts: { ...tts, providers: ['system', 'openai'] } });
  const options = [...field('Provider').querySelectorAll('option')].map(({ value }) => value);
  // Chatterbox is not in the list of the engine but stays selectable, because it is the saved
  // provider.
  expect(options).toEqual(['system', 'chatterbox', 'openai']);
  // Going away and back must bring the saved voice and model again, not the defaults of the
  // provider.
  type('Provider', 'openai');
  type('Provider', 'chatterbox');
  expect([field('Voice or voice ID').value, field('Model').value]).toEqual(['ann', 'm']);
  type('Chatterbox address', 'http://b:2');
  // Reloads the configuration, as another card may do. The typed address must stay.
  await act(() => settingsStore.loadConfig());
  expect(field('Chatterbox address').value).toBe('http://b:2');
});

it('preselects OpenAI once when the settings are opened from the composer', async () => {
  // Holds back the delayed scroll and focus until runAllTimers fires them.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  openVoiceSettings();
  await show({ tts: { provider: 'system', ready: true } });
  vi.runAllTimers();
  vi.useRealTimers();
  // The saved provider is ready, but it is 'system', which does not count as a working choice to
  // keep.
  expect(field('Provider').value).toBe('openai');
  expect(document.activeElement).toBe(field('OpenAI API key'));
  // The request is used up by the first display, so the second one below shows the saved provider.
  expect(takeVoicePrefill()).toBeNull();
  cleanup();
  await show({ tts: { provider: 'system', ready: true } });
  expect(field('Provider').value).toBe('system');
});

it('plays a voice sample, and offers to turn on sound if the browser blocks it', async () => {
  const { method } = await show({ tts: { provider: 'openai', ready: true } });
  const speak = method('ttsSpeak656').mockResolvedValue(new Blob(['sound']));
  // The error name marks playback that the browser refused without a user action. It leads to the
  // button for turning on sound, not to an error.
  play.mockRejectedValueOnce(Object.assign(new Error('touch first'), { name: 'NotAllowedError' }));
  await press('Listen');
  await press('Turn on sound');
  // The recorded arguments start after the API object that the component passes first.
  expect(speak).toHaveBeenCalledWith({ text: 'Hi! This is how my voice sounds.' });
  await press('Stop');
  // Any other playback error ends in the general message of the sample. A rejected request gets a
  // text that fits its error code instead.
  play.mockRejectedValueOnce(new Error('broken'));
  await press('Listen');
  expect(screen.getByRole('alert').textContent).toBe("Couldn't play the sample.");
  speak.mockRejectedValue(new EngineError('no', 402, 'spend_cap_reached'));
  await press('Listen');
  expect(screen.getByRole('alert').textContent).toMatch(/^A spending cap is used up\./);
});

it('saves each change of the voice settings of a bot immediately', async () => {
  const { method } = await show({});
  const patch = method('patchBot');
  await act(async () => fireEvent.click(field(/^Voice messages/)));
  await act(async () => type('Bot speech speed', '1.5'));
  await act(async () => type('Voice note for every reply', 'no'));
  // Each patch carries a single field, in the order of the changes. The texts from the selects
  // have become real values: '1.5' is the number 1.5, and 'no' is false.
  expect(patch.mock.calls).toEqual([
    ['Ada', { voiceNotes: true }],
    ['Ada', { voicePlaybackRate: 1.5 }],
    ['Ada', { voiceNoteEveryReply: false }],
  ]);
});
