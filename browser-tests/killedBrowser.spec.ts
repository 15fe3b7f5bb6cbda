/*
 * Kills the browser process at three moments and checks what the next browser makes of the same
 * profile folder: a message that could not reach the engine, one that had arrived, and a draft
 * that was not sent. The folder outlives each browser, so it carries the state from one to the
 * next. The test replaces its browser variable at each restart, and the helpers read that variable
 * when called, so they act on the current page.
 */
import { mkdtempSync, readlinkSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { findChromium, headlessSwitches } from '../scripts/browser.mjs';
import { expect, type TestEngine, test } from './engine';
import { SimulatedPhone } from './simulatedPhone';

const field = (page: Page) => page.locator('#tolva-composer');

/**
 * Opens a browser with its own profile. `kill()` ends its process without a shutdown, as a phone
 * ends an app.
 */
async function openBrowser(profile: string, engine: TestEngine, phone: SimulatedPhone | null) {
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium() ?? undefined,
    args: headlessSwitches,
  });
  // The owner's cookies are set at each start, so being signed in does not depend on what a killed
  // browser had saved.
  await context.addCookies(engine.ownerState.cookies);
  await phone?.attach(context);
  const page = await context.newPage();
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  await page.locator('[data-chat-find590-open]').waitFor({ state: 'attached' });
  return {
    page,
    close: () => context.close(),
    async kill() {
      // The listener is registered before the kill so that the event is not missed. Waiting for it
      // keeps the next browser from opening the profile while this one still holds it.
      const gone = new Promise((resolve) => context.once('close', resolve));
      // Chromium makes this lock a symbolic link to the host name and process id. Host names can
      // contain hyphens, so the last part counts: "my-host-812" gives 812.
      const owner = readlinkSync(join(profile, 'SingletonLock'));
      process.kill(Number(owner.split('-').at(-1)), 'SIGKILL');
      await gone;
    },
  };
}

/**
 * Asks the engine instead of the page, so a message that is merely displayed does not count. It
 * covers the first bot's thread, up to 500 messages.
 */
async function readSentMessages(engine: TestEngine): Promise<string[]> {
  const { bots } = await engine.read<{ bots: { threadId: string }[] }>('/api/bots');
  const path = `/api/threads/${bots[0]?.threadId}/messages?limit=500`;
  const { messages } = await engine.read<{ messages: { role: string; text: string }[] }>(path);
  return messages.filter(({ role }) => role === 'user').map(({ text }) => text);
}

let profile = '';
test.beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'tolva-profile-'));
});
test.afterEach(() => rmSync(profile, { recursive: true, force: true }));

const title =
  'after the browser was killed, typed text is still there and no message is sent twice';
test(title, { tag: '@phone' }, async ({ engine, usesPhoneTransport }) => {
  const phone = usesPhoneTransport ? new SimulatedPhone(engine) : null;
  await phone?.pair();
  const before = await readSentMessages(engine);
  // Cuts off what was there at the start: with 3 earlier messages and 4 now, the last one remains.
  const readNew = async () => (await readSentMessages(engine)).slice(before.length);
  let browser = await openBrowser(profile, engine, phone);
  const restartAfterKill = async () => {
    await browser.kill();
    browser = await openBrowser(profile, engine, phone);
  };
  const readStored = () => browser.page.evaluate(() => JSON.stringify({ ...localStorage }));
  const untilStored = (text: string) => expect.poll(readStored).toContain(text);
  /**
   * Types the first part, restarts the browser properly so that the text is on the disk, and
   * types the rest. The browser writes the rest to the disk only after a delay, so killing it
   * then tests the worst case.
   */
  const write = async (beginning: string, rest: string) => {
    await field(browser.page).pressSequentially(beginning);
    await untilStored(beginning);
    await browser.close();
    browser = await openBrowser(profile, engine, phone);
    await expect(field(browser.page)).toHaveValue(beginning);
    // The rest must follow the restored text, so the cursor is moved to its end first.
    await field(browser.page).press('End');
    await field(browser.page).pressSequentially(rest);
  };

  await write('Never', ' reached the engine');
  // The message must leave the text field without reaching the engine. The phone goes offline, and
  // the route below neither continues nor aborts a direct request, so the page gets no reply.
  if (phone) phone.isOnline = false;
  await browser.page.route('**/api/bots/*/messages', () => {});
  await browser.page.keyboard.press('Enter');
  await expect(field(browser.page)).toHaveValue('');
  await browser.kill();
  if (phone) phone.isOnline = true;
  browser = await openBrowser(profile, engine, phone);
  await expect.poll(readNew).toEqual(['Never reached the engine']);
  await expect(field(browser.page)).toHaveValue('');

  await write('Thanks', ', it has arrived');
  await browser.page.keyboard.press('Enter');
  // Both messages have arrived before the kill, so sending one again would make the list at the
  // end too long.
  await expect.poll(readNew).toHaveLength(2);
  await restartAfterKill();
  await expect(field(browser.page)).toHaveValue('');

  await write('Half', ' a thought');
  await untilStored('Half a thought');
  await restartAfterKill();
  await expect(field(browser.page)).toHaveValue('Half a thought');
  expect(await readNew()).toEqual(['Never reached the engine', 'Thanks, it has arrived']);
  await browser.close();
});
