/*
 * Drives the settings tab for skills and MCP servers in a real browser against a running engine.
 * Both tests go through openPage, which loads the app, opens that tab and hands back its locator,
 * so that later lookups stay inside it. The skill is created over the HTTP API and then edited in
 * the page, while the server entry is typed in by hand and points at a NotesService started with a
 * key. State is read from the On and Off pills of the rows.
 */
import type { Page } from '@playwright/test';
import { NotesService } from '../local-engine/integrations/connectors/testing/notesService';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

/**
 * The composer must be enabled first, which shows that the app is ready before the settings are
 * opened. The returned locator is looked up again at each use, so it outlives a reload, but the
 * tab itself has to be opened again.
 */
async function openPage(page: Page, engine: TestEngine) {
  await page.goto(engine.url);
  await expect(page.locator('#tolva-composer')).toBeEnabled();
  await page.getByRole('button', { name: 'Open settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.getByRole('button', { name: 'All settings' }).click();
  await settings.getByRole('button', { name: 'Skills & MCP' }).click();
  return settings.locator('[data-skills-mcp-r12]');
}

test('editing a skill saves a new version, turns it on and turns the old one off', async ({
  page,
  engine,
}) => {
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const text = 'Read the numbers. Write five lines.';
  const skill = { name: 'Weekly report', text };
  await engine.send('POST', `/api/bots/${bots[0]?.id}/skills`, skill);

  const skills = await openPage(page, engine);
  // The attribute must match as a whole, so "Weekly report" does not also find the row "Weekly
  // report-v2".
  const rowOf = (name: string) => skills.locator(`[data-skills-r12-row="${name}"]`);
  await rowOf('Weekly report').getByRole('button', { name: 'Open' }).click();
  const file = skills.getByRole('region', { name: 'Weekly report/SKILL.md' });
  await expect(file).toContainText(text);
  await file.getByRole('button', { name: 'Edit' }).click();
  await file.getByRole('textbox').fill(`${text} End with a joke.`);
  await file.getByRole('button', { name: 'Save as new version' }).click();

  const notice = skills.locator('[data-skills-r12-notice="success"]');
  await expect(notice).toHaveText(/^New version saved, the old one is turned off/);
  await expect(rowOf('Weekly report').locator('.pill')).toHaveText('Off');
  await expect(rowOf('Weekly report-v2').locator('.pill')).toHaveText('On');
  await expect(skills.getByRole('region', { name: 'Weekly report-v2/SKILL.md' })).toContainText(
    'End with a joke.',
  );
  await expectAccessible(page, '[data-skills-mcp-r12]');
  // The reload closes the settings, so openPage runs again. Its result is not needed, because
  // rowOf and file find the new elements by themselves. The old version must still hold its first
  // text.
  await page.reload();
  await openPage(page, engine);
  await rowOf('Weekly report').getByRole('button', { name: 'Open' }).click();
  await expect(file).toContainText(text);
  await expect(file).not.toContainText('joke');
});

test('adds, checks and enables an MCP server, and edits it without showing its key', async ({
  page,
  engine,
}) => {
  const service = await NotesService.start({ lock: { key: 'sesame-1234' } });
  const tab = await openPage(page, engine);
  await tab.getByRole('button', { name: 'Add server' }).click();
  await tab.getByLabel('Name').fill('notes');
  await tab.getByLabel('URL').fill(service.url);
  await tab.getByRole('button', { name: 'Add row' }).click();
  await tab.getByLabel('Headers · 1').fill('Authorization');
  await tab.getByLabel('Authorization · value').fill('Bearer sesame-1234');
  await tab.getByRole('button', { name: 'Add (turned off)' }).click();

  const row = tab.locator('[data-mcp-r12-row="notes"]');
  const check = async () => {
    await row.getByRole('button', { name: 'Check' }).click();
    // The first digit must be 1 to 9, so a connection that reports "tools: 0" fails.
    await expect(row.getByRole('status')).toHaveText(/^Connected · tools: [1-9]/);
  };
  await expect(row.locator('.pill')).toHaveText('Off');
  await check();
  await row.getByRole('button', { name: 'Enable' }).click();
  await expect(row.locator('.pill')).toHaveText('On');

  await row.getByRole('button', { name: 'Edit' }).click();
  await tab.getByLabel('URL').fill(`${service.url}?region=eu`);
  // The form comes back without the stored key. The field stays empty when the form is saved, and
  // the check below must still connect.
  await expect(tab.getByLabel('Authorization · value')).toHaveValue('');
  await expectAccessible(page, '[data-mcp-r12-form]');
  await tab.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(row).toContainText('?region=eu');
  await expect(row.locator('.pill')).toHaveText('On');
  // Saving clears the earlier result. Otherwise the next check could pass on the old text.
  await expect(row.getByRole('status')).toHaveCount(0);
  await check();
  expect(await page.content()).not.toContain('sesame');
  await service.stop();
});
