import { cpSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestModel } from '../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';
import { openRoom, RoomClient, type SeenRoom } from './testRoom';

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
  model.models = [{ id: 'priced', pricing: { prompt: '0.001', completion: '0.01' } }];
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
  const code = new URL(String((await ada.call('POST', '/invites', {})).body.url)).pathname;
  await tolva.call('POST', '/api/bots/activate-code', { code, claim_id: 'one' });
  const owner = new RoomClient(id, tolva, {}, LOOPBACK_ACCOUNT);
  await owner.call('POST', '/participants', { kind: 'bot', id: botId, payer: 'bot_owner' });
  return { owner, ada };
}

test.each([
  ['owner', 'ask the owner of this room, who pays for me', 'владельцу этой комнаты'],
  ['ada', 'ask my owner, who pays for me', 'моему владельцу'],
] as const)(
  'only the person who pays reads why the provider refuses, in the room of: %s',
  async (host, english, russian) => {
    const { ada } = await openRoomOf(host);
    model.replies = [{ status: 402, error: 'ann@example.test has a balance of -3.20' }];
    await ada.send('Hello', [botId]);
    expect((await ada.waitUntilIdle()).messages.at(-1)).toMatchObject({
      turnState: 'failed',
      text: expect.stringContaining(english),
    });
    const headers = { ...ada.headers, 'accept-language': 'ru' };
    const { body } = await tolva.call('GET', `/api/rooms/${ada.roomId}`, undefined, headers);
    expect(JSON.stringify(body)).toContain(russian);
    expect(JSON.stringify([body, await ada.readAll()])).not.toMatch(/ann@|balance|credit/);
    const { body: bots } = await tolva.call<{ bots: { tasks: Task[] }[] }>('GET', '/api/bots');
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
  expect(budget.usedUsd).toBe(0);
});

test('a room pays for an answer during which the process was killed', async () => {
  const { ada, owner } = await openRoomOf('owner');
  model.replies = [{ text: 'Half of an', isSilent: true }];
  await ada.send('Hello', [botId]);
  await expect.poll(() => model.requests.length).toBe(1);
  // A copy of the data, made while the engine runs, is what a killed process leaves behind.
  const dataFolder = mkdtempSync(join(tmpdir(), 'tolva-killed-'));
  cpSync(tolva.folder, dataFolder, { recursive: true });
  const next = await TestEngine.start({ dataFolder });
  const readBudget = async () => (await new RoomClient(owner.roomId, next, {}, '').read()).budget;
  expect((await readBudget()).usedUsd).toBeGreaterThan(0);
  await next.remove();
});
