/*
 * Tests what belongs to a person and what to the workspace when two people share one. Before each
 * test a new engine starts and Ada becomes a member of the loopback account's workspace, so
 * `owner` and `ada` reach the same threads as different people. The tests cover current branches,
 * unread inbox rows, authors and event streams. The last one instead migrates a database of its
 * own from an older schema.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from '../base/database/database';
import { migrate } from '../base/database/migrate';
import { migrations } from '../base/database/migrations';
import { receiveMessage } from '../bot/turn/receiveMessage';
import { type Workspace, workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { listBots } from '../workspaces/bots/bots';
import { countUnread, markAllRead } from '../workspaces/threads/inbox';
import { addMessage } from '../workspaces/threads/messages';
import { requireThread, setLeaf } from '../workspaces/threads/threads';
import { findOrCreateAccount } from './accounts';
import { LOOPBACK_ACCOUNT, openSession } from './sessions';

let tolva: TestEngine;
let owner: Workspace;
let ada: Workspace;
let place: { botId: string; threadId: string };
beforeEach(async () => {
  tolva = await TestEngine.start();
  const person = findOrCreateAccount(tolva.engine, 'ada@example.test');
  const sql = "INSERT INTO members (home, person, role) VALUES (?, ?, 'member')";
  tolva.engine.db.run(sql, LOOPBACK_ACCOUNT, person);
  owner = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // The third argument is the person who acts. The account stays the loopback account, so only the
  // person differs from `owner`.
  ada = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT, person);
  const { id: botId, threadId } = await tolva.mainBot();
  place = { botId, threadId };
});
afterEach(() => tolva.remove());

const getLeafId = (w: Workspace) => requireThread(w, place.threadId).leafId;
const addUserMessage = (w: Workspace, text: string) =>
  addMessage(w, place.threadId, { role: 'user', text });

test('two people in one thread each have their own current branch', () => {
  const first = addUserMessage(owner, 'Hello');
  const second = addUserMessage(ada, 'Hello to you');
  // As long as both follow the same branch, a message by either one moves the current leaf of
  // both.
  expect([getLeafId(owner), getLeafId(ada)]).toEqual([second.id, second.id]);
  // Messages of the workspace's owner carry no author id; those of another member do.
  expect([first.authorId, second.authorId]).toEqual([undefined, ada.person]);

  setLeaf(ada, place.threadId, first.id);
  const otherBranch = addUserMessage(ada, 'Another way');
  expect(otherBranch.parentId).toBe(first.id);
  // Ada went back to the first message and branched off there, so only her leaf moves. The owner's
  // stays at the second message.
  expect([getLeafId(owner), getLeafId(ada)]).toEqual([second.id, otherBranch.id]);
});

test('an inbox row that one person has read stays unread for the other until it is decided', async () => {
  await tolva.ask('ask');
  expect([countUnread(owner), countUnread(ada)]).toEqual([1, 1]);
  markAllRead(owner);
  expect([countUnread(owner), countUnread(ada)]).toEqual([0, 1]);
  // The request id is in the message that shows the card, and the answer must name it.
  const card = (await tolva.messages()).findLast((message) => message.card)?.card;
  await tolva.call('POST', `/api/threads/${place.threadId}/respond`, {
    requestId: card?.requestId,
    behavior: 'deny',
  });
  // Ada never marked the row as read. The decision alone clears it for her.
  expect(countUnread(ada)).toBe(0);
});

test('a queued message keeps its author', async () => {
  const sending = { ...place, isFollowUp: true };
  receiveMessage(owner, { ...sending, text: 'hello', sendId: 'one' });
  receiveMessage(ada, { ...sending, text: 'thanks', sendId: 'two' });
  const messages = await tolva.waitUntilIdle();
  // Only the two messages sent here have a sendId, so the filter drops the bot's replies.
  const authors = messages.filter(({ sendId }) => sendId).map(({ authorId }) => authorId);
  expect(authors).toEqual([undefined, ada.person]);
});

test('one event stream covers all workspaces that a person belongs to', async () => {
  const session = { accountId: ada.person, label: '', scopes: ['client'], agent: '' };
  const { token } = openSession(tolva.engine, session);
  const streams = [
    await tolva.stream(undefined, { authorization: `Bearer ${token}` }),
    await tolva.stream(),
  ];
  const home = workspaceOf(tolva.engine, ada.person);
  const [bot] = listBots(home);
  addMessage(home, bot?.threadId ?? '', { role: 'user', text: 'In hers' });
  addUserMessage(owner, 'In his');
  const receivedTexts = streams.map(async (stream) => {
    // 'In his' is added last and reaches both streams, so it marks the end. Had 'In hers' leaked
    // into the owner's stream, it would normally be among the frames by then.
    await stream.next(({ message }) => message?.text === 'In his');
    return stream.frames.flatMap(({ message }) => message?.text ?? []);
  });
  expect(await Promise.all(receivedTexts)).toEqual([['In hers', 'In his'], ['In his']]);
});

test('migration keeps the current branch and the unread inbox rows of an account', () => {
  const db = new Database(':memory:');
  const step = migrations.findIndex((sql) => sql.includes('CREATE TABLE branchesRead'));
  // The slice ends just before the step that creates branchesRead, so the rows below are stored in
  // the schema that this step finds.
  migrate(db, { steps: migrations.slice(0, step) });
  db.exec(`
    INSERT INTO accounts (id, createdAt) VALUES ('ada', 1);
    INSERT INTO bots (id, accountId, place, threadId, record) VALUES ('b', 'ada', 1, 't', '{}');
    INSERT INTO threads (id, accountId, botId, title, createdAt, updatedAt, leafId, record)
      VALUES ('t', 'ada', 'b', '', 1, 1, 'first', '{}'), ('empty', 'ada', 'b', '', 1, 1, NULL, '{}');
    INSERT INTO messages (id, accountId, threadId, at, record)
      VALUES ('first', 'ada', 't', 1, '{}'), ('second', 'ada', 't', 2, '{}');
    INSERT INTO inbox (id, accountId, botId, threadId, messageId, isUnread, isDone)
      VALUES ('new', 'ada', 'b', 't', 'first', 1, 0), ('old', 'ada', 'b', 't', 'second', 0, 0);
  `);
  // Runs the remaining steps on the filled database.
  migrate(db);
  const w = { ...owner, db, accountId: 'ada', person: 'ada' };
  // Thread 't' keeps 'first' although 'second' is newer, so the leaf is carried over and not
  // derived from the latest message. A thread without a leaf still has none.
  expect(['t', 'empty'].map((id) => requireThread(w, id).leafId)).toEqual(['first', null]);
  // Of the two inbox rows only 'new' had isUnread = 1, so only it gets a row in unread.
  expect(db.all('SELECT inboxId FROM unread')).toEqual([{ inboxId: 'new' }]);
  db.close();
});
