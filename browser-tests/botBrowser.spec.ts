/*
 * Has a bot open a test site in its own browser, and checks that this browser ends with the engine
 * and that a person can take control of it to sign in. Both tests first allow the local network in
 * the engine's settings and then ask for the site in the chat. What counts is read outside the
 * page: a process id, and the request that the site received.
 */
import { readdirSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { TestSite } from '../local-engine/integrations/browser/testSite';
import { getStableBoxes } from './boundingBoxes';
import { expect, test } from './engine';
import { findLivePreview } from './findLivePreview';

const isRunning = (pid: number): boolean => {
  try {
    // Signal 0 sends nothing and only asks whether the process can be reached. It throws if there
    // is none, which counts as not running.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test('a bot opens a site in its own browser, which ends when the engine is killed', async ({
  page,
  engine,
}) => {
  const site = await TestSite.open({ '/': '<title>Tea</title><h1>Fresh from the hills</h1>' });
  const browserEngine = { egress: { localNetwork: true } };
  await engine.send('PATCH', '/api/config', { browserEngine });
  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  await field.fill(`Open ${site.urlOf('/')}`);
  await field.press('Enter');
  await expect(page.getByText('Fresh from the hills', { exact: true })).toBeVisible();
  await expect(page.locator('[data-screen-card577]')).toBeVisible();

  const profiles = join(engine.data, 'browsers');
  const [profile = ''] = readdirSync(profiles);
  // Chromium keeps this link in its profile folder, and its target ends in the process id. The
  // host name before it may contain hyphens itself, so the last part is taken: "my-laptop-4321"
  // gives 4321.
  const lock = readlinkSync(join(profiles, profile, 'SingletonLock'));
  const pid = Number(lock.split('-').at(-1));
  // Without this check, a wrong id would look like a browser that has ended.
  expect(isRunning(pid)).toBe(true);
  await engine.kill();
  await expect.poll(() => isRunning(pid)).toBe(false);
  site.close();
});

/**
 * The fields cover fixed bands of the page, from 0 to 30% and from 50 to 80% of its height, so a
 * press can be aimed without seeing the page. With two fields, Enter submits the form only if
 * there is a submit button, hence the hidden one.
 */
const signInPage = `<title>Sign in</title><style>input { position: fixed; left: 0; width: 100%; height: 30% }</style>
  <form method="post"><input name="user"><input name="pw" type="password" style="top: 50%"><button hidden></button></form>`;

for (const hasTouch of [false, true]) {
  test.describe(hasTouch ? 'on a touch screen' : 'with a mouse and keyboard', () => {
    // The empty options keep the default desktop page for the mouse.
    test.use(hasTouch ? { viewport: { width: 390, height: 780 }, hasTouch, isMobile: true } : {});

    test('a person signs in to a site in full screen', async ({ page, engine }) => {
      const site = await TestSite.open({ '/': signInPage });
      const browserEngine = { egress: { localNetwork: true } };
      await engine.send('PATCH', '/api/config', { browserEngine });
      await page.goto(engine.url);
      const composer = page.locator('#tolva-composer');
      await composer.fill(`Open ${site.urlOf('/')}`);
      await composer.press('Enter');
      await expect(page.locator('[data-screen-card577]')).toBeVisible();

      await page.evaluate(() => window.dispatchEvent(new Event('tolva:open-computer-590')));
      await (await findLivePreview(page)).click();
      if (!hasTouch) await page.getByRole('button', { name: 'Comfortable mode' }).click();
      const view = page.getByRole('dialog', { name: 'Browser · live' });
      await view.getByRole('button', { name: 'Take control' }).click();
      const row = view.locator('.r13-typing input');
      await expect(row).toBeVisible();

      /** Presses the field that begins at this part of the page's height. */
      async function pressField(part: number): Promise<void> {
        const [box] = await getStableBoxes(view.getByAltText("Bot's browser screen"));
        const x = (box.left + box.right) / 2;
        // Adding 0.15 aims at the middle of a field that is 0.3 high. For a picture that starts at
        // 100 and is 600 high, part 0.5 gives 100 + 600 × 0.65 = 490.
        const y = box.top + box.height * (part + 0.15);
        await (hasTouch ? page.touchscreen.tap(x, y) : page.mouse.click(x, y));
      }
      await pressField(0);
      // On a touch screen the typed text goes through this row, so it needs the focus first.
      if (hasTouch) await expect(row).toBeFocused();
      await page.keyboard.type('ada@mail.example');
      await pressField(0.5);
      // The row hides what is typed as soon as the engine has reported the password field.
      await expect(row).toHaveAttribute('type', 'password');
      await page.keyboard.type('green tea');
      if (hasTouch) await view.getByRole('button', { name: 'Enter (↵)' }).tap();
      else await page.keyboard.press('Enter');
      // The form arrives encoded: @ becomes %40 and the space becomes a plus sign. Both fields in
      // the right place prove that each press met its field.
      await expect
        .poll(() => site.requests.find(({ method }) => method === 'POST')?.body)
        .toBe('user=ada%40mail.example&pw=green+tea');
      site.close();
    });
  });
}
