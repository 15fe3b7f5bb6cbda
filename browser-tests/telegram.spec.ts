/*
 * Tests the client as a Telegram Mini App: linking an account, opening pages by a start parameter,
 * and the main and Back buttons. Most tests use the telegram fixture, which shows the client in a
 * frame as Telegram's web page does, while signInOwner acts as the same person in an ordinary
 * browser. The tests with a linked account do the linking by requests in a hook and then go
 * straight to their subject. The last group opens the client without a frame and sends it
 * Telegram's events directly.
 */
import { createLaunchData, testBotToken } from '../local-engine/people/testTelegram';
import { findChromium, headlessSwitches } from '../scripts/browser.mjs';
import { test as base, expect } from './engine';
import { expectAccessible } from './expectAccessible';
import { TelegramWeb } from './telegramWeb';

/**
 * Adds a fixture built from the page and the engine URL of the same test. Playwright creates it
 * only for tests or hooks that ask for it.
 */
const test = base.extend<{ telegram: TelegramWeb }>({
  telegram: async ({ page, engine }, use) => use(new TelegramWeb(page, engine.url)),
});
// If findChromium finds no browser, executablePath becomes undefined and Playwright uses its own.
test.use({
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  engineEnv: { TOLVA_PACE: 'fast', TOLVA_SIGN_IN: '1', TOLVA_TELEGRAM_BOT: testBotToken },
  // The default of most browsers: a page in a foreign frame gets no storage and only partitioned
  // cookies.
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [...headlessSwitches, '--test-third-party-cookie-phaseout'],
  },
  // Telegram's page has a public origin, so it needs this permission to reach the engine on this
  // computer.
  permissions: ['local-network-access'],
});

const composer = '#tolva-composer';

/** Sends requests as the owner, who is signed in in the browser but not inside Telegram. */
async function signInOwner({ page }: TelegramWeb, url: string, readCode: () => Promise<string>) {
  // Requests made through page.request share their cookies with all pages of the browser context.
  // A sign-in done here therefore also counts in a window that is already open. The path is passed
  // as the message, so a failure names the request.
  const post = async (path: string, data: object) => {
    const answer = await page.request.post(`${url}/api/${path}`, { data });
    expect(answer.ok(), path).toBe(true);
    return answer.json();
  };
  const email = 'anna@example.org';
  await post('auth/email/start', { email });
  // The code is read only after the first request has caused it to be sent. This is why readCode
  // is a function and not a ready string.
  await post('auth/email/verify', { email, code: await readCode() });
  return post;
}

test('links an account from Telegram and the browser, and chats without page storage', async ({
  telegram,
  context,
  engine,
}) => {
  const { app, mainButton } = telegram;
  await telegram.open();
  const code = await app.locator('[data-tma73-link-code]').innerText();
  await expect(mainButton).toHaveText('Link in Tolva');
  // The wait begins before the click, so a window that opens at once is not missed.
  const opened = context.waitForEvent('page');
  await mainButton.click();

  const browser = await opened;
  const dialog = browser.getByRole('dialog', { name: 'Link Telegram' });
  await expect(dialog.locator('code')).toHaveText(code);
  // The address must end after the slash, so nothing of the link's parameters may stay in it.
  await expect(browser).toHaveURL(`${engine.url}/`);
  const link = dialog.getByRole('button', { name: 'Link', exact: true });
  // Nobody is signed in yet, so this press must only ask for a sign-in.
  await link.click();
  await expect(dialog).toContainText('Sign in to Tolva in this window first');
  await signInOwner(telegram, engine.url, () => engine.readEmailedCode());
  // The first press only shows whose code it is.
  await expect(dialog).not.toContainText('@anna');
  await link.click();
  await expect(dialog).toContainText('Telegram account: @anna');
  // After a reload, the dialog asks the same question again and shows the account by itself.
  await browser.reload();
  await expect(dialog).toContainText('Telegram account: @anna');
  await link.click();
  await expect(browser.getByRole('dialog', { name: 'Telegram linked' })).toBeVisible();
  await browser.close();

  // The Mini App closes itself, and the new session is tested by opening it again.
  await app.getByRole('button', { name: 'Done — reopen the Mini App' }).click();
  await expect(telegram.page.locator('iframe')).toHaveCount(0);
  await telegram.open();
  await app.locator(composer).fill('Good morning');
  await app.locator(composer).press('Enter');
  await expect(app.locator('.message--assistant').last()).toContainText('Good to see you');

  // The frame has no storage, and must still show the same chat after a reload.
  await telegram.page.frames()[1]?.evaluate(() => window.location.reload());
  await expect(app.locator('.message--user').last()).toContainText('Good morning');
  await expect(app.getByRole('tab', { name: 'More' })).toBeVisible();
});

test('a page outside Telegram cannot show the client in a frame', async ({ telegram, page }) => {
  // The wait begins before the frame is opened. The browser reports the refusal in its console,
  // and the test ends only when that message has come.
  const refused = page.waitForEvent('console', (entry) => /frame-ancestors/.test(entry.text()));
  await telegram.open('', 'https://elsewhere.example');
  await refused;
});

test.describe('with a linked account', () => {
  // Filled by the hook before each test, so the tests below can send requests as the owner.
  let post: (path: string, data: object) => Promise<Record<string, string>>;
  test.beforeEach(async ({ telegram, engine }) => {
    // The launch data gives a link code for the Telegram user, and the owner's session then
    // confirms that code. Both sides are linked without going through the pages.
    post = await signInOwner(telegram, engine.url, () => engine.readEmailedCode());
    const { linkCode } = await post('auth/telegram-miniapp', { initData: createLaunchData() });
    await post('auth/telegram-miniapp/link/complete', { linkCode });
  });

  test('runs a routine once with the main button', async ({ telegram, page, engine }) => {
    const { bots } = await (await page.request.get(`${engine.url}/api/bots`)).json();
    const schedule = { type: 'cron', expression: '0 7 * * *' };
    await post('routines', { name: 'Morning', prompt: 'hello', botId: bots[0].id, schedule });
    const { app, mainButton, backButton } = telegram;
    await telegram.open('tasks');
    const routine = app.locator('[data-tma73-routine]');
    await routine.click();
    await expect(mainButton).toHaveText('Run now');
    // A double click sends two presses in quick succession, and the list of runs must still
    // contain one entry.
    await mainButton.dblclick();
    await expect(routine).toContainText('Started');
    const { runs } = await (await page.request.get(`${engine.url}/api/routines`)).json();
    expect(runs).toHaveLength(1);
    // Back works in steps. The first press leaves the chosen routine, which hides the main button,
    // and the second returns to the chat, where the Back button itself is hidden.
    await backButton.click();
    await expect(mainButton).toBeHidden();
    await backButton.click();
    await expect(app.locator(composer)).toBeVisible();
    await expect(backButton).toBeHidden();
  });

  test('takes over a computer, and the Back button returns to the list', async ({
    telegram,
    engine,
  }) => {
    const computer = {
      computerId: 'c1',
      type: 'cloud_computer',
      label: 'Office',
      status: 'online',
    };
    const body = { computers: [computer] };
    // The list of computers is a prepared answer, so no real computer is needed. The high number
    // of times covers repeated requests for the list.
    await engine.control({ do: 'answer', path: '/api/computers', times: 99, status: 200, body });
    const { app, mainButton, backButton } = telegram;
    await telegram.open('screens');
    const row = app.locator('[data-tma73-computer]');
    await row.click();
    await expect(mainButton).toHaveText('Take over');
    await mainButton.click();
    await expect(app.getByTestId('t21-live')).toBeVisible();
    // Back must lead from the live view to the list, with the same computer still chosen, and not
    // straight to the chat.
    await backButton.click();
    await expect(row).toHaveAttribute('aria-pressed', 'true');
    await expect(mainButton).toHaveText('Take over');
  });

  test('a link opens a bot, and the link of an unknown canvas shows an error', async ({
    telegram,
  }) => {
    const { id } = await post('bots', { name: 'Gardener' });
    const { app } = telegram;
    // The start parameter carries the kind of target and its id, here the bot that was just
    // created.
    await telegram.open(`bot_${id}`);
    await expect(app.getByRole('button', { name: 'Gardener', pressed: true })).toBeVisible();
    await telegram.open('canvas_unknown');
    await expect(app.getByRole('status')).toContainText("Couldn't find this canvas");
  });
});

test('links Telegram by a code typed on the computer, and refuses an expired one', async ({
  telegram,
  page,
  engine,
}) => {
  // This sign-in also covers the page opened below, which has to confirm the link as the owner.
  const post = await signInOwner(telegram, engine.url, () => engine.readEmailedCode());
  const initData = createLaunchData({ username: '', firstName: '@anna' });
  const { linkCode } = await post('auth/telegram-miniapp', { initData });
  // This part takes place on a computer, so the phone size is replaced before the page is opened.
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.goto(engine.url);
  await expect(page.locator(composer)).toBeEnabled();
  await page.keyboard.press('Control+,');
  await page.getByRole('button', { name: 'Link Telegram' }).click();
  const field = page.getByLabel('Link code');
  // A code that was not issued in this test, which the page must refuse with an error in place.
  await field.fill('ABCD-EFGH-JKMN');
  await field.press('Enter');
  await expect(page.getByRole('alert')).toContainText('The code has expired');
  await expectAccessible(page, '.app-modal:has(form)');
  // People may type the code in small letters and with spaces: "ABCD-EFGH" would become "abcd
  // efgh". Both forms must be accepted as the same code.
  const code = linkCode.toLowerCase().replaceAll('-', ' ');
  const account = page.getByText('Telegram account: “@anna” (no username)');
  await field.fill(code);
  await field.press('Enter');
  await expect(account).toBeVisible();
  // The account belongs to its code only.
  await field.fill(`${code}x`);
  await expect(account).toBeHidden();
  // The account of this code has already been shown once, so a single Enter now completes the
  // link.
  await field.fill(code);
  await field.press('Enter');
  await expect(page.getByRole('dialog', { name: 'Telegram linked' })).toBeVisible();
});

test.describe('outside Telegram', () => {
  // This replaces the whole engineEnv from above and does not add to it. The two values that are
  // still needed are repeated, and the sign-in setting is left out.
  test.use({ engineEnv: { TOLVA_PACE: 'fast', TOLVA_TELEGRAM_BOT: testBotToken } });

  test('each entry of the More tab opens its page, and the Back button of Telegram returns', async ({
    page,
    engine,
  }) => {
    await page.goto(`${engine.url}/?tma=1`);
    await expect(page.locator(composer)).toBeEnabled();
    await page.getByRole('tab', { name: 'More' }).click();
    // Locators search only when they are used, so they can be listed here before their pages
    // exist. "as const" keeps each pair a tuple, which gives row and opened their own types.
    for (const [row, opened] of [
      ['Connectors', page.getByPlaceholder('Search across apps and skills')],
      ['Memory', page.getByRole('dialog', { name: 'Memory' })],
      ['Profile & account', page.getByRole('button', { name: 'Sign out or switch accounts' })],
      ['Limits', page.getByRole('tabpanel', { name: 'Spending and limits' })],
    ] as const) {
      await page.getByRole('button', { name: row }).click();
      await expect(opened).toBeVisible();
      // Telegram's own script receives events from the app through this function. Calling it
      // directly acts like a press of the Back button, and the cast only tells TypeScript about
      // the global object.
      await page.evaluate(() => {
        const { Telegram } = window as unknown as {
          Telegram: { WebView: { receiveEvent(name: string): void } };
        };
        Telegram.WebView.receiveEvent('back_button_pressed');
      });
      await expect(page.getByRole('heading', { name: 'More', level: 1 })).toBeVisible();
    }

    // A dialog can open at any time. After it is closed, the tabs must still work.
    await page.evaluate(() => window.dispatchEvent(new Event('tolva:open-memory-590')));
    const dialog = page.getByRole('dialog', { name: 'Memory' });
    await dialog.getByRole('button', { name: 'Close' }).click();
    await page.getByRole('tab', { name: 'Tasks' }).click();
    await expect(page.getByRole('heading', { name: 'Tasks', level: 1 })).toBeVisible();
  });

  // The loop runs when the tests are collected and creates a separate test for each theme.
  for (const theme of ['dark', 'light']) {
    test(`the Telegram view has no serious accessibility faults in the ${theme} theme`, async ({
      page,
      engine,
    }) => {
      // The function runs in the browser and cannot see the variables of the test, so the theme is
      // passed as an argument.
      await page.addInitScript((chosen) => {
        localStorage.setItem('tolva-2a-ui-theme', chosen);
      }, theme);
      await page.goto(`${engine.url}/?tma=1`);
      await expect(page.locator(composer)).toBeEnabled();
      await expectAccessible(page, '.tma73-top');
      for (const name of ['Tasks', 'Screens', 'Canvas', 'More']) {
        await page.getByRole('tab', { name }).click();
        await expect(page.getByRole('heading', { name, level: 1 })).toBeVisible();
        await expectAccessible(page, '.tma73-panel');
      }
      await expectAccessible(page, '.tma73-tabs');

      // A refused session together with the answer "link_required" leads to the page with the link
      // code. Both answers are repeated up to nine times, in case the client asks more than once,
      // and the reload makes it ask again.
      const session = { do: 'answer', path: '/api/auth/session', times: 9, status: 401 };
      await engine.control(session);
      // The time is in milliseconds and lies in the year 2096, so the code does not expire during
      // the test.
      const body = { status: 'link_required', linkCode: 'ABCD-EFGH', expiresAt: 4e12 };
      const path = '/api/auth/telegram-miniapp';
      await engine.control({ do: 'answer', path, times: 9, status: 200, body });
      await page.reload();
      await expect(page.getByText('ABCD-EFGH')).toBeVisible();
      await expectAccessible(page, '.tma73-gate');
    });
  }
});
