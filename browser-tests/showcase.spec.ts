/*
 * Plays the life of a public bot from two sides: a stranger who tries one, and an owner who
 * publishes one and lends it out. Every page talks to the same kind of test engine, so what one
 * page does shows up in another only after the engine has stored it. In the second test, control
 * passes from owner to guest and back: the owner's inbox fills through the guest's request and
 * report, and the guest can chat only after the grant. The steps therefore depend on their order.
 */
import type { Page } from '@playwright/test';
import { connectModel } from './connectModel';
import { test as base, expect } from './engine';
import { expectAccessible } from './expectAccessible';
import { GUEST_HOST, openAsGuest, typeEmailAndCode } from './guest';

/**
 * The engine is told the host name that the first test puts into its address in place of
 * 127.0.0.1.
 */
const test = base.extend({
  engineEnv: { TOLVA_PACE: 'fast', TOLVA_HOSTS: GUEST_HOST },
});

/**
 * Returns as soon as Enter is pressed, without waiting for an answer. The caller has to wait for
 * something visible before it sends the next message.
 */
async function sendMessage(page: Page, text: string): Promise<void> {
  await page.getByLabel('Message to the bot').fill(text);
  await page.getByLabel('Message to the bot').press('Enter');
}

test('a visitor finds and tries a public bot, and keeps the chat after the sign-in', async ({
  browser,
  engine,
}) => {
  // A context of its own starts without cookies or stored data, so this visitor is nobody yet. The
  // test has to close it itself at the end.
  const page = await (await browser.newContext()).newPage();
  // Only the host is replaced; the port in the engine's address stays.
  await page.goto(`${engine.url.replace('127.0.0.1', GUEST_HOST)}/bots`);
  // Each suggested task leads to at least one bot.
  for (const task of ['Find a hotel and flight', 'Check stock levels', 'Sort my email']) {
    await page.getByRole('button', { name: task }).click();
    // The heading reads the same for every task, so it is the field's value that ties this round
    // to its own task.
    await expect(page.getByLabel('Search by task')).toHaveValue(task);
    await expect(page.getByRole('heading', { name: 'Best matches for your task' })).toBeVisible();
  }
  await page.getByRole('button', { name: 'Review a contract' }).click();
  await expect(page.getByRole('heading', { name: 'Best matches for your task' })).toBeVisible();
  await expectAccessible(page, '.r19-public');
  const found = page.getByRole('article').first();
  // The button is looked up inside the first result only, so the click times out if another bot is
  // ranked first.
  await found.getByRole('button', { name: 'Contract & NDA Reviewer' }).click();
  await expect(page).toHaveURL(/\/bots\/contract-nda-reviewer$/);
  // The search has to survive a step back in the history. The step forward then returns to the
  // bot's page, where the trial starts.
  await page.goBack();
  await expect(page.getByLabel('Search by task')).toHaveValue('Review a contract');
  await page.goForward();
  await page.getByRole('button', { name: /^Try it free/ }).click();
  for (const [question, left] of [
    ['Is this clause normal?', '2 of 3'],
    ['And this one?', '1 of 3'],
    ['What shall I write?', '0 of 3'],
  ] as const) {
    await sendMessage(page, question);
    // Waiting for the counter keeps the messages apart: after the first question it must read 2 of
    // 3, after the third 0 of 3.
    await expect(page.getByText(`${left} free messages`)).toBeVisible();
  }
  // All free messages are used up here. The reload drops the page's memory, so the question found
  // below must come from a stored chat.
  await page.reload();
  await page.getByRole('button', { name: /^Try it free/ }).click();
  await expect(page.getByText('And this one?', { exact: true })).toBeVisible();
  await expectAccessible(page, '.r19-public');
  await page.getByRole('button', { name: 'Sign in with email and save the chat' }).click();
  await typeEmailAndCode(page, engine);
  // Three questions were sent, so six messages mean that the replies were saved along with them.
  await expect(page.getByText('Demo chat saved to your account: 6 msgs.')).toBeVisible();
  await expect(page.getByRole('dialog', { name: 'Contract & NDA Reviewer' })).toBeVisible();
  await page.keyboard.press('Escape');
  // The name may start with a count, as in "1 unread Contract & NDA Reviewer", depending on what
  // has been read so far.
  await page.getByRole('button', { name: /^(\d+ unread )?Contract & NDA Reviewer/ }).click();
  const asked = page.getByText('And this one?', { exact: true });
  // A count of exactly one also catches a chat that was saved twice. The same check after the
  // reload covers the stored state, not just what the page had in memory.
  await expect(asked).toHaveCount(1);
  await page.reload();
  await expect(asked).toHaveCount(1);
  await page.context().close();
});

test('an owner publishes a bot, and lends it to a guest who requests it', async ({
  browser,
  engine,
  page,
}) => {
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Share thread' }).click();
  // Locators are resolved at each use, so this one still works after the page is reloaded and the
  // sheet is opened again.
  const sheet = page.getByRole('dialog', { name: 'Share bot Tolva' });
  await sheet.getByRole('radio', { name: /^Family/ }).click();
  // The practice bot cannot be lent.
  const create = sheet.getByRole('button', { name: 'Create and copy link' });
  await expect(create).toBeDisabled();
  await expect(sheet.getByRole('button', { name: 'AI & Models' })).toBeVisible();
  // Kept in a variable because its reply queue is filled near the end and it has to be stopped
  // there.
  const model = await connectModel(engine, 'Maker');
  await page.reload();
  await page.getByRole('button', { name: 'Share thread' }).click();
  await sheet.getByRole('radio', { name: /^Public rental/ }).click();
  await sheet.getByRole('button', { name: 'Advanced' }).click();
  await sheet.getByRole('switch', { name: 'Publish to Explore' }).click();
  await sheet.getByLabel('In one line: what the bot does').fill('Compares offers of suppliers');
  await sheet.getByLabel('The task it solves').fill('Compare offers');
  await create.click();
  await expect(sheet.getByText('The bot is in Explore now.')).toBeVisible();

  const guest = await openAsGuest(browser, engine);
  await guest.reload();
  await guest.getByRole('button', { name: 'Explore bots' }).click();
  // This word occurs in the one-line description but not in the task "Compare offers", so the
  // search has to look beyond the task.
  await guest.getByLabel('Search by task').fill('suppliers');
  await guest.getByLabel('Search by task').press('Enter');
  await expectAccessible(guest, '.r18-sheet');
  const card = guest.getByRole('article').filter({ hasText: 'Compares offers of suppliers' });
  await card.getByRole('button', { name: 'Request access' }).click();
  await card.getByLabel('What do you need the bot for?').fill('Three offers a week');
  await card.getByRole('button', { name: 'Send request' }).click();
  await expect(card.getByText('Request sent')).toBeVisible();
  await card.getByRole('button', { name: 'More' }).click();
  await guest.getByRole('menuitem', { name: 'Report' }).click();
  await card.getByRole('button', { name: 'Spam' }).click();
  // Without the exact match, "Send" would also fit longer names such as "Send request".
  await card.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(guest.getByText('Thanks, report received')).toBeVisible();
  await guest.keyboard.press('Escape');

  // A request for access stays in the inbox until it is answered, also after the owner has read
  // it.
  await page.keyboard.press('Escape');
  const inbox = page.getByRole('dialog', { name: 'Waiting for you' });
  const asking = inbox
    .getByRole('listitem')
    .filter({ hasText: 'bea@example.org would like to use me' });
  // The second unread entry is the visitor's report.
  await page.getByRole('button', { name: 'Inbox · 2 unread', exact: true }).click();
  await asking.getByRole('button', { name: 'Open' }).click();
  await expect(inbox).toBeHidden();
  const request = page.locator('[data-r19-request-row]');
  await expect(request).toContainText('Three offers a week');
  await page.keyboard.press('Escape');
  // Opening the request lowers the unread count from 2 to 1, yet its entry must still be listed.
  await page.getByRole('button', { name: 'Inbox · 1 unread', exact: true }).click();
  await expect(asking).toBeVisible();
  await asking.getByRole('button', { name: 'Open' }).click();
  await request.getByRole('button', { name: 'Grant 30-day access' }).click();
  await expect(page.getByText('Access granted for 30 days')).toBeVisible();
  // The grant answers the request, which leaves one entry, the report. The count is polled because
  // it may change a moment after the message appears.
  await expect.poll(() => engine.read('/api/inbox/count')).toEqual({ count: 1 });
  await page.getByRole('tab', { name: 'Codes' }).click();
  await page.locator('[data-r19-code-row]').first().getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Website code (embed)' }).click();
  // The closing quote is part of the check: the address must end at "tolva", so a longer name
  // after it would fail.
  await expect(page.locator('[data-r19-embed-code]')).toContainText('/bots/tolva"');

  // The bot's first message may already count as unread.
  const lent = /^(\d+ unread )?Tolva .*(Open main thread|You asked for me)/;
  await guest.getByRole('button', { name: lent }).click();
  // The reply is queued before the guest writes, so that it is ready when the bot asks the model.
  model.replies.push({ text: 'The second offer is cheaper.' });
  await guest.locator('#tolva-composer').fill('Compare these');
  await guest.locator('#tolva-composer').press('Enter');
  // The same text may stand in more than one place, and a locator with several matches would fail
  // without the choice of the first.
  await expect(guest.getByText('The second offer is cheaper.').first()).toBeVisible();
  await guest.context().close();
  await model.stop();
});
