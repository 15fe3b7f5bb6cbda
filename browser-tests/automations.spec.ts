/*
 * Takes two routines through their lives: one is made in the editor, run, denied, paused and
 * deleted, the other is requested in the chat and runs after all pages have closed. Both tests
 * start with advanceToNoon, so the expected times don't depend on when the tests run. The second
 * also uses the time it returns to work out how far the engine's clock must move.
 */
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('creates a weekly routine, runs it, switches it off and deletes it', async ({
  page,
  engine,
}) => {
  await engine.advanceToNoon();
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Automations' }).click();
  await page.getByRole('button', { name: 'Create routine' }).click();
  const editor = page.getByRole('dialog', { name: 'Create routine' });
  // The name is typed on the keyboard without choosing a field, so it lands there only if the
  // focus is right.
  await expect(editor.getByLabel('Name')).toBeFocused();
  await page.keyboard.type('Evening plan');
  // This prompt makes the run stop and wait for a decision, which the steps after "Run now" need.
  await editor.getByLabel('What the bot should do').fill('ask');
  await editor.getByRole('radio', { name: 'Weekly' }).click();
  await editor.getByLabel('Time', { exact: true }).fill('19:30');
  await expectAccessible(page, '.routine-editor-463');

  await editor.getByRole('radio', { name: 'Once' }).click();
  // A moment before the engine's present must be refused, and the refused entry must stay in the
  // field for correction.
  await editor.getByLabel('Date and time').fill('2024-02-03T10:00');
  await editor.getByRole('button', { name: 'Save routine' }).click();
  await expect(editor.getByRole('alert')).toHaveText(/already passed/);
  await expect(editor.getByLabel('Date and time')).toHaveValue('2024-02-03T10:00');
  // The time isn't entered again: the 07:30 PM expected below shows that the editor kept 19:30
  // while "Once" was chosen.
  await editor.getByRole('radio', { name: 'Weekly' }).click();
  await editor.getByRole('button', { name: 'Save routine' }).click();

  const row = page.getByRole('listitem').filter({ hasText: 'Evening plan' });
  // The \s also accepts the narrow no-break space that some browsers write before PM.
  await expect(row).toContainText(/Last run: none yet · Next run: \w+ \d+, 07:30\sPM/);
  await row.getByRole('button', { name: 'Run Evening plan now' }).click();
  await expect(row).toContainText('Waiting for a decision');
  await row.getByRole('button', { name: 'Show history' }).click();
  await expectAccessible(page, '.auto578');

  // The history opens the thread in which the run waits for approval. The decision ends the run.
  await row.getByRole('button', { name: 'Open chat' }).click();
  await page.getByRole('button', { name: 'Deny', exact: true }).click();
  // Enter in the empty field denies without giving a reason.
  await page.getByRole('textbox', { name: /reason/i }).press('Enter');
  await page.getByRole('button', { name: 'Automations' }).click();
  await expect(row).toContainText('Done');

  await row.getByRole('switch', { name: 'Pause Evening plan' }).click();
  await expect(row).toContainText('Next run: paused');
  // After a reload the switch can only show what the engine has stored.
  await page.reload();
  await page.getByRole('button', { name: 'Automations' }).click();
  await expect(row.getByRole('switch')).not.toBeChecked();

  // "Ask to delete" writes a message to the bot and opens its chat in place of this window.
  await row.getByRole('button', { name: 'Show history' }).click();
  await row.getByRole('button', { name: 'Edit' }).click();
  await page.getByRole('button', { name: 'Ask to delete' }).click();
  await expect(page.locator('#tolva-composer')).toHaveValue('Delete the routine “Evening plan”');
  await expect(page.locator('#tolva-composer')).toBeFocused();
  // Until here the request is just text in the composer. Sending it leads to a question, and the
  // routine goes only after Allow.
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Allow', exact: true }).click();
  await page.getByRole('button', { name: 'Automations' }).click();
  await expect(page.getByText('No automations yet')).toBeVisible();
});

test('a routine requested in the chat is listed at once, and runs without an open page', async ({
  page,
  context,
  engine,
}) => {
  const noon = await engine.advanceToNoon();
  await page.goto(engine.url);
  // This second page stays on the list and is never reloaded, so the new routine must reach it by
  // itself.
  const screen = await context.newPage();
  await screen.goto(engine.url);
  await screen.getByRole('button', { name: 'Automations' }).click();
  await expect(screen.getByText('No automations yet')).toBeVisible();

  await page.locator('#tolva-composer').fill('Every morning at 8 give me a table');
  await page.locator('#tolva-composer').press('Enter');
  const card = page.locator('[data-approval-r12]');
  await expect(card).toContainText(/Runs: .*08:00/);
  await card.getByRole('button', { name: 'Allow', exact: true }).click();
  const row = screen.getByRole('listitem').filter({ hasText: 'Give me a table' });
  await expect(row).toContainText(/Next run: \w+ \d+, 08:00/);

  // The routine must run with no page open.
  await screen.close();
  await page.close();
  type Planned = { routines: { nextRunAt: number }[]; runs: { status: string }[] };
  const readPlan = () => engine.read<Planned>('/api/routines');
  const nextRunAt = (await readPlan()).routines[0]?.nextRunAt ?? 0;
  // Moves the clock exactly to the due time. From noon to 08:00 the next morning that is 20 hours,
  // or 72,000,000 ms.
  await engine.control({ do: 'advance', ms: nextRunAt - noon });
  // Lists must agree in length here, so this also fails if the routine ran twice.
  await expect.poll(readPlan).toMatchObject({ runs: [{ status: 'completed' }] });
});
