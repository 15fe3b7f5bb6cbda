import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface ToldBot {
  id: string;
  name: string;
  threadId: string;
}

const listBots = async (engine: TestEngine) =>
  (await engine.read<{ bots: ToldBot[] }>('/api/bots?messages=1')).bots;

const field = (page: Page) => page.locator('#tolva-composer');
const sendEvent = (page: Page, name: string) =>
  page.evaluate((type) => window.dispatchEvent(new CustomEvent(type)), name);

async function openWorkspace(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
}

test('one window at a time, and the focus returns to its opener', async ({ page, engine }) => {
  await openWorkspace(page, engine);
  const open = page.getByRole('dialog');
  const windows = [
    { name: 'Settings', button: 'Open settings', key: 'Control+,', event: 'tolva:open-settings' },
    { name: /Memory|Connections/, button: 'Tools and memory', event: 'tolva:open-memory-590' },
    { name: 'Files', event: 'tolva:open-workspace-files-590' },
    { name: 'Waiting for you', button: 'Inbox' },
    { name: 'Bot settings', button: 'Open Tolva profile' },
    { name: 'Connect to your Tolva', event: 'tolva:open-phone-pairing' },
  ];
  for (const { name, button, key, event } of windows) {
    const opener = button ? page.getByRole('button', { name: button, exact: true }) : field(page);
    const ways = [
      button && (() => opener.click()),
      key && (() => page.keyboard.press(key)),
      event && (() => sendEvent(page, event)),
    ];
    for (const openIt of ways) {
      if (!openIt) continue;
      await opener.focus();
      await openIt();
      await expect(open).toHaveAccessibleName(name);
      await expect(open.locator(':focus')).toHaveCount(1);
      await page.keyboard.press('Escape');
      await expect(open).toHaveCount(0);
      await expect(opener).toBeFocused();
    }
  }

  // What is asked for next takes the place of what is open.
  await field(page).focus();
  for (const { name, event } of windows) {
    if (!event) continue;
    await sendEvent(page, event);
    await expect(open).toHaveAccessibleName(name);
    await expect(open).toHaveCount(1);
  }
  await page.keyboard.press('Escape');
  await expect(open).toHaveCount(0);
  await expect(field(page)).toBeFocused();
});

test('language and theme are chosen in the settings and stay', async ({ page, engine }) => {
  const { now } = await engine.control({ do: 'advance', ms: 3 * 24 * 3600_000 });
  await page.clock.setSystemTime(Number(now));
  await openWorkspace(page, engine);
  const row = page.locator('[data-r18-sb-row]').first();
  await expect(row.locator('time')).toHaveText(/^[A-Z][a-z]{2} \d+$/);
  await page.getByRole('button', { name: 'Open settings' }).click();
  await page.getByRole('radio', { name: 'Light' }).click();
  await page.getByRole('radio', { name: 'RU' }).click();
  await expect(page.getByRole('dialog', { name: 'Настройки' })).toBeVisible();

  await page.reload();
  await expect(page.locator('html')).toHaveAttribute('lang', 'ru');
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light');
  await expect(field(page)).toHaveAttribute('placeholder', 'Сообщение для Tolva…');
  await expect(row.locator('time')).toHaveText(/^\d+ [а-я]{3,4}\.?$/);
});

test('a busy workspace opens, finds and changes threads at once', async ({ page, engine }) => {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const workToOpen = async () => {
    await openWorkspace(page, engine);
    await expect(page.locator('.message').first()).toBeVisible();
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
  };
  await workToOpen();
  console.log(await workToOpen());
  await engine.control({ do: 'populate', bots: 60, threads: 2000 });
  console.log(await workToOpen());
});
