/*
 * Follows a user who sets up a server for a job and later takes over from its bot. The setup has
 * to finish first, because the second half reads the new computer from the engine, causes trouble
 * on it and opens the handover link made from both ids.
 */
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('sets up a new server for a job, and its bot continues after a handover to the user', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  // The page listens for this event, so the settings open directly at the computers without a way
  // through the menus.
  await page.evaluate(() => {
    const detail = { tab: 'computers' };
    window.dispatchEvent(new CustomEvent('tolva:open-settings', { detail }));
  });
  await page.getByRole('button', { name: 'Where the bot works' }).click();
  await page.getByRole('button', { name: 'Connect your own server' }).click();
  await page.getByRole('button', { name: 'Start the “Concierge & Watchdog 24/7” setup' }).click();
  await expect(page.getByRole('progressbar', { name: 'Setup progress' })).toBeVisible();
  await expect(page.getByText('“Concierge & Watchdog 24/7” is ready')).toBeVisible();
  await expect(page.locator('[data-seq66-layer-status=ready]')).toHaveCount(5);
  await expect(page.locator('[data-seq66-layer=tailscale_exit]')).toContainText('Can be turned on');
  await expectAccessible(page, '.seq66-progress');
  // Without an exact match, the name would also fit longer ones such as “Connect your own server”.
  await page.getByRole('button', { name: 'Connect', exact: true }).click();
  await page.getByRole('dialog', { name: 'Apps' }).getByRole('button', { name: 'Close' }).click();
  // Opening the apps and closing them again is enough to complete this one step.
  await expect(page.locator('.seq66-step.is-done')).toHaveCount(1);

  const { computers } = await engine.read<{ computers: { computerId: string }[] }>(
    '/api/computers',
  );
  const computerId = computers[0]?.computerId;
  const { handoverId } = await engine.control({ do: 'trouble', computerId, trouble: 'person' });
  const link = `${engine.url}/?openScreen=${computerId}&handover=${handoverId}`;
  const bar = page.getByRole('region', { name: 'The bot is waiting for you' });
  // The same link is opened twice. The first visit lets the bot continue, and the second must only
  // report that this has already happened.
  for (const answer of ['Thanks! The bot is carrying on.', 'Already continued']) {
    await page.goto(link);
    await bar.getByRole('button', { name: 'Done, continue' }).click();
    await expect(bar).toContainText(answer);
    // The ids must be gone from the address, so that reloading the page does not repeat the
    // request of the link.
    expect(new URL(page.url()).search).toBe('');
  }
  await bar.getByRole('button', { name: 'What the bot did' }).click();
  await expect(page.getByRole('dialog', { name: 'What the bot did' })).toBeVisible();
});
