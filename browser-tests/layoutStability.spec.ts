/*
 * Checks in a real browser that controls stay where they are while content loads late, panels open
 * or connections fail. There are two ways of measuring. A recorder placed in the page compares the
 * controls from frame to frame and lists the ones that jump, and a helper reads and empties that
 * list after a short wait. Other tests measure chosen elements before and after an action and
 * expect equal boxes. The recorder must be running in the page before the helper reads its list,
 * and delays for late content have to be set before the requests they should slow down.
 */
import type { Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, test } from './engine';
import { holdRequests } from './holdRequests';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

/**
 * The recorder adds this list to the page's window. Each entry holds a control's name and its
 * shift in pixels, such as "Send: 25, 0".
 */
interface WatchedWindow extends Window {
  moved: string[];
}

/** Records each control that moves so far that a click aimed at its centre would miss it. */
function recordMovedControls(): void {
  // Playwright sends the function to the page as source text, so it can use nothing declared
  // outside its own body. That is why the selector and the list are created here and not at the
  // top of the module.
  const pressable = 'a[href], button, input, select, textarea, summary, [role="tab"]';
  const moved: string[] = [];
  // The window and the recorder share one array. A test must empty it in place with splice,
  // because assigning a new array to the window would leave the recorder writing to the old one.
  Object.assign(window, { moved });
  // Keyed by the element itself, so a control that is replaced by a new element starts without an
  // earlier position and is not compared with its predecessor.
  const known = new Map<Element, DOMRect>();
  /** Windows are not clicked while their opening animation runs. */
  const findOpeningWindows = () =>
    document.getAnimations().flatMap((one) => {
      // Opening windows are recognised by a CSS animation whose name ends in "-rise". If a
      // window's opening animation gets another name, its controls are recorded as moving while it
      // opens.
      const isOpening = one instanceof CSSAnimation && /-rise$/.test(one.animationName);
      // An empty array adds nothing to the result of flatMap, so other animations and effects
      // without a target drop out here.
      return isOpening && one.effect instanceof KeyframeEffect ? (one.effect.target ?? []) : [];
    });
  const recordFrame = () => {
    const openingWindows = findOpeningWindows();
    for (const element of document.querySelectorAll(pressable)) {
      // Skipping happens before the position is stored. A control first seen in an opening window
      // therefore gets its baseline once the animation is over.
      if (openingWindows.some((window) => window.contains(element))) continue;
      const box = element.getBoundingClientRect();
      // Hidden, fully transparent, zero-width and disabled controls cannot be pressed, so they are
      // passed over. Their last stored position is kept, and a control that comes back elsewhere
      // is compared with the place where it was last pressable.
      const isSeen = element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
      if (!isSeen || box.width === 0 || element.matches(':disabled')) continue;
      // On first sight the control is compared with itself. Its centre then lies within its own
      // box, so nothing is reported.
      const before = known.get(element) ?? box;
      // Stored in each frame that gets this far, so a jump is reported once and the new place
      // becomes the baseline for the next frame.
      known.set(element, box);
      const [x, y] = [before.x + before.width / 2, before.y + before.height / 2];
      // Tests whether the old centre still hits the control. A button 40 pixels wide at x = 100
      // has its centre at 120. Moved to 115 it spans 115 to 155 and still takes the click, but
      // moved to 125 it is recorded with a shift of 25.
      if (x >= box.left && x <= box.right && y >= box.top && y <= box.bottom) continue;
      // A control that is covered by a window cannot be clicked, so it does not matter if it
      // moves.
      const hit = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
      // The hit may be a child such as an icon, hence contains. There is no hit at all when the
      // new centre lies outside the viewport, so controls that leave the screen are not recorded
      // either.
      if (!hit || !element.contains(hit)) continue;
      const name = element.getAttribute('aria-label') ?? element.textContent;
      moved.push(`${name}: ${Math.round(box.x - before.x)}, ${Math.round(box.y - before.y)}`);
    }
    // The loop asks for the next frame itself and runs until the document goes away, so one start
    // per document is enough.
    requestAnimationFrame(recordFrame);
  };
  requestAnimationFrame(recordFrame);
}

/** Waits for this number of frames: 60 take a second, and longer on a busy machine. */
async function waitForFrames(frames: number): Promise<void> {
  // Runs in the page. The promise's resolve function serves as the frame callback, so each turn of
  // the loop ends with the next frame.
  for (let drawn = 0; drawn < frames; drawn += 1) await new Promise(requestAnimationFrame);
}

/**
 * Waits 45 frames, about three quarters of a second at 60 a second, so that late shifts can still
 * happen. Taking the entries with splice also clears them, so the next call reports only what
 * moved since this one. It fails if the recorder was never started in the page.
 */
async function expectStill(page: Page, place: string): Promise<void> {
  await page.evaluate(waitForFrames, 45);
  const moved = await page.evaluate(() => (window as unknown as WatchedWindow).moved.splice(0));
  // Comparing the whole list with an empty one makes a failure show which controls moved and how
  // far.
  expect(moved, place).toEqual([]);
}

/**
 * Fires a custom event on the page's window, which lets a test open a view without pressing any
 * control. The name and detail travel as an argument because the callback runs in the page and
 * cannot see this scope, so the detail must be serializable.
 */
const dispatchPageEvent = (page: Page, name: string, detail: object = {}) =>
  page.evaluate(([event, data]) => dispatchEvent(new CustomEvent(event, { detail: data })), [
    name,
    detail,
  ] as const);

// The device text is both the title of the group and the value the test checks later to decide
// which elements to expect.
for (const [device, use] of [
  ['in a wide window', { viewport: { width: 1440, height: 900 } }],
  ['on a phone', { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true }],
] as const) {
  test.describe(device, () => {
    test.use(use);

    test('controls do not move once they can be pressed', async ({ page, engine }) => {
      // Triples the time limit, as one test walks through many views and waits 45 frames in each.
      test.slow();
      await engine.control({ do: 'populate', bots: 12, threads: 24 });
      const headers = { origin: engine.url, 'idempotency-key': 'family' };
      const data = { title: 'Family', trustTier: 'family_full', humans: [], bots: [] };
      await page.request.post(`${engine.url}/api/rooms`, { headers, data });
      const { bots } = await engine.read<{ bots: { id: string; threadId: string }[] }>('/api/bots');
      for (const { id: botId, threadId } of bots.slice(1, 5)) {
        await engine.control({ do: 'say', botId, threadId, message: { text: 'Something new' } });
      }
      // Delays the list of rooms, as a slow connection does.
      await engine.control({ do: 'delay', path: '/api/rooms', ms: 900, times: 1 });
      // Starts listening before the page is opened and is awaited later. If it were created after
      // the navigation, the response could already have passed. The request that created the room
      // above is made outside the page and does not count.
      const lateRooms = page.waitForResponse(`${engine.url}/api/rooms`);
      // An init script runs before the page's own scripts in every new document, so the recorder
      // sees the first frames and starts again after the reload further down.
      await page.addInitScript(recordMovedControls);
      await page.goto(engine.url);
      await expect(page.locator('.chat-find590-open')).toBeAttached();
      await expect(page.locator('.composer-voice')).toBeVisible();
      await lateRooms;
      if (device === 'in a wide window') {
        await expect(page.getByRole('tab', { name: 'Team' })).toBeVisible();
      }
      await expectStill(page, 'the first screen');

      await page.getByRole('button', { name: /^Bot workspace: Auto/ }).click();
      const places = page.getByRole('dialog', { name: /^Environment and access/ });
      for (const [choice, outcome] of [
        [/^Chat only/, 'Saved: Chat only'],
        ['Full access', 'Access level saved'],
      ] as const) {
        const radio = places.getByRole('radio', { name: choice });
        // Scrolling shifts every control in the scrolled area, which the recorder cannot tell from
        // a layout shift. So the test scrolls first, gives the recorder two frames to store the
        // new positions, and throws away what it noted. Only then does it click.
        await radio.scrollIntoViewIfNeeded();
        await page.evaluate(waitForFrames, 2);
        await page.evaluate(() => (window as unknown as WatchedWindow).moved.splice(0));
        await radio.click();
        await expect(places.getByText(outcome)).toBeVisible();
        await expectStill(page, outcome);
      }
      await expect(places.getByText('Now: Chat only')).toBeInViewport();
      await page.getByRole('button', { name: 'Dismiss notification' }).click();
      await page.keyboard.press('Escape');

      await dispatchPageEvent(page, 'tolva:open-bots-home-r18');
      await expect(page.getByRole('dialog', { name: 'Bots' })).toBeVisible();
      await expectStill(page, 'all bots');
      await page.keyboard.press('Escape');

      for (const tab of ['node', 'groups', 'voice', 'usage', 'computers', 'devices']) {
        await dispatchPageEvent(page, 'tolva:open-settings', { tab });
        await expect(page.locator('.at-once')).toBeVisible();
        // A count of zero is also true before anything has been drawn, so the visible element is
        // awaited first.
        await expect(page.locator('.is-coming')).toHaveCount(0);
        await expectStill(page, `settings, ${tab}`);
      }
      // The reload gives a fresh document with an empty list and no stored positions, so nothing
      // from the settings carries over into the check of the showcase.
      await page.reload();
      await expect(page.locator('.chat-find590-open')).toBeAttached();
      await dispatchPageEvent(page, 'tolva:r19', { view: 'explore' });
      await expect(page.getByRole('article').first()).toBeVisible();
      await expectStill(page, 'the showcase');
    });
  });
}

for (const [place, look, use] of [
  ['the current look', 'grok', { viewport: { width: 1280, height: 800 } }],
  ['the classic look', 'classic', { viewport: { width: 1100, height: 700 } }],
  [
    'the classic look on a tablet',
    'classic',
    { viewport: { width: 820, height: 1180 }, hasTouch: true },
  ],
] as const) {
  test.describe(`with all columns in ${place}`, () => {
    test.use(use);

    test('content that loads late moves no controls, and the chat keeps its minimum width', async ({
      page,
      engine,
    }) => {
      await engine.control({ do: 'populate', bots: 12, threads: 24 });
      // Both settings must be in storage before the page's scripts start. The look is handed over
      // as an argument, because the callback runs in the page and cannot read the loop variable.
      await page.addInitScript((chosen) => {
        localStorage.setItem('tolva-2b-navigation-mode', 'advanced');
        localStorage.setItem('tolva-r18-ui', chosen);
      }, look);
      await page.addInitScript(recordMovedControls);
      await page.goto(engine.url);
      await expect(page.locator('.advanced-threads')).toBeVisible();
      await expect(page.locator('.conversation-menu-463')).toBeVisible();
      await expect(page.locator('.composer-voice')).toBeVisible();
      if (look === 'classic') {
        await expect(page.locator('.chat-tab')).toBeVisible();
        await expect(page.locator('.help-trigger')).toBeVisible();
        await expect(page.locator('[data-sidebar-profile-r17d]')).toBeVisible();
        const [row, next] = await getStableBoxes(
          page.locator('.bot-list__row').nth(0),
          page.locator('.bot-list__row').nth(1),
        );
        // Measures from the top of one row to the top of the next, so the gap between rows counts
        // as well as the row's height.
        expect(next.top - row.top).toBeLessThan(70);
        const mode = page.locator('.shell-mode-switch');
        // The scroll width exceeds the client width as soon as the content is wider than the
        // switch, so zero means that nothing is cut off.
        expect(await mode.evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0);
      }
      await expectStill(page, place);
      expect((await getStableBoxes(page.locator('.chat-screen')))[0].width).toBeGreaterThanOrEqual(
        380,
      );
    });
  });
}

test('the list of bots stays in place when a bot with threads is opened', async ({
  page,
  engine,
}) => {
  await engine.control({ do: 'populate', bots: 12, threads: 60 });
  await page.goto(engine.url);
  const rows = page.locator('.r18-sb__row');
  await expect(page.locator('[data-folders590-new]')).toBeVisible();
  // Picks the last row that lies wholly within the list, so that clicking it needs no scrolling.
  // With the list ending at 700 and rows of 60 pixels starting at 100, row index 9 ends exactly at
  // 700 and is the one chosen.
  const lastVisible = await page.locator('.r18-sb__list').evaluate((list) => {
    const { bottom } = list.getBoundingClientRect();
    const all = [...list.querySelectorAll('.r18-sb__row')];
    return all.findLastIndex((row) => row.getBoundingClientRect().bottom <= bottom);
  });
  const modes = page.getByRole('group', { name: 'Navigation mode' });
  // The navigation group is measured along with the row, so a change that pushes it away fails the
  // test even if the row stays put.
  const before = await getStableBoxes(rows.nth(lastVisible), modes);
  await rows.nth(lastVisible).click();
  await expect(page.locator('.r18-folders__thread').first()).toBeVisible();
  expect(await getStableBoxes(rows.nth(lastVisible), modes)).toEqual(before);

  // A bot that is opened elsewhere is scrolled into view.
  await rows.last().locator('.r18-sb__select').dispatchEvent('click');
  // A dispatched event does not scroll, whereas an ordinary Playwright click would bring the row
  // into view by itself. The row can therefore only be here because the page scrolled to it.
  await expect(rows.last()).toBeInViewport({ ratio: 0.9 });
  // It stays in view in a lower window, whose footer lies over the list.
  const list = page.locator('.r18-sb__list');
  const footer = page.locator('.r18-sb__foot');
  for (const height of [600, 540, 480]) {
    await page.setViewportSize({ width: 1280, height });
    // The page may need a moment to react to the new height, so the three boxes are measured again
    // together on each try until the condition holds.
    await expect(async () => {
      const [row, around, below] = await getStableBoxes(rows.last(), list, footer);
      // The row must end above whichever comes first, the end of the list or the top of the
      // footer, with one pixel for rounding. If the list ends at 540 and the footer starts at 500,
      // the row has to end before 501.
      expect(row.bottom).toBeLessThan(Math.min(around.bottom, below.top) + 1);
    }).toPass();
  }
});

test('lists that load late on the automations page move no controls', async ({ page, engine }) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  for (const name of ['Orders', 'Visitors', 'Invoices', 'Parcels']) {
    await engine.send('POST', '/api/webhooks', { botId: bots[0]?.id, name, prompt: 'Look' });
  }
  await page.goto(engine.url);
  await expect(page.locator('.chat-find590-open')).toBeAttached();
  // The delay covers one request, so it is set only when the first screen is ready. Set earlier,
  // it could be used up by a request made while the page loads.
  await engine.control({ do: 'delay', path: '/api/webhooks', ms: 700, times: 1 });
  // The document is already loaded, so the recorder is started directly. An init script would take
  // effect only at the next navigation.
  await page.evaluate(recordMovedControls);
  await dispatchPageEvent(page, 'tolva:open-automations-590');
  await expect(page.getByText('Parcels')).toBeVisible();
  await expectStill(page, 'the automations');
});

test('the search field for apps stays in place when nothing is found', async ({ page, engine }) => {
  await page.goto(engine.url);
  await expect(page.locator('.chat-find590-open')).toBeAttached();
  await dispatchPageEvent(page, 'tolva:open-apps-589');
  const field = page.getByRole('searchbox', { name: 'Search across apps and skills' });
  const before = await getStableBoxes(field);
  await field.fill('nothing is called so');
  await expect(page.getByText('Nothing found. Try another search.')).toBeVisible();
  expect(await getStableBoxes(field)).toEqual(before);
});

test('a page of the classic settings opens at its top, and the list of pages does not move', async ({
  page,
  engine,
}) => {
  await page.addInitScript(() => localStorage.setItem('tolva-r18-ui', 'classic'));
  await page.goto(engine.url);
  await expect(page.locator('.chat-find590-open')).toBeAttached();
  await dispatchPageEvent(page, 'tolva:open-settings', { tab: 'storage' });
  await expect(page.locator('.settings-layout__page .is-coming')).toHaveCount(0);
  // Leaves the current page scrolled down, so that the heading of the next page can only come into
  // view if the scroll position is not carried over.
  await page.locator('.settings-layout__page section').last().scrollIntoViewIfNeeded();
  const updates = page.locator('[data-entry="tab updates"]');
  await updates.scrollIntoViewIfNeeded();
  // Started after the entry has been scrolled into view, because that scrolling would count as
  // movement. The two frames that follow let the recorder store the positions before the click.
  await page.evaluate(recordMovedControls);
  await page.evaluate(waitForFrames, 2);
  await updates.click();
  await expect(page.getByRole('heading', { name: 'Version & updates' })).toBeInViewport();
  await expectStill(page, 'the list of pages');
});

test('an event stream that starts late moves no controls', async ({ page, engine }) => {
  await engine.control({ do: 'delay', path: '/api/events', ms: 4000, times: 9 });
  await page.addInitScript(recordMovedControls);
  await page.goto(engine.url);
  await expect(page.locator('.chat-find590-open')).toBeAttached();
  await expect(page.locator('.live-status-pill')).toBeVisible();
  await expectStill(page, 'the first screen');
});

test('the offer to connect a model appears without waiting for the list of models', async ({
  page,
  engine,
}) => {
  // Ten minutes is far longer than the test may run, so the offer cannot be waiting for this
  // answer when it appears.
  await engine.control({ do: 'delay', path: '/api/instances', ms: 600_000, times: 9 });
  await page.goto(engine.url);
  await expect(page.locator('.message').first()).toBeVisible();
  await expect(page.locator('.provider-onboarding')).toBeVisible();
});

test.describe('on a small phone in Russian', () => {
  test.use({ viewport: { width: 360, height: 640 }, isMobile: true, hasTouch: true });

  test('a chosen tab of the side panel is fully visible', async ({ page, engine }) => {
    await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
    await page.goto(engine.url);
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    await dispatchPageEvent(page, 'tolva:open-activity-590');
    for (const name of ['Экран', 'Предпросмотр', 'Активность', 'Компьютер', 'Файлы', 'Данные']) {
      await page.getByRole('tab', { name }).tap();
      // Looks for the tab in its selected state, and a ratio of 1 demands that no part of it is
      // cut off by the edge of the panel or the screen.
      await expect(page.getByRole('tab', { name, selected: true })).toBeInViewport({ ratio: 1 });
    }
  });

  test('the status of a working bot is fully visible, and hides when space is short', async ({
    page,
    engine,
  }) => {
    const { bots } = await engine.read<{ bots: { id: string; threadId: string }[] }>('/api/bots');
    const [reader, worker] = bots;
    const postMessage = (message: object) =>
      engine.control({ do: 'say', botId: reader?.id, threadId: reader?.threadId, message });
    await postMessage({ role: 'user', text: 'таблица' });
    await postMessage({ text: 'Вот', from: { name: 'Ассистент по планированию путешествий' } });
    // Set before the streamed message below is sent, whose text begins with this word.
    await engine.control({ do: 'halt', at: 'Ищу' });
    const message = { text: 'Ищу билеты' };
    await engine.control({ do: 'say', botId: worker?.id, message, stream: true });
    await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
    await page.goto(engine.url);
    const pill = page.locator('.agent-exchange-pill-v8');
    await expect(page.getByRole('group', { name: 'Варианты ответа' })).toBeVisible();
    await expect(pill).toBeInViewport({ ratio: 1 });
    await expect(page.locator('.message-time').last()).toBeInViewport({ ratio: 1 });

    const connect = page.getByRole('button', { name: 'Подключить ИИ' });
    // Four lines make the field taller, and the lower window then takes away the remaining space.
    // The attribute on the html element is awaited before the status is expected to be hidden.
    await page.locator('#tolva-composer').fill('Раз\nДва\nТри\nЧетыре');
    await page.setViewportSize({ width: 360, height: 330 });
    await expect(page.locator('html[data-room-is-scarce]')).toBeAttached();
    await expect(pill).toBeHidden();
    // A trial click runs all of Playwright's checks, including that nothing covers the button, but
    // does not press it.
    await connect.click({ trial: true });
    await engine.control({ do: 'halt' });
  });
});

test.describe('at 1280 × 800', () => {
  test.use({ viewport: { width: 1280, height: 800 } });

  test('opening a second chat adds tabs without moving the controls of the chat', async ({
    page,
    engine,
  }) => {
    await page.goto(engine.url);
    const field = page.locator('#tolva-composer');
    const menu = page.getByRole('button', { name: 'Conversation menu' });
    await expect(menu).toBeVisible();
    const measurePositions = async () => [await getStableBoxes(menu), await getStableBoxes(field)];
    const before = await measurePositions();
    await menu.click();
    await page.getByRole('menuitem', { name: 'Start fresh' }).click();
    await expect(page.getByRole('tab', { name: 'Tolva · New thread' })).toBeInViewport({
      ratio: 1,
    });
    expect(await measurePositions()).toEqual(before);
  });

  test('opening the side panel does not move the sidebar', async ({ page, engine }) => {
    await page.goto(engine.url);
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    // Deliberately not awaited here. The loop has to be running before the event opens the panel,
    // and it ends only after the panel exists, so waiting at this point would never finish.
    const moved = page.evaluate(async () => {
      const sidebar = document.querySelector('.bot-sidebar') as Element;
      const places = new Set<number>();
      // The faces blink and move endlessly, so the loop only waits for animations that end.
      const isEnding = (animation: Animation) =>
        !(animation instanceof CSSAnimation && animation.animationName === 'mascot-blink') &&
        Number.isFinite(Number(animation.effect?.getComputedTiming().endTime));
      while (!document.querySelector('.side577') || document.getAnimations().some(isEnding)) {
        // The set keeps each distinct position once. A result of exactly [0] means that the
        // sidebar was at the left edge in every frame measured, including those during the panel's
        // animation.
        places.add(sidebar.getBoundingClientRect().x);
        await new Promise(requestAnimationFrame);
      }
      return [...places];
    });
    await dispatchPageEvent(page, 'tolva:open-activity-590');
    expect(await moved).toEqual([0]);
  });

  test('each chat stays at least 380 pixels wide beside the side panel and a second chat', async ({
    page,
    engine,
  }) => {
    await page.addInitScript(() => localStorage.setItem('tolva-2b-navigation-mode', 'advanced'));
    await page.goto(engine.url);
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    const widths = () =>
      page
        .locator('.chat-screen, .split-stage-seq70__pane')
        .evaluateAll((chats) => chats.map((chat) => Math.round(chat.clientWidth)));
    await dispatchPageEvent(page, 'tolva:open-activity-590');
    await expect(page.locator('.side577')).toBeVisible();
    await expect.poll(async () => Math.min(...(await widths()))).toBeGreaterThanOrEqual(380);
    await dispatchPageEvent(page, 'tolva:split-toggle-seq70', { open: true });
    // Waits for the second chat first. With only one on the page, the minimum below could be met
    // before the space is shared.
    await expect.poll(async () => (await widths()).length).toBe(2);
    await expect.poll(async () => Math.min(...(await widths()))).toBeGreaterThanOrEqual(380);
  });

  test('the chat tabs and the chosen panel tab show whole words, in Russian too', async ({
    page,
    engine,
  }) => {
    await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
    await page.goto(engine.url);
    for (const name of ['Mira', 'Otto', 'Tolva']) {
      await page
        .getByRole('button', { name: new RegExp(`^${name}`) })
        .first()
        .click();
      await expect(page.getByRole('tab', { name: `${name} · Главный` })).toBeVisible();
    }
    await dispatchPageEvent(page, 'tolva:open-activity-590');
    await expect(page.locator('[data-act579-refresh]')).toBeVisible();
    await expect(page.getByRole('tab', { name: 'Активность' })).toBeInViewport({ ratio: 1 });
    await page.setViewportSize({ width: 1100, height: 800 });
    await expect(page.locator('.side577:not(.is-over)')).toBeVisible();
    const names = page.locator('.chat-tab small');
    await expect(names).toHaveText(['Mira', 'Otto', 'Tolva']);
    // If an element is narrower than its text by even a fraction of a pixel, the browser cuts off
    // a whole letter.
    const missing = await names.evaluateAll((all) =>
      all.map((one) => {
        // A range around the contents measures the text itself, in fractions of a pixel. Text of
        // 41.3 pixels in an element of 41 gives 0.3 and fails, while spare room gives a negative
        // number.
        const text = document.createRange();
        text.selectNodeContents(one);
        return text.getBoundingClientRect().width - one.getBoundingClientRect().width;
      }),
    );
    expect(Math.max(...missing)).toBeLessThan(0.01);
  });

  test('an opened window is visible, and Escape closes only the topmost one', async ({
    page,
    engine,
  }) => {
    await page.goto(engine.url);
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    const { bots } = await engine.read<{ bots: { id: string; threadId: string }[] }>('/api/bots');
    const [{ id: botId = '', threadId = '' } = {}] = bots;
    // The preview window is found by the title inside this HTML block, so the two texts must stay
    // the same.
    const text = 'A page:\n\n```html\n<title>Tea timer</title><script>1</script><p>Tea</p>\n```';
    await engine.control({ do: 'say', botId, threadId, message: { text } });
    await dispatchPageEvent(page, 'tolva:open-workspace-files-590');
    await page.getByRole('button', { name: /^Preview Tea timer/ }).click();
    const preview = page.getByRole('dialog', { name: 'Tea timer' });
    await expect(preview.getByRole('button', { name: 'Download' })).toBeInViewport();
    await page.keyboard.press('Escape');
    // The first Escape must close the preview and leave the window with the files open beneath it.
    // The second one then closes that window.
    await expect(preview).toHaveCount(0);
    await expect(page.getByRole('dialog', { name: 'Files' })).toBeVisible();
    await page.keyboard.press('Escape');

    await dispatchPageEvent(page, 'tolva:open-automations-590');
    // Confirms that no chat is on screen, so the shortcut is tried from a page that has to bring
    // the chat back first.
    await expect(page.locator('.chat-screen')).toHaveCount(0);
    await page.keyboard.press('Control+Shift+K');
    await expect(page.locator('.chat-bot-pill__thread')).toHaveText('New thread');

    // The page is already open, so the new look is stored directly and takes effect with the
    // reload.
    await page.evaluate(() => localStorage.setItem('tolva-r18-ui', 'classic'));
    await page.reload();
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    await dispatchPageEvent(page, 'tolva:open-settings', { tab: 'account' });
    await page.getByRole('button', { name: 'Sign out or switch accounts' }).click();
    const dialogs = page.getByRole('dialog');
    await expect(dialogs).toHaveCount(2);
    await page.keyboard.press('Escape');
    await expect(dialogs).toHaveCount(1);
    await expect(page.locator('.settings-modal')).toBeVisible();
  });
});

test('the quick actions of a new chat fit the space reserved for them at any width', async ({
  page,
  engine,
}) => {
  await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
  await page.goto(engine.url);
  await expect(page.locator('.chief60-start')).toBeVisible();
  for (const width of [390, 600, 860, 900, 940, 980, 1020, 1280]) {
    await page.setViewportSize({ width, height: 900 });
    await getStableBoxes(page.locator('.chief60-start'));
    const [kept, taken] = await page.evaluate(() => {
      const actions = document.querySelector('.chief60-start') as HTMLElement;
      const column = actions.parentElement as HTMLElement;
      // Without its minimum height, the column is only as high as its content.
      column.style.minHeight = '0';
      const heights = [column.offsetHeight];
      const { className } = actions;
      actions.className = '';
      actions.style.display = 'none';
      // Put in front of the height measured with the actions, so the returned pair is the height
      // without them followed by the height with them.
      heights.unshift(column.offsetHeight);
      // The next width finds the actions by this class again, so the class and the display have to
      // be restored before returning.
      actions.className = className;
      actions.style.display = '';
      return heights;
    });
    expect(taken, `${width} px`).toBe(kept);
  }
});

test('the reason for a failed sign-in to an app is visible beside its button', async ({
  page,
  engine,
}) => {
  // Every POST below this path gets a 502, and the high count keeps repeated attempts failing too.
  await engine.control({
    do: 'answer',
    path: '/api/mcp/*',
    method: 'POST',
    status: 502,
    body: {},
    times: 99,
  });
  await page.goto(engine.url);
  await expect(page.locator('.chat-find590-open')).toBeAttached();
  await dispatchPageEvent(page, 'tolva:open-apps-589');
  const button = page.getByRole('button', { name: 'Authorize: Canva' });
  // The button is at the lower edge, so the page must scroll to show the reason that appears
  // below it.
  await button.evaluate((element) => element.scrollIntoView({ block: 'end' }));
  await button.click();
  await expect(page.locator('[data-seq64-error]')).toBeInViewport({ ratio: 1 });
  // Checked after the reason, so that scrolling to the reason must not have pushed the button out
  // of view.
  await expect(button).toBeInViewport({ ratio: 1 });
});

for (const viewport of [
  { width: 1280, height: 800 },
  { width: 390, height: 844 },
]) {
  test(`a lost connection does not move the chat at ${viewport.width} px`, async ({
    page,
    engine,
  }) => {
    await page.setViewportSize(viewport);
    await page.goto(engine.url);
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    const measurePositions = () =>
      getStableBoxes(page.locator('.message').first(), page.locator('#tolva-composer'));
    const before = await measurePositions();
    await engine.control({ do: 'cut-streams', ms: 600_000 });
    // The plus sign requires the offer to follow the banner directly. Waiting for this pair
    // ensures that the banner is on the page before the positions are measured again.
    await expect(page.locator('.outbox-banner + .provider-onboarding')).toBeVisible();
    expect(await measurePositions()).toEqual(before);
  });
}

test('the button that opens a picture appears only after the picture has loaded', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await page.locator('#tolva-composer').fill('image');
  await page.keyboard.press('Enter');
  const picture = page.locator('.message-attachment.is-image');
  const open = picture.locator('.message-attachment__open');
  await expect(open).toBeVisible();
  // The source may be relative, so it is resolved against the engine's address. Only the path is
  // compared below, which lets the query differ after the reload.
  const address = new URL((await picture.locator('img').getAttribute('src')) ?? '', engine.url);
  // The hold must be in place before the reload, or the picture could load before the test sees
  // the button hidden.
  const release = await holdRequests(page, ({ pathname }) => pathname === address.pathname);
  await page.reload();
  await expect(picture.locator('img')).toBeAttached();
  // A missing button also counts as hidden, so the image element is awaited first to show that the
  // message has been drawn.
  await expect(open).toBeHidden();
  release();
  await expect(open).toBeVisible();
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });

  test('a chosen page in the list of tools keeps its position', async ({ page, engine }) => {
    await page.goto(engine.url);
    await expect(page.locator('.chat-find590-open')).toBeAttached();
    await dispatchPageEvent(page, 'tolva:open-memory-590');
    const pages = page.getByRole('navigation', { name: 'Tools' });
    const autopilot = pages.getByRole('button', { name: 'Autopilot' });
    // Scrolled before measuring, because the tap would otherwise scroll the list itself and change
    // the position being compared.
    await autopilot.scrollIntoViewIfNeeded();
    const before = await getStableBoxes(autopilot);
    await autopilot.tap();
    // Waits until the choice has taken effect. Measured sooner, the position could still be the
    // one from before the page changed.
    await expect(autopilot).toHaveAttribute('aria-current', 'page');
    expect(await getStableBoxes(autopilot)).toEqual(before);
  });
});
