/*
 * Drives the Telegram panel of the settings page with scripted answers for the local bridge. The
 * first set of answers leads to a pairing code, which must appear in the panel, in the link and in
 * a request to a local port. The second set replaces it after a reset, and the open page must show
 * the connection without a reload.
 */
import { expect, test } from './engine';

test('shows a pairing code for Telegram, and the connection once it is confirmed', async ({
  page,
  engine,
}) => {
  const base = '/api/local-bridge';
  const play = (path: string, body: object) =>
    engine.control({ do: 'answer', path: base + path, status: 200, body, times: 99 });
  await play('/status', { status: 'disconnected' });
  await play('/pair/code', { code: 'TLV-AB12-C3' });
  // Simulates a program on this computer that receives the pairing code from the page.
  const told: unknown[] = [];
  await page.route('http://127.0.0.1:18942/**', async (route) => {
    // A request without a body adds undefined, so the check below accepts the code anywhere in the
    // list.
    told.push(route.request().postDataJSON()?.code);
    await route.fulfill({ status: 204, headers: { 'access-control-allow-origin': '*' } });
  });

  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.getByRole('button', { name: 'Open settings' }).click();
  await page.locator('[data-r18-row="notifications"]').click();
  const panel = page.locator('[data-seq84-tg-bridge]');
  await panel.getByText('Get a code for Telegram').click();
  await panel.getByRole('button', { name: 'Get code' }).click();
  await expect(panel).toContainText('TLV-AB12-C3');
  // The link carries the code without its hyphens.
  await expect(panel.getByRole('link', { name: 'Open @tolvaagent' })).toHaveAttribute(
    'href',
    'https://t.me/tolvaagent?start=pair_TLVAB12C3',
  );
  await expect.poll(() => told).toContain('TLV-AB12-C3');

  await engine.control({ do: 'reset' });
  await play('/status', { status: 'online', device_name: 'Studio' });
  await expect(panel).toContainText('Connected. Message @tolvaagent');
  await expect(panel).toContainText('Studio · online');
});
