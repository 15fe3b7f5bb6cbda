/*
 * Follows a question that a lent bot puts to its owner: how it ends without an answer, who may
 * answer it, and when a yes leads to a second question. `lending.tolva` acts for the owner and
 * `lending.guest` for the borrower. The lent bot tries to write a file named `letter`, and whether
 * that file exists shows if the call has run. The migration test works on its own database in
 * memory instead.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from '../../base/database/database';
import { migrate } from '../../base/database/migrate';
import { migrations } from '../../base/database/migrations';
import { type Reply, toolCall } from '../../integrations/models/testModel';
import { Lending } from '../../sharing/testSharing';
import type { MessageRecord } from '../../wire';
import type { Run } from '../../workspaces/routines/routines';

const DAY = 24 * 3600_000;

interface InboxRow extends MessageRecord {
  tab: string;
  origin: { threadId: string };
}

let lending: Lending;
let folder: string;
/**
 * What the guest received when taking the loan. `changeGrant` reads its `grant_id`.
 */
let taken: Record<string, unknown>;
let write: Reply;
beforeEach(async () => {
  lending = await Lending.start();
  folder = mkdtempSync(join(tmpdir(), 'tolva-lent-'));
  const input = { path: join(folder, 'letter'), content: 'Dear Ann' };
  write = { calls: [toolCall('write', input)] };
  // The loan covers just the folder that `write` targets, and `ask_before_changes` turns the write
  // into a question to the owner.
  const files = { enabled: true, access: 'read_write', folders: [folder] };
  const scopes = { files, approval_mode: 'ask_before_changes' };
  const terms = {
    trust_tier: 'client_scoped',
    duration_days: 7,
    capability_overrides: { allow_owner_bridge: true, computer_scopes: scopes },
  };
  taken = (await lending.lend(terms)).taken;
});
afterEach(async () => {
  await lending.remove();
  rmSync(folder, { recursive: true, force: true });
});

const askToWrite = () => lending.ask('Write to Ann', write);

/**
 * The inbox can hold other rows too. `guestWish` marks the cards that ask on behalf of a guest.
 */
async function readCards(): Promise<InboxRow[]> {
  const { rows } = (await lending.tolva.call<{ rows: InboxRow[] }>('GET', '/api/inbox')).body;
  return rows.filter(({ card }) => card?.guestWish);
}
/**
 * Takes the newest card, on which the last test relies when two are open. The cast hides that the
 * result is undefined if there is none.
 */
const readCard = async () => (await readCards())[0] as InboxRow;
/**
 * Takes a row read earlier, so a test can send the old request id again after the card has
 * changed. The thread is the one on the owner's side.
 */
const answer = ({ card, origin }: InboxRow) =>
  lending.tolva.call('POST', `/api/threads/${origin.threadId}/respond`, {
    requestId: card?.requestId,
    behavior: 'allow',
  });
const countWaiting = async () => {
  const { body } = await lending.tolva.call<{ bots: { waiting?: boolean }[] }>('GET', '/api/bots');
  // Counts the flag in the JSON text, at whatever depth it occurs. One match splits the text into
  // two pieces, and 2 - 1 gives 1.
  return JSON.stringify(body).split('"waiting":true').length - 1;
};

const findLentBot = async () =>
  (await lending.guest.bots()).find(({ shared }) => shared) as {
    id: string;
    threadId: string;
    name: string;
  };

/**
 * Both sides use the same route, so `by` decides whether a revoke means that the owner takes the
 * bot back or that the guest leaves.
 */
const changeGrant = (action: string, by: 'tolva' | 'guest') =>
  lending[by].call('POST', `/api/bot-invites/grants/${taken.grant_id}/${action}`, {});

async function editQuestion(text: string) {
  const { id, threadId } = await findLentBot();
  // Picks the first user message of the branch shown. The edit starts a new branch there and keeps
  // the old one.
  const question = (await lending.readMessages()).find(({ role }) => role === 'user');
  const body = { text, threadId, sendId: 'edited' };
  await lending.guest.call('POST', `/api/bots/${id}/messages/${question?.id}/edit`, body);
}

async function deleteBot() {
  const { id, name } = await findLentBot();
  await lending.guest.call('PATCH', `/api/bots/${id}`, { hidden: true });
  const certain = { acknowledgedIrreversible: true, confirmName: name };
  // The guest's headers make this a request of the guest, although it is sent through
  // `lending.tolva`.
  const headers = { ...lending.guest.headers, 'x-tolva-delete-confirm': '2-step' };
  const path = `/api/tolva-bots/${id}/delete-permanently`;
  await lending.tolva.call('POST', path, certain, headers);
}

// Each row gives the words for the title and the step that ends the question. The loan lasts 7
// days, so moving the clock by 8 is enough to end it.
test.each<[string, () => Promise<unknown>]>([
  ['the owner takes the bot back', () => changeGrant('revoke', 'tolva')],
  ['the owner pauses the bot', () => changeGrant('pause', 'tolva')],
  ['the guest leaves', () => changeGrant('revoke', 'guest')],
  ['the time is over', async () => lending.tolva.engine.clock.advance(8 * DAY)],
  ['the guest edits the message that led to it', () => editQuestion('Never mind')],
  ['the guest deletes the bot', deleteBot],
])('a question to an owner ends when %s', async (_, end) => {
  await askToWrite();
  const asked = await readCard();
  expect([asked.tab, await countWaiting()]).toEqual(['inbox', 1]);
  // Needed by the row that edits the message, since the edit starts a new turn of the lent bot.
  lending.model.replies = [{ text: 'All right.' }];
  await end();
  // An answer changes nothing, not even before the card shows that it is closed.
  expect((await answer(asked)).status).toBe(409);
  // The card is closed in the background, hence the poll. The 409 above comes earlier, because the
  // answer itself checks whether the loan can still use it.
  await expect.poll(readCard, { timeout: 5000 }).toMatchObject({
    tab: 'done',
    card: { stopped: true },
  });
  expect((await answer(asked)).status).toBe(409);
  expect([await countWaiting(), existsSync(join(folder, 'letter'))]).toEqual([0, false]);
  // A stopped card keeps no answer and offers no choices.
  const { answered, options } = (await readCard()).card ?? {};
  expect([answered, options]).toEqual([undefined, undefined]);
  const { db } = lending.tolva.engine;
  // Reads the stored records without a filter by thread, so messages on branches that nobody looks
  // at are checked as well.
  const asking = "SELECT record FROM messages WHERE record LIKE '%I have asked the owner%'";
  for (const { record } of db.all<{ record: string }>(asking)) {
    expect(record).not.toContain("I'll continue");
    expect(JSON.parse(record)).toMatchObject({ card: { stopped: true } });
  }
});

test('only the owner answers a question to them, whichever branch the guest looks at', async () => {
  await lending.ask('Hello', { text: 'Good day.' });
  const [first] = await lending.readMessages();
  lending.model.replies = [write];
  // Leaves two branches, “Hello” and “Write to Ann”. The question to the owner is on the second.
  await editQuestion('Write to Ann');
  const { id, threadId } = await findLentBot();
  const ownerAsked = (await lending.readMessages()).at(-1)?.ownerAsked as { wishId: string };
  // The guest knows the id of the wish from the message, but answering with it in their own thread
  // gives 403 and writes nothing.
  const own = { requestId: ownerAsked.wishId, behavior: 'allow' };
  const path = `/api/threads/${threadId}/respond`;
  expect((await lending.guest.call('POST', path, own)).status).toBe(403);
  expect(existsSync(join(folder, 'letter'))).toBe(false);

  const branch = { threadId, messageId: first?.id };
  // Moves the guest back to the “Hello” branch. The owner's yes must still reach the branch with
  // the question, and its reply must be what the guest reads afterwards.
  await lending.guest.call('POST', `/api/bots/${id}/active-branch`, branch);
  lending.model.replies = [{ text: 'It is written.' }];
  expect((await answer(await readCard())).status).toBe(200);
  expect((await lending.readMessages()).at(-1)?.text).toBe('It is written.');
  expect(existsSync(join(folder, 'letter'))).toBe(true);
});

test('a routine of a lent bot waits for the owner, and ends with the loan', async () => {
  const { id: botId } = await findLentBot();
  const schedule = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };
  // The routine is disabled, so the only run is the one started by hand below.
  const fields = { name: 'Daily', prompt: 'Write to Ann', botId, enabled: false, schedule };
  const { routine } = (
    await lending.guest.call<{ routine: { id: string } }>('POST', '/api/routines', fields)
  ).body;
  const readRun = async () =>
    (await lending.guest.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs[0];
  lending.model.replies = [write];
  await lending.guest.call('POST', `/api/routines/${routine.id}/run`, {});
  await expect.poll(readRun).toMatchObject({ status: 'waiting' });
  // The run has no answer to wait for once the loan is over, so it must end as cancelled and not
  // stay waiting.
  await changeGrant('revoke', 'tolva');
  await expect.poll(readRun, { timeout: 5000 }).toMatchObject({ status: 'cancelled' });
});

test('migration reopens the unanswered questions to owners, except on abandoned branches', () => {
  const db = new Database(':memory:');
  // Finds the migration by words in its SQL, so that text and this one must stay the same. The
  // schema is built up to just before it, and the second `migrate` runs the rest on the rows added
  // here.
  const step = migrations.findIndex((sql) => sql.includes('A question to the owner of a lent bot'));
  migrate(db, { steps: migrations.slice(0, step) });
  const add = (id: string, parentId: string | null, record: object) => {
    const sql = `INSERT INTO messages (id, accountId, threadId, parentId, at, record)
      VALUES (?, 'ada', 't', ?, 1, ?)`;
    db.run(sql, id, parentId, JSON.stringify(record));
  };
  db.exec(`
    INSERT INTO accounts (id, createdAt) VALUES ('ada', 1);
    INSERT INTO bots (id, accountId, place, threadId, record) VALUES ('b', 'ada', 1, 't', '{}');
    INSERT INTO threads (id, accountId, botId, title, createdAt, updatedAt, record)
      VALUES ('t', 'ada', 'b', '', 1, 1, '{}');
  `);
  // The branch in use runs from `answered` through `waiting` to `last`, and `abandoned` lies
  // outside it. `answered` already has a card, which leaves `waiting` as the only question to
  // reopen.
  add('abandoned', null, { ownerAsked: {} });
  add('answered', null, { ownerAsked: {}, card: {} });
  add('waiting', 'answered', { ownerAsked: {} });
  add('last', 'waiting', {});
  for (const id of ['abandoned', 'answered', 'waiting']) {
    // All three start as closed, so an open one at the end can only come from the migration. `?1`
    // fills both the message id and the request id.
    const sql = `INSERT INTO requests (messageId, id, accountId, botId, threadId, kind, state)
      VALUES (?1, ?1, 'ada', 'b', 't', 'owner', 'closed')`;
    db.run(sql, id);
  }
  migrate(db);
  expect(db.all("SELECT id FROM requests WHERE state = 'open'")).toEqual([{ id: 'waiting' }]);
  db.close();
});

test('a yes to a guest’s question asks once more if the same was done since', async () => {
  await askToWrite();
  const first = await readCard();
  // Raises the same write again while the first card is still open, so the owner now has two cards
  // for one action.
  await lending.ask('Please do it now', write);
  lending.model.replies = [{ text: 'Written.' }];
  await answer(await readCard());
  await lending.readMessages();
  // With the file gone, its absence further down proves that the next yes did not run the call.
  rmSync(join(folder, 'letter'));

  expect((await answer(first)).body.outcome).toBe('asked_again');
  // The new question is on the same message, so it is found by the row's id. Its request id is
  // new, which is why the old one gives 404 below.
  const again = (await readCards()).find(({ id }) => id === first.id) as InboxRow;
  // The owner does not learn what the guest's chats are called.
  expect(again.card?.subtitle).toMatch(
    /^This was already done on [^“]*[AP]M\. Once more\?\n\nDear Ann$/,
  );
  expect((await answer(first)).status).toBe(404);
  expect(existsSync(join(folder, 'letter'))).toBe(false);
  lending.model.replies = [{ text: 'Written again.' }];
  // The second yes runs the call, although the same was done before. The owner is asked once more,
  // not again and again.
  expect((await answer(again)).body.outcome).toBe('allowed');
  await lending.readMessages();
  expect(readFileSync(join(folder, 'letter'), 'utf8')).toBe('Dear Ann');
});
