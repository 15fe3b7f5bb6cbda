/*
 * Tests the cards with which a bot asks for something: approvals, questions, secrets, forms and
 * undo. A test usually opens the chat, sends a word that makes the bot show a card, and answers it
 * by mouse, touch or keyboard. The outcome is then read from the engine through countRoutines,
 * listDecisions or a plain read, because a card could claim more than was done. Reloads and second
 * windows check that the state of a card comes from the engine and not from the page alone.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { connectModel } from './connectModel';
import { expect, type TestEngine, test } from './engine';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

const field = (page: Page) => page.locator('#tolva-composer');

async function openChat(context: BrowserContext, engine: TestEngine): Promise<Page> {
  const page = await context.newPage();
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  return page;
}

/**
 * Returns once Enter is pressed, without waiting for an answer. Callers wait for the card or text
 * that they need.
 */
async function sendMessage(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
}

interface MainBot {
  id: string;
  threadId: string;
}

async function readMainBot(engine: TestEngine): Promise<MainBot> {
  const { bots } = await engine.read<{ bots: MainBot[] }>('/api/bots');
  if (!bots[0]) throw new Error('The engine has no bot.');
  return bots[0];
}

/**
 * Every approved request to set up an automation adds one routine, so the number tells how many
 * actions really ran.
 */
const countRoutines = async (engine: TestEngine) =>
  (await engine.read<{ routines: unknown[] }>('/api/routines')).routines.length;

/** Returns the recorded decisions about the bots' requests, oldest first. */
async function listDecisions(engine: TestEngine): Promise<string[]> {
  const { decisions } = await engine.read<{ decisions: { decision: string }[] }>('/api/decisions');
  return decisions.map(({ decision }) => decision).reverse();
}

test('no tool runs without a recorded approval', { tag: '@phone' }, async ({ page, engine }) => {
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  // last() is evaluated at each use, so after another “ask” the same variable means the newer
  // card.
  const card = page.locator('[data-approval-r12]').last();
  // Without exact, “Allow” would also match “Allow for session”.
  const press = (name: string) => card.getByRole('button', { name, exact: true }).click();

  await sendMessage(page, 'ask');
  await expect(card).toContainText('Set up “Morning summary”?');
  // Moves the clock of the engine three days ahead, 259,200,000 ms. A request left unanswered for
  // so long must neither run nor expire.
  await engine.control({ do: 'advance', ms: 3 * 24 * 3_600_000 });
  await page.reload();
  await expect(card.getByRole('button', { name: 'Allow', exact: true })).toBeEnabled();
  expect(await countRoutines(engine)).toBe(0);
  expect(await listDecisions(engine)).toEqual(['card-shown']);

  await press('Deny');
  await card.getByRole('textbox').fill('Not before I am back');
  await card.getByRole('textbox').press('Enter');
  await expect(card).toContainText(/Denied|Answer: Deny/);
  await page.reload();
  await expect(card).toContainText('Answer: Deny');
  // A decided card has no buttons left after a reload, so it cannot be answered a second time.
  await expect(card.getByRole('button')).toHaveCount(0);
  expect(await countRoutines(engine)).toBe(0);

  await sendMessage(page, 'ask');
  await press('Allow for session');
  await expect(card).toContainText('Allowed for this session');
  // The card may change before the routine exists, so the number is polled.
  await expect.poll(() => countRoutines(engine)).toBe(1);
  await page.reload();
  await expect(card).toContainText('Answer: Allow in this chat (set up any automation)');

  await sendMessage(page, 'ask');
  await expect(page.getByRole('button', { name: 'Undo', exact: true })).toBeVisible();
  // The permission for the session covers this request, so it ran without a card and raised the
  // number from 1 to 2.
  expect(await countRoutines(engine)).toBe(2);
  // Three requests leave five entries. The first two each give a card and a decision, the third
  // only “auto-approved”, as no card was shown.
  expect(await listDecisions(engine)).toEqual([
    'card-shown',
    'user-denied',
    'card-shown',
    'user-approved',
    'auto-approved',
  ]);

  await page.getByRole('button', { name: 'Open settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.getByRole('searchbox').fill('allow');
  await settings.getByRole('button', { name: 'Permissions' }).click();
  // Takes the permission back. The next request has to show a card again, and the number of
  // routines stays at 2.
  await settings.getByRole('button', { name: 'Ask again: set up any automation' }).click();
  await expect(settings.getByText('Nothing yet')).toBeVisible();
  await page.keyboard.press('Escape');
  await sendMessage(page, 'ask');
  await expect(card.getByRole('button', { name: 'Always allow' })).toBeVisible();
  expect(await countRoutines(engine)).toBe(2);
});

/**
 * Returns what a click in the middle of a button would hit in the first frame that shows the
 * button.
 */
const findFirstClickTarget = (page: Page, selector: string) =>
  page.evaluate(
    (wanted) =>
      new Promise<string | null>((resolve) => {
        // Runs within the page, frame by frame, because a check from outside would come too late
        // for the first frame.
        const checkFrame = () => {
          const button = document.querySelector(wanted);
          const { x, y, width, height } = button?.getBoundingClientRect() ?? new DOMRect();
          // A button at x 100 and y 200 that is 80 wide and 40 high is probed at 140, 220. A
          // missing button, or one outside the window, gives no hit, and the next frame is tried.
          const hit = button && document.elementFromPoint(x + width / 2, y + height / 2);
          if (!hit) requestAnimationFrame(checkFrame);
          else resolve(button.contains(hit) ? 'the button' : hit.getAttribute('role'));
        };
        checkFrame();
      }),
    selector,
  );

test('a card that appears under the pointer ignores a click that was already under way', async ({
  page,
  engine,
}) => {
  await page.goto(engine.url);
  await expect(field(page)).toBeEnabled();
  // Started before the message and awaited after it, since the card may appear at any moment once
  // the message is sent.
  const met = findFirstClickTarget(page, '[data-approval-r12-allow]');
  await sendMessage(page, 'ask');
  // In its first frame the button is visible, but a click would land on the group around it. A
  // user who was aiming at something else thus approves nothing.
  expect(await met).toBe('group');
  // Playwright waits until the button itself receives the click, so this passes as soon as the
  // card accepts input.
  await page.getByRole('button', { name: 'Allow', exact: true }).click();
  await expect(page.locator('[data-approval-r12]')).toContainText('Allowed');
});

test('a button of a card stays under the pointer when the feed has just reached its end', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  await sendMessage(page, 'secret');
  const save = page.getByRole('button', { name: 'Save to Vault' });
  await expect(page.locator('[data-vault-r12]')).toHaveAttribute('data-new', 'false');
  await expect(page.getByRole('button', { name: 'table' })).toBeVisible();
  const feed = page.locator('.chat-feed');
  // The wheel turns whatever lies under the pointer, so the pointer has to be over the feed first.
  await feed.hover();
  await page.mouse.wheel(0, -200);
  await expect(page.getByRole('button', { name: 'Jump to latest' })).toBeVisible();
  // The press has to come before the page learns that the feed has scrolled.
  const moved = await save.evaluate(async (button) => {
    const getTop = () => button.getBoundingClientRect().top;
    const scroller = button.closest('.chat-feed');
    if (scroller) scroller.scrollTop = scroller.scrollHeight;
    // Measured after the jump to the end, so only movement caused by the press counts. Browsers
    // report a scroll later than the line that causes it, so the press is handled first.
    const top = getTop();
    button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    // Gives the page five frames to move the feed, which it might do with a delay.
    for (let frame = 0; frame < 5; frame += 1) await new Promise(requestAnimationFrame);
    return getTop() - top;
  });
  expect(moved).toBe(0);
  // Releases the press that was dispatched above, after which the feed may follow its end again.
  await page.mouse.up();
  await expect(page.getByRole('button', { name: 'Jump to latest' })).toBeHidden();
});

test.describe('on a small phone', () => {
  test.use({ viewport: { width: 360, height: 640 }, hasTouch: true, isMobile: true });

  test('an approval card and its form to deny fit on the screen', async ({ page, engine }) => {
    await page.goto(engine.url);
    await expect(field(page)).toBeEnabled();
    await sendMessage(page, 'ask');
    const card = page.locator('[data-approval-r12]');
    const deny = card.locator('[data-approval-r12-deny-open]');
    // A ratio of 1 demands that the whole element is visible, not just an edge of it.
    await expect(deny).toBeInViewport({ ratio: 1 });
    await expect(card.getByRole('heading')).toBeInViewport({ ratio: 1 });
    await deny.tap();
    const send = card.locator('[data-approval-r12-deny]');
    await expect(send).toBeInViewport({ ratio: 1 });
    await send.tap();
    await expect(card).toContainText('Denied');
  });

  for (const kind of ['question', 'permission']) {
    test(`the text field of a ${kind} stays free above the keyboard`, async ({ page, engine }) => {
      // Runs before the scripts of the page at each load, so the interface is in Russian from the
      // start.
      await page.addInitScript(() => localStorage.setItem('tolva.ui.lang', 'ru'));
      const { id: botId, threadId } = await readMainBot(engine);
      // A long title takes several lines on a narrow screen and pushes the text field down,
      // towards the keyboard.
      const title =
        'Какой из трёх ресторанов у вокзала забронировать для ужина команды в пятницу вечером, и на сколько человек?';
      const card = { title, options: [], requestId: 'dinner', requestType: kind };
      await engine.control({ do: 'say', botId, threadId, message: { text: '', card } });
      await page.goto(engine.url);
      const shown = page.locator('[data-approval-r12]');
      await expect(shown).toBeInViewport();
      // The rest of the chat loads after the card.
      await page.locator('[data-chat-find590-open]').waitFor({ state: 'attached' });
      // A question shows its text field at once, a permission only after its form to deny is
      // opened.
      if (kind === 'permission') await shown.locator('[data-approval-r12-deny-open]').tap();
      const text = shown.getByRole('textbox');
      await text.tap();
      // The test browser has no keyboard on the screen. Lowering the window from 640 to 370 takes
      // away the space that one would cover.
      await page.setViewportSize({ width: 360, height: 370 });
      const isFree = () =>
        text.evaluate((element) => {
          const { left, top, bottom } = element.getBoundingClientRect();
          const points = [top + 2, bottom - 2];
          // The field is probed near its upper and lower edge. With top 300 and bottom 340 these
          // are 302 and 338, both inside the window. With bottom 380 the second is 378, below the
          // window, where elementFromPoint finds nothing, so the field does not count as free.
          return points.every((y) => document.elementFromPoint(left + 20, y) === element);
        });
      await expect.poll(isFree).toBe(true);
      await text.fill('Итальянский');
      await shown.locator('form button').tap();
      await expect(shown).toHaveClass(/is-settled/);
    });
  }
});

test('a card answered too late says that it was already decided in another window', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  await sendMessage(page, 'question');
  const card = (window: Page) => window.locator('[data-approval-r12-kind="question"]');
  await expect(card(page)).toBeVisible();
  const second = await openChat(context, engine);
  await expect(card(second)).toBeVisible();

  // From here on, the second page receives no events.
  await second.route('**/api/events*', (route) => route.abort());
  // The route stops only new requests, so the stream that is already open has to be cut as well.
  // The first page may connect again, the second may not.
  await engine.control({ do: 'cut-streams' });
  await card(page).getByRole('textbox').fill('On Sunday');
  await card(page).getByRole('button', { name: 'Reply' }).click();
  await expect(card(page)).toContainText('Answer: On Sunday');
  // The second page still offers its buttons, because it has not heard of the answer. The engine
  // has to refuse this one.
  await card(second).getByRole('button', { name: 'Saturday' }).click();
  await expect(card(second)).toContainText('Already decided in another window');
  // Only the events are blocked, so a reload fetches the answer that counted.
  await second.reload();
  await expect(card(second)).toContainText('Answer: On Sunday');
});

test('an old card asks once more if the same was done since, whoever presses it', async ({
  context,
  engine,
}) => {
  const page = await openChat(context, engine);
  // Cards are counted from the oldest, so 0 is the first request and 1 the repeated one.
  const card = (window: Page, index: number) => window.locator('[data-approval-r12]').nth(index);
  const allow = (window: Page, index: number) =>
    card(window, index).getByRole('button', { name: 'Allow', exact: true });
  await sendMessage(page, 'Every Monday at 9 plan my week');
  await expect(allow(page, 0)).toBeVisible();
  await sendMessage(page, 'Every Monday at 9 plan my week');
  await expect(allow(page, 1)).toBeVisible();
  const second = await openChat(context, engine);
  await expect(allow(second, 0)).toBeVisible();
  // From here on, the second page receives no events.
  await second.route('**/api/events*', (route) => route.abort());
  await engine.control({ do: 'cut-streams' });
  // The newer card is approved first, which makes the older one a repetition of something already
  // done.
  await allow(page, 1).click();
  await expect.poll(() => countRoutines(engine)).toBe(1);

  // The first click brings up the question whether to do it again. The second follows too quickly
  // to be an answer and must not confirm it.
  await allow(page, 0).dblclick();
  await expect(card(page, 0)).toContainText(
    /This was already done on .* in this chat\. Once more\?/,
  );
  // This window does not know of the question in the other one, so its first press has to ask as
  // well.
  await allow(second, 0).click();
  await expect(card(second, 0)).toContainText('Once more?');
  await expect(allow(second, 0)).toBeEnabled();
  // Three clicks on the old card have added nothing so far. Only the next one, a deliberate answer
  // to the question, raises the number to 2.
  expect(await countRoutines(engine)).toBe(1);
  await allow(second, 0).click();
  await expect(card(page, 0)).toContainText('Allowed');
  expect(await countRoutines(engine)).toBe(2);
});

test('a secret typed into a card is stored only in the vault', async ({ context, engine }) => {
  const value = 'sunflower-4711-meadow';
  const page = await openChat(context, engine);
  await sendMessage(page, 'secret');
  const card = page.locator('[data-vault-r12]');
  const save = async () => {
    await card.getByLabel('New value').fill(value);
    await card.getByRole('button', { name: 'Save to Vault' }).click();
  };

  const path = '/api/bots/*/secret-cards/*/save';
  // The failure repeats the secret in its text, so a page that kept or showed this text would be
  // caught by the search below.
  const body = { error: `Cannot store ${value}` };
  await engine.control({ do: 'answer', path, status: 500, body });
  await save();
  await expect(card.getByRole('alert')).toHaveText(/^Not saved \(HTTP 500\)/);
  // The field is emptied even after a failure, which is why save types the value again.
  await expect(card.getByLabel('New value')).toHaveValue('');
  await save();
  await expect(card).toContainText('Saved · value hidden');

  const { id, threadId } = await readMainBot(engine);
  // Collects what the page could have kept: both storages, all databases, the document and the
  // address. It becomes one string, so the search need not know where to look.
  const kept = await page.evaluate(async () => {
    const databases = (await indexedDB.databases()).map(({ name = '' }) => name);
    const readAll = (name: string) =>
      new Promise<unknown[]>((resolve, reject) => {
        const opening = indexedDB.open(name);
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const stores = [...opening.result.objectStoreNames];
          // A transaction over no stores throws an error, so an empty database ends here.
          if (stores.length === 0) return resolve([]);
          const reading = opening.result.transaction(stores);
          const requests = stores.map((store) => reading.objectStore(store).getAll());
          // All requests share one transaction, and once it completes each of them has its result.
          reading.oncomplete = () => resolve(requests.map(({ result }) => result));
        };
      });
    return JSON.stringify([
      { ...localStorage },
      { ...sessionStorage },
      await Promise.all(databases.map(readAll)),
      document.documentElement.outerHTML,
      location.href,
    ]);
  });
  // Shows that the collected text really contains the card. Without this, an empty collection
  // would pass the next check.
  expect(kept).toContain('value hidden');
  expect(kept).not.toContain(value);
  // The same search on the side of the engine. Even the list of the vault must not give the value
  // back.
  for (const place of [`/api/threads/${threadId}/messages`, `/api/vault`, '/api/inbox']) {
    expect(JSON.stringify(await engine.read(place))).not.toContain(value);
  }
  await page.reload();
  await expect(card).toContainText('Done · value hidden');

  // The next card offers the current entries of the vault.
  await sendMessage(page, 'secret');
  await card.last().getByRole('button', { name: 'Practice key' }).click();
  await expect(card.last()).toContainText('Saved secret used');
  const saved = `/api/bots/${id}/secret-cards/x/saved?threadId=${threadId}`;
  expect(JSON.stringify(await engine.read(saved))).not.toContain(value);
});

test('fills in and sends a form by keyboard alone', async ({ context, engine }) => {
  const page = await openChat(context, engine);
  await sendMessage(page, 'form');
  const widget = page.locator('.widget');
  await expect(widget).toBeVisible();

  const keys = page.keyboard;
  // Only the starting point is set by the test. From here on, Tab and the keys have to reach each
  // field in turn.
  await widget.getByRole('button', { name: /^Soup/ }).focus();
  await keys.press('Tab');
  await keys.press('Tab');
  await keys.press('Space');
  await keys.press('Tab');
  await keys.type('Cold cake');
  await keys.press('Tab');
  // Typed as month, day and year, the digits 03, 14 and 2030 give the value 2030-03-14.
  await keys.type('03142030');
  await expect(widget.getByLabel('Day')).toHaveValue('2030-03-14');
  await widget.getByLabel('Day').press('Tab');
  // In some browsers the calendar button of a date field is a tab stop of its own.
  if (!(await widget.getByLabel('Guests').evaluate((one) => one.matches(':focus')))) {
    await keys.press('Tab');
  }
  // Selects the present number, so that the 9 replaces it and is not added to its digits.
  await keys.press('ControlOrMeta+a');
  await keys.type('9');
  await keys.press('Tab');
  await keys.press('Space');
  await keys.press('Tab');
  await keys.press('Enter');

  await expect(widget).toContainText('Response sent');
  const answer = page.locator('.message--user').last();
  // The message gives the answers in readable form, for instance the date 2030-03-14 as March 14,
  // 2030.
  for (const text of ['Cold cake', 'March 14, 2030', 'Guests: 9', 'guitar: ✓']) {
    await expect(answer).toContainText(text);
  }
  await page.reload();
  await expect(widget).toContainText('Response sent');
  await expect(widget.getByRole('button', { name: 'Write the invitation' })).toBeDisabled();
});

test('a half filled form and an answer are kept until they are sent', async ({
  context,
  engine,
}) => {
  const { id: botId, threadId } = await readMainBot(engine);
  const page = await openChat(context, engine);
  await sendMessage(page, 'form');
  const guests = page.locator('.widget').getByLabel('Guests');
  await guests.fill('9');
  const card = { title: 'Which tea?', options: [], requestId: 'tea', requestType: 'question' };
  await engine.control({ do: 'say', botId, threadId, message: { text: '', card } });
  const answer = page.getByRole('textbox', { name: 'Your answer…' });
  await answer.fill('Green');
  // Leaves for another chat with both answers unsent. The placeholder then shows that the switch
  // is complete.
  await page.getByText('Mira', { exact: true }).first().click();
  await expect(field(page)).toHaveAttribute('placeholder', /Mira/);
  // Loads the page anew, so both texts can come only from what was stored and not from memory.
  await page.goto(`${engine.url}/?bot=${botId}&thread=${threadId}`);
  await expect(guests).toHaveValue('9');
  await expect(answer).toHaveValue('Green');

  await answer.press('Enter');
  await expect(answer).toHaveCount(0);
  await page.locator('.widget').getByRole('button', { name: 'Write the invitation' }).click();
  await expect(page.locator('.widget')).toContainText('Response sent');
  const countDrafts = () =>
    page.evaluate(() => Object.keys(localStorage).filter((key) => /card-draft/.test(key)).length);
  // Once both are sent, no draft may stay behind in the storage. It is polled, as the removal may
  // follow the confirmation.
  await expect.poll(countDrafts).toBe(0);
  await page.reload();
  // No draft is left at this point, so the 9 now comes from the answer that was sent.
  await expect(guests).toHaveValue('9');
});

test('undoes an action of a bot, also after a failed attempt', async ({ context, engine }) => {
  const page = await openChat(context, engine);
  await sendMessage(page, 'undo');
  await page.getByRole('button', { name: 'Undo', exact: true }).click();
  // The first press only asks for confirmation, so the routine is still there.
  expect(await countRoutines(engine)).toBe(1);
  // Stops one request and lets later ones through, so the second press of the same button reaches
  // the engine.
  await page.route('**/undo', (route) => route.abort(), { times: 1 });
  const yes = page.getByRole('button', { name: 'Yes, undo' });
  await yes.click();
  await expect(page.getByRole('alert')).toHaveText(/Nothing was undone/);
  expect(await countRoutines(engine)).toBe(1);
  await yes.click();
  await expect(page.locator('[data-undo590-state="undone"]')).toContainText('Cancelled');
  expect(await countRoutines(engine)).toBe(0);
  await page.reload();
  await expect(page.locator('[data-undo590-state="undone"]')).toBeVisible();
});

test('restores a memory note to its state before the turn', async ({ context, engine }) => {
  const { id: botId } = await readMainBot(engine);
  const memory = `/api/bots/${botId}/memory`;
  const page = await openChat(context, engine);
  await sendMessage(page, 'Remember that I like tea');
  const changes = page.getByRole('button', { name: /^Turn changes/ });
  // The first turn has to be finished before the second starts, so that each has its own record of
  // changes.
  await expect(changes).toHaveCount(1);
  await sendMessage(page, 'Remember that I like nothing');
  await expect(changes).toHaveCount(2);

  await changes.last().click();
  await page.getByRole('button', { name: 'Restore as it was' }).click();
  await page.getByRole('button', { name: 'Yes, restore' }).click();
  await expect(page.getByText('Restored', { exact: true })).toBeVisible();
  // The preview of the change marks the second note as removed text.
  await expect(page.getByRole('deletion')).toHaveText(/^I like nothing/);
  // The pattern covers the whole text, so only the first note with its date may be left.
  expect(await engine.read(memory)).toMatchObject({
    text: expect.stringMatching(/^- I like tea \(\d{4}-\d\d-\d\d\)\n$/),
  });
});

test('a card without a request can be answered', async ({ context, engine }) => {
  const { id: botId, threadId } = await readMainBot(engine);
  // Has neither requestId nor requestType, unlike the other cards posted in these tests, so no
  // waiting request belongs to it.
  const card = { title: 'Shall I begin?', options: ['Begin', 'Deny'] };
  const page = await openChat(context, engine);
  await engine.control({ do: 'say', botId, threadId, message: { text: 'Ready:', card } });
  const shown = page.getByRole('group', { name: 'Shall I begin?' });
  await shown.getByRole('button', { name: 'Begin' }).click();
  await expect(shown).toContainText('Answer: Begin');
});

test('“Allow for session” also runs the other requested actions, each with its own Undo', async ({
  context,
  engine,
}) => {
  const model = await connectModel(engine, 'Maker');
  const { id } = await readMainBot(engine);
  const modelSelection = { instanceId: 'own-maker', model: 'large' };
  // The bot has to use the prepared model before the message is sent, or its planned replies would
  // not be used.
  await engine.send('PATCH', `/api/bots/${id}`, { modelSelection });
  // The arguments of a tool call are a JSON string, not an object. In cron notation the schedule
  // means Mondays at 8:00.
  const plan = (name: string) => ({
    name: 'trigger',
    arguments: JSON.stringify({ name, prompt: `Do ${name}.`, schedule: '0 8 * * 1' }),
  });
  const calls = ['Letters', 'Garden', 'Taxes'].map(plan);
  // One reply for each step of the turn: first three tool calls at once, then the closing text
  // after they have run.
  model.replies = [{ calls }, { text: 'All three are planned.' }];
  const page = await openChat(context, engine);
  await sendMessage(page, 'Plan three things');
  await page.getByRole('button', { name: 'Allow for session' }).click();
  await expect(page.locator('.message--assistant').last()).toContainText('All three are planned.');
  // Of the three actions, one was approved on its card. The other two ran without a question, and
  // each offers its own way back.
  await expect(page.getByRole('button', { name: 'Undo' })).toHaveCount(2);
  await model.stop();
});
