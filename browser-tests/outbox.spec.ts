/*
 * Checks that messages survive a dead engine, a lost network, a closed tab, a reload or an ended
 * session, and that they arrive once and in order. The tests open pages with `openChat`, write
 * with `sendMessage`, and cause the trouble by stopping the engine, going offline or ordering
 * failing answers. They then compare what the page shows as waiting with what `readSentMessages`
 * finds in the engine. Pages of one context share their browser storage, so a later page can take
 * over what an earlier one left behind.
 */
import { rm, writeFile } from 'node:fs/promises';
import type { BrowserContext, Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { expect, type TestEngine, test } from './engine';
import { holdRequests } from './holdRequests';

// Reloading without an engine works only if the service worker may run and deliver the page.
test.use({ serviceWorkers: 'allow' });

// With animations, the hundreds of tool steps in these tests would take much longer.
test.use({ contextOptions: { reducedMotion: 'reduce' } });

/**
 * Queued messages are not part of a thread's message list. They come separately, under the id of
 * their thread, and a thread may have no entry.
 */
interface BotList {
  bots: { threadId: string }[];
  botQueuedMessages: Record<string, { text: string }[]>;
}

/**
 * Returns the user's messages that the engine has stored in the main thread, including queued
 * ones.
 */
async function readSentMessages(engine: TestEngine): Promise<string[]> {
  const { bots, botQueuedMessages } = await engine.read<BotList>('/api/bots');
  const threadId = bots[0]?.threadId ?? '';
  const path = `/api/threads/${threadId}/messages?limit=500`;
  const { messages } = await engine.read<{ messages: { role: string; text: string }[] }>(path);
  const written = messages.filter(({ role }) => role === 'user');
  // Queued messages go last because the bot gets to them after the stored ones. A message thus
  // counts as arrived as soon as the engine has it, even if the bot has not started on it.
  return [...written, ...(botQueuedMessages[threadId] ?? [])].map(({ text }) => text);
}

const field = (page: Page) => page.locator('#tolva-composer');

/**
 * Needs a running engine, or a service worker that already has the page. The tests call it before
 * `engine.kill` or after `engine.start`.
 */
async function openChat(context: BrowserContext, engine: TestEngine): Promise<Page> {
  const page = await context.newPage();
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  // Waits until the page has fully loaded. If a message is sent earlier and the page closes, the
  // text returns to the field.
  await page.locator('[data-chat-find590-open]').waitFor({ state: 'attached' });
  return page;
}

/**
 * `insertText` enters the whole text at once into the focused element, which keeps even very long
 * texts quick. The function does not wait for a result, since the engine is often down when it is
 * called.
 */
async function sendMessage(page: Page, text: string): Promise<void> {
  await field(page).focus();
  await page.keyboard.insertText(text);
  await page.keyboard.press('Enter');
}

/** A random generator with a seed, so that each run has the same failures. */
function createRandom(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    // The product stays far below 2^53, so the remainder is exact, and a seed such as 7 never
    // leads to 0. Seed 7 gives 7 × 48,271 = 337,897 first, so `roll(10)` returns 7.
    state = (state * 48_271) % 2_147_483_647;
    return state % sides;
  };
}

test(
  'a hundred messages arrive once and in order despite crashes and lost requests',
  { tag: '@long' },
  async ({ context, engine }, info) => {
    // Triples the time limit of the test.
    test.slow();
    // With `--repeat-each`, each run gets different failures.
    const roll = createRandom(7 + info.repeatEachIndex);
    // All texts differ, so a lost, doubled or swapped message shows up in the final comparison.
    const texts = Array.from({ length: 100 }, (_, at) => `Thanks ${at + 1}`);
    let page = await openChat(context, engine);
    // 0 means that the engine runs. A kill sets it to 4, and each pass of the loop takes one off,
    // including the pass with the kill. After a kill at index 20, the messages at 21, 22 and 23
    // are written without an engine, and it starts again after the last of them.
    let messagesUntilStart = 0;

    const troubles = [
      () => engine.control({ do: 'cut-streams', ms: 300 }),
      // The request fails before the engine receives it, or after the engine has stored the
      // message.
      () => engine.control({ do: 'answer', path: '/api/bots/*/messages', status: 0 }),
      () => engine.control({ do: 'answer', path: '/api/bots/*/messages', status: 0, after: true }),
      () => engine.control({ do: 'delay', path: '/api/bots/*/messages', ms: 400 }),
    ];
    for (const [at, text] of texts.entries()) {
      const isUp = messagesUntilStart === 0;
      // Rolls of 0 to 3 pick a trouble. For 4 to 9 the array has no entry, and `?.()` does
      // nothing.
      if (isUp) await troubles[roll(10)]?.();
      await sendMessage(page, text);
      // True at the indexes 20, 50 and 80. The kill follows directly after Enter, so it is open
      // whether the engine got that message.
      if (isUp && at % 30 === 20) {
        await engine.kill();
        messagesUntilStart = 4;
      } else if (isUp && roll(8) === 0) {
        // The page closes right after sending, and the next one has to finish the job. This
        // happens only while the engine runs, because `openChat` has to load the page.
        await page.close();
        page = await openChat(context, engine);
      }
      if (messagesUntilStart === 1) await engine.start();
      if (messagesUntilStart > 0) messagesUntilStart -= 1;
      // The next text goes into the same field, so an old text still there would be joined with
      // it.
      await expect(field(page)).toHaveValue('');
    }

    // Leaves out messages that are not from this test, but keeps repeated ones, so a message
    // stored twice makes the comparison fail.
    const arrived = async () =>
      (await readSentMessages(engine)).filter((text) => texts.includes(text));
    // On a slow machine the bot may still have to answer many of the messages at this point,
    // hence the long timeout.
    await expect.poll(arrived, { timeout: 400_000 }).toEqual(texts);
  },
);

test('messages written offline arrive in order, with their file', async ({ context, engine }) => {
  const page = await openChat(context, engine);
  await sendMessage(page, 'thanks');
  // The first exchange is complete before the engine stops, so the counts of waiting messages
  // below start from zero.
  await expect(page.locator('.message').getByText('You are welcome')).toBeVisible();
  await engine.kill();
  await sendMessage(page, 'First without an engine');
  const waiting = page.locator('.message--queued');
  await expect(waiting).toHaveCount(1);
  // The engine is down, so the file cannot be uploaded now and has to wait together with its
  // message.
  await page.getByLabel('Attach files').setInputFiles({
    name: 'notes.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('kept on the device'),
  });
  await expect(page.locator('.composer-chip')).toHaveText(/notes\.txt/);
  await sendMessage(page, 'Second with a file');
  // A message with a file stays in the text field until the device has stored it.
  await expect(field(page)).toHaveValue('');
  await expect(waiting).toHaveCount(2);
  await sendMessage(page, 'Third');
  await expect(waiting).toHaveCount(3);
  await engine.start();
  await expect(waiting).toHaveCount(0);
  // The engine stores the file as a tag behind the text, hence the pattern for the second message.
  // 'Third' must not overtake it, although the second one needs an upload first.
  const readLastThree = async () => (await readSentMessages(engine)).slice(-3);
  await expect
    .poll(readLastThree)
    .toEqual([
      'First without an engine',
      expect.stringMatching(/^Second with a file\s+<attached-file .*notes\.txt/),
      'Third',
    ]);
});

test('an open tab sends what was written offline in a closed one', async ({ context, engine }) => {
  const open = await openChat(context, engine);
  const closed = await openChat(context, engine);
  await engine.kill();
  for (const text of ['Thanks one', 'Thanks two']) await sendMessage(closed, text);
  // Both messages must have reached the outbox before the tab closes.
  await expect(closed.locator('.message--queued')).toHaveCount(2);
  // The tab closes before the engine is back, so it cannot have sent the messages itself. The open
  // tab has to do it.
  await closed.close();
  await engine.start();
  const sent = async () => (await readSentMessages(engine)).slice(-2);
  await expect.poll(sent).toEqual(['Thanks one', 'Thanks two']);
  await expect(open.locator('.message--queued')).toHaveCount(0);
});

test('an unsent message stays visible in its chat after an offline reload', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  const live = page.locator('.live-status-pill');
  await expect(live).toBeVisible();
  // The page can open offline only after the service worker has cached all files.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await engine.kill();
  await sendMessage(page, 'Still here');
  const waiting = page.locator('.message--queued').filter({ hasText: 'Still here' });
  await expect(waiting).toBeVisible();
  await expect(live).toHaveCount(0);
  // The space for the quick actions, which an unsent message replaces, does not stay above it.
  const answer = page.locator('.message--assistant').last();
  const [introduction, unsent] = await getStableBoxes(answer, waiting);
  expect(unsent.top - introduction.bottom).toBeLessThan(50);
  // Without an engine, both the page and the waiting message can come only from what the browser
  // has kept.
  await page.reload();
  await expect(waiting).toBeVisible();
  await expect(page.locator('.offline-status-pill')).toBeVisible();
  await expect(live).toHaveCount(0);

  await page.setViewportSize({ width: 390, height: 760 });
  await page.reload();
  const banner = page.locator('.outbox-banner');
  await expect(banner).toBeVisible();
  const [above, text] = await getStableBoxes(banner, waiting.getByText('Still here'));
  // On a narrow screen the banner lies above the chat, and the message must begin below it instead
  // of being covered.
  expect(text.top).toBeGreaterThan(above.bottom);
  await page.getByRole('button', { name: 'Bots and threads' }).click();
  // The list of bots has to be filled while the engine is still down, without falling back to the
  // invitation for an empty chat.
  await expect(page.locator('[data-r18-bot-row]')).not.toHaveCount(0);
  await expect(page.getByText('Start a conversation')).toHaveCount(0);
});

test('an unsent message for a deleted bot can be read, copied and removed', async ({
  context,
  engine,
}) => {
  const { id } = await engine.send<{ id: string }>('POST', '/api/bots', { name: 'Nora' });
  const page = await openChat(context, engine);
  await page.getByText('Nora').click();
  // Waits for the change of chat, as the message would otherwise go to the bot that was open
  // before.
  await expect(field(page)).toHaveAttribute('placeholder', /Nora/);
  await engine.kill();
  await sendMessage(page, 'Written for Nora');
  await expect(page.locator('.message--queued')).toBeVisible();
  // No page may be open when the engine returns, or the message would be sent before its bot is
  // deleted.
  await page.close();

  await engine.start();
  await engine.send('PATCH', `/api/bots/${id}`, { hidden: true });
  const deletion = await context.request.post(
    `${engine.url}/api/tolva-bots/${id}/delete-permanently`,
    {
      headers: { 'x-tolva-delete-confirm': '2-step' },
      data: { acknowledgedIrreversible: true, confirmName: 'Nora' },
    },
  );
  expect(deletion.ok()).toBe(true);
  // Reading the clipboard from a script needs this permission.
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const next = await openChat(context, engine);
  // The message has no chat left to appear in, so the way to it leads through the banner and its
  // list.
  const banner = next.locator('.outbox-banner');
  await banner.getByRole('button', { name: 'Open' }).click();
  const list = next.getByRole('dialog', { name: 'Not sent' });
  await expect(list.getByText('Written for Nora')).toBeVisible();
  await list.getByRole('button', { name: 'Copy' }).click();
  await expect
    .poll(() => next.evaluate(() => navigator.clipboard.readText()))
    .toBe('Written for Nora');
  await list.getByRole('button', { name: 'Cancel queued message' }).click();
  await expect(banner).toHaveCount(0);
});

test('a message written offline waits above the running answer, where it is stored later', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  // Holds the answer at these words, so it is still running when the next message is written.
  await engine.control({ do: 'halt', at: 'Good things' });
  await sendMessage(page, 'slow');
  await expect(page.locator('.message--streaming')).toContainText('Good things');
  await context.setOffline(true);
  await sendMessage(page, 'Written meanwhile');
  const last = page.locator('.chat-column article').filter({ hasText: /meanwhile|Good things/ });
  // A list of patterns is compared in document order and by count: the unsent message first, then
  // the running answer, with nothing else that matches.
  await expect(last).toHaveText([/Written meanwhile/, /Good things/]);
});

test('a queued message can be edited or removed while an answer is running', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  await engine.control({ do: 'halt', at: 'Good things' });
  await sendMessage(page, 'slow');
  await expect(page.getByRole('button', { name: 'Stop answer' })).toBeVisible();
  // The engine is reachable here, so these two wait in its queue behind the running answer and not
  // in the outbox of the page.
  await sendMessage(page, 'to be changed');
  await sendMessage(page, 'to be removed');
  const rows = page.getByRole('list', { name: 'Message queue' }).getByRole('listitem');
  await expect(rows).toHaveText([/to be changed/, /to be removed/]);
  await rows.nth(1).getByRole('button', { name: 'Remove from queue' }).click();
  await expect(rows).toHaveCount(1);
  await field(page).fill('half a thought');
  await rows.getByRole('button', { name: 'Edit message' }).click();
  // Editing takes the message out of the queue and puts it in front of the draft, with an empty
  // line between them, so neither text is lost.
  await expect(field(page)).toHaveValue('to be changed\n\nhalf a thought');
  await field(page).fill('');
  await page.getByRole('button', { name: 'Stop answer' }).click();
  await expect(page.getByRole('button', { name: 'Send message' })).toBeVisible();
  // `readSentMessages` includes the queue, so 'slow' being last shows that the removed message and
  // the one taken back for editing are gone from the engine too.
  expect((await readSentMessages(engine)).slice(-1)).toEqual(['slow']);
});

test('a file or message that cannot be sent shows the reason, and the text is kept', async ({
  context,
  engine,
}, info) => {
  const page = await openChat(context, engine);
  const alert = page.getByRole('alert');
  const files = page.getByLabel('Attach files');
  // 10 × 1024 × 1024 is 10,485,760, so the file is one byte larger than 10 MiB.
  const picture = { name: 'wall.png', mimeType: 'image/png', buffer: Buffer.alloc(10_485_761) };
  await files.setInputFiles(picture);
  await expect(alert).toHaveText(/^File too large: wall\.png\./);

  // The file is deleted after it was chosen and before it is uploaded.
  const path = info.outputPath('gone.txt');
  await writeFile(path, 'soon gone');
  await engine.control({ do: 'answer', path: '/api/files', status: 0 });
  await page.route('**/api/files*', async (route) => {
    // The file disappears at the moment of the upload, so a second attempt has nothing to read.
    // With `force`, a repeated request causes no error when the file is already gone.
    await rm(path, { force: true });
    await route.abort();
  });
  await files.setInputFiles(path);
  await expect(alert).toHaveText(/^Could not read: gone\.txt\./);

  const refuse = (status: number) =>
    engine.control({ do: 'answer', path: '/api/bots/*/messages', status });
  await refuse(413);
  // 15 characters × 140,000 are 2.1 million characters. The refusal itself comes from the ordered
  // status 413, and the field must still hold the complete text afterwards.
  const long = 'A long letter. '.repeat(140_000);
  await sendMessage(page, long);
  await expect(alert).toHaveText(/^The message is too .*Draft saved\.$/);
  await expect(field(page)).toHaveValue(long);
  await field(page).fill('Short again');
  await field(page).press('Enter');
  // A message that gets through has to clear the earlier alert.
  await expect(alert).toHaveCount(0);
  await expect(field(page)).toHaveValue('');
});

test.describe('with an account', () => {
  test.use({ engineEnv: { TOLVA_SIGN_IN: '1' } });

  // `context.request` shares its cookies with the pages of the context, so they are signed in
  // without a form. An open page may have to be reloaded to notice. The code can be read only
  // after `start` has had it sent.
  async function signIn(context: BrowserContext, engine: TestEngine): Promise<void> {
    const post = (path: string, data: object) =>
      context.request.post(`${engine.url}/api/auth/email/${path}`, { data });
    const email = 'anna@example.org';
    await post('start', { email });
    const code = await engine.readEmailedCode();
    expect((await post('verify', { email, code })).ok()).toBe(true);
  }

  const late = 'Written too late';
  /**
   * Checks that a message is not lost when it is sent after the session has ended. If the engine
   * refuses it at once, the text returns to the field. If the page finds it in its outbox later,
   * the page sends it by itself.
   */
  async function expectKept(page: Page): Promise<void> {
    const sent = page.locator('.message--user', { hasText: late });
    // Collects the text of the field and of the matching sent messages, so the poll ends wherever
    // the message turns up.
    const find = async () => [await field(page).inputValue(), ...(await sent.allInnerTexts())];
    await expect.poll(async () => (await find()).join()).toContain(late);
    // Sends the text if it went back to the field. If the page has already sent it, the field is
    // empty and Enter adds nothing. Both ways must end with exactly one message.
    await field(page).press('Enter');
    await expect(sent).toHaveCount(1);
    await expect(field(page)).toHaveValue('');
  }

  test('a message refused because the session has ended is kept after the next sign-in', async ({
    context,
    engine,
  }) => {
    await signIn(context, engine);
    const page = await openChat(context, engine);
    // The page must learn from the refused message that the session has ended, not from a session
    // check during typing.
    const release = await holdRequests(page, '**/api/auth/session');
    await context.request.post(`${engine.url}/api/auth/logout`);
    // The wait begins before the message is sent, since a quick answer could otherwise be missed.
    const refusal = page.waitForResponse((answer) => /\/bots\/.*\/messages/.test(answer.url()));
    await sendMessage(page, late);
    expect((await refusal).status()).toBe(401);
    // The held session check may go on only now that the refusal has arrived.
    release();
    // This reload happens while signed out, so the text must outlast a page without a session
    // before the next sign-in.
    await page.reload();
    await signIn(context, engine);
    await page.reload();
    await expectKept(page);
  });

  test('text typed while the session ends is in the field again after the next sign-in', async ({
    context,
    engine,
  }) => {
    await signIn(context, engine);
    const page = await openChat(context, engine);
    await field(page).fill(late);
    await context.request.post(`${engine.url}/api/auth/logout`);
    // Nothing was sent here: the page has to notice the ended session by itself and take the field
    // away, yet keep the text for later.
    await expect(field(page)).toHaveCount(0);
    await signIn(context, engine);
    await page.reload();
    await expect(field(page)).toHaveValue(late);
  });
});
