/*
 * Tests dictation into the chat's text field, with a browser whose microphone plays a generated
 * sound file. A local server takes the place of the speech service: it ignores the sound and
 * answers with whatever `service.transcript` holds when a request arrives, so a test sets that
 * field before the recording it belongs to. The engine gets the server's address through its
 * environment, which is why `engineEnv` depends on `service`. The sound file must exist before a
 * browser starts, so it is written while the module loads.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator } from '@playwright/test';
import { type RecordedRequest, TestServer } from '../local-engine/integrations/models/testServer';
import { toWav } from '../local-engine/integrations/models/textToSpeech/wav';
import { findChromium, headlessSwitches } from '../scripts/browser.mjs';
import { expect, test as withEngine } from './engine';
import { expectAccessible } from './expectAccessible';

const SAMPLE_RATE = 48_000;
const folder = mkdtempSync(join(tmpdir(), 'tolva-microphone-'));
const speechFile = join(folder, 'speech.wav');

/**
 * Writes two seconds of sound as loud as a voice. The browser uses the file as its microphone and
 * repeats it.
 */
function writeSpeech() {
  // One wave takes 2π × 35, about 220 samples, which is a tone of about 218 Hz at this sample
  // rate. The peak of 9000 stays well below the 16-bit limit of 32767.
  const wave = Int16Array.from({ length: SAMPLE_RATE * 2 }, (_, i) => 9000 * Math.sin(i / 35));
  writeFileSync(speechFile, toWav(new Uint8Array(wave.buffer), SAMPLE_RATE));
}
writeSpeech();

/** Simulates the speech-to-text service, which returns the text that the test sets. */
const test = withEngine.extend<{
  service: { url: string; transcript: string; requests: RecordedRequest[] };
}>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  service: async ({}, use) => {
    // The handler may use `service` before its declaration, because it runs only when a request
    // arrives. Every other path gets an empty list.
    const server = await TestServer.start(({ path }) =>
      path === '/audio/transcriptions' ? { text: service.transcript } : { data: [] },
    );
    const service = { url: server.url, transcript: '', requests: server.requests };
    await use(service);
    await server.stop();
  },
  engineEnv: async ({ service }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: service.url }),
});

test.use({
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [
      ...headlessSwitches,
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-audio-capture=${speechFile}`,
    ],
  },
});
// Each worker process loads this module and creates its own folder, so it removes only that one.
test.afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Clicks, and clicks again at the same place as soon as other buttons have replaced the button. */
async function doubleClick(button: Locator): Promise<void> {
  // The observer must be in place before the click, which may replace the button at once. The
  // position is also measured now, because a removed element has none.
  await button.evaluate((element) => {
    const { left, top } = element.getBoundingClientRect();
    const observer = new MutationObserver(() => {
      // Changes elsewhere on the page are ignored while the button is still there. Disconnecting
      // afterwards limits the helper to one extra click.
      if (element.isConnected) return;
      observer.disconnect();
      requestAnimationFrame(() => {
        const next = document.elementFromPoint(left + 2, top + 10);
        if (next instanceof HTMLElement) next.click();
      });
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
  await button.click();
}

// On a phone the settings cover the chat, and the recording must still be there when they close.
test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('keeps the recording until a speech service is connected, then inserts its text', async ({
    page,
    engine,
    service,
  }) => {
    service.transcript = 'buy milk';
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Start dictation to text' }).click();
    // The speech recognition of this browser has no service behind it, so it returns no text.
    await expect(page.getByText('Sound only, no text')).toBeVisible();
    await page.getByRole('button', { name: 'Stop', exact: true }).click();
    await page.getByRole('button', { name: 'Set up voice' }).click();
    await page.getByLabel('OpenAI API key').fill('sk-speech-4711');
    await page.getByRole('button', { name: 'Save voice' }).click();
    await expect(page.getByText('OpenAI key saved.')).toBeVisible();
    await page.getByRole('button', { name: 'Settings', exact: true }).click();
    await page.getByRole('button', { name: 'Back to chat' }).click();
    // The service returned `buy milk`, so the capital letter and the full stop are added after the
    // transcription.
    await expect(page.locator('#tolva-composer')).toHaveValue('Buy milk.');
  });
});

test('inserts dictated text into a draft, and stops when the text is edited by hand', async ({
  page,
  engine,
  service,
}) => {
  const key = { openai: { key: 'sk-speech-4711' } };
  await engine.send('PATCH', '/api/config', key);
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  const start = page.getByRole('button', { name: 'Start dictation to text' });
  await field.fill('Dear Ann,');
  service.transcript = 'we could meet on fryday';
  // The second click hits whatever has replaced the start button, and the dictation must go on all
  // the same.
  await doubleClick(start);
  await expect(page.getByText('OpenAI listens')).toBeVisible();
  await expectAccessible(page, '.composer');
  // During the dictation the text appears as the service returned it, without a final full stop.
  await expect(field).toHaveValue('Dear Ann, we could meet on fryday');

  await field.fill('Dear Ann, we could meet on Friday');
  await expect(page.getByText('Dictation stopped: the text was edited by hand.')).toBeVisible();
  service.transcript = 'um, at noon, if you like';
  // Starting with the keyboard must move the focus to the stop button, because the next Enter goes
  // to the focused element.
  await start.press('Enter');
  const stop = page.getByRole('button', { name: 'Stop / Insert' });
  await expect(stop).toBeFocused();
  await expect(field).toHaveValue(/Friday um, at noon/);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Done. Review the text before sending.')).toBeVisible();
  await expect(field).toBeFocused();
  // Stopping turns `um, at noon, if you like` into `At noon, if you like.`, while the text typed
  // by hand stays as it was.
  await expect(field).toHaveValue('Dear Ann, we could meet on Friday At noon, if you like.');

  await field.press('Enter');
  await expect(page.locator('.message--user').last()).toContainText('on Friday At noon, if you');
  await expect(page.getByText('Done. Review the text before sending.')).toBeHidden();
});
