/*
 * Runs a voice call in turns in the browser, with a local server as the speech service and a sound
 * file as the microphone. The module writes the file while it loads, because the browser gets its
 * path as a launch argument. The engineEnv fixture depends on the service fixture, so the server's
 * address is known when the environment is built. The test holds the transcription back, checks
 * the start of the call, then releases it and follows the call through speaking, interrupting and
 * hanging up.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type RecordedRequest, TestServer } from '../local-engine/integrations/models/testServer';
import { toWav } from '../local-engine/integrations/models/textToSpeech/wav';
import { getStableBoxes } from './boundingBoxes';
import { expect, test as withEngine } from './engine';
import { expectAccessible } from './expectAccessible';
import {
  microphoneLaunchOptions,
  readMicrophoneTracks,
  recordMicrophoneTracks,
} from './fakeMediaDevices';

const SAMPLE_RATE = 48_000;
/**
 * mkdtempSync creates a new folder for each load of this module, so parallel runs do not overwrite
 * each other's sound.
 */
const folder = mkdtempSync(join(tmpdir(), 'tolva-microphone-'));
const speechFile = join(folder, 'speech.wav');

/** Creates a sound that is as loud as a voice at first, and then as quiet as a listening person. */
function createSpeech(loudSeconds: number, quietSeconds: number): Uint8Array {
  // One element is one sample. For createSpeech(1, 2) that makes 144,000 samples: the first 48,000
  // follow a sine wave with a height of 9000, and the rest are 0. A height above 32,767 would wrap
  // around in 16 bits.
  const wave = Int16Array.from({ length: SAMPLE_RATE * (loudSeconds + quietSeconds) }, (_, i) =>
    i < SAMPLE_RATE * loudSeconds ? 9000 * Math.sin(i / 35) : 0,
  );
  return toWav(new Uint8Array(wave.buffer), SAMPLE_RATE);
}
// The browser uses this file as its microphone and repeats it.
writeFileSync(speechFile, createSpeech(1, 2));

interface SpeechService {
  url: string;
  requests: RecordedRequest[];
  /** Ends the first transcription. Until then the call stays in its first phrase. */
  finishTranscription: () => void;
}

/**
 * Simulates a service for speech recognition and speech output. It always recognises the same
 * text.
 */
const test = withEngine.extend<{ service: SpeechService }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  service: async ({}, use) => {
    // The empty function is just a starting value. The promise runs its callback at once, so the
    // real one is in place before the fixture hands it out.
    let finishTranscription = () => {};
    const words = new Promise<object>((resolve) => {
      finishTranscription = () => resolve({ text: 'How do you do?' });
    });
    // The transcription is a promise that the test settles itself. The 30 seconds of speech leave
    // time to check the bar and to interrupt the bot while it is still talking.
    const answers: Record<string, object> = {
      '/audio/transcriptions': words,
      '/v1/tts': createSpeech(30, 0),
    };
    const server = await TestServer.start(({ path }) => answers[path] ?? { data: [] });
    // Object.assign extends the server itself and returns it, so the test sees the live list of
    // requests. The server is stopped after the test has finished with the fixture.
    await use(Object.assign(server, { finishTranscription }));
    await server.stop();
  },
  engineEnv: async ({ service }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: service.url }),
});

// The new args list replaces the one from the shared options, so the shared arguments have to be
// repeated in it.
test.use({
  launchOptions: {
    ...microphoneLaunchOptions,
    args: [...microphoneLaunchOptions.args, `--use-file-for-fake-audio-capture=${speechFile}`],
  },
});
test.afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('holds a voice call in turns, and interrupts the bot', async ({ page, engine, service }) => {
  // These services recognise and speak text, but offer no live calls.
  const keys = {
    groq: { key: 'gsk-voice-4711' },
    tts: { provider: 'fish', fishKey: 'fish-voice-4711' },
  };
  await engine.send('PATCH', '/api/config', keys);
  await recordMicrophoneTracks(page);
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Start a live voice call' }).press('Enter');
  await page.getByRole('button', { name: 'Take-turns call without a key ($0)' }).press('Enter');

  const bar = page.locator('.r19k-turns-bar');
  await expect(bar).toContainText('Groq listens');
  const hangUp = bar.getByRole('button', { name: 'Hang up' });
  await page.setViewportSize({ width: 390, height: 844 });
  const [whole, last] = await getStableBoxes(bar, hangUp);
  expect(last.right).toBeLessThan(whole.right);
  await page.setViewportSize({ width: 1280, height: 800 });
  const dictation = page.getByRole('button', { name: 'Start dictation to text' });
  // Dictation is locked while the call runs, and has to be free again after hanging up.
  await expect(dictation).toBeDisabled();
  service.finishTranscription();
  await expect(page.locator('.message--user').last()).toContainText('How do you do?');
  await expect(bar).toContainText('Bot is speaking…');
  await expect(bar).toContainText('Fish Audio speaks');
  // The track of the first phrase must have ended while the bot speaks. After the interruption the
  // call listens again, which is why two ended tracks are expected at the end.
  await expect.poll(() => readMicrophoneTracks(page)).toEqual(['ended on']);
  await expectAccessible(page, '.r19k-turns-bar');

  await bar.getByRole('button', { name: 'Interrupt' }).press('Enter');
  await expect(bar).toContainText('Listening…');
  // The focus has to land on a button that exists in the new state, so that a keyboard user can go
  // on from there.
  await expect(bar.getByRole('button', { name: 'Send now' })).toBeFocused();
  await hangUp.press('Enter');
  await expect(page.getByRole('button', { name: 'Start a live voice call' })).toBeFocused();
  await expect.poll(() => readMicrophoneTracks(page)).toEqual(['ended on', 'ended on']);
  await expect(dictation).toBeEnabled();
  expect(service.requests.map(({ path }) => path)).toContain('/v1/tts');
});
