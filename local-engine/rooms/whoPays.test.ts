/*
 * Runs an engine against a local test model and checks who is charged for a bot's answer in a
 * shared room, and who may read why the provider refused. The payer is chosen when the bot joins:
 * the room, or the bot's owner. The tests start from openRoomOf, queue replies on the model, send
 * a message that addresses a bot and wait until the room is idle before they read texts, costs or
 * the budget. A fresh engine and model for each test keep usage from carrying over.
 */
import { cpSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { TestModel } from '../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';
import type { ModelSelection } from '../wire';
import { changeBot, requireBot } from '../workspaces/bots/bots';
import { lentInstanceId } from '../workspaces/bots/lentModelId';
import { addBots, answerRequest, openRoom, RoomClient, type SeenRoom } from './testRoom';

const ADA = 'ada@example.test';
const KEY = 'sesame-opens-it';

interface Task {
  title: string;
  threadId: string;
}

let tolva: TestEngine;
let model: TestModel;
/** The main bot of the engine's owner, who has connected a model. */
let botId: string;
beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  // Dollars for one token, not for a thousand: an answer with 100 prompt and 20 completion tokens
  // costs 100 × 0.001 + 20 × 0.01 = 0.30.
  const pricing = { prompt: '0.001', completion: '0.01' };
  // The second model has no price, so its use can be noted but not added up in dollars.
  model.models = [{ id: 'priced', pricing }, { id: 'unpriced' }];
  model.key = KEY;
  await tolva.connectModel(model, 'priced');
  botId = (await tolva.mainBot()).id;
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/** The engine's owner and Ada are in the room of one of them, with the owner's bot. */
async function openRoomOf(host: 'owner' | 'ada') {
  if (host === 'owner') {
    const { owner, guests } = await openRoom(tolva, [ADA]);
    await owner.call('POST', '/participants', { kind: 'bot', id: botId, payer: 'room' });
    return { owner, ada: guests[0] as RoomClient };
  }
  const guest = new Guest(tolva, ADA);
  const settings = { title: 'Launch', trustTier: 'team_office', kind: 'project_group' };
  const { id } = (await guest.call<{ room: SeenRoom }>('POST', '/api/rooms', settings)).body.room;
  const ada = new RoomClient(id, guest, guest.headers, guest.accountId);
  // The invitation is a full URL, but activation gets just its path as the code.
  const code = new URL(String((await ada.call('POST', '/invites', {})).body.url)).pathname;
  await tolva.call('POST', '/api/bots/activate-code', { code, claim_id: 'one' });
  // Requests without extra headers count as those of the engine's owner, hence the empty headers
  // here.
  const owner = new RoomClient(id, tolva, {}, LOOPBACK_ACCOUNT);
  // This room belongs to Ada, so the bot's owner pays for it, whereas in the owner's own room
  // above the room does.
  await owner.call('POST', '/participants', { kind: 'bot', id: botId, payer: 'bot_owner' });
  return { owner, ada };
}

// Each row holds the host and the words that the room must show in English and in Russian. The
// advice differs because the payer does: the room's owner in the first row, the bot's owner in the
// second.
test.each([
  ['owner', 'ask the owner of this room, who pays for me', 'владельцу этой комнаты'],
  ['ada', 'ask my owner, who pays for me', 'моему владельцу'],
] as const)(
  'only the person who pays reads why the provider refuses, in the room of: %s',
  async (host, english, russian) => {
    const { ada } = await openRoomOf(host);
    // The provider's text holds an address and a balance. Both must stay out of what Ada can read.
    model.replies = [{ status: 402, error: 'ann@example.test has a balance of -3.20' }];
    await ada.send('Hello', [botId]);
    expect((await ada.waitUntilIdle()).messages.at(-1)).toMatchObject({
      turnState: 'failed',
      text: expect.stringContaining(english),
    });
    // The message was written before this request, so finding Russian words in it shows that its
    // wording is put into the reader's language on reading.
    const headers = { ...ada.headers, 'accept-language': 'ru' };
    const { body } = await tolva.call('GET', `/api/rooms/${ada.roomId}`, undefined, headers);
    expect(JSON.stringify(body)).toContain(russian);
    // Looks at the translated room as well as at what Ada's client reads, since a detail could
    // slip through either way.
    expect(JSON.stringify([body, await ada.readAll()])).not.toMatch(/ann@|balance|credit/);
    const { body: bots } = await tolva.call<{ bots: { tasks: Task[] }[] }>('GET', '/api/bots');
    // The reason itself goes to a thread of the owner's bot, which is outside the room.
    const problems = bots.bots[0]?.tasks.find(({ title }) => title === 'Problems to look at');
    expect((await tolva.messages(problems?.threadId)).at(-1)?.text).toContain('no credit left');
  },
);

test('shows what a bot has cost its owner, which the room does not pay', async () => {
  const { ada } = await openRoomOf('ada');
  model.replies = [{ text: 'Good day' }];
  await ada.send('Hello', [botId]);
  const { bots, budget } = await ada.waitUntilIdle();
  // 100 tokens of the question and 20 of the answer.
  expect(bots[0]?.spentUsd).toBeCloseTo(0.3);
  // The same 0.30 must not also count against the room's budget, or one answer would be charged
  // twice.
  expect(budget.usedUsd).toBe(0);
});

test('a room pays for an answer during which the process was killed', async () => {
  const { ada, owner } = await openRoomOf('owner');
  model.replies = [{ text: 'Half of an', isSilent: true }];
  await ada.send('Hello', [botId]);
  // The copy below must be made after the model got the request and before the answer ends;
  // otherwise there would be no unfinished answer to charge for.
  await expect.poll(() => model.requests.length).toBe(1);
  // A copy of the data, made while the engine runs, is what a killed process leaves behind.
  const dataFolder = mkdtempSync(join(tmpdir(), 'tolva-killed-'));
  cpSync(tolva.folder, dataFolder, { recursive: true });
  const next = await TestEngine.start({ dataFolder });
  const readBudget = async () => (await new RoomClient(owner.roomId, next, {}, '').read()).budget;
  // The exact cost of a broken-off answer is not fixed here; the test asks just that it is not
  // lost.
  expect((await readBudget()).usedUsd).toBeGreaterThan(0);
  // afterEach removes the first engine alone, so this second one has to go here.
  await next.remove();
});

/** The owner's second bot Marco is in the room, which pays. Its model costs an unknown amount. */
async function bringMarco(room: RoomClient) {
  const [marco = ''] = await addBots(tolva, room, ['Marco']);
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // Merges the change into the present selection, so a later change of the instance keeps the
  // model 'unpriced'.
  const select = (change: Partial<ModelSelection>) => {
    const { modelSelection } = requireBot(w, marco).settings;
    changeBot(w, marco, { modelSelection: { ...modelSelection, ...change } });
  };
  select({ model: 'unpriced' });
  // Resolves to the last text in the room once it is idle, be it an answer or a notice that a
  // limit was reached.
  const ask = async (id: unknown = marco) => {
    await room.send('Hello', [String(id)]);
    return (await room.waitUntilIdle()).messages.at(-1)?.text;
  };
  return { marco, select, ask };
}

test('in a room that pays, only bots of the host answer with their own model', async () => {
  const { owner, ada } = await openRoomOf('owner');
  const { select, ask } = await bringMarco(owner);
  await ask();
  // An unknown price leaves the sum at 0, and the flag tells that this 0 is incomplete.
  expect((await owner.read()).budget).toMatchObject({ usedUsd: 0, hasUnpriced: true });
  const [adas] = await (ada.person as Guest).bots();
  await ada.call('POST', '/participants', { kind: 'bot', id: adas?.id, payer: 'room' });
  // Ada's bot would spend the host's money, so the host approves the request before the bot is
  // asked.
  await answerRequest(owner, 'approved');
  await ask(adas?.id);
  // Somebody else has lent this model to the host.
  select({ instanceId: lentInstanceId('ben') });
  await ask();
  // Marco first uses his own model. Ada's bot, and Marco once his model is a lent one, answer with
  // the host's 'priced' model instead.
  expect(model.requests.map((request) => request.model)).toEqual(['unpriced', 'priced', 'priced']);
});

test('the cap of a bot also limits what its owner pays for it in a room', async () => {
  const { owner } = await openRoomOf('owner');
  const { marco, ask } = await bringMarco(owner);
  const bots = { [marco]: { dailyTokens: 100 } };
  await tolva.call('PUT', '/api/usage/caps', { stops: 'unattended', server: {}, bots });
  // Nothing is used yet, so the first answer passes; its tokens bring Marco to the cap, and the
  // second question is refused.
  expect(await ask()).not.toContain('reached their own limit');
  expect(await ask()).toContain('reached their own limit');
  // The main bot has no entry in the caps, so Marco's usage does not stop it.
  expect(await ask(botId)).not.toContain('reached their own limit');
});
