import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type RecordedRequest, TestServer } from '../local-engine/integrations/models/testServer';
import { toWav } from '../local-engine/integrations/models/textToSpeech/wav';
import { expectAccessible } from './axe';
import { expect, test as withEngine } from './engine';
import { microphone, watchMicrophone, withMicrophone } from './microphone';

const RATE = 48_000;
const folder = mkdtempSync(join(tmpdir(), 'tolva-microphone-'));
const file = join(folder, 'speech.wav');

/** As loud as a voice for some seconds, then as quiet as somebody who waits. */
function soundOf(loudSeconds: number, quietSeconds: number): Uint8Array {
  const wave = Int16Array.from({ length: RATE * (loudSeconds + quietSeconds) }, (_, i) =>
    i < RATE * loudSeconds ? 9000 * Math.sin(i / 35) : 0,
  );
  return toWav(new Uint8Array(wave.buffer), RATE);
}
// The browser plays it again and again.
writeFileSync(file, soundOf(1, 2));

interface Service {
  url: string;
  requests: RecordedRequest[];
  /** Until then what was said stays a sound, and the call in its first phrase. */
  understand: () => void;
}

/** Stands for the service that hears and speaks: it always understands the same. */
const test = withEngine.extend<{ service: Service }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names of this pattern
  service: async ({}, use) => {
    let understand = () => {};
    const words = new Promise<object>((resolve) => {
      understand = () => resolve({ text: 'How do you do?' });
    });
    const answers: Record<string, object> = {
      '/audio/transcriptions': words,
      '/v1/tts': soundOf(30, 0),
    };
    const server = await TestServer.start(({ path }) => answers[path] ?? { data: [] });
    await use(Object.assign(server, { understand }));
    await server.stop();
  },
  engineEnv: async ({ service }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: service.url }),
});

test.use({
  launchOptions: {
    ...withMicrophone,
    args: [...withMicrophone.args, `--use-file-for-fake-audio-capture=${file}`],
  },
});
test.afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('speaks with a bot phrase by phrase, and interrupts it', async ({ page, engine, service }) => {
  // Services that hear and speak, but hold no live calls.
  const keys = {
    groq: { key: 'gsk-voice-4711' },
    tts: { provider: 'fish', fishKey: 'fish-voice-4711' },
  };
  await engine.change('PATCH', '/api/config', keys);
  await watchMicrophone(page);
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Start a live voice call' }).press('Enter');
  await page.getByRole('button', { name: 'Take-turns call without a key ($0)' }).press('Enter');

  const bar = page.locator('.r19k-turns-bar');
  await expect(bar).toContainText('Groq listens');
  service.understand();
  await expect(page.locator('.message--user').last()).toContainText('How do you do?');
  await expect(bar).toContainText('Bot is speaking…');
  await expect(bar).toContainText('Fish Audio speaks');
  await expect.poll(() => microphone(page)).toEqual(['ended on']);
  await expectAccessible(page, '.r19k-turns-bar');

  await bar.getByRole('button', { name: 'Interrupt' }).press('Enter');
  await expect(bar).toContainText('Listening…');
  await expect(bar.getByRole('button', { name: 'Send now' })).toBeFocused();
  await bar.getByRole('button', { name: 'Hang up' }).press('Enter');
  await expect(page.getByRole('button', { name: 'Start a live voice call' })).toBeFocused();
  await expect.poll(() => microphone(page)).toEqual(['ended on', 'ended on']);
  expect(service.requests.map(({ path }) => path)).toContain('/v1/tts');
});
