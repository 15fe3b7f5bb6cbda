/*
 * Tests two pages of the settings: cleaning up stored files and setting up this computer. For the
 * first, addOldFiles writes files and database rows directly into the engine's data folder, and
 * the test then moves them to quarantine and back through the page. Results are checked on the
 * disk, in the .trash folder, as well as in the list of jobs.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { Database } from '../local-engine/base/database/database';
import { addAuthenticator, registerPasskey } from './authenticator';
import { expect, type TestEngine, test } from './engine';

/**
 * The position of a name becomes part of its id: the first file is old-0 and Kitchen.png is old-1.
 */
const fileNames = ['Harbour qzxwalrus.png', 'Kitchen.png'];

/** Adds large files that a bot created long ago. */
async function addOldFiles(engine: TestEngine): Promise<void> {
  // The engine is stopped while the test writes to its database, and the connection is closed
  // before the engine starts again.
  await engine.kill();
  const db = new Database(join(engine.data, 'tolva.db'));
  for (const [count, name] of fileNames.entries()) {
    const id = `old-${count}`;
    // The buffer is filled with the repeated name. Its 2,000,000 bytes match the size in the row
    // below.
    writeFileSync(join(engine.data, 'files', id), Buffer.alloc(2_000_000, name));
    // The account and the bot are taken from an existing bot, so the row belongs to a real owner.
    // A creation time of 0 makes the file as old as possible.
    db.run(
      `INSERT INTO files (id, accountId, path, name, mime, bytes, botId, createdAt)
        SELECT ?1, accountId, 'attachments/' || ?1, ?2, 'image/png', 2000000, id, 0 FROM bots LIMIT 1`,
      id,
      name,
    );
  }
  db.close();
  await engine.start();
}

async function openStorage(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Open settings' }).click();
  await page.locator('[data-r18-row="storage"]').click();
  await expect(page.getByText('Total usage', { exact: true })).toBeVisible();
}

const dialogOf = (page: Page) => page.getByRole('dialog', { name: /^Dry-run/ });
const lastJob = (page: Page) => page.locator('.storage472-job').first();

/**
 * Each action opens a preview first and runs only after it is confirmed. The caller then checks
 * the folder itself.
 */
async function cleanUp(page: Page, action: string, confirm: string): Promise<void> {
  await page.getByRole('button', { name: action, exact: true }).click();
  await dialogOf(page).getByRole('button', { name: confirm }).click();
  await expect(dialogOf(page)).toHaveCount(0);
  await expect(lastJob(page)).toContainText('Done');
}

test('moves large files to quarantine and back, but never deletes them permanently', async ({
  page,
  engine,
}) => {
  await addOldFiles(engine);
  // The names are sorted so that the comparison does not depend on the order in which the folder
  // is read.
  const inTrash = () => readdirSync(join(engine.data, '.trash')).sort();
  await addAuthenticator(page);
  // Passkeys are bound to a domain name and do not work with an IP address, so the page is opened
  // as localhost.
  await page.goto(engine.url.replace('127.0.0.1', 'localhost'));
  await openStorage(page);

  await page.getByRole('button', { name: 'Quarantine', exact: true }).click();
  // Pinning takes Kitchen.png out of this run, so one item remains and only old-0 is moved.
  await dialogOf(page).getByRole('button', { name: 'Pin Kitchen.png' }).click();
  await expect(dialogOf(page).getByText('Items: 1')).toBeVisible();
  await dialogOf(page).getByRole('button', { name: 'Confirm quarantine' }).click();
  await expect(lastJob(page)).toContainText('Done');
  await expect.poll(inTrash).toEqual(['old-0']);
  await expect(page.getByText('Quarantine (.trash)')).toBeVisible();

  await cleanUp(page, 'Restore from quarantine', 'Confirm restore');
  await expect.poll(inTrash).toEqual([]);
  // Without a pin in this run, both files are moved.
  await cleanUp(page, 'Quarantine', 'Confirm quarantine');
  await expect.poll(inTrash).toEqual(['old-0', 'old-1']);

  const purge = page.getByRole('button', { name: 'Purge archive & trash permanently' });
  await purge.click();
  const blocked = dialogOf(page).getByRole('button', { name: /^Blocked until Passkey/ });
  await expect(blocked).toBeDisabled();
  // The dialog is closed and opened again, so that the second preview is made after the passkey
  // exists.
  await dialogOf(page).getByRole('button', { name: 'Close', exact: true }).click();
  await registerPasskey(page);
  await purge.click();
  await expect(dialogOf(page).getByText('Items: 2')).toBeVisible();
  // Despite its label "Blocked until Passkey …", the button stays disabled even with a passkey.
  await expect(blocked).toBeDisabled();
  expect(inTrash()).toEqual(['old-0', 'old-1']);
});

test('sets up this computer in three steps', async ({ page, engine }) => {
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Open settings' }).click();
  // The search must lead to the row for computers by a technical term.
  await page.getByRole('searchbox', { name: 'Search settings' }).fill('vnc');
  await page.locator('[data-r18-row="computers"]').click();
  await page.getByRole('button', { name: 'Set up this computer' }).click();
  const wizard = page.getByRole('dialog', { name: 'Computer setup' });
  await expect(wizard.getByText('Account connected')).toBeVisible();
  await wizard.getByRole('button', { name: 'Continue' }).click();
  await expect(wizard.getByText('Google Chrome · Chromium')).toBeVisible();
  await wizard.getByRole('button', { name: 'Continue' }).click();
  await wizard.getByRole('button', { name: 'Start working' }).click();
  await expect(wizard).toHaveCount(0);
});
