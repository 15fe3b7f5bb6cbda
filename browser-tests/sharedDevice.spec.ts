/*
 * Checks that several accounts can use one browser in turn without seeing each other's bookmarks,
 * drafts, unsent messages or open panels. Sessions are created through the API in the shared
 * browser context, so an account can change with or without a proper sign-out in the page. The
 * tests then compare what the workspace shows with what is left in the browser's storage. signIn
 * keeps using the first tab of the context, so the stored data and the locators made from that tab
 * remain valid from one account to the next.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_SIGN_IN: '1', TOLVA_PACE: 'fast' } });

const field = (page: Page) => page.locator('#tolva-composer');
/**
 * While a second chat is open, the bookmarks are in the conversation menu, so the test reads
 * their count from the attribute.
 */
const expectBookmarks = (page: Page, count: number) =>
  expect(page.locator('.bookmarks-chip-seq69')).toHaveAttribute(
    'data-bookmarks-chip-seq69',
    String(count),
  );
const secondField = (page: Page) =>
  page
    .getByRole('region', { name: 'Second chat' })
    .getByRole('textbox', { name: 'Message this chat…' });

/** Signs in through the API, as another tab of the same browser would do. */
async function createSession(
  context: BrowserContext,
  engine: TestEngine,
  email: string,
): Promise<void> {
  // These requests share their cookies with all pages of the context, so a successful sign-in also
  // applies to tabs that are already open.
  const post = (path: string, data: object) =>
    context.request.post(`${engine.url}/api/auth/email/${path}`, { data });
  // The order matters: the first request has the code sent, and only then can it be read from the
  // mail and verified.
  await post('start', { email });
  expect((await post('verify', { email, code: await engine.readEmailedCode() })).ok()).toBe(true);
}

async function signIn(context: BrowserContext, engine: TestEngine, email: string): Promise<Page> {
  await createSession(context, engine, email);
  // An existing tab is reused, and a new one is opened only on the first call.
  const page = context.pages()[0] ?? (await context.newPage());
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  return page;
}

async function signOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'More', exact: true }).first().click();
  await page.getByRole('menuitem', { name: 'Profile' }).click();
  await page.getByRole('button', { name: 'Sign out or switch accounts' }).click();
  const dialog = page.getByRole('dialog', { name: 'Tolva accounts' });
  await dialog.getByRole('button', { name: 'Sign out' }).click();
  await dialog.getByRole('button', { name: 'Yes, log out' }).click();
  // The missing composer shows that the sign-out has finished, so the storage can be read after
  // it.
  await expect(field(page)).toHaveCount(0);
}

/** Returns everything that the page has stored in the browser, as one text. */
const readBrowserStorage = (page: Page) =>
  page.evaluate(async () => {
    // Spreading copies the stored entries into plain objects, which JSON can write as pairs of key
    // and value.
    const all: unknown[] = [{ ...localStorage }, { ...sessionStorage }, document.cookie];
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await new Promise<IDBDatabase>((resolve) => {
        const opening = indexedDB.open(name);
        opening.onsuccess = () => resolve(opening.result);
      });
      for (const store of database.objectStoreNames) {
        // Without a mode the transaction only reads, so looking at the stores can't change what
        // the test examines.
        const reading = database.transaction(store).objectStore(store).getAll();
        all.push(
          await new Promise((resolve) => (reading.onsuccess = () => resolve(reading.result))),
        );
      }
      // An open connection could block a later upgrade or removal of the database by the
      // workspace.
      database.close();
    }
    return JSON.stringify(all);
  });

test('bookmarks and drafts return to their account, and are hidden from other accounts', async ({
  context,
  engine,
}) => {
  let page = await signIn(context, engine, 'anna@example.org');
  await field(page).fill('thanks');
  await field(page).press('Enter');
  await page.getByRole('button', { name: 'Save to bookmarks' }).last().click();
  await expectBookmarks(page, 1);
  await chooseInConversationMenu(page, 'Split view');
  await secondField(page).fill('Said beside it');
  await field(page).fill('Half a thought');
  // Drafts are stored with a delay, so the test waits for the text before it ends the session.
  await expect.poll(() => readBrowserStorage(page)).toContain('Half a thought');
  // This entry names the session that wrote the draft. Signing out must remove it.
  const signedIn = '"tolva.draft-account.v1":"session-';
  // The text matches because the storage is returned as JSON, where the name of the entry stands
  // directly before its value.
  expect(await readBrowserStorage(page)).toContain(signedIn);

  // When a session expires, the unsent texts stay on the device.
  await context.request.post(`${engine.url}/api/auth/logout`);
  // The session was ended at the engine only. The page took no part in it and ran no sign-out of
  // its own, which makes this the case of an expired session.
  await page.reload();
  await expect(field(page)).toHaveCount(0);
  page = await signIn(context, engine, 'anna@example.org');
  await expect(field(page)).toHaveValue('Half a thought');
  await expect(secondField(page)).toHaveValue('Said beside it');

  await signOut(page);
  const left = await readBrowserStorage(page);
  // After a real sign-out the storage may contain neither the account's name nor the entry that
  // ties the draft to a session.
  for (const text of ['anna', signedIn]) expect(left).not.toContain(text);

  page = await signIn(context, engine, 'bea@example.org');
  await expectBookmarks(page, 0);
  await expect(field(page)).toHaveValue('');
  await field(page).fill('Of somebody else');
  // The second account's draft must really be stored before the switch. Otherwise the checks below
  // would not show that it stays away from the first account.
  await expect.poll(() => readBrowserStorage(page)).toContain('Of somebody else');

  // Bea's session ends without a sign-out, and Anna signs in again.
  page = await signIn(context, engine, 'anna@example.org');
  // Both accounts have now left a draft for the same field on this device, and each must get back
  // only its own.
  await expectBookmarks(page, 1);
  await expect(field(page)).toHaveValue('Half a thought');
  await expect(secondField(page)).toHaveValue('Said beside it');
});

/**
 * Restores the storage of earlier versions, which used the label of the device as the name of the
 * person.
 */
const storeDeviceNameAsPerson = (page: Page, name: string) =>
  page.evaluate(async (name) => {
    // Both areas are overwritten, so the workspace can't find the right person in the other one.
    for (const area of [localStorage, sessionStorage]) area.setItem('tolva.person', name);
    const database = await new Promise<IDBDatabase>((resolve) => {
      const opening = indexedDB.open('tolva-outbox-v1');
      opening.onsuccess = () => resolve(opening.result);
    });
    // Reading and writing share this transaction. It stays usable after the await because the code
    // goes on directly from the success event of the reading.
    const store = database.transaction('outbox', 'readwrite').objectStore('outbox');
    const messages = await new Promise<object[]>((resolve) => {
      const reading = store.getAll();
      reading.onsuccess = () => resolve(reading.result);
    });
    for (const message of messages) store.put({ ...message, accountId: name });
    // close() lets running transactions finish first, so the changed messages are still saved.
    database.close();
    return messages.length;
  }, name);

test('data stored under the name of the device returns only to its own account', async ({
  context,
  engine,
}) => {
  let page = await signIn(context, engine, 'anna@example.org');
  await field(page).fill('thanks');
  await field(page).press('Enter');
  await page.getByRole('button', { name: 'Save to bookmarks' }).last().click();
  await expectBookmarks(page, 1);
  // With every API request of the page failing, the message can't leave the outbox. Requests made
  // through context.request do not pass this route, so the logout below still works.
  await page.route('**/api/**', (route) => route.abort());
  await field(page).fill('Never sent');
  await field(page).press('Enter');
  const unsent = page.locator('.message--queued', { hasText: 'Never sent' });
  await expect(unsent).toBeVisible();
  // The helper returns how many messages it changed. It is repeated until the one unsent message
  // has arrived in the outbox, since before that there would be nothing to rename.
  await expect.poll(() => storeDeviceNameAsPerson(page, 'device')).toBe(1);
  await context.request.post(`${engine.url}/api/auth/logout`);
  // The workspace is left before the requests are let through again, or it could send the message
  // while still open.
  await page.goto('about:blank');
  await page.unrouteAll();

  page = await signIn(context, engine, 'bea@example.org');
  await expectBookmarks(page, 0);
  // The locator was made from the first account's page, but signIn returned the same tab, so it
  // still looks at the current one.
  await expect(unsent).toHaveCount(0);

  page = await signIn(context, engine, 'anna@example.org');
  await expectBookmarks(page, 1);
  // Even its own account does not get the message sent unasked: it waits with this note until
  // somebody presses Retry.
  await expect(unsent).toContainText('Left unsent from an earlier sign-in.');
  await unsent.getByRole('button', { name: 'Retry sending message' }).click();
  // Success needs both checks: the queued entry is gone, and the text stands among the sent
  // messages.
  await expect(unsent).toHaveCount(0);
  await expect(page.locator('.message--user', { hasText: 'Never sent' })).toBeVisible();
});

test('open panels and dialogs close when another account signs in', async ({ context, engine }) => {
  const page = await signIn(context, engine, 'anna@example.org');
  const panel = page.locator('.side577');
  const group = page.getByRole('dialog', { name: 'New Project Group' });
  // The reply to this word offers the file that fills the side panel, so the panel and the dialog
  // are both open when the account changes.
  await field(page).fill('file');
  await field(page).press('Enter');
  await page.getByRole('button', { name: 'Preview garden-weekend.md' }).click();
  await expect(panel).toContainText('A weekend in the garden');
  await page.getByRole('button', { name: 'New Project Group' }).click();
  await group.getByRole('textbox').fill('A surprise for Bea');

  // Only the cookies change here. The page is neither reloaded nor clicked, so it must notice the
  // other account by itself.
  await createSession(context, engine, 'bea@example.org');
  // The new name shows that the page has switched, and only from then on must the panel and the
  // dialog of the first account be gone.
  await expect(page.getByRole('button', { name: 'Open settings' })).toHaveText(/Bea/i);
  await expect(group).toHaveCount(0);
  await expect(panel).toHaveCount(0);
});
