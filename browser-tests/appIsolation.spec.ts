/*
 * Tests that HTML sent by a bot can reach neither the engine nor the client, both while it runs in
 * a chat card and after it is published. The entry points share one signature and hand back a base
 * address and a client, so one test body serves them all, whether the client is a whole page or a
 * frame inside Telegram. The test body waits for the client, starts recording responses, runs the
 * app, publishes the same HTML and finally expects the record to be empty. The last group
 * configures only the LAN address and follows a template from a paired device to a visitor who
 * knows the PIN.
 */
import type { BrowserContext, FrameLocator, Page } from '@playwright/test';
import { createLaunchData, testBotToken } from '../local-engine/people/testTelegram';
import { findChromium, headlessSwitches } from '../scripts/browser.mjs';
import { expect, strangerState, type TestEngine, test } from './engine';
import { extendAppTimeout } from './extendAppTimeout';
import { expectNoBreach, hostilePage } from './hostilePage';
import { startHttpsProxy } from './httpsProxy';
import { TelegramWeb } from './telegramWeb';

/** An address in the home network without HTTPS, and a public host name with HTTPS. */
const [LAN_ADDRESS, PUBLIC_HOST] = ['192.168.77.5', 'tolva.test'];
const hostRules = [LAN_ADDRESS, PUBLIC_HOST].map((name) => `MAP ${name} 127.0.0.1`).join(', ');

// The network permission is granted in advance, so no prompt can hold up a test. Both the host
// names and the resolver rules come from the two constants above and must stay in step.
test.use({
  ignoreHTTPSErrors: true,
  engineEnv: {
    TOLVA_PACE: 'fast',
    TOLVA_HOSTS: `${LAN_ADDRESS},${PUBLIC_HOST}`,
    TOLVA_TELEGRAM_BOT: testBotToken,
  },
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [...headlessSwitches, `--host-resolver-rules=${hostRules}`],
  },
  permissions: ['local-network-access'],
  serviceWorkers: 'allow',
});
// Runs before each test in this file, but only for the page that Playwright supplies. The tabs for
// published pages are opened inside the tests and are not passed to it.
test.beforeEach(({ page }) => extendAppTimeout(page));

/** Sends a request as the owner, who uses the engine's own computer. */
async function post(engine: TestEngine, path: string, body: object) {
  const headers = { 'content-type': 'application/json' };
  const init = { method: 'POST', headers, body: JSON.stringify(body) };
  const answer = await engine.fetch(`/api/${path}`, init);
  // The path serves as the assertion's message, so a failed set-up request names its endpoint.
  // Without this check, a refused request would show up only later, as a missing field.
  expect(answer.ok, path).toBe(true);
  return answer.json();
}

/**
 * Each call asks for a new code with the 'client' scope. The code stands after the #, so it is not
 * part of the request for the page. The function does not wait for the pairing to finish; the
 * tests do that by waiting for elements of the client.
 */
async function pairPage(url: string, page: Page, engine: TestEngine) {
  const { code } = await post(engine, 'auth/pairing', { scopes: ['client'] });
  await page.goto(`${url}/pair#code=${code}`);
  return { url, client: page };
}

/** The ways to open the client. Each one signs in with access to the owner's chat. */
const entryPoints: Record<
  string,
  (page: Page, engine: TestEngine) => Promise<{ url: string; client: Page | FrameLocator }>
> = {
  async 'on the engine’s own computer'(page, { url }) {
    await page.goto(url);
    return { url, client: page };
  },
  // Differs from the entry above only in the tma parameter. The page is opened directly, so the
  // client is the page itself and not a frame.
  async 'as a Mini App on the engine’s own computer'(page, { url }) {
    await page.goto(`${url}/?tma=1`);
    return { url, client: page };
  },
  'on a paired device in the home network': (page, engine) =>
    pairPage(`http://${LAN_ADDRESS}:${engine.port}`, page, engine),
  async 'at a public host name'(page, engine) {
    const { url } = await startHttpsProxy(engine, PUBLIC_HOST);
    return pairPage(url, page, engine);
  },
  // Needs the HTTPS proxy first, because its address is what the Telegram page is given. The link
  // code from the first request must be completed before the client opens, so that the account is
  // already linked when the frame loads.
  async 'inside Telegram'(page, engine) {
    const { url } = await startHttpsProxy(engine, PUBLIC_HOST);
    const { linkCode } = await post(engine, 'auth/telegram-miniapp', {
      initData: createLaunchData(),
    });
    await post(engine, 'auth/telegram-miniapp/link/complete', { linkCode });
    const telegram = new TelegramWeb(page, url);
    await telegram.open();
    return { url, client: telegram.app };
  },
};

/** Records the responses that pages without an origin get, except for the sandbox's own files. */
function recordForeignResponses(context: BrowserContext): string[] {
  const answers: string[] = [];
  context.on('response', (answer) => {
    const request = answer.request();
    // Navigations and service worker requests have to leave here, because request.frame() on the
    // next line can throw for them.
    if (request.isNavigationRequest() || request.serviceWorker()) return;
    const isSandboxed = /^about:srcdoc|\/s\/|\/canvas\.v/.test(request.frame().url());
    const isOwn = /^blob:null|^https?:\/\/[^/]+\/v1\//.test(answer.url());
    if (isSandboxed && !isOwn) answers.push(answer.url());
  });
  return answers;
}

// The tests are registered while the file loads, one for each key. The key becomes the start of
// the title, so it must read well there.
for (const [place, open] of Object.entries(entryPoints)) {
  test(`${place}, a live app and a published page cannot reach the engine or the client`, async ({
    page,
    context,
    engine,
  }) => {
    const { url, client } = await open(page, engine);
    // Recording starts only after this wait, and the later steps need a client that is signed in.
    await expect(client.locator('#tolva-composer')).toBeVisible();
    const html = hostilePage(url);
    const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
    const message = { text: 'Here it is.', html: { html, title: 'Trip' } };
    await engine.control({ do: 'say', botId: bots[0]?.id, message });
    const answers = recordForeignResponses(context);

    const card = client.getByRole('region', { name: 'Trip' });
    await card.getByRole('button', { name: 'Run' }).click();
    // The first locator finds the marked outer frame, and the second finds the frame inside it,
    // where the app's own document is.
    const app = card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
    await expectNoBreach(app);

    const published = { title: 'Trip', html, ttl: '24h', brandMode: 'tolva' };
    const { share } = await post(engine, 'canvas/share', published);
    const visit = await context.newPage();
    await visit.goto(`${url}/s/${share.id}`);
    await expectNoBreach(visit.frameLocator('iframe'));
    // The published page, which shows the app in a frame, has no origin either. The same is true
    // of the page that runs apps in the client.
    expect(await visit.evaluate(() => window.origin)).toBe('null');
    await visit.goto(`${url}/canvas.v3.html`);
    // For a page without an origin, window.origin is the string 'null' and not the value null,
    // hence the quotes.
    expect(await visit.evaluate(() => window.origin)).toBe('null');
    expect(answers).toEqual([]);
  });
}

test.describe('on a LAN address without a domain name', () => {
  // engineEnv is replaced as a whole, so neither the public host name nor the bot token from the
  // top of the file reaches this engine.
  test.use({
    engineEnv: { TOLVA_PACE: 'fast', TOLVA_HOSTS: LAN_ADDRESS },
    viewport: { width: 1440, height: 900 },
  });

  test('a paired device opens an app template and shares it in the home network', async ({
    page,
    browser,
    engine,
  }) => {
    await pairPage(`http://${LAN_ADDRESS}:${engine.port}`, page, engine);
    await page.getByRole('button', { name: 'Add to message' }).click();
    await page.getByRole('menuitem', { name: /^My tools/ }).click();
    await page.getByRole('tab', { name: 'Templates' }).click();
    const template = page.getByRole('listitem').filter({ hasText: 'Hotel comparison' });
    await template.getByRole('button', { name: 'Open' }).click();
    const canvas = page.locator('.canvas-seq70');
    const app = canvas.frameLocator('iframe').frameLocator('iframe');
    await expect(app.getByRole('heading', { name: 'Hotel Brisa' })).toBeVisible();

    await canvas.getByRole('button', { name: 'Share' }).click();
    const dialog = page.getByRole('dialog', { name: 'Share' });
    await expect(dialog.getByText('The page opens only on your home network.')).toBeVisible();
    await dialog.getByLabel(/^PIN/).fill('Oslo7');
    await dialog.getByRole('button', { name: 'Create link' }).click();
    // The link is the value of a text box, so it has to be read as input and not as text.
    const address = await dialog.getByRole('textbox', { name: 'Link' }).inputValue();

    // The starting state is passed explicitly, so the visitor does not depend on any configured
    // default and brings nothing from the paired device.
    const visitor = await browser.newContext({ storageState: strangerState });
    const visit = await visitor.newPage();
    await visit.goto(address);
    await visit.getByLabel('PIN').fill('Oslo7');
    await visit.keyboard.press('Enter');
    // One frame is enough here, while the same template needed two inside the client.
    const shared = visit.frameLocator('iframe');
    await expect(shared.getByRole('heading', { name: 'Hotel Brisa' })).toBeVisible();
    expect(await visitor.cookies()).toEqual([]);
  });
});
