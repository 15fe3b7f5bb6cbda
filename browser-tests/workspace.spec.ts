/*
 * Tests the whole page as a person uses it: windows and focus, language and theme, speed with many
 * bots, touch on a phone, and devices of an account. Most tests open the page with
 * `openWorkspace`, which waits until a message can be typed. They prepare or disturb the engine
 * through `engine.control` and then check what the page shows. Text labels are part of the checks,
 * so a changed wording can fail them.
 */
import type { APIRequestContext, Locator, Page } from '@playwright/test';
import { getCenter } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface BotSummary {
  id: string;
  name: string;
  threadId: string;
}

/**
 * The thread ids are needed as well as the bot ids, because the page marks its chat feeds with
 * them.
 */
const listBots = async (engine: TestEngine) =>
  (await engine.read<{ bots: BotSummary[] }>('/api/bots?messages=1')).bots;

const field = (page: Page) => page.locator('#tolva-composer');
/**
 * Opens windows that have no button in the tested view. The name is passed as an argument because
 * the function runs in the browser and cannot see variables of the test.
 */
const sendEvent = (page: Page, name: string) =>
  page.evaluate((type) => window.dispatchEvent(new CustomEvent(type)), name);

async function openWorkspace(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
}

test('shows one window at a time, and returns the focus to its opener', async ({
  page,
  engine,
}) => {
  await openWorkspace(page, engine);
  const open = page.getByRole('dialog');
  // Each entry lists the ways to open one window. Where there is no button, the message field
  // serves as the opener that must get the focus back.
  const windows = [
    { name: 'Settings', button: 'Open settings', key: 'Control+,', event: 'tolva:open-settings' },
    { name: 'Memory', button: 'Tools and memory', event: 'tolva:open-memory-590' },
    { name: 'Files', event: 'tolva:open-workspace-files-590' },
    { name: 'Waiting for you', button: 'Inbox' },
    { name: 'Bot settings', button: 'Open Tolva profile' },
    { name: 'Connect to your Tolva', event: 'tolva:open-phone-pairing' },
  ];
  for (const { name, button, key, event } of windows) {
    const opener = button ? page.getByRole('button', { name: button, exact: true }) : field(page);
    // These are functions, so nothing opens while the list is built. A way that an entry lacks
    // becomes `undefined` and is skipped below.
    const ways = [
      button && (() => opener.click()),
      key && (() => page.keyboard.press(key)),
      event && (() => sendEvent(page, event)),
    ];
    for (const openIt of ways) {
      if (!openIt) continue;
      // A key or an event does not move the focus by itself, so it is placed on the opener first.
      // Otherwise the last check of the loop would have nothing to compare with.
      await opener.focus();
      await openIt();
      await expect(open).toHaveAccessibleName(name);
      // Counts the dialogs that contain the focus. It would be 0 if the focus had stayed behind
      // the window, and 2 if one dialog were nested in another.
      await expect(page.locator(':is(dialog, [role="dialog"]):focus-within')).toHaveCount(1);
      await page.keyboard.press('Escape');
      await expect(open).toHaveCount(0);
      await expect(opener).toBeFocused();
    }
  }

  // A requested window replaces the open one.
  await field(page).focus();
  // All of these windows have an event. Settings comes twice, so a window that was replaced must
  // also be able to open again.
  for (const name of ['Settings', 'Files', 'Connect to your Tolva', 'Settings']) {
    const asked = windows.find((one) => one.name === name);
    await sendEvent(page, asked?.event ?? '');
    await expect(open).toHaveAccessibleName(name);
    await expect(open).toHaveCount(1);
  }
  // One press must be enough, and the focus must return to the message field rather than to
  // something in a window that was replaced.
  await page.keyboard.press('Escape');
  await expect(open).toHaveCount(0);
  await expect(field(page)).toBeFocused();
});

test('the chosen language and theme are kept after a reload', async ({ page, engine }) => {
  // The page gets the same time as the engine, before it loads. By then the last message is old
  // enough for its row to show a date instead of a time of day.
  await page.clock.setSystemTime(await engine.advanceToNoon(3));
  await openWorkspace(page, engine);
  const row = page.locator('[data-r18-sb-row]').first();
  // Matches an English date such as "Jun 5". After the change of language, the same element must
  // read like "5 июн.".
  await expect(row.locator('time')).toHaveText(/^[A-Z][a-z]{2} \d+$/);
  await page.getByRole('button', { name: 'Open settings' }).click();
  await page.getByRole('button', { name: /^Language/ }).click();
  await page.getByRole('button', { name: 'Русский' }).click();
  // The window is found by its Russian name before any reload, so the language must change at
  // once.
  await expect(page.getByRole('dialog', { name: 'Настройки' })).toBeVisible();
  await expect(page.locator('[data-r20b-model-pill]')).toHaveText('Учебная');
  await page.locator('[data-r18-settings-back]').click();
  await page.getByRole('button', { name: /^Оформление/ }).click();
  await page.getByRole('button', { name: /^Светлая/ }).click();

  // The reload discards what the page held in memory, so the following checks can pass only with
  // stored choices.
  await page.reload();
  await expect(page.locator('html')).toHaveAttribute('lang', 'ru');
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light');
  await expect(field(page)).toHaveAttribute('placeholder', 'Сообщение боту Tolva…');
  await expect(row.locator('time')).toHaveText(/^\d+ [а-я]{3,4}\.?$/);
});

/**
 * Waits for the next event of this type. Returns how many frames it then takes until exactly
 * `count` elements match the selector.
 */
const countFramesUntil = (page: Page, type: string, selector: string, count: number) =>
  page.evaluate(
    ([type, selector, count]) =>
      new Promise<number>((resolve) => {
        // The frames are counted inside the page, because messages between the test and the
        // browser could take longer than a frame. Call this without `await`, perform the action,
        // and only then await the result. Awaiting it first would wait for an event that the test
        // has not caused yet.
        let frames = 0;
        const countFrame = () => {
          // If the event handler itself changes the page, the first frame already sees it and the
          // result is 1. A change that is ready one frame later gives 2.
          frames += 1;
          const isComplete = document.querySelectorAll(selector).length === count;
          // Gives up after 101 frames and returns that number, so a slow page exceeds the caller's
          // limit instead of blocking the test.
          if (isComplete || frames > 100) resolve(frames);
          else requestAnimationFrame(countFrame);
        };
        const start = () => requestAnimationFrame(countFrame);
        // Capturing on `window` runs before the handlers of the elements inside, so the count
        // starts before they react, even if they stop the event.
        window.addEventListener(type, start, { once: true, capture: true });
      }),
    [type, selector, count] as const,
  );

test.describe('with sixty bots', () => {
  // The animated faces would take more time than the measured actions.
  test.use({ contextOptions: { reducedMotion: 'reduce' } });

  test('loads the page, opens chats and filters lists without delay', async ({ page, engine }) => {
    test.slow();
    const session = await page.context().newCDPSession(page);
    // Measures processor time, which excludes the time that the page waits on a busy machine.
    await session.send('Performance.enable', { timeDomain: 'threadTicks' });
    // If the browser did not report the metric, both measurements would be 0. The test would then
    // fail, since 0 is not less than 4 × 0.
    const measureOpening = async () => {
      await openWorkspace(page, engine);
      await expect(page.locator('.message').first()).toBeVisible();
      const { metrics } = await session.send('Performance.getMetrics');
      return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
    };
    // The lower of two measurements, because other processes of the machine also slow down the
    // page.
    const measureLeastWork = async () => Math.min(await measureOpening(), await measureOpening());
    // Measured before the engine is filled, so the limit adapts to the machine: if the usual work
    // takes 0.5 seconds, the full workspace must stay below 2.
    const usualWork = await measureLeastWork();
    await engine.control({ do: 'populate', bots: 60, threads: 2000 });
    expect(await measureLeastWork()).toBeLessThan(4 * usualWork);

    const bots = await listBots(engine);
    const seen = bots[0];
    const other = bots.find(({ name }) => name === 'Ada');
    const rowOf = (bot?: BotSummary) =>
      page.locator(`[data-r18-sb-row="${bot?.id}"] button`).first();
    const feedOf = (bot?: BotSummary) => `.chat-feed[data-thread574="${bot?.threadId}"]`;
    await rowOf(other).click();
    await expect(page.locator(`${feedOf(other)} .message`).first()).toBeVisible();
    // From here on the engine delays messages by three seconds. The chat can therefore appear
    // within two frames only if the page shows messages that it already has.
    await engine.control({ do: 'delay', path: '/api/threads/*/messages', ms: 3000, times: 9 });
    // Counting begins before the click on the next line but is awaited after it. The selector
    // includes the thread, so messages of the other chat do not count.
    const shown = countFramesUntil(page, 'click', `${feedOf(seen)} .message:first-of-type`, 1);
    await rowOf(seen).click();
    expect(await shown).toBeLessThanOrEqual(2);

    await page.getByRole('button', { name: 'Advanced' }).click();
    await rowOf(other).click();
    const notes = page.locator('.advanced-thread', { hasText: 'Notes' });
    await expect(notes.first()).toBeVisible();
    // Remembers how many matching threads the page lists on its own, to compare with the number
    // after the engine's search.
    const known = await notes.count();
    // The filter is complete once no listed thread lacks "Notes" in its title. The attribute is
    // compared with its capital letter, although the search text is in lower case.
    const sorted = countFramesUntil(page, 'input', '.advanced-thread:not([title*="Notes"])', 0);
    await page.getByRole('searchbox').fill('notes');
    expect(await sorted).toBeLessThanOrEqual(2);
    // The engine's search then adds the matching threads that the page has not loaded.
    await expect.poll(() => notes.count()).toBeGreaterThan(known);

    await page.setViewportSize({ width: 390, height: 844 });
    await page.getByRole('button', { name: 'Bots and threads' }).click();
    // These are the sixty added bots and the three that were there before.
    await expect(page.locator('[data-r18-bot-row]')).toHaveCount(63);
    const found = countFramesUntil(page, 'input', '[data-r18-bot-row]', 6);
    await page.getByRole('textbox', { name: 'Search' }).fill('kitchen');
    expect(await found).toBeLessThanOrEqual(2);
  });
});

/**
 * Both languages need the same keys, because the phone test picks one set and uses it for every
 * step. The inbox labels include the number 1, so they match only with exactly one unread item.
 */
const labels = {
  en: {
    bots: 'Bots and threads',
    unpin: 'Unpin',
    pin: 'Pin',
    more: 'Actions · Otto',
    main: 'Main model',
    backup: 'Backup 1',
    save: 'Save',
    saved: 'Saved',
    model: 'Practice · Practice',
    quickModel: 'Practice · Practice Quick',
    newThread: 'New thread',
    inbox: 'Inbox, 1 unread',
    back: 'Back to chat',
    waiting: 'Waiting for you',
  },
  ru: {
    bots: 'Боты и диалоги',
    unpin: 'Открепить',
    pin: 'Закрепить',
    more: 'Действия · Otto',
    main: 'Основная модель',
    backup: 'Резерв 1',
    save: 'Сохранить',
    saved: 'Сохранено',
    model: 'Учебная · Учебная',
    quickModel: 'Учебная · Быстрая учебная',
    newThread: 'Новый диалог',
    inbox: 'Входящие, непрочитанных: 1',
    back: 'Назад в чат',
    waiting: 'Ждёт вашего ответа',
  },
};

/** Holds a finger on an element until another element appears. */
async function holdFinger(page: Page, element: Locator, awaited: Locator): Promise<void> {
  // Playwright's `tap` lifts the finger at once, so the touch is sent through the browser's
  // debugging protocol instead.
  const middle = await getCenter(element);
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', [middle]);
  // The finger stays down until the awaited element is visible, so no duration of the long press
  // is fixed here.
  await expect(awaited).toBeVisible();
  // The list has the fingers that still touch the screen, so it is empty when the last one is
  // lifted.
  await touch('touchEnd', []);
  await session.detach();
}

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  for (const language of ['en', 'ru'] as const) {
    test(`pins bots, changes their models and opens them by touch (${language})`, async ({
      page,
      engine,
    }) => {
      const word = labels[language];
      // Without `exact`, "Pin" would also match the button "Unpin".
      const press = (name: string) => page.getByRole('button', { name, exact: true }).tap();
      // Runs at each load, so the language is also set after the reload near the end of the test.
      await page.addInitScript((lang) => localStorage.setItem('tolva.ui.lang', lang), language);
      const otto = (await listBots(engine)).find(({ name }) => name === 'Otto');
      const card = {
        title: 'Paint it?',
        options: ['Yes'],
        requestId: 'q',
        requestType: 'question',
      };
      const message = { text: 'Paint the fence?', card };
      // The question is sent before the page opens. It is the one unread item that the inbox
      // button must announce later.
      await engine.control({ do: 'say', botId: otto?.id, message });
      await openWorkspace(page, engine);

      await press(word.bots);
      const pins = page.locator('[data-r18-pinned] button');
      const actions = page.getByRole('dialog', { name: 'Otto', exact: true });
      await holdFinger(page, pins.filter({ hasText: 'Otto' }), actions);
      // The button changes its name with each press, so every step can succeed only after the one
      // before. Otto starts pinned and ends unpinned, which leaves two names.
      await press(word.unpin);
      await press(word.pin);
      await press(word.unpin);
      await page.keyboard.press('Escape');
      await expect(pins).toHaveText(['Tolva', 'Mira']);

      await press(word.more);
      await page.getByLabel(word.main).selectOption(word.quickModel);
      await page.getByLabel(word.backup).selectOption(word.model);
      await press(word.save);
      await expect(page.getByText(word.saved, { exact: true })).toBeVisible();
      await page.keyboard.press('Escape');

      // The on-screen keyboard covers half of the page while the user searches. The inbox must
      // open from the other half.
      await page.locator('[data-mv4-dock-search] input').tap();
      // The lower viewport takes the place of the keyboard: 500 of the 844 pixels remain.
      await page.setViewportSize({ width: 390, height: 500 });
      await press(word.inbox);
      await page.setViewportSize({ width: 390, height: 844 });
      const inbox = page.locator('[data-mobile-inbox-w1]');
      await expect(inbox).toContainText(word.waiting);
      await press(word.back);
      await expect(inbox).toHaveCount(0);

      await press(word.bots);
      // Holding a row of the list must open the same actions as holding a pinned bot did above.
      await holdFinger(
        page,
        page.locator(`[data-r18-bot-row="${otto?.id}"] button`).first(),
        actions,
      );
      await press(word.newThread);
      await expect(page.locator('.chat-bot-pill')).toContainText(word.newThread);
      await expect(page.locator('.chat-bot-pill')).toContainText('Otto');
      await page.reload();
      await press(word.bots);
      await expect(pins).toHaveText(['Tolva', 'Mira']);
      // A document wider than the window would let the phone scroll sideways.
      const isWider = () => document.documentElement.scrollWidth > window.innerWidth;
      expect(await page.evaluate(isWider)).toBe(false);
    });
  }
});

test.describe('with an account', () => {
  test.use({ engineEnv: { TOLVA_SIGN_IN: '1' } });

  /** Signs in on another device of the same person. */
  async function signInElsewhere(request: APIRequestContext, engine: TestEngine) {
    const post = async (path: string, data: object = {}) => {
      const answer = await request.post(`${engine.url}/api/${path}`, { data });
      // The path is given as the message, so a failure shows which call was refused.
      expect(answer.ok(), path).toBe(true);
      return answer.json();
    };
    const email = 'anna@example.org';
    await post('auth/email/start', { email });
    await post('auth/email/verify', { email, code: await engine.readEmailedCode() });
    return post;
  }

  test.describe('on an engine with a public address', () => {
    // This value replaces the outer one as a whole, so the sign-in has to be switched on again
    // here.
    test.use({ engineEnv: { TOLVA_SIGN_IN: '1', TOLVA_HOSTS: 'tolva.example.org' } });

    test('pairs another device by a code, and reports unsent messages before the sign-out', async ({
      page,
      browser,
      request,
      engine,
    }) => {
      const post = await signInElsewhere(request, engine);
      const { code: first } = await post('auth/pairing', { scopes: ['client'] });
      await page.goto(`${engine.url}/pair#code=${first}`);
      await expect(field(page)).toBeEnabled();
      const openWindow = async () => {
        await page.getByRole('button', { name: 'More', exact: true }).first().click();
        await page.getByRole('menuitem', { name: 'Sign-in and devices' }).click();
      };
      await openWindow();
      await page.getByRole('button', { name: 'Show a code' }).click();
      // The page itself was loaded from a local address, so this text shows that the engine offers
      // its public host to other devices.
      await expect(page.getByText('Open https://tolva.example.org there')).toBeVisible();
      const code = await page.locator('.session-window__code').innerText();

      // A new context has its own cookies and storage. A second page of the first context would
      // already be signed in.
      const other = await (await browser.newContext()).newPage();
      await other.goto(`${engine.url}/pair`);
      await other.getByLabel('Pairing code').fill(code);
      await other.getByLabel('Pairing code').press('Enter');
      await expect(field(other)).toBeEnabled();
      await other.context().close();
      await page.keyboard.press('Escape');

      // Starts after the pairing, so that it affects just the message below. With 99 failures,
      // repeated attempts fail too and the message stays queued.
      await engine.control({ do: 'answer', path: '/api/bots/*/messages', status: 503, times: 99 });
      await field(page).fill('Not yet');
      await field(page).press('Enter');
      await expect(page.locator('.message--queued')).toBeVisible();
      await openWindow();
      const dialog = page.getByRole('dialog', { name: 'Sign-in and devices' });
      await expect(dialog).toContainText('Not sent yet: 1.');
      await dialog.getByRole('button', { name: 'Log out' }).click();
      await expect(page.getByLabel('Pairing code')).toBeVisible();
    });
  });

  test('a link signs in at once, and a session revoked elsewhere leads back to the sign-in', async ({
    page,
    request,
    engine,
  }) => {
    const post = await signInElsewhere(request, engine);
    // Each call asks for a new code. The test needs two, one for the first sign-in and one after
    // the device was revoked.
    const offer = () => post('auth/pairing', { scopes: ['client'], label: 'Kitchen' });
    await page.goto((await offer()).url);
    await expect(field(page)).toBeEnabled();
    // The code must be gone from the address after the sign-in.
    await expect(page).toHaveURL(`${engine.url}/`);

    // This device may only chat and approve, so no form opens that the engine would reject.
    const reason = 'This device may chat and approve.';
    const notice = page.locator('.app-toast');
    for (const name of ['New Bot', 'New Project Group']) {
      await page.getByRole('button', { name, exact: true }).last().click();
      await expect(notice).toContainText(reason);
      await expect(page.getByRole('dialog')).toHaveCount(0);
      // Dismisses the notice, so that the next round cannot pass with the old one.
      await notice.getByRole('button').click();
    }
    await page.getByRole('button', { name: 'Share thread' }).click();
    const sheet = page.getByRole('dialog', { name: 'Share bot' });
    await expect(sheet).toContainText(reason);
    await expect(sheet.getByRole('button', { name: 'Copy chat link' })).toBeVisible();
    await page.keyboard.press('Escape');

    // Collects the path of each refused request, without its query. At the end, the length minus
    // the number of different paths gives the repetitions: two refusals of one path and one of
    // another make 3 − 2 = 1.
    const refused: string[] = [];
    page.on('response', (answer) => {
      if (answer.status() === 401) refused.push(new URL(answer.url()).pathname);
    });
    const list = await request.get(`${engine.url}/api/tolva-devices`);
    const { devices, current } = await list.json();
    // The list is read by the other device, so `current` is that device and the remaining one is
    // the page.
    const here = devices.find(({ id }: { id: string }) => id !== current);
    await post(`tolva-devices/${here.id}/revoke`);
    const code = page.getByLabel('Pairing code');
    // The page is not reloaded here, so it has to notice the revocation by itself.
    await expect(code).toBeVisible();
    await expect(code).toHaveValue('');
    await code.fill((await offer()).code);
    await code.press('Enter');
    await expect(field(page)).toBeEnabled();
    // When the device is removed, the engine refuses the requests in progress. The page must not
    // repeat them endlessly.
    expect(refused.length - new Set(refused).size).toBeLessThan(10);
  });
});
