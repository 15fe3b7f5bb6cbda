import { readdirSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { TestSite } from '../local-engine/integrations/browser/testSite';
import { expect, test } from './engine';

const isRunning = (pid: number): boolean => {
  try {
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
  const lock = readlinkSync(join(profiles, profile, 'SingletonLock'));
  const pid = Number(lock.split('-').at(-1));
  expect(isRunning(pid)).toBe(true);
  await engine.kill();
  await expect.poll(() => isRunning(pid)).toBe(false);
  site.close();
});
