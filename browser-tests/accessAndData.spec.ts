/*
 * Covers two flows through the page: choosing where a bot works and how much one thread may do,
 * and turning a pasted Markdown table into data that can be paged and exported. Both look for the
 * result in a second place as well, after a reload or in the exported file, and not just at the
 * control that was pressed.
 */
import { readFile } from 'node:fs/promises';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('saves where a bot works and the access level of a single thread', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  // The name holds both current values, so finding the button also proves the starting state, Auto
  // and Ask.
  const trigger = page.getByRole('button', { name: /^Bot workspace: Auto\. Access level: Ask/ });
  await trigger.click();
  const panel = page.getByRole('dialog', { name: /^Environment and access/ });
  await panel.getByRole('radio', { name: /^Built-in browser/i }).click();
  await expect(panel.getByText(/^Saved: Built-in browser/i)).toBeVisible();
  await expectAccessible(page, '.anchored-panel');
  await panel.getByRole('radio', { name: /^Chat only/ }).click();
  await expect(panel.getByText('Saved: Chat only')).toBeVisible();
  // This has to come before the choice of Full access, which would otherwise not be limited to the
  // open thread.
  await panel.getByText('This thread only', { exact: true }).click();
  await panel.getByRole('radio', { name: 'Full access' }).click();
  await expect(panel.getByText('Access level saved')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(panel).toBeHidden();

  await page.reload();
  await page
    .getByRole('button', { name: 'Bot workspace: Chat only. Access level: Full access' })
    .click();
  // The button names the level of the thread, while the reopened panel still has Ask selected: the
  // choice for one thread has not replaced the wider setting.
  await expect(panel.getByRole('radio', { name: 'Ask', exact: true })).toBeChecked();
});

test('turns a table from the chat into data that can be browsed and exported', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  const field = page.getByRole('textbox', { name: /^Message/ });
  // The rows run from 1 and 0 to 120 and 238, so each row can be recognised by its numbers.
  const figures = Array.from({ length: 120 }, (_, index) => `| ${index + 1} | ${index * 2} |`);
  await field.fill(`Keep this as data:\n\n| Day | Loaves |\n| --- | --- |\n${figures.join('\n')}`);
  await field.press('Enter');
  await expect(
    page.getByRole('paragraph').filter({ hasText: 'the table figures with 120 rows' }),
  ).toBeVisible();

  await chooseInConversationMenu(page, 'Chat activity');
  await page.getByRole('tab', { name: 'Data' }).click();
  await page.getByRole('button', { name: /^figures 120 rows/ }).click();
  await page.getByRole('button', { name: 'Next', exact: true }).click();
  await expect(page.getByText('51–100 of 120')).toBeVisible();
  // The wait starts before the click, because a download that begins earlier would be missed.
  const download = page.waitForEvent('download');
  await page.locator('.data-r12').getByRole('button', { name: 'CSV' }).click();
  const csv = await readFile(await (await download).path(), 'utf8');
  // CSV exports the page on view: its first row is day 51, made from index 50, hence 50 × 2 = 100
  // loaves.
  expect(csv.split('\r\n').slice(0, 2)).toEqual(['Day,Loaves', '51,100']);

  await page.getByRole('button', { name: 'Full result (Parquet) to bot folder' }).click();
  await expect(page.getByText(/exports\/figures\.parquet · rows: 120/)).toBeVisible();
  await expectAccessible(page, '.data-r12');
  await page.getByRole('tab', { name: 'Files' }).click();
  await page
    .getByRole('button', { name: /Main chat/i })
    .last()
    .click();
  await expect(page.getByText('figures.parquet')).toBeVisible();
});
