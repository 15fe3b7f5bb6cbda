/*
 * Checks that bots in rooms have no routines, from three sides: the reply to somebody who asks for
 * a schedule, the tools offered to a connected model, and the migration that deals with routines
 * stored earlier. The first two tests work in a room on the engine started before each test. The
 * migration test builds its own database in memory and leaves that engine alone.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from '../base/database/database';
import { migrate } from '../base/database/migrate';
import { migrations } from '../base/database/migrations';
import { workspaceOf } from '../context';
import { TestModel } from '../integrations/models/testModel';
import { TestEngine } from '../testEngine';
import { listRoutines } from '../workspaces/routines/routines';
import { addBots, openRoom } from './testRoom';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

test.each([
  ['en', 'Every morning at 8 give me a table', 'anything on a schedule'],
  ['en', 'Set up a morning routine', 'anything on a schedule'],
  ['ru', 'Каждое утро в 8 присылай таблицу', 'по расписанию'],
])('a bot in a room creates no routine and says so (%s: %s)', async (lang, request, answer) => {
  const { owner } = await openRoom(tolva, []);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  // Set before the message is sent, because the expected answer is in the language of the owner.
  tolva.engine.languages.set(owner.id, lang as 'en' | 'ru');
  await owner.send(request, [owl]);
  // Only once the room is idle is the last message the finished reply and not the request.
  const reply = (await owner.waitUntilIdle()).messages.at(-1);
  expect(reply).toMatchObject({ turnState: 'done', text: expect.stringContaining(answer) });
  // The id of a room also serves as the id of its workspace, so this lists the routines of the
  // room, not those of its owner.
  expect(listRoutines(workspaceOf(tolva.engine, owner.roomId))).toEqual([]);
});

test('offers a model no tools for routines in a room', async () => {
  const model = await TestModel.start();
  model.models = [{ id: 'any' }];
  model.key = 'sesame-opens-it';
  await tolva.connectModel(model, 'any');
  const { owner } = await openRoom(tolva, []);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  await owner.send('Sum up each morning', [owl]);
  await owner.waitUntilIdle();
  // The check for `memory_read` gives the next one its meaning: without it, a request that offered
  // no tools at all would pass too.
  const tools = JSON.stringify(model.requests.at(-1)?.tools);
  expect(tools).toContain('memory_read');
  expect(tools).not.toContain('trigger');
  await model.stop();
});

test('migration disables the routines in rooms and closes their open proposals', () => {
  const db = new Database(':memory:');
  // The step is found by a phrase in its SQL, which therefore has to stay there. The slice ends
  // just before it, so the rows below are inserted into the earlier schema.
  const step = migrations.findIndex((sql) => sql.includes('Rooms and demos have no routines'));
  migrate(db, { steps: migrations.slice(0, step) });
  const card = (id: string) => `{"card":{"requestId":"${id}","routineRequest":{"name":"Sum up"}}}`;
  // Everything comes in pairs: routine "lost", message "m" and request "r" belong to the room,
  // while "kept", "n" and "s" belong to Ada's own workspace and have to survive.
  db.exec(`
    INSERT INTO accounts (id, createdAt) VALUES ('room', 1), ('ada', 1);
    INSERT INTO rooms (id, ownerId, threadId, record) VALUES ('room', 'ada', 't', '{}');
    INSERT INTO bots (id, accountId, place, threadId, record)
      VALUES ('guest', 'room', 1, 't', '{}'), ('own', 'ada', 1, 'u', '{}');
    INSERT INTO botInvites (id, ownerId, botId, token, code, status, createdAt, record)
      VALUES ('i', 'ada', 'own', 'i', 'i', 'active', 1, '{"within":"room"}');
    INSERT INTO grants (id, inviteId, guestId, botId, claimId, status, setBy, takenAt, record)
      VALUES ('g', 'i', 'room', 'guest', 'c', 'active', 'guest', 1, '{}');
    INSERT INTO threads (id, accountId, botId, title, createdAt, updatedAt, record)
      VALUES ('t', 'room', 'guest', '', 1, 1, '{}'), ('u', 'ada', 'own', '', 1, 1, '{}');
    INSERT INTO routines (id, accountId, botId, name, prompt, isEnabled, schedule, nextRunAt, updatedAt)
      VALUES ('lost', 'room', 'guest', '', '', 1, '{}', 5, 1), ('kept', 'ada', 'own', '', '', 1, '{}', 5, 1);
    INSERT INTO messages (id, accountId, threadId, at, record)
      VALUES ('m', 'room', 't', 1, '${card('r')}'), ('n', 'ada', 'u', 1, '${card('s')}');
    INSERT INTO requests (messageId, id, accountId, botId, threadId, kind, state)
      VALUES ('m', 'r', 'room', 'guest', 't', 'permission', 'open'),
        ('n', 's', 'ada', 'own', 'u', 'permission', 'open');
  `);
  // Runs the remaining steps, from the one under test to the newest, so the results must hold
  // after later migrations too.
  migrate(db);
  expect(db.all('SELECT id FROM routines WHERE isEnabled = 1')).toEqual([{ id: 'kept' }]);
  expect(db.all("SELECT id FROM requests WHERE state = 'open'")).toEqual([{ id: 's' }]);
  // The bare value serves as the condition, so only messages whose card is marked as stopped are
  // found. Ada's own proposal "n" must not be among them.
  const stopped = db.all("SELECT id FROM messages WHERE record ->> '$.card.stopped'");
  expect(stopped).toEqual([{ id: 'm' }]);
  db.close();
});
