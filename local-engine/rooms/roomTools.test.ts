/*
 * Plays through rooms in which a bot uses a service that belongs to somebody other than the room's
 * owner. Ada owns the room, while the engine's owner owns the bot and the notes service, so one
 * side asks and the other side decides. Most tests queue a tool call for the model, send a message
 * to the bot, wait until the turn stops at the question, and then answer, stop or expire it. What
 * counts is what reached the service, the model and the owner's inbox. The migration test stands
 * apart and works on a database in memory.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from '../base/database/database';
import { migrate } from '../base/database/migrate';
import { migrations } from '../base/database/migrations';
import { workspaceOf } from '../context';
import { NotesService } from '../integrations/connectors/testing/notesService';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { sendCardToOwner } from '../sharing/ownerRequest';
import { Lending } from '../sharing/testSharing';
import type { CardRecord } from '../wire';
import { requireRoom } from '../workspaces/rooms';
import { listRoomBots } from './roomBots';
import { RoomClient } from './testRoom';

interface InboxRow {
  tab: string;
  text: string;
  card?: CardRecord;
}

/**
 * Replaced before each test; `openGarden` and the tests read them only while they run.
 */
let lending: Lending;
let service: NotesService;
beforeEach(async () => {
  [lending, service] = await Promise.all([Lending.start(), NotesService.start()]);
});
afterEach(() => Promise.all([lending.remove(), service.stop()]));

/**
 * Opens a room of Ada's with a bot of the engine's owner, who also owns the service that the bot
 * uses.
 */
async function openGarden(settings: { expiresAt?: number } = {}) {
  const { tolva, guest: ada, botId } = lending;
  const notes = { name: 'notes', type: 'http', url: service.url };
  await tolva.call('POST', '/api/mcp/servers', notes);
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  // The one note that exists at the start. Later counts of notes include it, and its text shows
  // whether the service's data has reached the model.
  service.notes.push('Water the beans');
  const path = '/api/collab/chats/share';
  const sharing = { title: 'Garden', ...settings };
  const { roomId } = (await ada.call<{ roomId: string }>('POST', path, sharing)).body;
  const adasRoom = new RoomClient(roomId, ada, ada.headers, ada.accountId);
  const { body: invite } = await adasRoom.call('POST', '/invites', {});
  // The path of the invitation's address serves as the code with which the engine's owner joins
  // Ada's room.
  const code = new URL(String(invite.url)).pathname;
  await tolva.call('POST', '/api/bots/activate-code', { code, claim_id: 'one' });
  const ownersRoom = new RoomClient(adasRoom.roomId, tolva, {}, LOOPBACK_ACCOUNT);
  // The owner adds the bot personally and pays for it, so the room's own budget should stay
  // untouched.
  await ownersRoom.call('POST', '/participants', { kind: 'bot', id: botId, payer: 'bot_owner' });
  return { adasRoom, ownersRoom };
}

test('a bot uses a service in a room only after the owner of the service approves, even to read', async () => {
  const { model, botId } = lending;
  const { adasRoom, ownersRoom } = await openGarden();
  expect((await adasRoom.read()).bots[0]).toMatchObject({ payer: 'bot_owner', tools: ['notes'] });

  // Only the call is queued, without a text to follow, because the turn has to stop at the
  // question.
  model.replies.push({ calls: [{ name: 'mcp__notes__read_notes', arguments: '{}' }] });
  await adasRoom.send('What is noted?', [botId]);
  const asked = (await adasRoom.waitUntilIdle()).messages.at(-1);
  expect(asked).toMatchObject({ turnState: 'awaiting_owner', decision: { kind: 'tool' } });
  expect(asked?.text).toBe(
    "I have asked the owner of this bot: Allow “Read notes” in notes? I'll continue as soon as they answer.",
  );
  // Covers all requests so far: the note must not be read before the owner agrees.
  expect(JSON.stringify(model.requests)).not.toContain('Water the beans');
  // A title can look like the address of a person.
  const { rows } = (await lending.tolva.call<{ rows: InboxRow[] }>('GET', '/api/inbox')).body;
  expect(rows.map(({ text }) => text)).toContainEqual(
    expect.stringContaining('**The room “Garden”** is working with me'),
  );
  const decision = { approvalId: asked?.decision?.approvalId, decision: 'approved' };
  const path = `/turns/${asked?.turnId}/c9`;
  // Ada owns the room, but this decision belongs to the owner of the service.
  expect((await adasRoom.call('POST', path, decision)).body.code).toBe('not_yours');
  // Queued before the approval, since the approval makes the bot continue and ask the model again.
  model.replies.push({ text: 'The beans want water.' });
  expect((await ownersRoom.call('POST', path, decision)).status).toBe(200);
  expect((await adasRoom.waitUntilIdle()).messages.at(-1)?.text).toContain('The beans want water.');
  expect(JSON.stringify(model.requests.at(-1))).toContain('Water the beans');
  // The bot has answered by now, but at its owner's expense.
  expect((await adasRoom.read()).budget.usedUsd).toBe(0);

  const note = JSON.stringify({ text: 'Buy beans' });
  model.replies.push({ calls: [{ name: 'mcp__notes__add_note', arguments: note }] });
  await ownersRoom.send('Note it', [botId]);
  const second = (await ownersRoom.waitUntilIdle()).messages.at(-1);
  expect(second).toMatchObject({ turnState: 'awaiting_owner' });
  // The question spells out the arguments of the call, so the owner sees what would be written.
  expect(second?.text).toContain('Text: Buy beans');

  // The room has talked on when the owner answers.
  model.replies.push({ text: 'Good morning.' }, { text: 'Then not.' });
  // Takes the first queued reply, which leaves "Then not." for the continuation after the refusal.
  // The next message is addressed to no bot and uses up no reply.
  await adasRoom.send('Hello', [botId]);
  await adasRoom.waitUntilIdle();
  await adasRoom.send('Nice weather');
  const refusal = { approvalId: second?.decision?.approvalId, decision: 'declined' };
  await ownersRoom.call('POST', `/turns/${second?.turnId}/c9`, refusal);
  expect((await ownersRoom.waitUntilIdle()).messages.at(-1)?.text).toBe('Then not.');
  // The pattern also fixes the order: the provisional result of the call, the talk since then, and
  // finally the request again with the refusal. The model thus learns of the answer at the end of
  // the conversation, not at the old place of the call.
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toMatch(
    /has not answered yet.*Good morning\..*Buy beans.*needs said no/,
  );
});

test('a yes in a room asks again if the same was done since', async () => {
  const { model, botId } = lending;
  const { ownersRoom } = await openGarden();
  const note = JSON.stringify({ text: 'Buy beans' });
  const askToNote = async (text: string) => {
    model.replies.push({ calls: [{ name: 'mcp__notes__add_note', arguments: note }] });
    await ownersRoom.send(text, [botId]);
    return (await ownersRoom.waitUntilIdle()).messages.at(-1);
  };
  // Two turns now wait with the same call and the same arguments, and neither has been carried
  // out.
  const questions = [await askToNote('Note it'), await askToNote('Yes, note it')];
  // Reads the room anew each time, so the decision carries the `operationHash` of the card as it
  // is shown at that moment. Both presses send this same body.
  const approve = async (index: number) => {
    const { messages } = await ownersRoom.read();
    const asked = messages.find(({ turnId }) => turnId === questions[index]?.turnId);
    const decision = { ...asked?.decision, decision: 'approved' };
    const answer = () => ownersRoom.call('POST', `/turns/${asked?.turnId}/c9`, decision);
    const { body } = await answer();
    await ownersRoom.waitUntilIdle();
    return { text: asked?.text, outcome: body.outcome, second: (await answer()).status };
  };
  // Enough for the first approval only: the one after it must lead to a new question and not to
  // another step of the model.
  model.replies.push({ text: 'Noted.' });
  expect(await approve(1)).toMatchObject({ outcome: 'allowed' });
  // A second press does not confirm what the room has not read yet.
  expect(await approve(0)).toMatchObject({ outcome: 'asked_again', second: 409 });
  // The note from `openGarden` and the one just approved; the repeated question has added none.
  expect(service.notes).toHaveLength(2);
  model.replies.push({ text: 'Noted again.' });
  // This call reads the changed question first, so its hash fits and the approval counts.
  const again = await approve(0);
  expect(again.text).toMatch(/This was already done on .*\. Once more\?/);
  expect(again.outcome).toBe('allowed');
  expect(service.notes).toHaveLength(3);
});

// The paths are functions because `lending` is not yet set when this table is built.
test.each([
  ['it is stopped there', (turnId: unknown) => `/turns/${turnId}/stop`],
  ['the bot is removed from the room', () => `/participants/${lending.botId}/revoke`],
])('a question to an owner from a room ends when %s', async (_, getPath) => {
  const { model, botId, tolva } = lending;
  const { adasRoom, ownersRoom } = await openGarden();
  model.replies.push({ calls: [{ name: 'mcp__notes__read_notes', arguments: '{}' }] });
  await adasRoom.send('What is noted?', [botId]);
  const asked = (await adasRoom.waitUntilIdle()).messages.at(-1);
  expect((await adasRoom.call('POST', getPath(asked?.turnId))).status).toBe(200);

  // The question stays readable as history, but there is nothing left to decide and no promise to
  // continue.
  const shown = (await ownersRoom.read()).messages.at(-1);
  expect(shown?.decision).toBeUndefined();
  expect(shown?.text).toContain('I have asked the owner of this bot');
  expect(shown?.text).not.toContain("I'll continue");
  // Uses the id read before the question ended, like an owner who still has the old view open.
  const decision = { approvalId: asked?.decision?.approvalId, decision: 'approved' };
  const late = await ownersRoom.call('POST', `/turns/${asked?.turnId}/c9`, decision);
  expect(late.body.code).toBe('already_decided');
  // Looks in the inbox of the engine's owner, where `guestWish` marks the card that came from the
  // room.
  const readCard = async () => {
    const { rows } = (await tolva.call<{ rows: InboxRow[] }>('GET', '/api/inbox')).body;
    return rows.find(({ card }) => card?.guestWish);
  };
  // Polled, because the test does not rely on the card being closed by the time the request
  // returns.
  await expect.poll(readCard, { timeout: 5000 }).toMatchObject({
    tab: 'done',
    card: { stopped: true },
  });
  // The one request that led to the call. Neither the end of the question nor the late approval
  // may make the bot go on.
  expect(model.requests).toHaveLength(1);
});

test('the bots of other people end with the room, and so do the questions to their owners', async () => {
  const { model, botId, tolva, guest: ada } = lending;
  // Measured on the engine's clock, which the test moves forward itself instead of waiting for an
  // hour.
  const { adasRoom } = await openGarden({ expiresAt: tolva.engine.clock.now() + 3600_000 });
  const adasBot = String((await ada.bots())[0]?.id);
  // Serves as the contrast: this bot belongs to the room's owner and should outlast the room's
  // end.
  await adasRoom.call('POST', '/participants', { kind: 'bot', id: adasBot, payer: 'room' });
  model.replies.push({ calls: [{ name: 'mcp__notes__read_notes', arguments: '{}' }] });
  await adasRoom.send('What is noted?', [botId]);
  await adasRoom.waitUntilIdle();
  const readCard = async () => {
    const { rows } = (await tolva.call<{ rows: InboxRow[] }>('GET', '/api/inbox')).body;
    return rows.find(({ card }) => card?.guestWish);
  };
  // Shows that the question was open before the room ended, so the change below is due to the
  // time.
  expect(await readCard()).toMatchObject({ tab: 'inbox' });
  // Exactly the span given to `expiresAt`, which brings the clock to the end of the room.
  tolva.engine.clock.advance(3600_000);
  await expect.poll(readCard, { timeout: 5000 }).toMatchObject({
    tab: 'done',
    card: { stopped: true },
  });
  expect((await adasRoom.read()).bots.map(({ id }) => id)).toEqual([adasBot]);
});

test('migration ends the bots of other people with their room', () => {
  const db = new Database(':memory:');
  // Finds the migration by a phrase in its SQL, so the test does not depend on its number. The
  // slice stops just before it, which leaves the database in the state that the migration expects.
  const step = migrations.findIndex((sql) => sql.includes('the bots of others end with the room'));
  migrate(db, { steps: migrations.slice(0, step) });
  db.exec(`
    INSERT INTO accounts (id, createdAt) VALUES ('ada', 1), ('bob', 1), ('room', 1);
    INSERT INTO rooms (id, ownerId, threadId, endsAt, record) VALUES ('room', 'ada', 't', 5, '{}');
  `);
  // One grant for each case: the room owner's own bot in the room, another person's bot in the
  // room, and that person's bot lent to Ada directly.
  for (const [id, guestId] of [
    ['ada', 'room'],
    ['bob', 'room'],
    ['bob', 'ada'],
  ]) {
    const name = `${id} for ${guestId}`;
    db.run(
      `INSERT INTO botInvites (id, ownerId, botId, token, code, status, createdAt, record)
        VALUES (?1, ?2, 'b', ?1, ?1, 'active', 1, '{}')`,
      name,
      id as string,
    );
    db.run(
      `INSERT INTO grants (id, inviteId, guestId, botId, claimId, status, setBy, takenAt, record)
        VALUES (?1, ?1, ?2, 'b', ?1, 'active', 'owner', 1, '{}')`,
      name,
      guestId as string,
    );
  }
  // Applies the remaining migrations, beginning with the one under test, to the rows inserted
  // above.
  migrate(db);
  // The 5 is the `endsAt` of the room. Only Bob's grant to the room takes it over: Ada's bot
  // belongs to the room's owner, and the other grant has no room as its guest.
  expect(db.all('SELECT id FROM grants WHERE endsAt = 5')).toEqual([{ id: 'bob for room' }]);
  db.close();
});

test('a member cannot answer the question to another one with a forged card', async () => {
  const { model, botId, tolva, guest: ada } = lending;
  const { adasRoom } = await openGarden();
  // Ada's own bot gives her a real grant in the same room, which the forged card can name.
  const adasBot = String((await ada.bots())[0]?.id);
  await adasRoom.call('POST', '/participants', { kind: 'bot', id: adasBot, payer: 'room' });
  model.replies.push({ calls: [{ name: 'mcp__notes__read_notes', arguments: '{}' }] });
  await adasRoom.send('What is noted?', [botId]);
  const asked = (await adasRoom.waitUntilIdle()).messages.at(-1);

  const home = workspaceOf(tolva.engine, ada.accountId);
  const room = requireRoom(tolva.engine, adasRoom.roomId);
  // The room has a workspace of its own, and its bots are listed from there, not from Ada's.
  const grant = listRoomBots(workspaceOf(tolva.engine, room.id)).find(
    ({ id }) => id === adasBot,
  )?.grant;
  // Combines Ada's grant with the id of the question that was put to the engine's owner.
  const guestWish = {
    grantId: grant?.id ?? '',
    threadId: room.threadId,
    wishId: asked?.decision?.approvalId ?? '',
  };
  const text = { text: 'Read the notes?' };
  // The card goes to Ada's own inbox, so she can answer it by the usual route. The tool name only
  // helps to find it again.
  sendCardToOwner(home, adasBot, text, { title: 'Read the notes?', tool: 'forged', guestWish });
  const { rows } = (
    await ada.call<{ rows: { card?: CardRecord; origin: { threadId: string } }[] }>(
      'GET',
      '/api/inbox',
    )
  ).body;
  const forged = rows.find(({ card }) => card?.tool === 'forged');
  const answer = { requestId: forged?.card?.requestId, behavior: 'allow' };
  const path = `/api/threads/${forged?.origin.threadId}/respond`;
  // Owning the card is not enough: the question it names came from a bot under another grant.
  expect((await ada.call('POST', path, answer)).status).toBe(409);
  const { messages } = await adasRoom.waitUntilIdle();
  expect(messages.at(-1)).toMatchObject({ turnState: 'awaiting_owner' });
  // The original question is still open, and the service has not been called at all.
  expect(service.callCount).toBe(0);
});
