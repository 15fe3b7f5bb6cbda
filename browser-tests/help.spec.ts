/*
 * Opens the help windows of the client in a real browser and checks their content, how they close
 * and what they send. The tests reach a window through the menu, apart from one shortcut. Where a
 * test depends on an answer of the engine, it sets that answer through `engine.control` before the
 * step that requests it.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

async function open(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
}

async function chooseHelp(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'More', exact: true }).first().click();
  await page.getByRole('menuitem', { name: 'Help' }).click();
  await page.getByRole('menuitem', { name }).click();
}

test('help windows open by shortcut and from the menu, and close with Escape', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  await page.keyboard.press('Control+/');
  await expect(page.getByRole('dialog', { name: 'Keyboard shortcuts' })).toBeVisible();
  await page.keyboard.press('Escape');
  // The menu item and the title of its window can differ: "What's new" opens "What's new in
  // Tolva".
  for (const [item, title] of [
    ['Help Center', 'Help Center'],
    ["What's new", "What's new in Tolva"],
    ['Send feedback', 'Send feedback'],
    ['About Tolva', 'About Tolva'],
  ] as const) {
    await chooseHelp(page, item);
    await expect(page.getByRole('dialog', { name: title })).toBeVisible();
    await expectAccessible(page, 'dialog');
    if (item === 'About Tolva') {
      await page.getByRole('button', { name: 'THIRD_PARTY_NOTICES' }).click();
      await expect(page.getByRole('region', { name: 'THIRD_PARTY_NOTICES' })).toContainText('MIT');
      await page.getByRole('button', { name: 'LICENSE', exact: true }).click();
      await expect(page.getByRole('region', { name: 'LICENSE', exact: true })).toContainText(
        'brand assets',
      );
      // Opening the licence has to close the notices, so that one text is shown at a time.
      await expect(page.getByRole('region', { name: 'THIRD_PARTY_NOTICES' })).toHaveCount(0);
    }
    await page.keyboard.press('Escape');
    // The next round starts from the menu of the page, so the window must be gone by then.
    await expect(page.getByRole('dialog')).toHaveCount(0);
  }
  // This engine has no address to send feedback to.
  await chooseHelp(page, 'Send feedback');
  await expect(page.getByRole('dialog')).toContainText("Feedback can't be sent from here");
  await page.keyboard.press('Escape');
  await chooseHelp(page, 'Report a Bug');
  const report = page.getByRole('dialog', { name: 'Report a Bug' });
  await expect(report.getByRole('alert')).toHaveText(
    "Sending reports isn't available in this engine version.",
  );
  // The alert must not replace the form: its fields stay visible although nothing can be sent.
  await expect(report.getByLabel('What happened?')).toBeVisible();
});

test('a bug report sends exactly what its preview shows', async ({ page, engine }) => {
  const path = '/api/tolva-reports/submit';
  const techLogTail = 'Error: broken';
  const payload = { techLogTail };
  const shownLogs = { ok: true, payload, sourcesRead: ['crashes.jsonl'] };
  // The preview and the submission use the same path. This answer serves one request, the preview,
  // and a different one is set before the report is sent.
  await engine.control({ do: 'answer', path, status: 200, body: shownLogs, times: 1 });
  await open(page, engine);
  await chooseHelp(page, 'Report a Bug');
  const dialog = page.getByRole('dialog', { name: 'Report a Bug' });
  const send = dialog.getByRole('button', { name: 'Send report' });
  await dialog.getByLabel('What happened?').fill('Nothing opens. My key: sk-1234567890');
  await expect(send).toBeDisabled();
  await dialog.getByLabel('I allow sending this report').check();
  await expectAccessible(page, 'dialog');
  const shown = JSON.parse(await dialog.locator('[data-report-payload]').innerText());
  // The key in the description is already masked in the preview. The comparison below then proves
  // that the masked text is also the one that is sent.
  expect(shown).toMatchObject({ description: 'Nothing opens. My key: [secret]', techLogTail });

  const done = { ok: true, reportId: 'report-1' };
  await engine.control({ do: 'answer', path, status: 200, body: done, times: 1 });
  // The wait begins before the click, because a request that is already over would be missed.
  const sent = page.waitForRequest((request) => request.url().endsWith(path));
  await send.click();
  const { optInConfirmed, includeTechLogs, ...report } = (await sent).postDataJSON();
  // The preview includes the log tail that came from the engine, so the test adds it to the sent
  // report. The two flags are taken out first because the preview doesn't show them. Any other
  // difference between the two fails here.
  expect({ ...report, techLogTail }).toEqual(shown);
  expect([optInConfirmed, includeTechLogs]).toEqual([true, true]);
  await expect(dialog).toContainText('report-1');
});

test('shows product news, and asks for an update when the version is no longer supported', async ({
  page,
  engine,
}) => {
  const news = { id: 'tolva-prod-test', title: 'Fresh today', bullets: ['One', '<b>Two</b>'] };
  const feed = { do: 'answer', path: '/api/announcements', status: 200, body: { cards: [news] } };
  await engine.control({ ...feed, times: 99 });
  await open(page, engine);
  // The window is opened twice, before and after the engine starts to refuse this version.
  const openUpdates = async () => {
    await page.getByRole('button', { name: 'More', exact: true }).first().click();
    await page.getByRole('menuitem', { name: 'Updates' }).click();
    return page.getByRole('dialog', { name: 'Updates & news' });
  };
  const dialog = await openUpdates();
  await expect(dialog).toContainText('Update status is not available yet');
  const card = dialog.getByRole('article').filter({ hasText: 'Fresh today' });
  // The second bullet contains markup and is left out entirely. The array also checks the number
  // of items, so one item is expected from two bullets.
  await expect(card.getByRole('listitem')).toHaveText(['One']);
  await expectAccessible(page, 'dialog');
  await dialog.getByRole('switch', { name: 'Show product news' }).click();
  await expect(card).toHaveCount(0);
  await page.keyboard.press('Escape');

  const path = '/api/tolva-updates/status';
  // Status 426 means "Upgrade Required" in HTTP. It is set while the window is closed, so the next
  // opening meets it.
  await engine.control({ do: 'answer', path, status: 426, body: {}, times: 99 });
  await expect(await openUpdates()).toContainText('Update required');
});
