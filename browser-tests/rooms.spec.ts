/*
 * Checks rooms that an owner shares with other people by a link. The `page` of a test is the owner
 * at the engine's own address, while guests come through GUEST_HOST in browser contexts of their
 * own, so that the two sides share no cookies or storage. Helpers create the group, invite the
 * guest and add a bot; the tests then act on one side and look for the effect on the other, which
 * should arrive without a reload unless a test reloads on purpose. Where the interface would be
 * slow or beside the point, they change rooms through the engine directly. Contexts opened by a
 * test are closed by it.
 */
import type { Browser, BrowserContextOptions, Page } from '@playwright/test';
import { getStableBoxes } from './boundingBoxes';
import { chooseInConversationMenu } from './conversationMenu';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';
import { extendAppTimeout } from './extendAppTimeout';
import { GUEST_HOST, signInByEmail } from './guest';

test.use({ engineEnv: { TOLVA_PACE: 'fast', TOLVA_HOSTS: GUEST_HOST } });

const field = (page: Page) => page.locator('[data-r20a-input]');
/**
 * Matches part of the text, ignoring case, and may find several messages. Playwright refuses to
 * act on more than one match, hence `first()` and `last()` in some tests.
 */
const messageWithText = (page: Page, text: string) =>
  page.locator('[data-r20a-msg]').filter({ hasText: text });

async function sendMessage(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
  // The field is emptied when sending succeeds and keeps its text when it fails, as the test with
  // lost connections shows. Waiting here therefore stops a test at a failed message and keeps the
  // next `fill` from mixing with this one.
  await expect(field(page)).toHaveValue('');
}

/** Opens the link of a room as another person, in a separate browser context. */
async function joinRoom(
  browser: Browser,
  engine: TestEngine,
  link: string,
  email: string,
  device: BrowserContextOptions = {},
) {
  const page = await (await browser.newContext(device)).newPage();
  await extendAppTimeout(page);
  // The link comes without a scheme and contains 127.0.0.1. Replacing the host keeps its port and
  // path.
  await page.goto(`http://${link.replace('127.0.0.1', GUEST_HOST)}`);
  await signInByEmail(page, engine, email);
  // Loads the room's page again, now with the session of the signed-in person.
  await page.reload();
  await page.getByRole('button', { name: 'Activate' }).click();
  // Joining is complete once the field is there, so callers can write with the returned page at
  // once.
  await expect(field(page)).toBeVisible();
  return page;
}

async function createGroup(page: Page, engine: TestEngine): Promise<void> {
  await page.goto(engine.url);
  // This button is there while a person has no group. Afterwards the tabs "Just me" and "Team"
  // take its place, so the helper suits a fresh engine and not a second group.
  await page.getByRole('button', { name: 'New Project Group' }).click();
  await page.getByLabel('Room name').fill('Summer fair');
  await page.getByRole('button', { name: 'Create group' }).click();
  await expect(page.getByRole('heading', { name: 'Summer fair' })).toBeVisible();
}

async function createInviteLink(page: Page, ownName?: string): Promise<string> {
  await page.getByRole('button', { name: 'Share', exact: true }).click();
  // Without a name the field is left as it is, and the invitation shows whatever the room uses by
  // default.
  if (ownName) await page.getByLabel('Your name').fill(ownName);
  await page.getByRole('button', { name: 'Open room & copy link' }).click();
  // The link is read from the dialog, which spares the tests the permission to read the clipboard.
  const link = await page.locator('.r20a-link').innerText();
  // Closes the dialog, which would otherwise cover the room for the steps that follow.
  await page.keyboard.press('Escape');
  return link;
}

async function addBot(page: Page, handle: string): Promise<void> {
  await page.getByRole('button', { name: 'People & Bots' }).click();
  await page.getByRole('button', { name: handle }).click();
  // An exact match is needed because names are otherwise compared by parts, and "Add" may occur in
  // longer ones.
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await expect(page.getByRole('dialog')).toBeHidden();
}

/** Creates a group with the bot Mira, which the guest Bea has just joined. */
async function createGroupWithGuest(
  page: Page,
  browser: Browser,
  engine: TestEngine,
): Promise<Page> {
  await createGroup(page, engine);
  await addBot(page, '@mira');
  // The bot is added before the guest joins, so the guest finds it in the room from the start.
  return joinRoom(browser, engine, await createInviteLink(page), 'bea@example.org');
}

test('turns a chat into a room without personal data, and members exchange messages live', async ({
  page,
  browser,
  engine,
}) => {
  await page.goto(engine.url);
  const composer = page.locator('#tolva-composer');
  // Contains two pieces of personal data, a password and an email address, which is where the "2
  // hidden" in the share dialog comes from.
  await composer.fill('My password = hunter2, write to ann@example.org');
  await composer.press('Enter');
  await expect(composer).toHaveValue('');
  await composer.fill('page');
  await composer.press('Enter');
  await expect(page.getByRole('region', { name: 'Packing list' })).toBeVisible();
  // This button shows that the answer has ended, so the room is made from a complete chat.
  await expect(page.getByRole('button', { name: 'Regenerate' })).toBeVisible();
  await page.getByRole('button', { name: 'Conversation menu' }).click();
  await page.getByRole('menuitem', { name: 'Share & open a room' }).click();
  const dialog = page.getByRole('dialog', { name: 'Share and open a room' });
  await expect(dialog).toContainText('2 hidden');
  await expectAccessible(page, '.r20a-modal');
  await dialog.getByRole('button', { name: 'Open room & copy link' }).click();
  const link = await page.locator('.r20a-link').innerText();
  await page.getByRole('button', { name: 'Go to room' }).click();

  const bea = await joinRoom(browser, engine, link, 'bea@example.org');
  // A floating offer must not cover the text field.
  await expect(bea.locator('[data-passkey-offer574]')).toBeVisible();
  // Playwright clicks only if the element itself would receive the click, so this fails when the
  // offer lies over the field.
  await field(bea).click();
  await expect(messageWithText(bea, '[email hidden]').first()).toBeVisible();
  // Checked after the replaced text has appeared, so the absence is not just that of a room still
  // loading.
  await expect(bea.getByText(/hunter2|ann@example/)).toHaveCount(0);

  // Messages of bots appear as plain text, without rendered HTML.
  await expect(messageWithText(bea, '<title>Packing list</title>')).toBeVisible();
  // The owner saw the same answer as a rendered page in the chat above. In the room its source is
  // shown as text, so the region must be missing.
  await expect(bea.getByRole('region', { name: 'Packing list' })).toHaveCount(0);

  await sendMessage(bea, '@Owner hello from Bea');
  await expect(messageWithText(page, 'hello from Bea')).toBeVisible();
  await sendMessage(page, '@Bea hello from the owner');
  await expect(messageWithText(bea, 'hello from the owner')).toBeVisible();
  await expectAccessible(bea, '.r20a-room');
  await bea.context().close();
});

test('members of a room write to each other, ask the bot and share files', async ({
  page,
  browser,
  engine,
}) => {
  const bea = await createGroupWithGuest(page, browser, engine);
  await sendMessage(page, 'Shall we meet at nine?');
  const question = messageWithText(bea, 'Shall we meet at nine?');
  await expect(question).toBeVisible();
  // Measured once the layout has settled. The boxes are compared on Bea's page after her own
  // message has also reached the owner.
  const before = await getStableBoxes(question);
  await sendMessage(bea, 'Nine is fine');
  await expect(messageWithText(page, 'Nine is fine')).toBeVisible();
  // New messages must not move the question while the user may be about to click it.
  expect(await getStableBoxes(question)).toEqual(before);
  await bea.getByRole('button', { name: 'Ask @mira' }).click();
  await expect(bea.getByText("You're asking @mira.")).toBeVisible();
  // Typing goes to the focused element, so this also checks that the button has moved the focus to
  // the text field.
  await bea.keyboard.type('hello');
  await bea.keyboard.press('Enter');
  await expect(messageWithText(page, '@mira replied')).toHaveCount(1);
  await bea.getByTitle('Ask @mira').click();
  await bea.keyboard.type('thank you');
  // This way of asking puts the handle into the field, and the typed text follows it. The field is
  // then emptied, so that the file below goes out without a question to the bot.
  await expect(field(bea)).toHaveValue('@mira thank you');
  await field(bea).fill('');

  const menu = { name: 'menu.txt', mimeType: 'text/plain', buffer: Buffer.from('Beans and rice') };
  await bea.locator('.r20a-composer input[type=file]').setInputFiles(menu);
  await bea.getByRole('button', { name: 'Send' }).click();
  // The wait starts before the click and is awaited after it. Started later, it could miss the
  // event.
  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: 'menu.txt' }).click();
  expect((await download).suggestedFilename()).toBe('menu.txt');
  // A small screenshot serves as a valid PNG, so no image file has to be kept for the test.
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 60, height: 40 } });
  const photo = { name: 'boat.png', mimeType: 'image/png', buffer };
  await bea.locator('.r20a-composer input[type=file]').setInputFiles(photo);
  await bea.getByRole('button', { name: 'Send' }).click();
  await page.getByRole('button', { name: 'boat.png' }).click();
  // An image opens in the side panel, in contrast to the text file above, which is downloaded.
  await expect(page.locator('.side577').getByRole('img', { name: 'boat.png' })).toBeVisible();
  await page.getByRole('button', { name: 'Close panel' }).last().click();

  // On the next day Bea finds her unsent text and the new messages in the room.
  await field(bea).fill('Half a thought');
  await bea.locator('.r20a-composer input[type=file]').setInputFiles(menu);
  await expect(bea.getByRole('button', { name: 'Send' })).toBeEnabled();
  // Has to be taken before the context is closed. It holds cookies and local storage, so the draft
  // and its file must come back from those or from the engine, not from the memory of the old
  // page.
  const state = await bea.context().storageState();
  await bea.context().close();
  // Sent while Bea has no page open, so that it lies below the "New messages" line when she
  // returns.
  await sendMessage(page, 'Good morning');
  const again = await (await browser.newContext({ storageState: state })).newPage();
  // Uses the plain address and not the invite link: she is already a member and finds the group in
  // her list.
  await again.goto(engine.url.replace('127.0.0.1', GUEST_HOST));
  await again.locator('[data-r20a-group]').click();
  await expect(messageWithText(again, 'Good morning')).toBeVisible();
  await expect(again.getByText('New messages', { exact: true })).toBeVisible();
  await expect(field(again)).toHaveValue('Half a thought');
  // Typed without a click. The result shows that the field has the focus and that the cursor
  // stands at the end of the restored text.
  await again.keyboard.type(' more');
  await expect(field(again)).toHaveValue('Half a thought more');
  await again.keyboard.press('Enter');
  // Both parts of the draft must arrive in one message, the text and the file attached before the
  // page was closed.
  await expect(messageWithText(page, 'Half a thought more')).toContainText('menu.txt');
  await again.context().close();
});

test('a bot in a room waits for approval, can be stopped and pauses without a budget', async ({
  page,
  browser,
  engine,
}) => {
  const bea = await createGroupWithGuest(page, browser, engine);

  await sendMessage(bea, '@mira ask');
  const asking = messageWithText(page, 'Needs Owner');
  // The same message reads differently for the two: the owner gets the button to approve, the
  // guest learns whom the bot is waiting for.
  await expect(messageWithText(bea, 'Waiting for Owner')).toBeVisible();
  await asking.getByRole('button', { name: 'Approve' }).click();
  await expect(page.getByRole('button', { name: 'Approve' })).toBeHidden();

  // Holds the answer at this text, so that the bot is still at work when the owner presses Stop.
  // The call without `at` further down lets later answers run to their end.
  await engine.control({ do: 'halt', at: 'Good things' });
  await sendMessage(bea, '@mira slow');
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect(messageWithText(bea, 'Stopped by Owner')).toBeVisible();
  await engine.control({ do: 'halt' });

  // The test has created one room, so the first entry is the right one.
  const [{ id }] = (await engine.read<{ rooms: [{ id: string }] }>('/api/rooms')).rooms;
  await engine.send('POST', `/api/rooms/${id}/budget`, { roomBudgetCapUsd: 0 });
  await expect(bea.getByText('Room budget is used up')).toBeVisible();
  // The field is filled before the check, as an empty one could be the reason for a disabled
  // button too.
  await field(bea).fill('@mira table');
  await expect(bea.getByRole('button', { name: 'Send' })).toBeDisabled();
  await page.getByRole('tab', { name: 'Access & Caps' }).click();
  await expectAccessible(page, '.r20a-room');
  // No amount is typed, so the test relies on the one the form offers. Confirming it must lift the
  // pause on Bea's page as well.
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(bea.getByText('Room budget is used up')).toBeHidden();
  // The text entered during the pause is still in the field and can now be sent.
  await field(bea).press('Enter');
  // Earlier answers of the bot may match as well, so the newest one is taken.
  await expect(messageWithText(bea, '@mira replied').last()).toContainText('bakery');
  await bea.context().close();
});

test('the inbox lists mentions and approvals from a room, and a reload leaves the room', async ({
  page,
  browser,
  engine,
}) => {
  const bea = await createGroupWithGuest(page, browser, engine);
  // Both leave the room first. A mention that arrives in an open room could count as read and
  // would not show up in the inbox.
  for (const person of [page, bea]) await person.getByRole('tab', { name: 'Just me' }).click();
  // The exact name includes the number, so two unread entries would fail the test just like none.
  const inbox = (person: Page) =>
    person.getByRole('button', { name: 'Inbox · 1 unread', exact: true });

  await page.getByRole('tab', { name: 'Team' }).click();
  await page.locator('[data-r20a-group]').click();
  // While the room is paused, the request to the bot stays queued, which lets the test see that
  // state before the bot asks for approval.
  await page.getByRole('button', { name: 'Pause' }).click();
  await sendMessage(page, '@mira ask');
  await sendMessage(page, '@Bea, are you there?');
  await expect(messageWithText(page, 'Queued')).toBeVisible();
  await page.getByRole('button', { name: 'Resume' }).click();
  await expect(messageWithText(page, 'Needs Owner')).toBeVisible();

  await inbox(bea).click();
  const row = bea.getByRole('listitem').filter({ hasText: 'are you there?' });
  await expect(row).toContainText('Summer fair');
  await row.getByRole('button', { name: 'Open' }).click();
  await expect(messageWithText(bea, 'are you there?')).toBeVisible();
  await bea.reload();
  // The text field of the chat shows that a reload ends in the chat and not in the room that was
  // open.
  await expect(bea.locator('#tolva-composer')).toBeVisible();
  await bea.locator('[data-r20a-group]').click();
  await expect(messageWithText(bea, 'are you there?')).toBeVisible();
  // Reading the message in the room has settled the mention, so no unread entry may remain.
  await expect(inbox(bea)).toBeHidden();

  // The owner was in the room when the bot asked, yet the request is still unread. It goes away
  // with the approval, not by being seen.
  await page.getByRole('tab', { name: 'Just me' }).click();
  await inbox(page).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Open' }).click();
  await page.getByRole('button', { name: 'Approve' }).click();
  await expect(inbox(page)).toBeHidden();
  await bea.context().close();
});

test('bookmarks and search find the messages of a room until access to it is revoked', async ({
  page,
  browser,
  engine,
}) => {
  const bea = await createGroupWithGuest(page, browser, engine);
  await sendMessage(bea, '@mira table');
  const answer = messageWithText(bea, 'bakery');
  await answer.getByRole('button', { name: 'Save to project memory' }).click();
  await expect(bea.getByText('Saved · everybody in the room sees it')).toBeVisible();
  await expect(answer.getByRole('button', { name: 'In project memory' })).toBeVisible();
  await answer.getByRole('button', { name: 'Save to bookmarks' }).click();
  await expect(bea.getByText('Saved to bookmarks · only you see it')).toBeVisible();
  await bea.getByRole('button', { name: 'Bookmarks: 1' }).click();
  const bookmarks = bea.getByRole('dialog', { name: 'Bookmarks' });
  await expect(bookmarks.getByRole('listitem')).toContainText('@mira · Summer fair');
  await expectAccessible(bea, '.bookmarks-panel-seq69');
  await bookmarks.getByRole('button', { name: 'Close bookmarks' }).click();
  const savedMessage = messageWithText(page, 'bakery');
  // The project memory is shared and a bookmark is personal: the owner sees the first change on
  // the message, but is still offered to bookmark it.
  await expect(savedMessage.getByRole('button', { name: 'In project memory' })).toBeVisible();
  await expect(savedMessage.getByRole('button', { name: 'Save to bookmarks' })).toBeVisible();

  const [{ id }] = (await engine.read<{ rooms: [{ id: string }] }>('/api/rooms')).rooms;
  for (let line = 1; line <= 130; line += 1) {
    const message = { text: `Line ${line}`, clientMessageId: `line ${line}` };
    await engine.send('POST', `/api/rooms/${id}/messages`, message);
  }
  await bea.getByRole('tab', { name: 'Just me' }).click();
  await bea.reload();
  // Used twice, once with access to the room and once without, starting from the chat in both
  // cases.
  const goToSaved = async () => {
    await chooseInConversationMenu(bea, 'Bookmarks');
    await bea.getByRole('button', { name: 'Go', exact: true }).click();
  };
  await goToSaved();
  await expect(answer).toBeInViewport();

  await bea.keyboard.press('ControlOrMeta+k');
  await bea.getByRole('combobox').fill('summer fair');
  await expect(bea.getByRole('option', { name: /Summer fair.*Room/ })).toBeVisible();
  await bea.getByRole('combobox').fill('line 17');
  await bea.getByRole('option', { name: /Summer fair.*Owner · Message/ }).click();
  await expect(messageWithText(bea, 'Line 17')).toBeInViewport();

  await bea.getByRole('tab', { name: 'Just me' }).click();
  const { people } = (
    await engine.read<{ room: { people: { id: string; isMe: boolean }[] } }>(`/api/rooms/${id}`)
  ).room;
  // The engine answers from the owner's point of view, so the person who is not "me" is Bea.
  const other = people.find(({ isMe }) => !isMe)?.id;
  await engine.send('POST', `/api/rooms/${id}/participants/${other}/revoke`, {});
  await bea.reload();
  // The bookmark is still listed after the access has ended. Following it must give an explanation
  // and leave Bea in the chat instead of an empty room.
  await goToSaved();
  await expect(bea.getByText('Your access to this room was removed')).toBeVisible();
  await expect(bea.locator('#tolva-composer')).toBeVisible();
  await bea.context().close();
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('a group can be created after cancelling once, and the menu marks new room messages', async ({
    page,
    browser,
    engine,
  }) => {
    await page.goto(engine.url);
    const menu = page.getByRole('button', { name: 'Bots and threads' });
    const list = page.getByRole('dialog', { name: 'Bots' });
    const form = page.getByRole('dialog', { name: 'New Project Group' });
    await menu.tap();
    // Without any group, this tab opens the form to create one. Tapping it again after closing the
    // form checks that cancelling has not left the tab stuck.
    await list.getByRole('tab', { name: 'Team' }).tap();
    await form.getByRole('button', { name: 'Close' }).tap();
    await expect(form).toBeHidden();
    await list.getByRole('tab', { name: 'Team' }).tap();
    await form.getByLabel('Room name').fill('Summer fair');
    await form.getByRole('button', { name: 'Create group' }).tap();
    await expect(page.getByRole('heading', { name: 'Summer fair' })).toBeVisible();
    await expect(list).toBeHidden();

    const link = await createInviteLink(page, 'Mira Stone');
    const guest = await (await browser.newContext()).newPage();
    await guest.goto(`http://${link.replace('127.0.0.1', GUEST_HOST)}`);
    // This visitor has not signed in, so the invitation has to name the inviter and the room
    // before that. The name is the one entered while sharing.
    await expect(
      guest.getByText('Mira Stone invites you to the room “Summer fair”.'),
    ).toBeVisible();
    await guest.context().close();
    const bea = await joinRoom(browser, engine, link, 'bea@example.org');
    await page.getByRole('button', { name: 'Back', exact: true }).tap();
    await list.getByRole('tab', { name: 'Just me' }).tap();
    // The owner has to be in another chat when the message comes, as it would not be marked as new
    // in the open room.
    await list.locator('[data-r18-bot-row]').filter({ hasText: 'Mira' }).tap();
    await sendMessage(bea, 'Who brings the cake?');
    // Reloading is faster than waiting for the next check of the rooms, which can take half a
    // minute.
    await page.reload();
    await expect(menu.getByLabel('New messages')).toBeVisible();
    await bea.context().close();
  });

  test('Back in the inbox returns to the room or chat that was open before', async ({
    page,
    engine,
  }) => {
    const room = { title: 'Summer fair', trustTier: 'team_office', kind: 'project_group' };
    await engine.send('POST', '/api/rooms', room);
    await page.goto(engine.url);
    const list = page.getByRole('dialog', { name: 'Bots' });
    // Expects the list of bots to be open, and leaves the inbox again with its own Back button.
    // Where that leads depends on what was open behind the list.
    const toInbox = async () => {
      await list.getByRole('button', { name: 'Inbox' }).tap();
      await page.getByRole('button', { name: 'Back to chat' }).tap();
    };
    // First round: the room was open before the inbox, so Back must return to the room.
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await list.getByRole('tab', { name: 'Team' }).tap();
    await list.getByRole('button', { name: 'Summer fair' }).tap();
    await page.getByRole('button', { name: 'Back', exact: true }).tap();
    await toInbox();
    await expect(page.getByRole('heading', { name: 'Summer fair' })).toBeVisible();

    // Second round with a chat. It would fail if the inbox kept returning to the room remembered
    // from the first round.
    await page.getByRole('button', { name: 'Back', exact: true }).tap();
    await list.getByRole('tab', { name: 'Just me' }).tap();
    await list.locator('[data-r18-bot-row]').filter({ hasText: 'Mira' }).tap();
    await expect(page.getByPlaceholder('Message Mira…')).toBeVisible();
    await page.getByRole('button', { name: 'Bots and threads' }).tap();
    await toInbox();
    await expect(page.getByPlaceholder('Message Mira…')).toBeVisible();
  });
});

test('three people with lost connections read every message once and in the same order', async ({
  page,
  browser,
  engine,
}) => {
  await createGroup(page, engine);
  const link = await createInviteLink(page);
  const people = [
    page,
    await joinRoom(browser, engine, link, 'bea@example.org'),
    await joinRoom(browser, engine, link, 'cy@example.org'),
  ];
  // The engine stores the message, but the client receives an error.
  const lost = { do: 'answer', method: 'POST', path: '/api/rooms/*/messages', status: 503 };
  // With `after` the answer is replaced once the request has taken effect, and `times` limits this
  // to one request, so the second attempt gets the real answer.
  await engine.control({ ...lost, after: true, times: 1 });
  await engine.control({ do: 'cut-streams', ms: 1500 });
  // Does not use `sendMessage`, which would wait for an empty field, whereas the text must stay
  // here after the error.
  await field(page).fill('Once');
  await field(page).press('Enter');
  await expect(page.getByText("Couldn't do that. Try again.")).toBeVisible();
  await expect(field(page)).toHaveValue('Once');
  // Sends the same text again. The engine already has the message, so it must recognise the
  // repetition and not store a second one.
  await field(page).press('Enter');
  await expect(field(page)).toHaveValue('');
  for (const round of [1, 2, 3]) {
    // The three send at the same time, so the order within a round is not fixed. What counts is
    // that everybody ends up with the same one.
    await Promise.all(
      people.map((person, index) => sendMessage(person, `Line ${round} of ${index}`)),
    );
  }
  const read = (person: Page) =>
    person.locator('[data-r20a-msg] .r20a-msg__body > p').allInnerTexts();
  // Three rounds of three people make 9 messages, and "Once" makes 10. A stored repetition would
  // give 11.
  await expect.poll(async () => (await read(page)).length).toBe(10);
  const all = await read(page);
  // A set drops equal texts, so a size of 10 shows that no message stands in for another that is
  // missing.
  expect(new Set(all).size).toBe(10);
  // Polled for each person, as the others may receive the last messages later than the owner.
  for (const person of people) await expect.poll(() => read(person)).toEqual(all);
  for (const person of people.slice(1)) await person.context().close();
});

test('a removed person sees no new messages, and cannot return by the old link', async ({
  page,
  browser,
  engine,
}) => {
  await createGroup(page, engine);
  const link = await createInviteLink(page);
  const bea = await joinRoom(browser, engine, link, 'bea@example.org');
  // Needs the list of people to be visible on the owner's page, which the steps before each call
  // provide.
  const removeBea = async () => {
    await page.getByRole('button', { name: 'More · Bea' }).click();
    await page.getByRole('menuitem', { name: 'Revoke access' }).click();
  };
  // Waiting for the text first makes sure that the removal has reached Bea's page before she
  // leaves.
  const leaveRoom = async () => {
    await expect(bea.getByText('Your access to this room was removed')).toBeVisible();
    await bea.getByRole('button', { name: 'Back' }).click();
  };
  await page.getByRole('button', { name: 'People & Bots' }).click();
  await removeBea();
  await page.getByRole('button', { name: 'Undo' }).click();
  // Bea gets back into the room automatically, even if her page had not yet noticed that she was
  // removed.
  await expect(field(bea)).toBeVisible();
  await page.keyboard.press('Escape');

  await field(bea).fill('Half a thought');
  // The count includes Bea again after the undo, and the button leads back to the list of people.
  await page.getByRole('button', { name: '2 people' }).click();
  await removeBea();
  // What she had begun to write must stay readable after the removal, so that she can still copy
  // it.
  await expect(bea.getByText('Half a thought')).toBeVisible();
  await leaveRoom();

  // Bea opens the link while she has no access. The page must open the room as soon as the owner
  // lets her in again.
  const address = `http://${link.replace('127.0.0.1', GUEST_HOST)}`;
  const closed = bea.getByRole('dialog', { name: 'Enter access code' });
  await bea.goto(address);
  await expect(closed.getByText('Ask its owner for a new invite.')).toBeVisible();
  // Choosing the removed person in the list gives access back. Bea's page was neither reloaded nor
  // clicked since it showed the dialog, so it must notice by itself, and it brings her draft back
  // too.
  await page.getByRole('button', { name: /^Bea/ }).click();
  await expect(field(bea)).toHaveValue('Half a thought');
  await expect(closed).toHaveCount(0);
  await removeBea();
  await leaveRoom();
  await expect(bea.getByText('Summer fair')).toHaveCount(0);
  await page.getByRole('tab', { name: 'Chat' }).click();
  await sendMessage(page, 'Among ourselves');
  // The reload makes the page fetch everything anew. Neither the name of the room nor the message
  // sent after the removal may then appear.
  await bea.reload();
  await expect(bea.locator('#tolva-composer')).toBeVisible();
  await expect(bea.getByText(/Summer fair|Among ourselves/)).toHaveCount(0);

  await page.getByRole('tab', { name: 'Access & Caps' }).click();
  await expect(
    page.getByText('This link is closed to new people, so that Bea can’t come back with it.'),
  ).toBeVisible();
  // The link was closed by the removal, so opening it gives the same dialog as before and not a
  // way to join again.
  await bea.goto(address);
  await expect(closed.getByText('Ask its owner for a new invite.')).toBeVisible();
  await bea.context().close();
});

test('a person added again gets a notice in the inbox and finds the group', async ({
  page,
  browser,
  engine,
}) => {
  await createGroup(page, engine);
  // Passed on to the context of Bea alone. The owner keeps the desktop layout, where the list of
  // people can stay open beside her steps.
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };
  const bea = await joinRoom(
    browser,
    engine,
    await createInviteLink(page),
    'bea@example.org',
    phone,
  );
  await page.getByRole('tab', { name: 'Access & Caps' }).click();
  await page.getByRole('button', { name: 'More · Bea' }).click();
  await page.getByRole('menuitem', { name: 'Revoke access' }).click();
  await bea.getByRole('button', { name: 'Back' }).click();

  const home = bea.getByRole('dialog', { name: 'Bots' });
  // With her one group gone, Bea is offered to create a group again, which is the state the new
  // invitation has to change.
  await expect(home.getByRole('button', { name: 'New Project Group' })).toBeVisible();
  await page.getByRole('button', { name: /^Bea/ }).click();
  // The label on the phone differs from the one in the desktop layout, which reads "Inbox · 1
  // unread".
  const inbox = home.getByRole('button', { name: 'Inbox, 1 unread' });
  await expect(inbox).toBeVisible();
  await home.getByRole('tab', { name: 'Team' }).click();
  await expect(home.getByRole('button', { name: 'Summer fair' })).toBeVisible();
  await home.getByRole('tab', { name: 'Just me' }).click();
  // The tabs "Just me" and "Team" have replaced the button.
  await expect(home.getByRole('button', { name: 'New Project Group' })).toBeHidden();

  await inbox.click();
  // Opening the notice must lead into the room itself, where she can write at once without the
  // link.
  await bea.getByRole('button', { name: /added you to the room “Summer fair”/ }).click();
  await expect(field(bea)).toBeVisible();
  await bea.context().close();
});

test('a bot added by a guest is paid for by the guest until the host approves it', async ({
  page,
  browser,
  engine,
}) => {
  const bea = await createGroupWithGuest(page, browser, engine);
  await bea.getByRole('button', { name: 'People & Bots' }).click();
  // Limited to the dialog, because the room has a button with this handle as well, for asking the
  // bot that is already there.
  await bea.getByRole('dialog').getByRole('button', { name: '@mira' }).click();
  await expect(bea.getByText('is asked first. Until then you pay.')).toBeVisible();
  await bea.getByRole('button', { name: 'Add', exact: true }).click();
  const asked = messageWithText(page, 'I belong to Bea');
  // The bot already belongs to the room at this point, and the same message later changes its
  // payer from Bea to the room when the owner approves.
  await expect(asked).toContainText('paid by Bea');
  await expectAccessible(page, '.r20a-room');
  await asked.getByRole('button', { name: 'Approve' }).click();
  await expect(asked).toContainText('paid by room');
  // The owner of the room also has a bot called Mira, so the second one gets another handle.
  const shared = page.getByRole('region', { name: 'Shared bots' });
  // A list of patterns also fixes the number and order of the buttons: exactly two, the owner's
  // bot first.
  await expect(shared.getByRole('button')).toHaveText([
    /@mira.*paid by room/,
    /@mira2.*paid by room/,
  ]);
  await bea.context().close();
});
