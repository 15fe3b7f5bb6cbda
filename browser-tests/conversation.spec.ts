/*
 * Follows messages through their life in the page: typed, queued, streamed, stopped, edited, and
 * kept across reloads, a dead engine and an ended session. Many tests steer the engine with
 * `control`, which can halt an answer at a given text, so a click or reload falls into a known
 * moment. Assertions on locators retry until they hold, while values read once do not, so such
 * values are read after something visible has shown that the page is ready.
 */
import type { Page } from '@playwright/test';
import { expect, type TestEngine, test } from './engine';

// The offline test reloads the page while the engine is down, which needs a service worker that
// can serve the page.
test.use({ serviceWorkers: 'allow' });

interface MessageRecord {
  id: string;
  role: string;
  text: string;
}

const field = (page: Page) => page.locator('#tolva-composer');

async function sendMessage(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
}

async function open(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
}

/**
 * Reads what the engine holds for the first bot's thread, as opposed to what the page shows.
 */
async function readThread(engine: TestEngine) {
  const { bots } = await engine.read<{ bots: { threadId: string }[] }>('/api/bots');
  const path = `/api/threads/${bots[0]?.threadId}/messages`;
  return (await engine.read<{ messages: MessageRecord[] }>(path)).messages;
}

/** Returns the texts of the messages, without the names of their files. */
const messageTexts = (page: Page) => page.locator('.message-list > .message .message-text');

test('a double click on Send does not stop the answer or leave the text field', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  await field(page).fill('table');
  // The first click sends, and the second must not be taken for a wish to stop. Holding each press
  // for 100 ms gives the page time to react in between.
  await page.getByRole('button', { name: 'Send message' }).dblclick({ delay: 100 });
  await expect(messageTexts(page).last()).toContainText('Here is a week in a small bakery');
  // The field is empty now, so the button may have nothing to send. `force` clicks without waiting
  // until it is ready, and the focus must still end up in the text field.
  await page.getByRole('button', { name: 'Send message' }).click({ force: true });
  await expect(field(page)).toBeFocused();
});

test('messages and files written offline survive a reload and are sent later', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  // Resolves once a service worker is active. If the engine were killed earlier, the reload below
  // could find nothing to load.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await sendMessage(page, 'thanks');
  await expect(messageTexts(page).last()).toContainText('You are welcome');
  await engine.kill();

  await sendMessage(page, 'First without an engine');
  const waiting = page.locator('.message--queued');
  await expect(waiting).toHaveCount(1);
  await page.getByLabel('Attach files').setInputFiles({
    name: 'notes.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('kept on the device'),
  });
  await expect(page.locator('.composer-chip')).toContainText('notes.txt');
  await sendMessage(page, 'Second with a file');
  // A message with a file stays in the text field until the device has stored it.
  await expect(field(page)).toHaveValue('');
  await expect(waiting).toHaveCount(2);
  await sendMessage(page, 'Third');
  await expect(waiting).toHaveCount(3);
  // The engine is still down, so the page, the queue and the attached file can come only from the
  // device.
  await page.reload();
  // The array checks number and order at once. The `s` flag lets the dot cross a line break
  // between the text and the file name.
  await expect(waiting).toHaveText([/First/, /Second.*notes\.txt/s, /Third/]);
  // The page still knows the bots from the device's storage, but their permissions are not stored
  // there.
  const access = page.getByRole('button', { name: /Access level/ });
  // Because the button is absent here, its return after the start shows that fresh data from the
  // engine has arrived.
  await expect(access).toHaveCount(0);

  await engine.start();
  // The page may have reconnected by itself already, which removes the button.
  const reconnect = page.getByRole('button', { name: 'Reconnect' });
  // `evaluateAll` does not wait and accepts an empty list, so nothing happens if the button is
  // already gone. A normal `click` would wait for it until the test timed out.
  await reconnect.evaluateAll((buttons: HTMLElement[]) => buttons[0]?.click());
  await expect(access).toHaveAccessibleName(/Access level: Ask/);
  await expect(waiting).toHaveCount(0);
  // Given an array, `toHaveText` also compares the number of elements, so a message that was sent
  // twice or out of order fails here.
  await expect(page.locator('.message--user .message-text')).toHaveText([
    'thanks',
    'First without an engine',
    'Second with a file',
    'Third',
  ]);
  // Listening starts before the click, because a download that began earlier would be missed.
  const saving = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Download notes.txt' }).click();
  const file = await (await saving).createReadStream();
  // The stream may deliver the file in several chunks, which are joined before the comparison.
  expect((await file.toArray()).join('')).toBe('kept on the device');
});

test('shows the whole name of the bot in windows between 601 and 1100 pixels wide', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  const names = page.locator('.chat-bot-pill h1, .r18-head-pill__name');
  // The access button arrives after the first paint and could take room from the name, so
  // measuring waits for it.
  await expect(page.getByRole('button', { name: /Access level/ })).toBeVisible();
  for (const width of [601, 680, 720, 760, 900, 1100]) {
    await page.setViewportSize({ width, height: 800 });
    // Gives the number of pixels cut off from the worst name: text 140 wide in a box of 120 gives
    // 20. If the selector matched nothing, `Math.max()` would return `-Infinity`, which is not 0,
    // so the test would fail rather than pass on an empty list.
    const missing = () =>
      names.evaluateAll((all) => Math.max(...all.map((one) => one.scrollWidth - one.clientWidth)));
    // Polls, because the layout may still be settling after the window has changed its size.
    await expect.poll(missing, `${width} px`).toBe(0);
  }
});

test('editing a queued reply restores its text, its picture and the quoted message', {
  tag: '@phone',
}, async ({ page, engine }) => {
  await open(page, engine);
  const question = page.locator('.message--assistant').first();
  // Keeps the answer to 'slow' unfinished, so the reply written below has to wait in the queue,
  // where it can be edited.
  await engine.control({ do: 'halt', at: 'Good things' });
  await sendMessage(page, 'slow');
  await question.hover();
  await question.getByRole('button', { name: 'Reply to this message' }).click();
  // A screenshot is a convenient source of a valid PNG.
  const buffer = await page.screenshot();
  const picture = { name: 'beach.png', mimeType: 'image/png', buffer };
  await page.getByLabel('Attach files').setInputFiles(picture);
  // Waits for the upload, so the picture belongs to the message when Enter is pressed.
  await expect(page.getByTitle('beach.png · File uploaded')).toBeVisible();
  await sendMessage(page, 'Like this?');
  const link = page.locator('[data-reply-r12-bar]');
  // The bar has to be gone once the reply is queued. Otherwise its presence after the edit would
  // prove nothing.
  await expect(link).toHaveCount(0);

  await page.getByRole('button', { name: 'Edit message' }).click();
  await expect(field(page)).toHaveValue('Like this?');
  await expect(link).toBeVisible();
  // Opening the markup shows that the picture itself is usable again, not just its name.
  await page.getByRole('button', { name: 'Mark up image' }).click();
  const markup = page.getByRole('dialog', { name: 'Image markup' });
  await expect(markup.locator('canvas')).toBeVisible();
});

test('a stopped answer is kept and can be continued', async ({ page, engine }) => {
  await open(page, engine);
  // Set before the message is sent, so the answer cannot run past this point. While it pauses, the
  // next messages collect in the queue.
  await engine.control({ do: 'halt', at: 'Use the time' });
  await sendMessage(page, 'slow');
  const answer = page.locator('.message-list > .message--assistant').last();
  await expect(answer).toContainText('Use the time');
  await sendMessage(page, 'tabel');
  await sendMessage(page, 'never mind');
  const queue = page.getByRole('list', { name: 'Message queue' }).getByRole('listitem');
  await expect(queue).toHaveText([/tabel/, /never mind/]);
  await queue.nth(1).getByRole('button', { name: 'Remove from queue' }).click();
  await expect(queue).toHaveText([/tabel/]);
  // Editing brings 'tabel' back into the text field. `sendMessage` then overwrites it, so the
  // queue holds 'thanks' alone.
  await queue.getByRole('button', { name: 'Edit message' }).click();
  await expect(field(page)).toHaveValue('tabel');
  await sendMessage(page, 'thanks');
  await expect(queue).toHaveText([/thanks/]);
  await page.getByRole('button', { name: 'Stop answer' }).click();

  const stopped = page.locator('.message--stopped-seq65');
  await expect(stopped).toContainText('Good things take a moment');
  // Without `at`, the halt is lifted, and the queued 'thanks' can be answered in full.
  await engine.control({ do: 'halt' });
  // A locator is looked up anew at each use. `answer` means the last answer, so from here on it is
  // the one to 'thanks' and no longer the stopped one.
  await expect(answer).toContainText('You are welcome');
  // Read as `innerText` and compared with `useInnerText` below, so line breaks count the same way
  // on both sides.
  const half = await stopped.locator('.message-text').innerText();
  // A second window has not seen the stream, so it shows whether the stopped text was kept outside
  // the first window's memory. The reload afterwards checks the same for the first one.
  const other = await page.context().newPage();
  await other.goto(engine.url);
  await expect(other.locator('.message--stopped-seq65 .message-text')).toHaveText(half, {
    useInnerText: true,
  });
  await other.close();
  await page.reload();
  await expect(stopped.locator('.message-text')).toHaveText(half, { useInnerText: true });
  await stopped.getByRole('button', { name: 'Continue' }).click();
  await expect(stopped.getByRole('button', { name: 'Continue' })).toHaveCount(0);
  await expect(answer).toContainText('scroll up and read in peace');
  // With an array, `toContainText` requires these texts in this order but tolerates other messages
  // in between.
  await expect(messageTexts(page)).toContainText([
    'slow',
    'Good things take a moment',
    'thanks',
    'You are welcome',
    'Please continue from where you stopped.',
    'scroll up and read in peace',
  ]);
});

/**
 * Creates Markdown with many kinds of blocks. The tests reload the page in the middle of each
 * kind, which must not damage it.
 */
const createChapter = (number: number) => `## ${number}. Чайник & <kettle>

A paragraph with **bold words**, \`inline code\`, 5 < 6 and €${number}.50 or $${number}.50.

1. First boil the water.
   - It takes *four* minutes.
2. Then wait.

| Tea | Grams | Minutes |
| --- | ---: | ---: |
| Assam | ${number} | 4 |
| Sencha | 3 | 2 |

\`\`\`ts
const cups = [${number}, 2].map((cup) => cup * 250);

if (cups.length > 1) {
  pour(cups); // both
}
\`\`\`

> Tea is never **late**.
`;

test('a rich answer is complete after repeated reloads while it streams', async ({
  page,
  engine,
}) => {
  // The chapter number makes the later stopping points unique: 'cups = [2' occurs only in chapter
  // 2 and '€3.50' only in chapter 3.
  const text = [1, 2, 3, 4].map(createChapter).join('\n');
  const [bot] = (await engine.read<{ bots: { id: string; threadId: string }[] }>('/api/bots')).bots;
  await open(page, engine);
  // The halt comes before the text is sent, or the stream could be over before the first reload.
  await engine.control({ do: 'halt', at: '## 1.' });
  await engine.control({ do: 'say', botId: bot?.id, message: { text }, stream: true });
  await expect(page.locator('.message--streaming')).toBeVisible();
  // The answer pauses inside a heading, a list, a table, a code block and a sentence, and the
  // page reloads each time.
  for (const at of ['<kettle>', 'boil', 'Assam', 'cups = [2', '€3.50', '## 4.', undefined]) {
    // Each mark lies further on in the text than the one before it, so setting it lets the stream
    // run on to that place. The final `undefined` removes the halt, and the answer can finish.
    await engine.control({ do: 'halt', at });
    await page.reload();
    // Waits until the heading is back, so the next halt is not set while the page is still empty.
    await expect(messageTexts(page).last()).toContainText('Чайник');
  }
  await expect(page.locator('.message--streaming')).toHaveCount(0);

  const answer = messageTexts(page).last();
  const code = answer.locator('pre code');
  await expect(code).toHaveCount(4);
  // The lazy group ends at the nearest closing fence, which yields one entry for each chapter. The
  // first begins with `const cups = [1, 2]` and ends with the line `}`.
  const source = [...text.matchAll(/```ts\n(.*?)\n```/gs)].map(([, lines]) => lines);
  expect((await code.allTextContents()).map((lines) => lines.trimEnd())).toEqual(source);
  // The buttons of code blocks and tables appear later than the text.
  await expect(answer.getByRole('button', { name: 'Copy code' })).toHaveCount(4);
  await expect(answer.getByRole('button', { name: 'Copy table' })).toHaveCount(4);
  const shown = await answer.innerText();
  // Before this reload the answer was put together partly from the stream. Loaded as a finished
  // message, it must look the same.
  await page.reload();
  await expect(answer).toHaveText(shown, { useInnerText: true });
  // The last chapter ends with a line break, which the stored message does not have.
  expect((await readThread(engine)).at(-1)?.text).toBe(text.trimEnd());
});

test('a message that is too long stays in the text field after a reload', async ({
  page,
  engine,
}) => {
  await open(page, engine);
  // The sentence with its space has 15 characters, so the letter has 2,100,000.
  const letter = 'A long letter. '.repeat(140_000);
  await sendMessage(page, letter);
  // The notice ends with the saved draft, so once it is shown the page can be reloaded without
  // losing the text.
  await expect(page.getByRole('alert')).toHaveText(/^The message is too large.*Draft saved\.$/);
  await expect(field(page)).toHaveValue(letter);
  await page.reload();
  await expect(field(page)).toHaveValue(letter);
});

test('a finished answer is announced once to a screen reader', async ({ page, engine }) => {
  // The script runs again in each new document, so the list is empty after a reload. The last
  // check of this test depends on that.
  await page.addInitScript(() => {
    const announcements: string[] = [];
    const live =
      '[aria-live]:not([aria-live="off"]), [role="status"], [role="alert"], [role="log"]';
    new MutationObserver((changes) => {
      // Finds the live region around each change. Text nodes have no `closest`, so for them the
      // search starts at the parent element. Changes outside any region give `undefined` and are
      // dropped below.
      const regions = changes.map(
        ({ target }) => (target as Element).closest?.(live) ?? target.parentElement?.closest(live),
      );
      // Several changes to one region in the same batch count as one announcement, thanks to the
      // `Set`.
      for (const region of new Set(regions)) {
        if (region?.textContent) announcements.push(region.textContent);
      }
    }).observe(document, { subtree: true, childList: true, characterData: true });
    Object.assign(window, { heard: announcements });
  });
  // The function runs inside the page and cannot see variables of the test, so the words are
  // passed as an argument.
  const findAnnouncements = (words: string) =>
    page.evaluate(
      (part) =>
        (window as unknown as { heard: string[] }).heard.filter((text) => text.includes(part)),
      words,
    );

  await open(page, engine);
  await sendMessage(page, 'steps');
  // This button marks the end of the answer, before which the text may still be incomplete.
  await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();
  await expect.poll(() => findAnnouncements('I looked around in five steps')).toHaveLength(1);
  await sendMessage(page, 'thanks');
  await expect.poll(() => findAnnouncements('You are welcome')).toHaveLength(1);
  // The second answer must not cause the first one to be read out again.
  expect(await findAnnouncements('I looked around in five steps')).toHaveLength(1);
  await page.reload();
  await expect(messageTexts(page).last()).toContainText('You are welcome');
  // Old messages that come back with a reload are not news, so they have to stay silent.
  expect(await findAnnouncements('You are welcome')).toEqual([]);
});

test.describe('on a small phone', () => {
  test.use({
    viewport: { width: 360, height: 640 },
    hasTouch: true,
    isMobile: true,
    engineEnv: { TOLVA_PACE: 'fast' },
  });

  test('nothing scrolls sideways, and the text field fits above the keyboard', async ({
    page,
    engine,
  }) => {
    await open(page, engine);
    // One message asks for many kinds of content, so a single look at the page covers them all.
    await sendMessage(
      page,
      'help, table, code, math, page, image, file, steps, ask, question, form, secret, sign in',
    );
    await expect(page.getByText('Practice library')).toBeVisible();
    const wide = await page.evaluate(() => {
      const places = ['html', '.chat-feed', '.message', '.composer'];
      return places.flatMap((place) =>
        [...document.querySelectorAll(place)].flatMap((element) => {
          const { left, right } = element.getBoundingClientRect();
          // An element fits if it lies within the 360 pixels of the screen and its content does
          // not overflow it. One that reaches from 10 to 372 is reported with its selector and
          // first 40 characters, so the failure shows where to look.
          const fits = left >= 0 && right <= 360 && element.scrollWidth <= element.clientWidth;
          return fits ? [] : `${place} ${element.textContent?.slice(0, 40)}`;
        }),
      );
    });
    expect(wide).toEqual([]);

    await field(page).tap();
    // No on-screen keyboard appears in the test, so a lower window imitates the space that it
    // would leave.
    await page.setViewportSize({ width: 360, height: 330 });
    // These 16 lines are more than the window can show, so the text field has to limit its own
    // height.
    await field(page).fill('One line\nafter another\n'.repeat(8));
    await page.getByLabel('Attach files').setInputFiles({
      name: 'notes.txt',
      mimeType: 'text/plain',
      buffer: Buffer.from('something to send'),
    });
    await expect(page.locator('.composer-chip')).toBeVisible();
    await expect(field(page)).toBeInViewport({ ratio: 1 });
    await expect(page.getByRole('button', { name: 'Send message' })).toBeInViewport({ ratio: 1 });
  });
});

test.describe('with an account', () => {
  test.use({ engineEnv: { TOLVA_SIGN_IN: '1' } });

  test('a message sent while the session ends arrives once after the next sign-in', async ({
    page,
    request,
    engine,
  }) => {
    // `request` keeps its cookies apart from those of the page. Signing in here therefore creates
    // one device, and pairing the page creates another.
    const post = async (path: string, data: object = {}) =>
      (await request.post(`${engine.url}/api/${path}`, { data })).json();
    const email = 'anna@example.org';
    await post('auth/email/start', { email });
    await post('auth/email/verify', { email, code: await engine.readEmailedCode() });
    // A function, because a second code is needed after the page has been signed out.
    const pair = () => post('auth/pairing', { scopes: ['client'], label: 'Kitchen' });
    await page.goto((await pair()).url);
    await expect(field(page)).toBeEnabled();
    await page.getByLabel('Attach files').setInputFiles({
      name: 'notes.txt',
      mimeType: 'text/plain',
      buffer: Buffer.from('kept on the device'),
    });
    await expect(page.getByTitle('notes.txt · File uploaded')).toBeVisible();

    // Holds the message back for 1.5 seconds, long enough to end the session while it is under
    // way.
    await engine.control({ do: 'delay', path: '/api/bots/*/messages', ms: 1500 });
    const sending = page.waitForRequest(/\/messages$/);
    await sendMessage(page, 'On its way');
    // The request has left the page at this point, and only then is the device revoked.
    await sending;
    const list = await request.get(`${engine.url}/api/tolva-devices`);
    const { devices, current } = await list.json();
    // The list was fetched through `request`, so `current` is that device and the other one is the
    // page. This relies on there being just these two.
    const here = devices.find(({ id }: { id: string }) => id !== current);
    await post(`tolva-devices/${here.id}/revoke`);

    const code = page.getByLabel('Pairing code');
    // `request` is still signed in and can issue the new code. Filling waits until the page has
    // noticed the end of its session and shows the field.
    await code.fill((await pair()).code);
    const reason = page.getByText('Your session ended. What you wrote is kept.');
    await expect(reason).toBeVisible();
    await code.press('Enter');
    // The answer names the file, so the attachment has survived the sign-in together with the
    // text.
    await expect(messageTexts(page).last()).toContainText('notes.txt arrived');
    // A lost message would give 0 here and one that was sent again in addition would give 2.
    await expect(page.locator('.message--user', { hasText: 'On its way' })).toHaveCount(1);
    await expect(field(page)).toHaveValue('');
    await expect(reason).toHaveCount(0);
  });
});
