/*
 * Runs hostile HTML from a bot's message, then follows it through a download and a share link, in
 * a browser that can't resolve sandbox.localhost. The test exists once for each loopback name: the
 * page is opened under one, and the sandboxed content is expected under the other. The message is
 * posted before the page opens, and the share link is made in the canvas that was opened from the
 * same card.
 */
import { readFile } from 'node:fs/promises';
import { findTestBrowser, headlessSwitches } from '../scripts/browser.mjs';
import { expect, test } from './engine';
import { extendAppTimeout } from './extendAppTimeout';
import { expectNoBreach, hostilePage } from './hostilePage';

test.use({
  launchOptions: {
    executablePath: findTestBrowser() ?? undefined,
    args: [...headlessSwitches, '--host-resolver-rules=MAP sandbox.localhost ~NOTFOUND'],
  },
});

for (const name of ['127.0.0.1', 'localhost']) {
  test(`apps, links and downloads at ${name} do not need a browser that resolves “sandbox.localhost”`, async ({
    page,
    context,
    engine,
  }) => {
    await extendAppTimeout(page);
    const url = `http://${name}:${engine.port}`;
    // The icon gives the HTML a use for the lucide library, whose script element must later be in
    // the downloaded file.
    const html = `${hostilePage(url)}<i data-lucide="anchor"></i>`;
    const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
    const message = { text: 'Here it is.', html: { html, title: 'Trip' } };
    await engine.control({ do: 'say', botId: bots[0]?.id, message });
    await page.goto(url);
    const steps = await page.evaluate(() => history.length);
    const card = page.getByRole('region', { name: 'Trip' });
    await card.getByRole('button', { name: 'Run' }).click();
    const frame = card.locator('[data-sandbox-frame-seq74]');
    await expectNoBreach(frame.contentFrame().frameLocator('iframe'));
    const other = `http://${name === 'localhost' ? '127.0.0.1' : 'localhost'}:${engine.port}`;
    expect(page.frames().map((one) => new URL(one.url(), 'x:').origin)).toContain(other);
    // An equal length shows that running the HTML added no step to the history of the tab.
    expect(await page.evaluate(() => history.length)).toBe(steps);

    // The wait starts before the click, so a fast download can't be missed.
    const download = page.waitForEvent('download');
    await card.getByRole('button', { name: 'Download .html' }).click();
    const file = await readFile(await (await download).path(), 'utf8');
    expect(file).toContain('<script data-tolva-lib="lucide">');

    await card.getByRole('button', { name: 'Open in Canvas' }).click();
    await page.locator('.canvas-seq70').getByRole('button', { name: 'Share' }).click();
    const dialog = page.getByRole('dialog', { name: 'Share' });
    await dialog.getByRole('button', { name: 'Create link' }).click();
    const visit = await context.newPage();
    await visit.goto(await dialog.getByRole('textbox', { name: 'Link' }).inputValue());
    await expectNoBreach(visit.frameLocator('iframe'));
    expect(new URL(visit.url()).origin).toBe(other);
  });
}
