/*
 * Checks how a bot's rights are widened in one step and taken back again, through the HTTP routes
 * and, where a state cannot be reached that way, through the workspace itself. Each test works on
 * the main bot of a fresh engine, whose address is kept in `path`.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestEngine } from '../testEngine';
import { requireThread } from '../workspaces/threads/threads';

let tolva: TestEngine;
let path: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  path = `/api/bots/${(await tolva.mainBot()).id}`;
});
afterEach(() => tolva.remove());

interface BotAnswer {
  computer?: string | null;
  tasks: { approvalMode?: string }[];
}
const readBot = async () =>
  (await tolva.call<{ bots: BotAnswer[] }>('GET', '/api/bots')).body.bots[0];
const allowAll = () => tolva.call('POST', `${path}/access-all`, { enabled: true });

const addBot = async () =>
  String((await tolva.call('POST', '/api/bots', { name: 'Other' })).body.id);

test('full access covers the computer, browser, services, vault and all threads of a bot', async () => {
  const { threadId } = await tolva.mainBot();
  // Narrows the rights first, so that the values expected below can come only from the call that
  // allows everything.
  await tolva.call('PATCH', path, { computer: 'off', browser: false, mcpServers: ['notes'] });
  await tolva.call('PATCH', `${path}/tasks/${threadId}`, { approvalMode: 'edits' });
  // The secret starts out with another bot alone; the main bot has to be added without pushing
  // that one out.
  const other = { name: 'Key', value: 'sk', bots: [await addBot()] };
  await tolva.call('POST', '/api/vault/secrets', other);

  expect((await allowAll()).status).toBe(200);
  const bot = await readBot();
  // Here null stands for no restriction: it replaces 'off' for the computer and the list ['notes']
  // for the services.
  const rights = { computer: null, browser: true, mcpServers: null, approvalMode: 'full' };
  expect(bot).toMatchObject(rights);
  // The thread loses its own mode 'edits' and so follows the 'full' of the bot.
  expect(bot?.tasks.map(({ approvalMode }) => approvalMode)).toEqual([undefined]);
  const { secrets } = (await tolva.call<{ secrets: { bots: string[] }[] }>('GET', '/api/vault'))
    .body;
  expect(secrets[0]?.bots).toEqual([...other.bots, (await tolva.mainBot()).id]);
});

test('the rights of a running bot can be reduced, but its computer cannot be changed', async () => {
  await allowAll();
  const { id, threadId } = await tolva.mainBot();
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // The promise never settles, so the bot stays busy for the rest of the test.
  w.turns.start(w, id, threadId, () => new Promise(() => {}));
  const takeBack = (computer: string | null) =>
    tolva.call('PATCH', path, { computer, approvalMode: 'ask', applyToAllThreads: true });
  // After allowAll the computer is null. Sending 'local' is a change and is refused, while sending
  // null again changes nothing, so the reduced approval mode gets through.
  expect(await takeBack('local')).toMatchObject({ status: 409, body: { code: 'bot_busy' } });
  expect((await takeBack(null)).status).toBe(200);
  expect(await readBot()).toMatchObject({ approvalMode: 'ask' });
});

test('a thread asks again although its record holds the approval mode twice', async () => {
  const { threadId } = await tolva.mainBot();
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // Written straight into the database, as JSON text may hold a key twice. Taking out just one of
  // the two would leave the other 'full' in force.
  const record = '{"approvalMode":"full","approvalMode":"full"}';
  w.db.run('UPDATE threads SET record = ? WHERE id = ?', record, threadId);
  await tolva.call('PATCH', path, { approvalMode: 'ask', applyToAllThreads: true });
  expect(requireThread(w, threadId).settings.approvalMode).toBeUndefined();
});
