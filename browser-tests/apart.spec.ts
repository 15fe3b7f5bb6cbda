/*
 * Checks in a browser that an app's HTML, run live in a chat card and again as a published page,
 * stays cut off from the engine and the client. A table of functions opens the client by different
 * routes; each returns the base address together with the page or frame that holds the client, and
 * a loop turns each entry into a test. Such a test has a bot send a hostile page, runs it in the
 * chat and then publishes the same HTML, while a watcher on the browser context collects
 * unexpected responses. The watcher has to start after the client has loaded and before the app
 * runs. A separate test, with only the home address configured, opens a template on a paired
 * device and shares it with a PIN.
 */
import type { BrowserContext, FrameLocator, Page } from '@playwright/test';
import { createLaunchData, testBotToken } from '../local-engine/people/testTelegram';
import { findChromium, quietBrowser } from '../scripts/browser.mjs';
import { expect, type TestEngine, test } from './engine';
import { expectNoBreach, hostilePage } from './hostilePage';
import { allowSlowApps } from './liveApps';
import { openSecureDoor } from './secureDoor';
import { TelegramWeb } from './telegramWeb';

/** An address in the network at home, without https, and a public name with it. */
const [HOME, PUBLIC] = ['192.168.77.5', 'tolva.test'];
const names = [HOME, PUBLIC].map((name) => `MAP ${name} 127.0.0.1`).join(', ');

// TOLVA_HOSTS lists the same two names as the resolver rules, so a name added to one belongs in
// the other. When no Chromium is found, undefined leaves the choice of browser to Playwright.
test.use({
  ignoreHTTPSErrors: true,
  engineEnv: {
    TOLVA_PACE: 'fast',
    TOLVA_HOSTS: `${HOME},${PUBLIC}`,
    TOLVA_TELEGRAM_BOT: testBotToken,
  },
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [...quietBrowser, `--host-resolver-rules=${names}`],
  },
  permissions: ['local-network-access'],
  serviceWorkers: 'allow',
});
// Covers the test's own page only. Tabs opened later with newPage() do not pass through this hook.
test.beforeEach(({ page }) => allowSlowApps(page));

/** As the owner at the computer. */
async function post(engine: TestEngine, path: string, body: object) {
  const headers = { 'content-type': 'application/json' };
  const init = { method: 'POST', headers, body: JSON.stringify(body) };
  // The request leaves from the test process and not from the browser, so it carries none of the
  // page's cookies. The path comes without a leading slash: 'auth/pairing' becomes
  // /api/auth/pairing.
  const answer = await fetch(`${engine.url}/api/${path}`, init);
  expect(answer.ok, path).toBe(true);
  return answer.json();
}

/**
 * The code travels in the fragment, which a browser does not send with the page request, so a
 * script in the page has to read it. This returns once the page has loaded, so callers must wait
 * for a sign that the client is ready.
 */
async function pairAt(url: string, page: Page, engine: TestEngine) {
  const { code } = await post(engine, 'auth/pairing', { scopes: ['client'] });
  await page.goto(`${url}/pair#code=${code}`);
  return { url, client: page };
}

/** Where people meet the client, each with the right to see the owner's chat. */
const places: Record<
  string,
  (page: Page, engine: TestEngine) => Promise<{ url: string; client: Page | FrameLocator }>
> = {
  async 'the computer itself'(page, { url }) {
    await page.goto(url);
    return { url, client: page };
  },
  async 'the Mini App’s frame at the computer'(page, { url }) {
    await page.goto(`${url}/?tma=1`);
    return { url, client: page };
  },
  'a device at home': (page, engine) => pairAt(`http://${HOME}:${engine.port}`, page, engine),
  async 'a public name'(page, engine) {
    const { url } = await openSecureDoor(engine, PUBLIC);
    return pairAt(url, page, engine);
  },
  // The account is linked before Telegram opens: the first request trades launch data for a link
  // code, and the second completes the link with it. The client is a frame here, which is why the
  // table's type allows a FrameLocator.
  async 'Telegram’s page'(page, engine) {
    const { url } = await openSecureDoor(engine, PUBLIC);
    const { linkCode } = await post(engine, 'auth/telegram-miniapp', {
      initData: createLaunchData(),
    });
    await post(engine, 'auth/telegram-miniapp/link/complete', { linkCode });
    const telegram = new TelegramWeb(page, url);
    await telegram.open();
    return { url, client: telegram.app };
  },
};

/** What pages without an origin were answered, besides the sandbox's own files. */
function watchAnswers(context: BrowserContext): string[] {
  const answers: string[] = [];
  // Listening on the context and not on one page also covers the tab that is opened later for the
  // published page.
  context.on('response', (answer) => {
    const request = answer.request();
    // This check must come before request.frame(), which throws for a service worker's request and
    // can throw for a navigation whose frame is not ready yet.
    if (request.isNavigationRequest() || request.serviceWorker()) return;
    const isApart = /^about:srcdoc|\/s\/|\/canvas\.v/.test(request.frame().url());
    const isOwn = /^blob:null|^https?:\/\/[^/]+\/v1\//.test(answer.url());
    if (isApart && !isOwn) answers.push(answer.url());
  });
  // The caller gets the live array, which keeps filling, so it should be read only after the last
  // step.
  return answers;
}

for (const [place, open] of Object.entries(places)) {
  test(`at ${place} a live app and a published page reach nothing`, async ({
    page,
    context,
    engine,
  }) => {
    const { url, client } = await open(page, engine);
    await expect(client.locator('#tolva-composer')).toBeVisible();
    const html = hostilePage(url);
    const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
    const message = { text: 'Here it is.', html: { html, title: 'Trip' } };
    await engine.control({ do: 'say', botId: bots[0]?.id, message });
    const answers = watchAnswers(context);

    const card = client.getByRole('region', { name: 'Trip' });
    await card.getByRole('button', { name: 'Run' }).click();
    // The app sits two frames deep in the chat, but only one frame deep on the published page
    // below.
    const app = card.frameLocator('[data-sandbox-frame-seq74]').frameLocator('iframe');
    await expectNoBreach(app);

    const published = { title: 'Trip', html, ttl: '24h', brandMode: 'tolva' };
    const { share } = await post(engine, 'canvas/share', published);
    // The new tab shares the context's cookies, so the published page is tested in a browser that
    // also holds the client's session.
    const visit = await context.newPage();
    await visit.goto(`${url}/s/${share.id}`);
    await expectNoBreach(visit.frameLocator('iframe'));
    // Nor has the page around it an origin, or the one that runs apps when it is opened by itself.
    expect(await visit.evaluate(() => window.origin)).toBe('null');
    await visit.goto(`${url}/canvas.v3.html`);
    expect(await visit.evaluate(() => window.origin)).toBe('null');
    // Comparing the list itself, and not its length, makes a failure print the addresses
    // concerned.
    expect(answers).toEqual([]);
  });
}

test.describe('without a public name', () => {
  // This value replaces the engineEnv above as a whole and is not merged with it, so the public
  // name and the bot token are absent here. The launch options still apply.
  test.use({
    engineEnv: { TOLVA_PACE: 'fast', TOLVA_HOSTS: HOME },
    viewport: { width: 1440, height: 900 },
  });

  test('a device opens a template, and shares it with the house', async ({
    page,
    browser,
    engine,
  }) => {
    await pairAt(`http://${HOME}:${engine.port}`, page, engine);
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
    await expect(dialog.getByText('The page opens only in your home network.')).toBeVisible();
    await dialog.getByLabel(/^PIN/).fill('Oslo7');
    await dialog.getByRole('button', { name: 'Create link' }).click();
    const address = await dialog.getByRole('textbox', { name: 'Link' }).inputValue();

    // A context of its own has separate cookies, so the device's pairing does not carry over to
    // the visitor.
    const visitor = await browser.newContext();
    const visit = await visitor.newPage();
    await visit.goto(address);
    await visit.getByLabel('PIN').fill('Oslo7');
    await visit.keyboard.press('Enter');
    const shared = visit.frameLocator('iframe');
    await expect(shared.getByRole('heading', { name: 'Hotel Brisa' })).toBeVisible();
    // Checked last, so it also shows that entering the PIN left no cookie behind.
    expect(await visitor.cookies()).toEqual([]);
  });
});
