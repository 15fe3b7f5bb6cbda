/*
 * Runs axe over the desktop, phone and sign-in screens, then works through the app by keyboard and
 * checks that the message field stays above an on-screen keyboard. The axe tests go through
 * expectAccessible, which changes the theme by emulating the device's colour scheme. That works
 * because open stores the "system" theme before the page loads, so each test has to start with
 * open or openWorkspace. Windows are closed again before the next one is checked, as a leftover
 * would be caught by the same selector.
 */
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';

test.use({
  engineEnv: { TOLVA_PACE: 'fast' },
  contextOptions: { reducedMotion: 'reduce' },
});

const sendEvent = (page: Page, name: string) =>
  page.evaluate((type) => window.dispatchEvent(new CustomEvent(type)), name);

/**
 * Opens the client with the "system" theme, which follows the device. The tests can then change
 * the colours without a reload.
 */
async function open(page: Page, engine: TestEngine): Promise<void> {
  // An init script runs before the page's own scripts, so the theme is already stored when they
  // first read it.
  await page.addInitScript(() => {
    localStorage.setItem('tolva-2a-ui-theme', 'system');
    localStorage.setItem('tolva-2a-ui-theme-chosen-r18d', '1');
  });
  await page.goto(engine.url);
}

async function openWorkspace(page: Page, engine: TestEngine): Promise<void> {
  await open(page, engine);
  // Waits for text from the conversation, so that no check runs on a page that is still loading.
  await expect(page.getByText('to see what it can show')).toBeVisible();
}

/**
 * Gives one entry for each faulty element, with its HTML and the reason. A failed comparison with
 * an empty list then prints all that is needed to find the element. Faults of lower impact are
 * dropped and do not fail a test.
 */
async function findViolations(builder: AxeBuilder): Promise<unknown[]> {
  const { violations } = await builder.analyze();
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => [id, html, failureSummary]),
    );
}

async function switchTheme(page: Page, theme: 'dark' | 'light'): Promise<void> {
  await page.emulateMedia({ colorScheme: theme });
  await expect(page.locator('html')).toHaveAttribute('data-theme', theme);
  // Colours that are still in transition have no final contrast.
  await page.evaluate(
    () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
  );
  // With no transition running the list is empty, and every is true at once. Other kinds of
  // animation are left out, because one that repeats for ever would never let this wait end.
  await page.waitForFunction(() =>
    document.getAnimations().every((one) => !(one instanceof CSSTransition)),
  );
}

/**
 * Checks the accessibility of a part of the page. Only the colour contrast can differ in the
 * light theme, so nothing else is checked there.
 */
async function expectAccessible(page: Page, part: string): Promise<void> {
  // axe looks at the page once and does not retry, so the part has to be there first.
  await expect(page.locator(part)).toBeVisible();
  // Without legacy mode, axe opens an extra page for each analysis.
  const analyze = () => new AxeBuilder({ page }).include(part).setLegacyMode();
  await switchTheme(page, 'dark');
  expect(await findViolations(analyze()), `${part}, dark`).toEqual([]);
  await switchTheme(page, 'light');
  // withRules changes the builder it is called on, which is why analyze makes a new one for each
  // run.
  expect(await findViolations(analyze().withRules('color-contrast')), `${part}, light`).toEqual([]);
}

test('on a desktop: the main screens have no serious accessibility faults', async ({
  page,
  engine,
}) => {
  // Triples the time limit, since each screen below takes two axe runs.
  test.slow();
  const { bots } = await engine.read<{ bots: { id: string; name: string }[] }>('/api/bots');
  const card = { title: 'Book it?', options: ['Yes'], requestId: 'r', requestType: 'question' };
  // The question is posted before the page opens, and the list below looks for a button named
  // exactly "Inbox · 1 unread".
  await engine.control({ do: 'say', botId: bots[1]?.id, message: { text: 'A question', card } });
  await openWorkspace(page, engine);
  await expectAccessible(page, 'body');
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  // These are functions and not promises, so that each window opens only when its turn comes.
  // Entries with two steps reach a window through another one or through a menu.
  const windows = [
    () => press('Open settings'),
    () => press('Inbox · 1 unread'),
    () => press('New Bot'),
    () => press('Tools and memory'),
    () => press('Tools and memory').then(() => press('Bots and threads')),
    () => sendEvent(page, 'tolva:open-workspace-files-590'),
    () => press('Open Tolva profile'),
    async () => {
      await press('Open Tolva profile');
      await page.getByRole('button', { name: /^All bot settings/ }).click();
    },
    () => press('More').then(() => page.getByRole('menuitem', { name: 'Team map' }).click()),
    () => sendEvent(page, 'tolva:open-phone-pairing'),
  ];
  const openWindow = ':is(dialog, [role="dialog"])';
  for (const openIt of windows) {
    await openIt();
    await expectAccessible(page, openWindow);
    await page.keyboard.press('Escape');
    // One Escape has to leave no window at all, even where one was opened from another. If one
    // stayed, the selector would match two elements in the next round and the visibility check
    // would fail.
    await expect(page.locator(openWindow)).toHaveCount(0);
  }
  // The menu is checked outside the loop because the loop looks for dialogs.
  await press('More');
  await expectAccessible(page, '[data-r18-sb-menu]');
  await page.keyboard.press('Escape');
  await press('Advanced');
  await expectAccessible(page, '.advanced-threads');
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('the main screens of the phone layout have no serious accessibility faults', async ({
    page,
    engine,
  }) => {
    await openWorkspace(page, engine);
    await expectAccessible(page, 'body');
    const press = (name: string) => page.getByRole('button', { name, exact: true }).tap();
    await press('Bots and threads');
    await expectAccessible(page, '.r18-home');
    await press('Actions · Mira');
    await expectAccessible(page, '.mv4-sheet');
    await page.keyboard.press('Escape');
    // Shift+F10 is the keyboard's way to ask for a context menu, so the row's actions open without
    // a long press.
    await page.locator('[data-r18-bot-row] button').first().press('Shift+F10');
    await expectAccessible(page, '.r18-actions');
    await page.keyboard.press('Escape');
    await press('Inbox');
    await expectAccessible(page, '[data-mobile-pane="inbox"]');
    await sendEvent(page, 'tolva:open-settings');
    await expectAccessible(page, '[data-mobile-pane="settings"]');
  });
});

test.describe('signed out', () => {
  // This object replaces the file's engineEnv and is not merged with it, so the fast pace is not
  // set here.
  test.use({ engineEnv: { TOLVA_SIGN_IN: '1' } });

  test('the sign-in page has no serious accessibility faults', async ({ page, engine }) => {
    await open(page, engine);
    // A wrong code brings up the alert, so that the error message is part of what axe checks.
    await page.getByLabel('Pairing code').fill('WRONG');
    await page.keyboard.press('Enter');
    await expect(page.getByRole('alert')).toBeVisible();
    await expectAccessible(page, 'body');
  });
});

/**
 * Presses Tab until an element with this name has the focus. Every focused element must be
 * visible.
 */
async function tabTo(page: Page, name: RegExp): Promise<void> {
  // The focus moves on from where it is now and may wrap around. The limit turns a name that is
  // never reached into an error instead of an endless loop.
  for (let presses = 0; presses < 80; presses += 1) {
    await page.keyboard.press('Tab');
    const focused = await page.evaluate(() => {
      const element = document.activeElement;
      // Between the last element and the first one, the focus is in the browser's own toolbars.
      if (!element || element === document.body) return null;
      const { top, bottom, width } = element.getBoundingClientRect();
      // The focus outline of a form control can be drawn on its label, so the first label is
      // examined too. Elements without labels fall back to an empty list.
      const [label] = (element as HTMLInputElement).labels ?? [];
      const outlines = [element, label].map((one) => one && getComputedStyle(one).outlineStyle);
      // An element counts as shown when part of it is between the top and bottom of the window.
      // Text areas and search fields pass without an outline; anything else needs one on itself or
      // its label.
      return {
        label: element.getAttribute('aria-label') || (label ?? element).textContent || '',
        isShown: width > 0 && bottom > 0 && top < window.innerHeight,
        isMarked:
          element.matches('textarea, [type="search"]') ||
          outlines.some((style) => style && style !== 'none'),
      };
    });
    if (!focused) continue;
    // This comes before the name is compared, so the elements passed on the way are held to the
    // same rules as the target.
    expect(focused).toEqual({ label: expect.stringMatching(/\S/), isShown: true, isMarked: true });
    if (name.test(focused.label)) return;
  }
  throw new Error(`The keyboard does not reach ${name}.`);
}

test('opens a bot, sends a message and changes a setting by keyboard alone', async ({
  page,
  engine,
}) => {
  await openWorkspace(page, engine);
  await tabTo(page, /^Mira/);
  await page.keyboard.press('Enter');
  await tabTo(page, /^Message for Mira/);
  await page.keyboard.type('table');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('cell', { name: 'Monday' })).toBeVisible();
  await tabTo(page, /^Model: Practice$/);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Escape');
  const model = page.getByRole('button', { name: 'Model: Practice', exact: true });
  // Closing the dialog has to give the focus back to the button that opened it; the next tabTo
  // goes on from there.
  await expect(model).toBeFocused();

  await tabTo(page, /^Open settings/);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Time zone')).toBeVisible();
  await tabTo(page, /^Appearance/);
  await page.keyboard.press('Enter');
  // The themes load after the faces.
  await expect(page.getByText('Light', { exact: true })).toBeVisible();
  await tabTo(page, /^Light/);
  await page.keyboard.press('Enter');
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name: 'Open settings' })).toBeFocused();
});

test.describe('on the smallest phone', () => {
  test.use({ viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true });

  const cases = [
    { browser: 'a browser whose keyboard resizes the page', resizes: true },
    { browser: 'a browser whose keyboard covers the page', resizes: false },
  ];
  for (const { browser, resizes } of cases) {
    test(`text field and Send stay above the keyboard, in ${browser}`, async ({ page, engine }) => {
      // Of the 640 pixels, 370 stay in view, as if a keyboard took the lower 270.
      const visible = 370;
      if (!resizes) {
        // Imitates a keyboard that lies over the page: the window keeps its 640 pixels, and only
        // visualViewport shrinks, with a resize event, once a text area gets the focus. The height
        // is passed as an argument because the function runs in the page and cannot see the test's
        // variables.
        await page.addInitScript((height) => {
          const area = Object.assign(new EventTarget(), { offsetTop: 0, height: 640 });
          Object.defineProperty(window, 'visualViewport', { value: area });
          document.addEventListener('focusin', ({ target }) => {
            if (!(target instanceof HTMLTextAreaElement)) return;
            area.height = height;
            area.dispatchEvent(new Event('resize'));
          });
        }, visible);
      }
      await openWorkspace(page, engine);
      const field = page.locator('#tolva-composer');
      await field.tap();
      if (resizes) await page.setViewportSize({ width: 360, height: visible });
      // 20 × 27 characters make 540, far more than one line at this width, so the field has to
      // grow.
      await page.keyboard.insertText('A letter of several lines. '.repeat(20));
      // A button without a box counts as infinitely low, so the poll goes on and fails instead of
      // passing on a missing button.
      const bottomOf = async (name: string) => {
        const box = await page.getByRole('button', { name }).boundingBox();
        return box ? box.y + box.height : Number.POSITIVE_INFINITY;
      };
      await expect.poll(() => bottomOf('Send message')).toBeLessThanOrEqual(visible);
      const [{ top }] = await getStableBoxes(field);
      // The growing field may not push its own upper edge off the screen.
      expect(top).toBeGreaterThanOrEqual(0);
      const width = () => document.documentElement.scrollWidth;
      // A scroll width equal to the window's 360 pixels means that nothing sticks out sideways.
      expect(await page.evaluate(width)).toBe(360);
      await page.getByRole('button', { name: 'Send message' }).tap();
      await expect(field).toHaveValue('');
    });
  }
});
