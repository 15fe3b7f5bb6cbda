import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type RecordedRequest, TestServer } from '../local-engine/integrations/models/testServer';
import { toWav } from '../local-engine/integrations/models/textToSpeech/wav';
import { findChromium, quietBrowser } from '../scripts/browser.mjs';
import { expectAccessible } from './axe';
import { expect, test as withEngine } from './engine';

const RATE = 48_000;
const folder = mkdtempSync(join(tmpdir(), 'tolva-microphone-'));
const file = join(folder, 'speech.wav');

/** Two seconds that are as loud as a voice; the browser plays them again and again. */
function writeSpeech() {
  const wave = Int16Array.from({ length: RATE * 2 }, (_, i) => 9000 * Math.sin(i / 35));
  writeFileSync(file, toWav(new Uint8Array(wave.buffer), RATE));
}
writeSpeech();

/** Stands for the service that turns speech into text: it hears what the test says. */
const test = withEngine.extend<{
  service: { url: string; says: string; asked: RecordedRequest[] };
}>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names of this pattern
  service: async ({}, use) => {
    const server = await TestServer.start(({ path }) =>
      path === '/audio/transcriptions' ? { text: service.says } : { data: [] },
    );
    const service = { url: server.url, says: '', asked: server.requests };
    await use(service);
    await server.stop();
  },
  engineEnv: async ({ service }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: service.url }),
});

test.use({
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [
      ...quietBrowser,
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-audio-capture=${file}`,
    ],
  },
});
test.afterAll(() => rmSync(folder, { recursive: true, force: true }));

// There the settings take the place of the chat.
test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('keeps what was said until a service is connected', async ({ page, engine, service }) => {
    service.says = 'buy milk';
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Start dictation to text' }).click();
    // The browser's own recogniser has nobody behind it here.
    await expect(page.getByText('Sound only, no text')).toBeVisible();
    await page.getByRole('button', { name: 'Stop', exact: true }).click();
    await page.getByRole('button', { name: 'Set up voice' }).click();
    await page.getByLabel('OpenAI API key').fill('sk-speech-4711');
    await page.getByRole('button', { name: 'Save voice' }).click();
    await expect(page.getByText('OpenAI key saved.')).toBeVisible();
    await page.getByRole('button', { name: 'Settings', exact: true }).click();
    await page.getByRole('button', { name: 'Back to chat' }).click();
    await expect(page.locator('#tolva-composer')).toHaveValue('Buy milk.');
  });
});

test('speaks into a half-written message, and corrects it', async ({ page, engine, service }) => {
  const key = { openai: { key: 'sk-speech-4711' } };
  await engine.change('PATCH', '/api/config', key);
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  const start = page.getByRole('button', { name: 'Start dictation to text' });
  await field.fill('Dear Ann,');
  service.says = 'we could meet on fryday';
  await start.press('Enter');
  await expect(page.getByText('OpenAI listens')).toBeVisible();
  await expectAccessible(page, '.composer');
  await expect(field).toHaveValue('Dear Ann, we could meet on fryday');

  await field.fill('Dear Ann, we could meet on Friday');
  await expect(page.getByText('Dictation stopped: the text was edited by hand.')).toBeVisible();
  service.says = 'um, at noon, if you like';
  await start.press('Enter');
  const stop = page.getByRole('button', { name: 'Stop / Insert' });
  await expect(stop).toBeFocused();
  await expect(field).toHaveValue(/Friday um, at noon/);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Done. Review the text before sending.')).toBeVisible();
  await expect(field).toBeFocused();
  await expect(field).toHaveValue('Dear Ann, we could meet on Friday At noon, if you like.');

  await field.press('Enter');
  await expect(page.locator('.message--user').last()).toContainText('on Friday At noon, if you');
  await expect(page.getByText('Done. Review the text before sending.')).toBeHidden();
});
